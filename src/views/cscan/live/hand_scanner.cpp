#include "views/cscan/live/hand_scanner.h"

#include "link/instrument_link.h"
#include "model/cscan_store.h"
#include "views/cscan/live/live_cscan.h"

#include <algorithm>
#include <cmath>
#include <utility>

static constexpr LiveTime WarmUpTime = std::chrono::seconds(3);
/// The microphones miss the probe now and then. For so long it is where they heard it last.
static constexpr LiveTime Missed = std::chrono::milliseconds(500);

enum TrackingMode { TrackingOff, TrackingSignal, TrackingOneSource, TrackingTwoSources };

HandScanner::HandScanner(CDLGT_CScan& screen, const CXYEncoderSettings& setup)
    : m_screen(screen), m_setup(AirbornePositioning::Of(setup, screen.Unit(), LoadPositionCalc())),
      m_floorMap(KindOf(setup) == CScanKind::FloorMap) {}

bool HandScanner::IsReady() const {
    return m_heardSince && m_screen.Now() - *m_heardSince >= WarmUpTime;
}

ScannerState HandScanner::State() const {
    if (!m_heardSince || IsReady())
        return {.Recording = IsReady()};
    return {.Files = false,
            .Back = false,
            .Clear = false,
            .Waiting = double((m_screen.Now() - *m_heardSince).count()) / WarmUpTime.count()};
}

void HandScanner::OnOpened() {
    OnShownAgain();
    if (!m_floorMap)
        InstrumentLink().Send(Command::Command4135); // in that mode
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
        m_heardSince.reset();
        m_screen.ShowLinkStateBox(heard);
    }
    if (heard && !m_heardSince)
        m_heardSince = m_screen.Now();
}

void HandScanner::OnRecord(const CLinkDataRecord& record, std::span<CAScan* const> scans) {
    if (record.cut)
        return;
    ++m_records;
    const bool heard = (record.airborneStatus == 1 || (!m_floorMap && record.motorStatus)) &&
                       record.HasHeard(m_setup.Swivelling ? 2 : 1);
    if (!m_floorMap || record.airborneCode >= 0)
        FollowSignal(record, heard);
    // The record has one place, that of its end: after a silence the others were taken far from it.
    const CAScan& scan = *scans.back();
    const auto place = heard ? GetPacketPosition(m_setup, record) : std::nullopt;
    if (place)
        m_lastPlace = m_screen.Now();
    if (place && IsReady())
        Take(*place, record, scan);
    else if (m_screen.Now() - m_lastPlace >= Missed)
        m_screen.AddAScan({}, scan);
}

/// In a plane with the microphones. There a wrong distance shows at its full size, while the angle,
/// or the place on a pipe, may change by less.
static ProbePlace PlaceOfSource(const AirbornePositioning& setup, const CLinkDataRecord& record,
                                size_t source) {
    const auto distance = [&](size_t microphone) {
        return setup.Calc.Distance(record.travelTimes[2 * source + microphone]);
    };
    return FlatPosition(distance(1), distance(0), setup.Base);
}

/// Now and then the microphones hear a wrong place. Three in a row are right if a hand could pass
/// them: however fast, it changes its speed but little from record to record.
void HandScanner::Take(const ProbePosition& place, const CLinkDataRecord& record,
                       const CAScan& scan) {
    constexpr double Misheard = 7; // mm; a cycle of the sound in air is longer
    // Before that, the microphones may not have listened anew.
    constexpr LiveTime Still = std::chrono::milliseconds(200);
    if (!m_latest.empty() && m_latest.back().Place == place) {
        Heard& same = m_latest.back();
        if (m_screen.Now() - same.Since >= Still)
            m_screen.AddAScan(place, same.Scan ? *std::exchange(same.Scan, {}) : scan);
        return;
    }
    const ProbePlace first = PlaceOfSource(m_setup, record, 0);
    const ProbePlace second = m_setup.Swivelling ? PlaceOfSource(m_setup, record, 1) : first;
    m_latest.push_back({place, first, second, m_records, m_screen.Now(), scan});
    if (m_latest.size() < 3)
        return;
    const Heard &before = m_latest[0], &middle = m_latest[1], &next = m_latest[2];
    const double part = double(middle.Record - before.Record) / (next.Record - before.Record);
    const double shown = std::min(part, 1 - part); // of the first or the last place's error
    const auto fits = [&](auto source) {
        const ProbePlace &from = before.*source, &at = middle.*source, &to = next.*source;
        return std::hypot(at.X - std::lerp(from.X, to.X, part),
                          at.Y - std::lerp(from.Y, to.Y, part)) < Misheard * shown;
    };
    if (fits(&Heard::FirstSource) && fits(&Heard::SecondSource))
        for (Heard& heard : m_latest)
            if (const auto waiting = std::exchange(heard.Scan, {}))
                m_screen.AddAScan(heard.Place, *waiting);
    // Nobody is away for a moment and back in the very same place: the probe rests there.
    if (next.Place == before.Place && next.Since - middle.Since < middle.Since - before.Since)
        m_latest.erase(m_latest.begin() + 1, m_latest.end());
    else
        m_latest.pop_front();
}
