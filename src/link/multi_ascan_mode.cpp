#include "link/multi_ascan_mode.h"

#include "link/instrument_link.h"
#include "model/channel/pulrec.h"
#include "signal/ascan_window.h"

/// Who switched it on last: a screen that ends late leaves its successor's mode alone.
static const MultiAScanMode* ModeHolder = nullptr;

MultiAScanMode::MultiAScanMode(const CPulrec& wideChannel) : m_wideChannel(wideChannel) {
    SendModeOn();
}

MultiAScanMode::~MultiAScanMode() {
    if (ModeHolder != this)
        return;
    ModeHolder = nullptr;
    SendAgain();
}

void MultiAScanMode::SendAgain() {
    if (ModeHolder)
        ModeHolder->SendModeOn();
    else
        InstrumentLink().SendMultiAScanMode(false, 0);
}

void MultiAScanMode::SendModeOn() const {
    if (!m_wideChannel.MaySend())
        return;
    ModeHolder = this;
    InstrumentLink().SendMultiAScanMode(
        true, uint16_t(WideSampleCount(m_wideChannel.GetDisplayWindow())));
}
