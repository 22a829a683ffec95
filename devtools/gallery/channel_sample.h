#pragma once

#include "devtools/gallery/trace_samples.h"
#include "setup/pulser/parameter_pages.h"
#include "ui/base_dialog.h"
#include "ui/page_menu.h"
#include "ui/param_control.h"

/// A channel as an operator has it in hand: pages of parameters beside a running A-scan that
/// answers to them, and freeze.
class ChannelSample : public CDialogNC, private IPageView {
    Q_OBJECT
public:
    ChannelSample();

    CPulrec& Channel() { return m_block.Channel; }

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    intptr_t OnMessage(const Message& message) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void ShowSlots(int first, int end) override;
    void SelectControl(int slot);
    void TakeAScan();
    void ShowReadouts();

    BlockChannel m_block;
    CMenuControl m_pages;
    std::array<CParamControl, 5> m_controls;
    CSmallButton m_freeze;
    CCTL_AScanZ8M1 m_view;
    int m_selected = 0;
    double m_time = 0; ///< seconds since the probe was set down
};
