#include "careful/known_channel.h"

#include <cmath>

namespace {

using Kind = KnownSetting::Kind;

constexpr KnownSetting Settings[] = {
    {Param::Gain, "Gain"},
    {Param::Range, "Range", Kind::Length},
    {Param::USVelocity, "Velocity", Kind::Velocity},
    {Param::DisplayDelay, "DisplayDelay"},
    {Param::ProbeDelay, "ProbeDelay"},
    {Param::Reject, "Reject"},
    {Param::PulseWidth, "PulseWidth"},
    {Param::PulseShape, "PulseShape"},
    {Param::PulserMode, "PulserMode"},
    {Param::Damping, "Damping"},
    {Param::PRF, "PRF"},
    {Param::Filter, "Filter"},
    {Param::LowCut, "LowCut"},
    {Param::HighCut, "HighCut"},
    {Param::Display, "Display"},
    {Param::aSwitch, "aSwitch"},
    {Param::aStart, "aStart", Kind::Length},
    {Param::aWidth, "aWidth", Kind::Length},
    {Param::aThreshold, "aThreshold"},
    {Param::bSwitch, "bSwitch"},
    {Param::bStart, "bStart", Kind::Length},
    {Param::bWidth, "bWidth", Kind::Length},
    {Param::bThreshold, "bThreshold"},
    {Param::MeasValue, "MeasValue"},
    {Param::MeasMode, "MeasMode"},
    {Param::Angle, "Angle"},
    {Param::AlarmSwitchA, "AlarmSwitchA"},
    {Param::AlarmLogicA, "AlarmLogicA"},
    {Param::AlarmSwitchB, "AlarmSwitchB"},
    {Param::AlarmLogicB, "AlarmLogicB"},
    {Param::IEActive, "IEActive"},
    {Param::IEStart, "IEStart"},
    {Param::IEEnd, "IEEnd"},
    {Param::IEThreshold, "IEThreshold"},
    {Param::AGain, "AGain"},
    {Param::BGain, "BGain"},
    {OwnGainA, "OwnGainA"},
    {OwnGainB, "OwnGainB"},
    {PrfLock, "PrfLock"},
    {StandardLevel, "StandardLevel"},
    {LogarithmicTrace, "LogarithmicTrace"},
    {ViewedGate, "ViewedGate"},
    {SpectrumInDecibels, "SpectrumInDecibels"},
    {Param::Averaging, "Averaging"},
    {Param::FiringLevel, "FiringLevel"},
    {Param::Thickness, "Thickness", Kind::Length},
    {Param::Diameter, "Diameter", Kind::Length},
    {Param::UseThickness, "UseThickness"},
    {Param::UseDiameter, "UseDiameter"},
    {Param::DACMode, "DACMode"},
    {Param::DACPoints, "DACPoints"},
    {Param::DBMM, "DBMM", Kind::PerLength},
    {Param::Curve1, "Curve1"},
};

} // namespace

std::span<const KnownSetting> KnownSettings() {
    return Settings;
}

const KnownSetting* SettingCalled(const QString& name) {
    const auto found = std::ranges::find_if(
        Settings, [&](const KnownSetting& known) { return name == QLatin1String(known.Name); });
    return found == std::end(Settings) ? nullptr : found;
}

static int ViewedGateOf(const CPulrec& channel) {
    return IsGateViewed(channel, 0) ? 1 : IsGateViewed(channel, 1) ? 2 : 0;
}

float KnownChannel::Shown(Param param) const {
    const CPulrec& channel = *m_channel;
    return param == OwnGainA             ? channel.AGainOn
           : param == OwnGainB           ? channel.BGainOn
           : param == PrfLock            ? !channel.PrfEnabled
           : param == StandardLevel      ? channel.HasStandardLevel()
           : param == LogarithmicTrace   ? channel.LogSignalEnabled
           : param == ViewedGate         ? float(ViewedGateOf(channel))
           : param == SpectrumInDecibels ? channel.Spectrum.FFTLogNormalize
                                         : channel.GetParamFloat(param);
}

double KnownChannel::Real(Param param) const {
    const auto known = Known.Set.find(param);
    const float value = known != Known.Set.end() ? known->second : Shown(param);
    return double(value) * UnitOf(param);
}

double KnownChannel::UnitOf(Param param) const {
    const auto setting = std::ranges::find(Settings, param, &KnownSetting::Id);
    const Kind kind = setting == std::end(Settings) ? Kind::Plain : setting->What;
    return kind == Kind::Plain ? 1 : kind == Kind::PerLength ? 1 / Unit() : Unit();
}

// --- What he remembers

/// Whether a mode, a view or a limit shows something else there for a while.
bool KnownChannel::IsHidden(Param param) const {
    const CPulrec& channel = *m_channel;
    const bool followsEcho = Choice(Param::IEActive) == 1;
    const DisplayMode display = channel.GetDisplayMode();
    const bool viewsA = IsGateViewed(channel, 0), viewsB = IsGateViewed(channel, 1);
    if (param == PrfLock || param == SpectrumInDecibels)
        return false;
    if (param == LogarithmicTrace)
        return !IsLinearTrace(display);
    if (param == ViewedGate)
        return display == DisplayMode::Logarithmic;
    if (param == StandardLevel)
        return !channel.CanUseStandardLevel() || channel.GetDacMode() == DacMode::Recording;
    if (param == OwnGainA || param == OwnGainB)
        return !channel.CanUseGateGain(param == OwnGainA ? CPulrec::BitGateA : CPulrec::BitGateB);
    if (channel.At(param).IsPeek()) // he only looks
        return true;
    switch (param) {
    case Param::DisplayDelay:
        return followsEcho || viewsA || viewsB;
    case Param::ProbeDelay:
        return followsEcho;
    case Param::Range:
        return viewsA || viewsB;
    case Param::aStart:
        return viewsA && followsEcho;
    case Param::bStart:
        return viewsB && followsEcho;
    case Param::aSwitch:
    case Param::bSwitch:
        return display == DisplayMode::Logarithmic;
    case Param::Reject:
        return display == DisplayMode::Logarithmic || display == DisplayMode::RF;
    case Param::MeasValue:
        if (Choice(Param::aSwitch) == 0) // all that he chooses is measured there
            return true;
        // Unless gate A was off at that time.
        if (const float own = channel.At(param).OwnValue();
            Choice(Param::bSwitch) == 0 && own >= float(ValueOf(ReadoutKind::TimeB)) &&
            own != float(ValueOf(ReadoutKind::CurveLevelA)))
            return true;
        if (channel.At(param).OwnValue() >= float(ValueOf(ReadoutKind::CurveLevelA)) &&
            !RatesAgainstCurve(channel.GetDacMode()))
            return true;
        [[fallthrough]];
    case Param::MeasMode:
        return display == DisplayMode::Logarithmic || channel.GetDacMode() == DacMode::Recording;
    case Param::AGain:
        return !channel.AGainOn || IsHidden(OwnGainA);
    case Param::BGain:
        return !channel.BGainOn || IsHidden(OwnGainB);
    case Param::Curve1:
        return !RatesAgainstCurve(channel.GetDacMode()) || display == DisplayMode::RF;
    case Param::UseThickness:
        return Choice(Param::UseDiameter) != 0;
    case Param::PulseShape:
        return Choice(Param::PulseWidth) < 2; // a spike has none
    case Param::PulseWidth: { // without a shape it is shorter, until it has one again
        const int longest = Choice(Param::PulseShape) == 0  ? 112
                            : CurrentInstrument().IsType9() ? 1991
                                                            : 191;
        return Known.Set.contains(param) ? Real(param) > longest : Choice(param) == longest;
    }
    case Param::LowCut:
    case Param::HighCut: { // each ends where the other begins, or where the instrument does
        const auto [lowest, highest] =
            CurrentInstrument().IsType9() ? std::pair(0.0, 10.0) : std::pair(0.1, 20.0);
        const float limit = CurrentInstrument().IsType9() ? 10 : 0.1F;
        if (!Known.Set.contains(param) && Shown(param) == limit)
            return true; // who knows whether it was beyond?
        return Real(Param::LowCut) > Real(Param::HighCut) - 0.15 || Real(Param::LowCut) < lowest ||
               Real(Param::HighCut) > highest;
    }
    case Param::Thickness:
        return Choice(Param::UseDiameter) != 0 &&
               Real(Param::Thickness) > Real(Param::Diameter) / 2;
    case Param::IEStart:
    case Param::IEEnd: { // nowhere to be seen, or cut to a display that is shorter
        if (!followsEcho && !channel.IEGateDisplayed)
            return true;
        const double search = Real(Param::IEEnd) - Real(Param::IEStart);
        return search > Real(Param::Range) * 2000 / Real(Param::USVelocity) - 0.02;
    }
    default:
        return false;
    }
}

void KnownChannel::Note(Param param, float value) {
    Known.Set[param] = value;
    Known.Hidden.erase(param);
}

void KnownChannel::ReadAnew() {
    Known = {};
    LearnWhatAppears();
}

void KnownChannel::LearnWhatAppears() {
    for (const KnownSetting& setting : Settings) {
        if (!IsHidden(setting.Id)) {
            Known.Set.insert({setting.Id, Shown(setting.Id)});
            Known.Hidden.erase(setting.Id);
        } else if (const auto hidden = Known.Hidden.find(setting.Id);
                   hidden != Known.Hidden.end()) {
            hidden->second.InItsPlace = Shown(setting.Id);
        }
    }
}

void KnownChannel::KeepDiagramAsCurve() {
    Note(Param::DACMode);
    Note(ViewedGate); // the interface gate, which comes back, ends it
    const auto& before = Known.Dgs->Before->Set;
    for (const Param param : {Param::IEActive, OwnGainA, OwnGainB, Param::AGain, Param::BGain}) {
        Known.Set.erase(param);
        if (before.contains(param))
            Note(param, before.at(param));
    }
    for (const Param gate : {Param::aSwitch, Param::bSwitch})
        if (before.contains(gate) && before.at(gate) != 0)
            Note(gate, 1);
    if (before.contains(Param::IEActive) && before.at(Param::IEActive) != 0) {
        for (const Param delay : {Param::DisplayDelay, Param::ProbeDelay}) { // behind the echo's
            Known.Set.erase(delay);
            if (before.contains(delay))
                Note(delay, before.at(delay));
        }
    }
    Known.Dgs->Before.reset();
}

/// Also while something else is shown in its place.
static bool IsHeldByFile(Param param) {
    switch (param) {
    case Param::MeasValue:
    case Param::MeasMode:
    case Param::AGain:
    case Param::BGain:
    case Param::IEStart:
    case Param::IEEnd:
    case Param::Thickness:
    case Param::UseThickness:
        return true;
    default:
        return false;
    }
}

Notes KnownChannel::NotesForFile() const {
    Notes notes = Known;
    if (notes.Slope) // without the curve behind it moving
        notes.Lock.reset();
    if (Choice(Param::IEActive) == 1) // it has the surface that is shown
        notes.LastSurface = double(Shown(Param::ProbeDelay));
    for (const KnownSetting& setting : Settings)
        if (const auto set = notes.Set.find(setting.Id);
            set != notes.Set.end() && IsHidden(setting.Id) && !IsHeldByFile(setting.Id)) {
            notes.Hidden[setting.Id] = {set->second, Shown(setting.Id)};
            notes.Set.erase(set);
        }
    return notes;
}

// --- What he sees

std::optional<Fault> KnownChannel::CompareSettings(const QString& after) const {
    if (Shown(Param::LowCut) >= Shown(Param::HighCut))
        return Fault{QString("LowCut above HighCut after %1").arg(after),
                     QString("%1 and %2").arg(Shown(Param::LowCut)).arg(Shown(Param::HighCut))};
    for (const KnownSetting& setting : Settings) {
        if (IsHidden(setting.Id))
            continue;
        const float shown = Shown(setting.Id);
        const auto is = [shown](float value) { return std::abs(shown - value) <= 0.002F; };
        const auto set = Known.Set.find(setting.Id);
        const auto hidden = Known.Hidden.find(setting.Id);
        // The latest echo of the surface may have come in this step, or none.
        const bool isDelay = setting.Id == Param::DisplayDelay || setting.Id == Param::ProbeDelay;
        const bool isEcho =
            isDelay &&
            ((shown >= Shown(Param::IEStart) - 0.1F && shown <= Shown(Param::IEEnd) + 0.1F) ||
             std::abs(shown - Known.LastSurface.value_or(-1)) < 0.4);
        QString right;
        if (set != Known.Set.end() && !is(set->second))
            right = QString::number(set->second);
        else if (hidden != Known.Hidden.end() && !is(hidden->second.Before) &&
                 !is(hidden->second.InItsPlace) && !isEcho)
            right = QString("%1 or %2").arg(hidden->second.Before).arg(hidden->second.InItsPlace);
        if (!right.isEmpty())
            return Fault{QString("%1 after %2").arg(QLatin1String(setting.Name), after),
                         QString("it was %1, and is %2").arg(right).arg(shown)};
    }
    return {};
}
