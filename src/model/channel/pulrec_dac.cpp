#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/channel/format_extras.h"
#include "model/echo_path.h"
#include "signal/curves.h"
#include "signal/gain_table.h"
#include "signal/sample_decoding.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float DacOffsetStep = 0.2F;
constexpr Param Offsets[] = {Param::Curve1, Param::Curve2, Param::Curve3};

bool IsRecordingPoints(const CPulrec& channel) {
    return channel.GetDacMode() == DacMode::Recording;
}

/// The height at which a stored sample shows now where no gate has a gain of its own.
class PointHeight {
public:
    explicit PointHeight(const CPulrec& channel)
        : m_channel(channel), m_window(channel.GetDisplayWindow()),
          m_count(channel.ShownSamples()) {
        const CurveState& curves = channel.Curves;
        m_settings.Gain = channel.GetParamFloat(Param::Gain);
        if (curves.DACLock)
            m_settings.Gain += curves.DACLockOffsetGain;
        m_settings.DisplayMode = IsRF(channel) ? DisplayMode::RF : DisplayMode::FullWave;
    }

    float Of(const DacPoint& point, float raise = 0) const {
        const int index = SampleAtPlace(m_window.FractionAt(m_channel.TimeOf(point)), m_count);
        const float ordinate =
            GainTable().ScaleSample(point.SampleLevel, index, m_count, m_settings) + raise;
        return m_settings.DisplayMode == DisplayMode::RF
                   ? std::abs(ordinate - MiddleOrdinate) / RfFullHeight
                   : ordinate / FullOrdinate;
    }

private:
    static bool IsRF(const CPulrec& channel) { return channel.GetDisplayMode() == DisplayMode::RF; }

    const CPulrec& m_channel;
    DisplayWindow m_window;
    int m_count;
    CAScanProcParams m_settings;
};

/// Where the crest of the surface lies in the traces; true when it has moved. While the instrument
/// corrects by the curve, a sample more or less is only where a trace happens to begin, and no
/// reason to send it another one. The first A-scans after a change tell it exactly all the same.
bool FollowCrest(CPulrec& channel) {
    constexpr double Noise = 0.1; // samples
    CurveAnchor& anchor = channel.Curves.Anchor;
    const std::optional<double> before = anchor.Crest;
    const CAScan& scan = channel.CurrentAScan();
    if (const auto now = EchoPath(channel).CrestBehindFlank(scan)) {
        const double sample = channel.GetDisplayWindow().Duration() / scan.SampleCount();
        const bool isSettled = channel.GetDacMode() == DacMode::Tcg && anchor.Unconfirmed == 0;
        if (!before || std::abs(*now - *before) > (isSettled ? sample : Noise * sample))
            anchor.Crest = now;
    } else if (!channel.FollowsInterfaceEcho()) {
        anchor.Crest.reset();
    }
    return anchor.Crest != before;
}

/// A curve in dB/mm at this part of the display. It falls from depth 0 on, there and back.
float AttenuatedAt(const CPulrec& channel, double fraction) {
    const DisplayWindow piece = channel.GetPieceWindow();
    const double start = piece.Delay - channel.Curves.Anchor.Crest.value_or(0);
    return AttenuatedAmplitude(2 * (piece.PathOfTime(start) + piece.Range * fraction),
                               channel.GetParamFloat(Param::DBMM), channel.Curves.DacOffset);
}

/// Below 0, too: a curve in dB/mm follows the gain, so nothing else brings it down to an echo.
void StepDacOffset(CPulrec& channel, float step) {
    if (!channel.IsDacDbmmActive())
        return;
    float& offset = channel.Curves.DacOffset;
    offset = float(RoundToInt(double(offset + step) * 100)) / 100; // so that steps back end at 0
    channel.RebuildDacTable();
    channel.MarkParamChanged(Param::DACPoints);
    channel.ApplyParamChanges();
}

} // namespace

void MoveCurve(CPulrec& channel, double time) {
    CurveState& curves = channel.Curves;
    for (const std::span<DacPoint> points :
         {std::span<DacPoint>(curves.DacPoints[0]), std::span<DacPoint>(curves.RecordedPoints)})
        for (DacPoint& point : points)
            point.Time += float(time);
}

void TakeFormerShift(CPulrec& channel, std::span<const DacPoint> points) {
    const double shift = FormerShift(points);
    if (shift == 0)
        return;
    CurveAnchor& anchor = channel.Curves.Anchor;
    MoveCurve(channel, -shift);
    anchor.MadeWithoutGate = true;
    if (anchor.Surface)
        *anchor.Surface -= float(shift);
}

// --- Points

bool CPulrec::CanAddDacPoint() const {
    const int count = GetParamInt(Param::DACPoints);
    if (count >= MaxDacPoints || !IsRecordingPoints(*this) || GetParamInt(Param::aSwitch) == 0)
        return false;
    if (count <= 0)
        return true;
    const float echo = m_currentAScan->GateA.PeakPos;
    if (echo < 0)
        return false;
    const DisplayWindow window = GetDisplayWindow();
    const double distance = window.TimeAt(echo) - TimeOf(Curves.DacPoints[0][size_t(count - 1)]);
    return distance > 0 && distance >= 2 * window.Duration() / CurveWidth;
}

void CPulrec::AddDacPointAtPeak() {
    const int count = GetParamInt(Param::DACPoints);
    const CAScan& scan = *m_currentAScan;
    const float echo = scan.GateA.PeakPos;
    const int index = SampleAtPlace(double(echo), scan.SampleCount());
    const bool found = echo >= 0 && index >= 0 && index < int(scan.GetSamples().size());
    if (found && count >= 0 && count < MaxDacPoints) {
        if (count == 0) { // else nobody knows how far away the surface is now
            Curves.Anchor = {.Surface = m_surface, .MadeWithoutGate = !m_surface};
        }
        DacPoint& point = Curves.DacPoints[0][size_t(count)];
        point.Level = 0;
        point.Time = float(GetDisplayWindow().TimeAt(echo) - CurveShift());
        point.Gain = GetParamFloat(Param::Gain);
        point.SampleLevel =
            DecodeAScanSample(scan.GetSamples()[size_t(index)], scan.GetSamples2()[size_t(index)],
                              LogicOfAScans(), SampleScale());
        // Counts the point; a step up at any other time would start the search for its gain.
        AutoGainRounds = 1;
        StepParamUp(Param::DACPoints);
    }
    AutoGainGateA(false);
    RebuildDacTable();
}

void CPulrec::RemoveLastDacPoint() {
    const int count = GetParamInt(Param::DACPoints);
    if (count < 1 || count > MaxDacPoints)
        return;
    Curves.DacPoints[0][size_t(count - 1)] = {};
    if (count == 1)
        Curves.DacOffset = 0;
    RecomputeDacAmplitudes();
}

void CPulrec::UpdateDacPointSamples(std::span<DacPoint> points) const {
    const size_t count = size_t(std::max(0, GetParamInt(Param::DACPoints)));
    for (DacPoint& point : points.first(std::min(count, points.size())))
        point.SampleLevel = std::max( // 0 would be no curve at all
            CGainTable::SampleLevel(point.Amplitude, GetParamFloat(Param::Gain)), 1);
}

void CPulrec::RecomputeDacAmplitudes() {
    const int count = std::min(GetParamInt(Param::DACPoints), MaxDacPoints);
    if (DgsPanelOpen || count < 2)
        return;
    if (HasDbmm()) {
        BuildDbmmCurve();
        return;
    }
    const PointHeight height(*this);
    for (DacPoint& point : std::span(Curves.DacPoints[0]).first(size_t(count))) {
        point.Offset = Curves.DacOffset;
        point.Amplitude = height.Of(point, 10 * Curves.DacOffset);
    }
}

void CPulrec::BuildDbmmCurve() {
    // It follows the gain, as the echoes do.
    const float gain = GetParamFloat(Param::Gain);
    Curves.DacOffset += gain - Curves.DacOffsetGain.value_or(gain);
    Curves.DacOffsetGain = gain;

    const DisplayWindow window = GetDisplayWindow();
    const float attenuation = GetParamFloat(Param::DBMM);
    // It has no echoes to stay on: depth 0 is its beginning, wherever that lies now.
    FollowCrest(*this);
    Curves.Anchor.Unconfirmed = 10;
    const DisplayWindow piece = GetPieceWindow();
    for (int k = 0; k < MaxDacPoints; ++k) {
        const double fraction = double(k) / (MaxDacPoints - 1);
        DacPoint& point = Curves.DacPoints[0][size_t(k)];
        point.Time = float(window.TimeAt(fraction) - CurveShift());
        point.Gain = -attenuation;
        point.Offset = Curves.DacOffset;
        point.Amplitude = AttenuatedAt(*this, fraction);
        point.Level =
            int16_t(std::min(RoundToInt(double(point.Amplitude) * FullOrdinate), INT16_MAX));
    }
    // Files tell the curve's level by this one, and count from the flank.
    Curves.DacPoints[0][0].SampleLevel = CGainTable::SampleLevel(
        AttenuatedAmplitude(2 * piece.PathOfTime(piece.Delay), attenuation, Curves.DacOffset),
        gain);
}

void CPulrec::ConfirmCurveStart() {
    const int left = std::max(Curves.Anchor.Unconfirmed - 1, 0);
    if (HasDbmm() && FollowCrest(*this))
        RebuildDacTable();
    Curves.Anchor.Unconfirmed = left;
}

// --- Tables

void CPulrec::RebuildDacTable() {
    // The DGS panel shows all three curves.
    for (size_t i = 0; i < (DgsPanelOpen ? Curves.DacPoints.size() : 1); ++i)
        BuildDacTable(GetParamInt(Param::DACPoints), Curves.DacPoints[i], Curves.DacTable[i]);
}

void CPulrec::BuildDacTable(int count, std::span<DacPoint> points, std::span<float> table) {
    const bool own = points.data() == Curves.DacPoints[0].data();
    count = std::min(count, int(points.size()));
    if (count < 2) {
        if (own) {
            Curves.TcgTable = WithoutTcg();
            SendChangedTcg();
        }
        return;
    }
    RecomputeDacAmplitudes();

    // From the display's start on, where nothing changes while both follow the interface echo.
    DisplayWindow window = GetDisplayWindow();
    double start = std::exchange(window.Delay, 0);
    if (FollowsInterfaceEcho())
        start = double(GetParamFloat(Param::ProbeDelay)) + GetPieceWindow().Delay;
    std::array<CurvePoint, MaxDacPoints> curve;
    std::ranges::transform(points.first(size_t(count)), curve.begin(), [&](const DacPoint& point) {
        return CurvePoint{.Time = float(TimeOf(point) - start), .Amplitude = point.Amplitude};
    });
    const DacPoint& last = points[size_t(count - 1)];
    const bool isOfDiagram = last.Level > 0 && last.Gain == 0; // also when that mode has ended
    const bool inSight = DrawCurve(std::span(curve).first(size_t(count)), window, table,
                                   isOfDiagram ? CurveForm::Falling : CurveForm::Straight);
    if (own && HasDbmm() && !DgsPanelOpen) // straight lines would lie above it
        for (size_t k = 0; k < table.size(); ++k)
            table[k] = AttenuatedAt(*this, double(k) / double(table.size() - 1));

    if (own) {
        InvertCurve(table, GetMaxDacAmplitude(), Curves.TcgTable);
        if (HasDbmm() && !DgsPanelOpen) // before depth 0 the material takes nothing
            for (float& factor : Curves.TcgTable)
                factor = std::max(factor, 1.0F);
        SendChangedTcg();
    }
    if (inSight) {
        MarkParamChanged(Param::DacCurve);
        ApplyParamChanges();
    }
}

float CPulrec::GetMaxDacAmplitude() const {
    const int count = std::min(GetParamInt(Param::DACPoints), MaxDacPoints);
    if (HasDbmm() && !DgsPanelOpen) // at depth 0, wherever the display begins
        return AttenuatedAmplitude(0, 0, Curves.DacOffset);
    float highest = 0;
    for (int i = 0; count >= 2 && i < count; ++i)
        highest = std::max(highest, Curves.DacPoints[0][size_t(i)].Amplitude);
    return highest;
}

void CPulrec::SendTcgTable() {
    if (!MaySend())
        return;
    Instrument()->SendDacTable(ChannelNumber, Curves.TcgTable);
    m_sentTcg = Curves.TcgTable;
}

/// The instrument corrects the gain from the interface echo on, where the display begins, too.
void CPulrec::SendChangedTcg() {
    if (FollowsInterfaceEcho() && GetDacMode() == DacMode::Tcg && m_sentTcg != Curves.TcgTable)
        SendTcgTable();
}

// --- Points in files and in the settings store

double CPulrec::CurveShift() const {
    const std::optional<float>& surface = Curves.Anchor.Surface;
    return FollowsInterfaceEcho() && surface
               ? double(GetParamFloat(Param::ProbeDelay)) - double(*surface)
               : 0;
}

std::vector<DacPoint> CPulrec::PointsToStore() const {
    const int count = std::clamp(GetParamInt(Param::DACPoints), 0, MaxDacPoints);
    std::vector<DacPoint> points(Curves.DacPoints[0].begin(), Curves.DacPoints[0].begin() + count);
    std::span<DacPoint> recorded = points;
    if (HasDbmm() && count > 0) { // all points of such a curve follow from the first one
        recorded = recorded.subspan(1, std::min(Curves.RecordedPoints.size(), points.size() - 1));
        std::copy_n(Curves.RecordedPoints.begin(), recorded.size(), recorded.begin());
    }
    if (GetDacMode() != DacMode::Dgs)
        StoreAnchor(Curves.Anchor, recorded);
    return points;
}

void CPulrec::TakeStoredPoints(std::span<const DacPoint> points) {
    Curves.DacPoints[0] = {};
    std::ranges::copy(points, Curves.DacPoints[0].begin());
    const DacPoint& first = Curves.DacPoints[0][0];
    // At once: whatever builds the curve next writes the channel's offset into the points.
    Curves.DacOffset = first.Offset;
    Curves.DacOffsetGain.reset();
    Curves.RecordedPoints.clear();
    const bool isSlope = HasDbmm() && !points.empty();
    if (isSlope) // whose points have all the same in place of a gain
        std::ranges::copy_if(points.subspan(1), std::back_inserter(Curves.RecordedPoints),
                             [&](const DacPoint& point) { return point.Gain != first.Gain; });

    // Other programs leave it to the delays, and the diagram's points count from there, too. A gate
    // that has seen no surface yet has the start of the search in its place.
    const float delay = GetParamFloat(Param::ProbeDelay);
    const bool isBehindDelay =
        m_surface || IsInterfaceEcho(*this, delay) || GetDacMode() == DacMode::Dgs;
    const CurveAnchor byDelay{.Surface = delay, .MadeWithoutGate = false};
    Curves.Anchor = StoredAnchor(isSlope ? Curves.RecordedPoints : points)
                        .value_or(isBehindDelay ? byDelay : CurveAnchor());
    if (!isSlope)
        return;
    const float attenuation = GetParamFloat(Param::DBMM);
    // Instruments keep the offset only while they record; then the first point's sample tells it.
    CAScanProcParams settings;
    settings.Gain = GetParamFloat(Param::Gain);
    const float height = GainTable().ScaleSample(first.SampleLevel, 0, 1, settings) / FullOrdinate;
    if (!IsRecordingPoints(*this) && height > 0)
        Curves.DacOffset =
            float(attenuation * 2 * GetDisplayWindow().PathOfTime(double(first.Time) - delay) +
                  20 * std::log10(double(height)));
}

// --- Offsets

void CPulrec::SetDacCurveOffset(int curve, int db) {
    const DisplayMode display = GetDisplayMode();
    const DacMode mode = GetDacMode();
    if (curve < 0 || curve > 2 || std::abs(db) > 30 || display == DisplayMode::RF ||
        display == DisplayMode::Spectrum || !RatesAgainstCurve(mode))
        return;
    SetParamValue(Offsets[curve], float(db));
    MarkParamChanged(Offsets[curve]);
    ApplyParamChanges();
}

void CPulrec::ClearCurveOffsets() {
    for (const Param offset : Offsets)
        At(offset).TakeOwnValue(0);
    Settle();
}

bool CPulrec::IsDacDbmmActive() const {
    return IsRecordingPoints(*this) && HasDbmm();
}

void CPulrec::StepDacOffsetUp() {
    StepDacOffset(*this, DacOffsetStep);
}

void CPulrec::StepDacOffsetDown() {
    StepDacOffset(*this, -DacOffsetStep);
}

// --- Modes

void CPulrec::ApplyDacMode() {
    Settle();
    Unfreeze();
    if (Curves.DACLock && IsRecordingPoints(*this)) { // its gain belongs to a locked curve
        SetParamValue(Param::Gain, Curves.DACLockOriginalGain - Curves.DACLockOffsetGain);
        OnGainChanged();
    }
    SendGainZoneBUpdate();
    SendGainZoneAUpdate();
    SendChangedTcg();
}

void CPulrec::AllowDacTcgSwitch() {
    const DacMode mode = GetDacMode();
    if (!Recorded || Curves.DacTcgSwitchOnly || (mode != DacMode::Curve && mode != DacMode::Tcg))
        return;
    Curves.DacTcgSwitchOnly = true;
    Settle();
}

void CPulrec::SendOwnerDacMessage(DacRequest request) {
    Send(OwnerWindow(), {MessageId::DacRequest, int(request)});
}

// --- A curve in dB/mm

void CPulrec::SetDacPointsAside() {
    auto& points = Curves.DacPoints[0];
    const int count = std::clamp(GetParamInt(Param::DACPoints), 0, MaxDacPoints);
    points[0].Offset = Curves.DacOffset;
    Curves.RecordedPoints.assign(points.begin(), points.begin() + count);
    Curves.DacOffset = 0;
    Curves.DacOffsetGain.reset();

    At(Param::DACPoints).ForceValue(MaxDacPoints);
    Settle();
    SendGainZoneBUpdate(); // no echo is recorded now: the gates have their own gains again
    SendGainZoneAUpdate();
}

void CPulrec::BringDacPointsBack() {
    const std::vector<DacPoint> recorded = std::exchange(Curves.RecordedPoints, {});
    const auto count = float(recorded.size());
    Curves.DacPoints[0] = {};
    std::ranges::copy(recorded, Curves.DacPoints[0].begin());
    Curves.DacOffset = Curves.DacPoints[0][0].Offset;

    At(Param::DACPoints).ForceValue(count);
    Settle();
    SendGainZoneBUpdate();
    SendGainZoneAUpdate();
    if (count < 2)
        ClearCurveOffsets();
    RebuildDacTable();
}

void CPulrec::ClearDbmm() {
    const bool hadCurve = HasDbmm();
    SetParamValue(Param::DBMM, 0);
    if (hadCurve)
        BringDacPointsBack();
    LeaveFreeze();
    MarkParamChanged(Param::DBMM);
    MarkParamChanged(Param::DACPoints);
    ApplyParamChanges();
}
