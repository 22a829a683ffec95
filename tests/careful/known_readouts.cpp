#include "careful/known_channel.h"

#include <cmath>
#include <numbers>

// What a channel's readouts have to say of an echo that the operator knows.

namespace {

double Decibels(double ratio) {
    return 20 * std::log10(ratio);
}

/// As high as the crest of an echo is the half wave beside it.
constexpr double LowerHalfWave = 0.45;

/// The crest of an echo may be on the side that isn't seen, or not looked for.
bool ShowsHalfWaves(const CPulrec& channel) {
    const DisplayMode display = channel.GetDisplayMode();
    return IsLinearTrace(display) && display != DisplayMode::FullWave;
}

} // namespace

/// One gate, as he sees it on his specimen.
struct KnownChannel::GateLook {
    bool IsA = true;
    View Shown = {};
    double Surface = 0; ///< microseconds after the pulse
    Finding Echo = {};
    double Path = 0;   ///< of its peak
    double Sample = 0; ///< millimetres
    double Aside = 0;  ///< so far from the crest a half wave beside it may be measured

    double Flank() const { return Shown.PathOf(Shown.EchoReach()); } ///< so far before its peak
    double Tolerance() const { return 1.5 * Sample + 0.05 + Aside; }
};

/// How high an echo on the curve is at the place of the one in the gate, and to which height
/// time-corrected gain brings it; percent.
struct KnownChannel::CurveLook {
    double Here, Highest;
};

double KnownChannel::Read(const GateLook& look, ReadoutKind ofA, ReadoutKind ofB) const {
    const auto read = m_channel->FormatReadout(m_channel->CurrentAScan(), look.IsA ? ofA : ofB);
    return read ? double(read->Value) : -1;
}

Fault KnownChannel::FalseReadout(const GateLook& look, const char* what, double read,
                                 double right) const {
    QString name = QString("%1(%2)").arg(QLatin1String(what), look.IsA ? "A" : "B");
    if (Choice(Param::IEActive) == 1)
        name += " behind water";
    if (IsGateViewed(*m_channel, 0) || IsGateViewed(*m_channel, 1))
        name += " in a gate view";
    if (m_channel->GetDacMode() == DacMode::Dgs)
        name += " with DGS";
    return {name, QString("it reads %1, and %2 is right").arg(read).arg(right)};
}

View KnownChannel::CurrentView() const {
    const int pulse = Choice(Param::PulseWidth);
    return {.From = Real(Param::DisplayDelay),
            .To = 0,
            .Velocity = Real(Param::USVelocity),
            .PulseWidth = pulse < 2 ? 100.0 : 50.0 + 5 * (pulse - 2),
            .Gain = Real(Param::Gain)};
}

Finding KnownChannel::FindSurface(const Sight& sight) const {
    const Gate search{Shown(Param::IEStart), Shown(Param::IEEnd), Real(Param::IEThreshold)};
    View view = CurrentView();
    view.Gain = sight.Gain.value_or(view.Gain);
    const Finding echo = FirstIn(search, view, CSpecimen(sight.Plate, 1).Echoes(sight.Place));
    // What Reject takes away is no surface for newer hardware, nor a half wave that is too low.
    const double seen = ShowsHalfWaves(*m_channel) ? LowerHalfWave * echo.Height : echo.Height;
    const bool mayBeRejected = seen < 1.2 * Real(Param::Reject);
    return echo.What == Finding::Echo && mayBeRejected ? Finding() : echo;
}

std::optional<Fault> KnownChannel::CompareReadouts(const Sight& sight, int& compared) const {
    const CPulrec& channel = *m_channel;
    const auto isLookedAt = [&](Param param) { return channel.At(param).IsPeek(); };
    if (channel.Freeze == FreezeMode::Live && !channel.CurrentAScan().Evaluated)
        return Fault{"no A-scan", {}};
    if (channel.GetDisplayMode() == DisplayMode::Spectrum)
        return CompareFrequency(sight, compared);
    if ((channel.Freeze != FreezeMode::Live && sight.IsBlurred) ||
        !channel.CurrentAScan().Evaluated ||
        (channel.GetDisplayMode() != DisplayMode::FullWave && !ShowsHalfWaves(channel)) ||
        channel.GetDacMode() == DacMode::Recording || // then gate A's gain is the program's
        std::ranges::any_of(std::array{Param::DisplayDelay, Param::Range, Param::aStart},
                            isLookedAt))
        return {};
    View view = CurrentView();
    double surface = Real(Param::ProbeDelay);
    if (Choice(Param::IEActive) == 1) {
        const Finding echo = FindSurface(sight);
        if (echo.What == Finding::Nothing) {
            const auto depth =
                channel.FormatReadout(channel.CurrentAScan(), ReadoutKind::SoundPathA);
            if (depth && depth->Value >= 0)
                return Fault{"s(A) without a surface", QString("it reads %1").arg(depth->Text)};
        }
        if (echo.What != Finding::Echo)
            return {};
        surface = view.From = echo.Time;
    }
    view.To = view.From + view.TimeOf(Real(Param::Range));
    const auto inA = LookInto(true, view, surface, sight);
    const auto inB = LookInto(false, view, surface, sight);
    for (const auto& look : {inA, inB})
        if (look) {
            ++compared;
            if (auto fault = ComparePlace(*look))
                return fault;
            if (auto fault = CompareHeight(*look))
                return fault;
            if (auto fault = CompareAlarm(*look))
                return fault;
        }
    return inA && inB ? CompareBoth(*inA, *inB) : std::nullopt;
}

bool KnownChannel::HasOwnGain(bool gateA) const {
    return Choice(gateA ? Param::aSwitch : Param::bSwitch) != 0 &&
           Real(gateA ? OwnGainA : OwnGainB) != 0;
}

/// Nothing where he can't say what has to be read.
auto KnownChannel::LookInto(bool a, const View& screen, double surface, const Sight& sight) const
    -> std::optional<GateLook> {
    if (Choice(a ? Param::aSwitch : Param::bSwitch) == 0)
        return {};
    GateLook look{.IsA = a, .Shown = screen, .Surface = surface};
    View& view = look.Shown;
    const auto timeOf = [&](double path) { return surface + view.TimeOf(path); };
    const double start = Real(a ? Param::aStart : Param::bStart);
    const double end = start + Real(a ? Param::aWidth : Param::bWidth);
    Gate gate{timeOf(start), timeOf(end),
              std::abs(Real(a ? Param::aThreshold : Param::bThreshold))};
    double shownRange = Real(Param::Range);
    for (const int viewed : {0, 1})
        if (IsGateViewed(*m_channel, viewed)) {
            const double from = Real(viewed == 0 ? Param::aStart : Param::bStart);
            shownRange = Real(viewed == 0 ? Param::aWidth : Param::bWidth);
            view.From = timeOf(from);
            view.To = timeOf(from + shownRange);
        }
    if (HasOwnGain(a))
        view.Gain = Real(a ? Param::AGain : Param::BGain);
    const double other = Real(a ? Param::bStart : Param::aStart);
    const double otherEnd = other + Real(a ? Param::bWidth : Param::aWidth);
    if (HasOwnGain(!a) && timeOf(other) < gate.To + 1 && timeOf(otherEnd) > gate.From - 1)
        return {}; // the other gate's gain may reach into this one

    auto echoes = CSpecimen(sight.Plate, 1).Echoes(sight.Place);
    if (m_channel->GetDacMode() == DacMode::Tcg)
        for (CSpecimen::Echo& echo : echoes) {
            if (echo.Time < gate.From - 1 || echo.Time > gate.To + 1)
                continue;
            look.Echo.Time = echo.Time;
            const std::optional<CurveLook> curve = LookAtCurve(look);
            if (!curve)
                return {};
            echo.Level *= curve->Highest / curve->Here;
        }
    look.Echo = HighestIn(gate, view, echoes);
    if (ShowsHalfWaves(*m_channel)) {
        const bool isAlone = std::ranges::none_of(echoes, [&](const CSpecimen::Echo& echo) {
            return echo.Time > gate.From - 1 && echo.Time < gate.To + 1 &&
                   echo.Time != look.Echo.Time &&
                   view.HeightOf(echo) > LowerHalfWave * look.Echo.Height * 0.8;
        });
        const double stretch = 1000 * view.TimeOf(shownRange) / 400; // of a sample, nanoseconds
        if (!isAlone || stretch > view.PulseWidth / 2) // there the crest hides the one beside it
            return {};
        gate.Threshold /= LowerHalfWave * 0.85;
        look.Aside = view.PathOf(view.PulseWidth / 1000) * (Choice(Param::IEActive) == 1 ? 2 : 1);
    }
    if (Choice(Param::MeasMode) == 0) { // the flank of the first one
        const Finding first =
            FirstIn({std::max(gate.From, view.From), std::min(gate.To, view.To), gate.Threshold},
                    view, echoes);
        if (first.What != Finding::Echo || first.Time != look.Echo.Time)
            return {};
    }
    look.Path = view.PathOf(look.Echo.Time - surface);
    constexpr double AtBest = 1 / 80.0; // microseconds between two samples of the instrument
    look.Sample = std::max(shownRange / 400, view.PathOf(AtBest));
    const double seen = look.Echo.Height * (ShowsHalfWaves(*m_channel) ? LowerHalfWave : 1);
    const bool clear = look.Echo.What == Finding::Echo && Choice(Param::MeasMode) <= 1 &&
                       look.Echo.Height >= gate.Threshold && seen >= 1.2 * Real(Param::Reject);
    return clear ? std::optional(look) : std::nullopt;
}

std::optional<Fault> KnownChannel::ComparePlace(const GateLook& look) const {
    const bool atPeak = Choice(Param::MeasMode) == 1;
    const double path = Read(look, ReadoutKind::SoundPathA, ReadoutKind::SoundPathB) * Unit();
    const bool behindWater = Choice(Param::IEActive) == 1 && !IsGateViewed(*m_channel, 0) &&
                             !IsGateViewed(*m_channel, 1);
    const double right = look.Path, flank = behindWater ? 0 : look.Flank();
    const double tolerance = behindWater ? look.Sample + look.Aside + 0.01 : look.Tolerance();
    if (path < right - (atPeak ? 0 : flank) - tolerance || path > right + tolerance + flank)
        return FalseReadout(look, "s", path, right);
    const bool fromFlank = path > right + tolerance;
    if (fromFlank && atPeak) // a higher echo's flank lies further before its peak
        return FalseReadout(look, "from the surface's flank, s", path, right);
    const double time = Read(look, ReadoutKind::TimeA, ReadoutKind::TimeB);
    if (std::abs(look.Shown.PathOf(time) - path) > 0.01)
        return FalseReadout(look, "T", time, look.Shown.TimeOf(path));

    const double angle = Real(Param::Angle) * std::numbers::pi / 180;
    if (!look.IsA || !atPeak || angle <= 0 || Choice(Param::UseDiameter) != 0)
        return {};
    double depth = right * std::cos(angle);
    if (const double wall = Real(Param::Thickness); Choice(Param::UseThickness) != 0) {
        depth = std::fmod(depth, 2 * wall); // down and up again
        depth = depth > wall ? 2 * wall - depth : depth;
    }
    const double reads = Read(look, ReadoutKind::DepthA, ReadoutKind::DepthB) * Unit();
    if (std::abs(reads - depth) > tolerance)
        return FalseReadout(look, "t", reads, depth);
    const double along =
        Read(look, ReadoutKind::SurfaceDistanceA, ReadoutKind::SurfaceDistanceB) * Unit();
    if (std::abs(along - right * std::sin(angle)) > tolerance + flank)
        return FalseReadout(look, "a", along, right * std::sin(angle));
    return {};
}

/// It sounds for the echo, or where there is none.
std::optional<Fault> KnownChannel::CompareAlarm(const GateLook& look) const {
    const bool isOn = Choice(look.IsA ? Param::AlarmSwitchA : Param::AlarmSwitchB) != 0;
    const bool right = isOn && Choice(look.IsA ? Param::AlarmLogicA : Param::AlarmLogicB) == 0;
    const bool sounds = m_channel->IsGateAlarmActive(look.IsA ? 0 : 1);
    return sounds == right ? std::nullopt
                           : std::optional(FalseReadout(look, "the alarm", sounds, right));
}

/// From gate A to gate B, at equal gain.
std::optional<Fault> KnownChannel::CompareBoth(const GateLook& a, const GateLook& b) const {
    const auto read = [&](ReadoutKind kind) { return Read(a, kind, kind); };
    const double path = read(ReadoutKind::SoundPathBetween) * Unit();
    if (std::abs(path - (b.Path - a.Path)) > a.Tolerance() + b.Tolerance() + a.Flank())
        return FalseReadout(b, "from A to B, s", path, b.Path - a.Path);
    const double time = read(ReadoutKind::TimeBetween);
    if (std::abs(a.Shown.PathOf(time) - path) > 0.01)
        return FalseReadout(b, "from A to B, T", time, a.Shown.TimeOf(path));
    if (a.Aside > 0 || m_channel->GetDacMode() == DacMode::Tcg || Shown(StandardLevel) != 0 ||
        std::max(a.Echo.Height, b.Echo.Height) > 190)
        return {};
    const double level = read(ReadoutKind::LevelBetween);
    const double right = Decibels(b.Echo.Height / a.Echo.Height) - (b.Shown.Gain - a.Shown.Gain);
    const double noise = 3 / std::min(a.Echo.Height, b.Echo.Height);
    return std::abs(level - right) > 1 + Decibels(1 + noise)
               ? std::optional(FalseReadout(b, "from A to B, dV", level, right))
               : std::nullopt;
}

// --- Spectra

bool KnownChannel::SeesEcho(const Sight& sight) const {
    View view = CurrentView();
    view.From = Shown(Param::DisplayDelay);
    view.To = view.From + view.TimeOf(Shown(Param::Range) * Unit());
    constexpr double AboveNoise = 12; // percent
    const auto echoes = CSpecimen(sight.Plate, 1).Echoes(sight.Place);
    return std::ranges::any_of(echoes, [&](const CSpecimen::Echo& echo) {
        return echo.Time > view.From + view.EchoReach() && echo.Time < view.To - view.EchoReach() &&
               view.HeightOf(echo) > AboveNoise;
    });
}

/// The probe's own, whatever gate or window it is seen in.
std::optional<Fault> KnownChannel::CompareFrequency(const Sight& sight, int& compared) const {
    const CPulrec& channel = *m_channel;
    const SpectrumPeak peak = channel.FindPeakBetween(
        0, channel.GetTopFrequency(), channel.ComputeSpectrum(channel.CurrentAScan(), 190));
    const double right = 500 / CurrentView().PulseWidth;
    // Without a surface, nobody knows where the trace begins.
    const bool hasPlace = Choice(Param::IEActive) == 0 || FindSurface(sight).What == Finding::Echo;
    const bool isKnown =
        channel.Freeze == FreezeMode::Live ? hasPlace && SeesEcho(sight) : sight.KnowsPulse;
    if (!isKnown || right > 0.95 * double(channel.GetTopFrequency()))
        return {};
    ++compared;
    // Where one echo lies upon another's, both have their crests aside, and more so where the
    // display begins within the pulse itself.
    double near = Choice(Param::IEActive) == 0 && Real(Param::DisplayDelay) < 0.5 ? 1 : 0.6;
    // Two echoes give a row of crests, of which one lies up to half their distance aside.
    if (const auto depth = CSpecimen(sight.Plate, 1).InclusionDepth(sight.Place))
        near += sight.Plate.Velocity / 1000 / (4 * *depth);
    if (std::abs(double(peak.Frequency) - right) <= near)
        return {};
    return Fault{Choice(Param::IEActive) == 1 ? "the frequency behind water" : "the frequency",
                 QString("it reads %1, and %2 MHz is right").arg(peak.Frequency).arg(right)};
}

// --- Against his curve

/// It keeps its distance behind the interface echo. What the gate finds first after he made the
/// curve without it leaves it where it is: on its echoes, unless the water has changed.
void CurvePlace::Follow(const Finding& echo) {
    if (!Surface)
        return;
    if (echo.What == Finding::Doubtful)
        Surface.reset();
    else if (echo.What == Finding::Echo && !EchoBehind)
        EchoBehind = echo.Time - *Surface;
    else if (echo.What == Finding::Echo)
        Surface = echo.Time - *EchoBehind;
}

void KnownChannel::FollowSurface(const Sight& sight) {
    if (Choice(Param::IEActive) == 0 && Known.Curve && Known.Curve->WithoutGate)
        Known.Curve->Surface = Known.Curve->WithoutGate;
    if (Choice(Param::IEActive) == 0 || m_channel->Freeze != FreezeMode::Live)
        return;
    const Finding echo = FindSurface(sight);
    if (echo.What == Finding::Echo)
        Known.LastSurface = echo.Time;
    if (Known.Curve)
        Known.Curve->Follow(echo);
    if (Known.Dgs)
        Known.Dgs->Place.Follow(echo);
}

auto KnownChannel::LookAtCurve(const GateLook& look) const -> std::optional<CurveLook> {
    const auto raised = [&](double height, double decibels) {
        return height * std::pow(10, decibels / 20);
    };
    const double gain = look.Shown.Gain;
    if (Known.Slope) { // over any other curve, which waits
        const auto at = [&](double time) {
            const double path = look.Shown.PathOf(time - look.Surface);
            return raised(100,
                          gain - Known.Slope->Gain - 2 * path * Known.Slope->LossPerMillimetre);
        };
        return CurveLook{at(look.Echo.Time), at(look.Surface)};
    }
    const double curveGain = gain - Known.Raised;
    if (Known.Dgs) {
        const auto& [diagram, place, dgsGain, before] = *Known.Dgs;
        if (!place.Surface)
            return {};
        const double path =
            (look.Echo.Time - *place.Surface) * double(diagram.Data().SoundVelocity) / 2000;
        const std::optional<double> strength = diagram.StrengthAt(path);
        const double highest = raised(80, curveGain - dgsGain);
        return strength ? std::optional(CurveLook{*strength * highest, highest}) : std::nullopt;
    }
    if (!Known.Curve || !Known.Curve->Surface)
        return {};
    // Each echo of the back wall is lower by the same factor, and he has recorded three.
    constexpr double Factor = 0.62;
    const CSpecimen::Shape plate;
    const double depth = (look.Echo.Time - *Known.Curve->Surface) * plate.Velocity / 2000;
    const double place = std::clamp(depth / plate.Thickness - 1, 0.0, 2.0);
    const double before = std::floor(place);
    const double height = std::pow(Factor, before) * (1 - (1 - Factor) * (place - before));
    return CurveLook{raised(80 * height, curveGain - 30), raised(80, curveGain - 30)};
}

std::optional<Fault> KnownChannel::CompareHeight(const GateLook& look) const {
    // Away from the pulser screen the standard level brings each echo to its height, but those in
    // a gate with a gain of its own.
    if (Shown(StandardLevel) != 0 && !HasOwnGain(look.IsA) &&
        !(m_channel->CurrentAScan().GetProcParams().Fixed & PP_NO_STANDARD_LEVEL))
        return {};
    if (look.Aside > 0) // nor is it as high
        return {};
    const DacMode mode = m_channel->GetDacMode();
    const std::optional<CurveLook> curve = LookAtCurve(look);
    const double high = look.Echo.Height;
    const double height = Read(look, ReadoutKind::HeightA, ReadoutKind::HeightB);
    // The noise rises with the gain, which a diagram may set high.
    const double noise =
        look.Shown.HeightOf({.Level = 2 * CSpecimen::Shape().Noise * CSpecimen::BackWallLevel});
    // The steep beginning of a diagram's curve counts from the surface's flank.
    const double tolerance =
        (mode == DacMode::Tcg && Known.Dgs ? 0.8 : 0.5) + Decibels(1 + noise / high);
    if (high < 190 && !(std::abs(Decibels(height / high)) < tolerance))
        return FalseReadout(look, "H", height, high);
    const double over = Read(look, ReadoutKind::LevelA, ReadoutKind::LevelB);
    const double threshold = std::abs(Real(look.IsA ? Param::aThreshold : Param::bThreshold));
    if (std::abs(over - Decibels(height / threshold)) > 0.01)
        return FalseReadout(look, "dV", over, Decibels(height / threshold));
    if (!RatesAgainstCurve(mode) || !curve)
        return {};
    const double level = Read(look, ReadoutKind::CurveLevelA, ReadoutKind::CurveLevelB);
    const double known = Decibels(high / curve->Here);
    GateLook fromFlank = look; // a diagram's curve begins at the surface's flank
    const bool countsFromEcho =
        Choice(Param::IEActive) == 1 || (Known.Dgs && Known.LastSurface); // or did
    if (countsFromEcho && Known.Dgs && !Known.Slope) {
        fromFlank.Path += look.Flank();
        fromFlank.Echo.Time += look.Shown.EchoReach();
    }
    const double next = Decibels(high / LookAtCurve(fromFlank).value_or(*curve).Here);
    const double reach = 0.8 + Decibels(1 + noise / high);
    if (level < std::min(known, next) - reach || level > std::max(known, next) + reach)
        return FalseReadout(look, "dVC", level, known);
    return {};
}
