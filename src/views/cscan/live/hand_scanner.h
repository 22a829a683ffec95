#pragma once

#include "model/ascan.h"
#include "setup/microphone_signal.h"
#include "views/cscan/live/cscan_positions.h"
#include "views/cscan/live/live_scanner.h"

#include <deque>

class CDLGT_CScan;

/// A probe that the operator moves and that is found by airborne sound, on an XY scan or a floor
/// map. Whenever its signal comes the positioning warms up; from then on every record that has a
/// position is recorded.
class HandScanner : public LiveScanner {
public:
    HandScanner(CDLGT_CScan& screen, const CXYEncoderSettings& setup);

    ScannerState State() const override;
    void OnOpened() override;
    void OnHidden() override;
    void OnShownAgain() override;
    void OnClosed() override;
    void OnRecord(const CLinkDataRecord& record, std::span<CAScan* const> scans) override;

private:
    /// The microphones have heard the probe for long enough.
    bool IsReady() const;
    void FollowSignal(const CLinkDataRecord& record, bool heard);
    void Take(const ProbePosition& place, const CLinkDataRecord& record, const CAScan& scan);

    CDLGT_CScan& m_screen;
    const AirbornePositioning m_setup;
    const bool m_floorMap;
    MicrophoneSignal m_signal;
    std::optional<LiveTime> m_heardSince; ///< by the microphones
    LiveTime m_lastPlace{};               ///< when there was one

    struct Heard {
        ProbePosition Place;
        ProbePlace FirstSource, SecondSource; ///< one and the same, unless the probe swivels
        int64_t Record;                       ///< counted from the first one on
        LiveTime Since;                       ///< it was heard first
        std::optional<CAScan> Scan;           ///< until it is recorded
    };
    int64_t m_records = 0;
    std::deque<Heard> m_latest;
};
