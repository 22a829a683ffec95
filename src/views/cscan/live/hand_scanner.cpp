#include "views/cscan/live/hand_scanner.h"

#include "link/instrument_link.h"
#include "model/cscan_store.h"
#include "views/cscan/live/live_cscan.h"

static constexpr LiveTime WarmUpTime = std::chrono::seconds(3);

enum TrackingMode { TrackingOff, TrackingSignal, TrackingOneSource, TrackingTwoSources };

HandScanner::HandScanner(CDLGT_CScan& screen, const CXYEncoderSettings& setup)
    : m_screen(screen), m_setup(AirbornePositioning::Of(setup, screen.Unit(), LoadPositionCalc())),
      m_floorMap(KindOf(setup) == CScanKind::FloorMap) {}

ScannerState HandScanner::State() const {
    if (m_positioning == Positioning::WarmingUp)
        return {.Files = false,
                .Back = false,
                .Clear = false,
                .Waiting = double(m_warmedUp.count()) / WarmUpTime.count()};
    return {.Recording = m_positioning == Positioning::Ready};
}

void HandScanner::OnOpened() {
    OnShownAgain();
}

void HandScanner::OnHidden() {
    InstrumentLink().SendTrackingMode(TrackingOff);
}

void HandScanner::OnShownAgain() {
    m_signal.WasSeen = false; // it takes a moment to come, which is no news
    InstrumentLink().SetDataStreaming(false);
    InstrumentLink().SendTrackingMode(m_setup.Swivelling ? TrackingTwoSources : TrackingOneSource);
}

void HandScanner::OnClosed() {
    InstrumentLink().SendTrackingMode(TrackingSignal);
}

void HandScanner::FollowSignal(const CLinkDataRecord& record, bool heard) {
    if (m_signal.Take(record, heard)) {
        m_positioning = Positioning::Cold;
        m_screen.ShowLinkStateBox(heard);
    }
    if (heard && m_positioning == Positioning::Cold) {
        m_positioning = Positioning::WarmingUp;
        m_warmUpBegin = m_screen.Now();
        m_warmedUp = {};
    }
}

void HandScanner::OnRecord(const CLinkDataRecord& record, std::span<CAScan* const> scans) {
    if (record.cut)
        return;
    const bool heard = record.airborneStatus == 1 || (!m_floorMap && record.motorStatus);
    if (!m_floorMap || record.airborneCode >= 0)
        FollowSignal(record, heard);
    OnTick();
    const bool ready = heard && m_positioning == Positioning::Ready;
    // The record has one place, that of its end: after a silence the others were taken far from it.
    m_screen.AddAScan(ready ? GetPacketPosition(m_setup, record) : std::nullopt, *scans.back());
}

void HandScanner::OnTick() {
    if (m_positioning != Positioning::WarmingUp)
        return;
    m_warmedUp = m_screen.Now() - m_warmUpBegin;
    if (m_warmedUp >= WarmUpTime)
        m_positioning = Positioning::Ready;
}
