#include "careful/strips_walk.h"

#include "views/bscan/bscan_data.h"
#include "views/strips/fft/strip_spectra.h"
#include "views/strips/output/strip_hand_over.h"

#include <cmath>

std::span<const Habit> StripsWalk::Habits() {
    static const std::vector<Habit> habits = [] {
        std::vector<Habit> all(ScanWalk::Habits().begin(), ScanWalk::Habits().end());
        all.push_back({"pe", 2, {0, 1}});
        return all;
    }();
    return habits;
}

StripsWalk::StripsWalk(const QString& kind, const LiveCase& live, const StripFileFormat& format)
    : ScanWalk(kind, CSpecimen::Shape(), live), m_desk(live), m_format(format) {
    m_alwaysAtFlank = m_mayViewGate = true;
    m_probeOffsets = {0, 20};
    for (const char* screen : {"MultiStrip", "FDBScan", "MultiAScan"}) // he goes no farther
        StripsDesk::Choices(screen).WriteFloat("ScanLength", float(250 / m_desk.Unit()));
}

std::vector<CPulrec*> StripsWalk::Channels() {
    return {m_desk.House.channels.GetChannelSettings(1),
            m_desk.House.channels.GetChannelSettings(2)};
}

void StripsWalk::Begin() {
    OpenScreen();
    WaitForSettings();
    m_desk.BeginScan(m_silentAtStart);
    m_column = 0;
}

bool StripsWalk::IsScanning() {
    return m_desk.Screen && m_desk.Screen->GetState() == StripsDesk::State::Scanning;
}

std::vector<Leg> StripsWalk::Move(double way) {
    const int from = m_column + (way > 0 ? 1 : -1);
    if (const int to = std::clamp(m_column + int(way), 2, 240); std::exchange(m_column, to) == to)
        return {}; // he stands there
    const int stride = m_column >= from ? 1 : -1;
    m_desk.Sweep(from, m_column, stride, m_placeInColumn);
    const double step = m_desk.Screen->Inspection().Step * m_desk.Unit();
    std::vector<Leg> legs;
    for (int column = from; column != m_column + stride; column += stride) {
        const double place = (column + m_placeInColumn) * step;
        legs.push_back({.From = place, .To = place});
    }
    return legs;
}

QString StripsWalk::Save() {
    return m_desk.Save(qPrintable(NameOf(++m_saved)));
}

bool StripsWalk::Open(const QString& path) {
    JobContext job;
    m_opened = OpenStripFile(path, m_format, job).Data;
    return m_opened != nullptr;
}

std::vector<SeenPlace> StripsWalk::LookAt(bool opened) {
    return PlacesOf(Shown(opened), m_desk.Unit());
}

void RecordKnownCurve(CPulrec& channel, double unit) {
    constexpr int Points = 6;
    const double velocity = double(channel.GetParamFloat(Param::USVelocity)) * unit;
    for (int i = 0; i < Points; ++i) {
        const double path = 0.5 + 4 * i;
        channel.Curves.DacPoints[0][size_t(i)] = {
            .Time = float(path * 2000 / velocity),
            .Gain = 30,
            .SampleLevel = int32_t(KnownCurveAt(path) / 80 * CSpecimen::BackWallLevel)};
    }
    channel.At(Param::DACPoints).SetMax(MaxDacPoints);
    channel.SetParamValue(Param::DACPoints, Points);
    channel.SetChoice(DacMode::Curve);
    channel.RebuildDacTable();
}

bool StripsWalk::SetOwn(const Step& step) {
    if (step.What == "curve") {
        for (CPulrec* channel : Channels())
            RecordKnownCurve(*channel, m_desk.Unit());
        return true;
    }
    if (step.What != "pe")
        return false;
    m_desk.House.channels.GetChannel(1)->StripType =
        int(step.Value != 0 ? StripType::Pe : StripType::Map);
    return true;
}

/// Also in the B-scans that open from its PE strips.
std::optional<Fault> StripsWalk::Compare(const Recording& truth, bool opened) {
    if (auto fault = ScanWalk::Compare(truth, opened); fault || !opened)
        return fault;
    for (const SeenPlace& place : PlacesInBScans(*m_opened, m_desk.Unit())) {
        ScanSettings settings = truth.Settings[place.Channel];
        settings.AtFlank = true;    // whatever the strip measures
        Recording recorded = truth; // each view of a multi-A-scan has samples of its own size
        const View& shown = settings.Shown;
        recorded.Sample = std::max(truth.Sample, shown.PathOf(shown.To - shown.From) / 400) * 1.5;
        const Verdict verdict = Judge(place, recorded, settings);
        m_compared += verdict.IsCertain;
        if (verdict.Wrong)
            return Fault{"as a B-scan: " + verdict.Wrong->Name, verdict.Wrong->Details};
    }
    return {};
}

std::vector<SeenPlace> PlacesInBScans(const StripInspection& strips, double unit) {
    const double step = strips.Step * unit;
    std::vector<SeenPlace> seen;
    for (size_t channel = 0; channel < strips.Strips.size(); ++channel) {
        const Strip& strip = strips.Strips[channel];
        if (strip.Type() != StripType::Pe || strip.Settings().GetParamFloat(Param::Angle) != 0)
            continue;
        const auto scan = BScanData::FromScanInput(PrepareViewParams(strips, strip, {}));
        if (!scan)
            continue; // nothing was placed
        for (int i = 0; i < scan->GetAScanCount(); ++i) {
            const float along = scan->IndexToPosition(float(i)) - strip.PositionOf(0);
            const float columns = along / strips.Step; // each A-scan reaches to the next
            const int column = int(std::floor(columns));
            if (std::abs(columns - std::round(columns)) < 0.02F)
                continue; // between two of them
            const double depth = scan->GetDepth(i);
            seen.push_back({.Where = {.Along = strip.PositionOf(column) * unit + step / 2,
                                      .Reach = step / 2,
                                      .WasPut = true},
                            .Depth = depth < 0 ? std::nullopt : std::optional(depth * unit),
                            .Channel = channel});
        }
    }
    return seen;
}

std::vector<SeenPlace> PlacesOf(const StripInspection& scan, double unit) {
    std::vector<SeenPlace> seen;
    for (size_t channel = 0; channel < scan.Strips.size(); ++channel) {
        const Strip& strip = scan.Strips[channel];
        int column = 0;
        for (const ColumnResult& result : strip.EvaluateAllSamples())
            if (const double begin = strip.PositionOf(column++) * unit; result.HasData)
                seen.push_back(
                    {.Where = {.Along = begin + scan.Step * unit / 2,
                               .Reach = scan.Step * unit / 2,
                               .WasPut = true},
                     .Depth = result.Echo ? std::optional(result.Depth * unit) : std::nullopt,
                     .Channel = channel,
                     .FirstHeight = 100.0 * double(result.Height)});
    }
    return seen;
}

FdbWalk::FdbWalk(const LiveCase& live) : StripsWalk("FDB scan", live, FdbScanFormat) {
    m_probeOffsets = {0, 0};
    m_halfWave = 0.4; // both are rectified, and the first one may be high enough
    m_desk.SetUpForSpectra();
    m_desk.House.channels.GetChannel(2)->Active = false;
}

/// The second strip has no depths.
std::vector<SeenPlace> FdbWalk::LookAt(bool opened) {
    std::vector<SeenPlace> seen = StripsWalk::LookAt(opened);
    std::erase_if(seen, [](const SeenPlace& place) { return place.Channel > 0; });
    return seen;
}

/// In the second strip each column has the probe's own frequency, where an echo is in sight.
std::optional<Fault> FdbWalk::Compare(const Recording& truth, bool opened) {
    if (auto fault = StripsWalk::Compare(truth, opened))
        return fault;
    const Strip& spectra = Shown(opened).Strips[1];
    const StripSpectra measuring(spectra.Settings());
    const ScanSettings& settings = truth.Settings[1];
    const double right = 500 / settings.Shown.PulseWidth;
    for (const Leg& leg : truth.Way) {
        const int column = int(leg.To / m_desk.Unit() / double(Shown(opened).Step));
        const bool isOnlyOne = std::ranges::none_of(truth.Way, [&](const Leg& other) {
            return other.To == leg.To && (other.Stands || other.Water != leg.Water);
        });
        if (!isOnlyOne || !SeesEcho(truth, leg))
            continue;
        // An echo and its repeats have a comb as their spectrum, of which noise lifts any tooth.
        const double near = 1 + settings.Shown.Noise / 8; // MHz
        const double found =
            double(measuring.Measure(spectra.Traces(column), 0, 20).Main.Frequency);
        ++m_compared;
        if (std::abs(found - right) > near)
            return Fault{QString("the frequency in an FDB scan%1")
                             .arg(settings.FollowsSurface ? " behind water" : ""),
                         QString("in column %1 it is %2, and %3 MHz is right")
                             .arg(column)
                             .arg(found)
                             .arg(right)};
    }
    return {};
}

bool FdbWalk::SeesEcho(const Recording& truth, const Leg& leg) const {
    constexpr double AboveNoise = 20; // percent
    const ScanSettings& settings = truth.Settings[1];
    View shown = settings.Shown;
    if (settings.FollowsSurface) {
        const Finding surface = SurfaceUnder(settings, leg);
        if (surface.What != Finding::Echo)
            return false;
        shown.To += surface.Time - shown.From;
        shown.From = surface.Time;
    }
    CSpecimen::Shape wet = truth.Plate;
    wet.WaterPath = leg.Water;
    return std::ranges::any_of(CSpecimen(wet, 1).Echoes(leg.To), [&](const CSpecimen::Echo& echo) {
        return echo.Time > shown.From + shown.EchoReach() &&
               echo.Time < shown.To - shown.EchoReach() && shown.HeightOf(echo) > AboveNoise;
    });
}
