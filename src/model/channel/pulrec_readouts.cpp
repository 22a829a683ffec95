#include "foundation/language.h"
#include "foundation/round.h"
#include "model/channel/echo_point.h"
#include "model/channel/pulrec.h"
#include "model/echo_curve.h"
#include "model/echo_path.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

namespace {

enum class Quantity { None, Time, SoundPath, Depth, SurfaceDistance, Level, Height, CurveLevel };
enum class Place { GateA, GateB, Between }; ///< Between: what gate B has more than gate A

/// The readouts in the order of ReadoutKind.
constexpr struct {
    Quantity What;
    Place Where;
} Readouts[] = {
    {Quantity::None, Place::GateA},
    {Quantity::Time, Place::GateA},
    {Quantity::SoundPath, Place::GateA},
    {Quantity::Depth, Place::GateA},
    {Quantity::SurfaceDistance, Place::GateA},
    {Quantity::Level, Place::GateA},
    {Quantity::Height, Place::GateA},
    {Quantity::Time, Place::GateB},
    {Quantity::SoundPath, Place::GateB},
    {Quantity::Depth, Place::GateB},
    {Quantity::SurfaceDistance, Place::GateB},
    {Quantity::Level, Place::GateB},
    {Quantity::Height, Place::GateB},
    {Quantity::Time, Place::Between},
    {Quantity::SoundPath, Place::Between},
    {Quantity::Depth, Place::Between},
    {Quantity::SurfaceDistance, Place::Between},
    {Quantity::Level, Place::Between},
    {Quantity::CurveLevel, Place::GateA},
    {Quantity::CurveLevel, Place::GateB},
};

bool IsFound(float position) {
    return position > -0.001F;
}

/// Nothing for an echo or a reference without height: it has no level.
std::optional<double> Decibels(double ratio) {
    if (!(ratio > 0) || std::isinf(ratio))
        return std::nullopt;
    return 20 * std::log10(ratio);
}

/// Takes measurements from one evaluated A-scan. Nothing where no echo was found.
class Measurement {
public:
    Measurement(const CPulrec& channel, const CAScan& scan)
        : m_channel(channel), m_scan(scan), m_window(channel.GetDisplayWindow()), m_path(channel) {}

    std::optional<double> Take(Quantity what, Place where) const {
        if (where == Place::Between)
            return what == Quantity::Level ? LevelDifference() : Difference(what);
        const bool inGateA = where == Place::GateA;
        const CAScanGateResult& gate = inGateA ? m_scan.GateA : m_scan.GateB;
        const GateRecord settings = inGateA ? m_channel.GateA() : m_channel.GateB();
        switch (what) {
        case Quantity::None:
            return 0;
        case Quantity::Level:
        case Quantity::Height:
        case Quantity::CurveLevel: {
            const auto echo = Amplitude(gate);
            return echo ? Height(what, *echo, settings.Threshold) : std::nullopt;
        }
        default: {
            const auto time = TimeOfFlight(gate);
            return time ? std::optional(AfterTime(what, std::max(*time, 0.0))) : std::nullopt;
        }
        }
    }

    /// The rating of a weld's indication by its echo: its level below the reference, less 2 dB for
    /// each inch of sound path behind the first.
    std::optional<Readout> RateIndication() const {
        constexpr float Saturated = 2, Reference = 0.63F;
        const CAScanGateResult& gate = m_scan.GateA;
        const auto echo = Amplitude(gate);
        if (!echo)
            return std::nullopt;
        const auto place = echo->Amp < Saturated ? EchoPoint::Peak : EchoPoint::Flank;
        const auto time = TimeOfFlight(gate, place);
        if (!time)
            return std::nullopt;
        if (echo->Amp >= Saturated)
            return Readout{1000, QStringLiteral("> 200%")};
        const bool metric = !m_channel.InInches();
        const double inches = std::max(m_window.PathOfTime(*time), 0.0) / (metric ? 25.4 : 1.0);
        if (metric && inches <= 1 && echo->Amp <= -0.0001F)
            return Readout{-1, QStringLiteral("< Threshold")};
        const auto level = Decibels(echo->Amp / Reference);
        if (!level)
            return std::nullopt;
        double rating = -*level - 2 * std::max(inches - 1, 0.0);
        if (rating > -0.05 && rating < 0)
            rating = 0;
        return Readout{float(rating), QString::number(rating, 'f', 1) + u' '};
    }

private:
    std::optional<EchoPointValues> Amplitude(const CAScanGateResult& gate) const {
        const EchoPointValues echo = At(gate, MeasuringPoint(m_channel.GetMeasMode(), true));
        return gate.Active && IsFound(echo.Pos) ? std::optional(echo) : std::nullopt;
    }

    std::optional<double> Height(Quantity what, const EchoPointValues& echo, int threshold) const {
        if (what == Quantity::Height)
            return std::abs(echo.Amp) * 100.0;
        if (what == Quantity::Level)
            return Decibels(echo.Amp * 100.0 / threshold);
        return EchoCurve(m_channel).LevelOf(echo, m_scan);
    }

    /// Microseconds from the surface of the test piece.
    std::optional<double> TimeOfFlight(const CAScanGateResult& gate, EchoPoint point) const {
        return m_path.Time(m_scan, gate, point);
    }
    /// Of a silent gate the first sample is the highest, and no echo.
    std::optional<double> TimeOfFlight(const CAScanGateResult& gate) const {
        constexpr float Silence = float(SilentOrdinate - MiddleOrdinate) / RfFullHeight;
        if (std::abs(gate.PeakAmp) <= Silence)
            return std::nullopt;
        return TimeOfFlight(gate, MeasuringPoint(m_channel.GetMeasMode(), false));
    }

    double AfterTime(Quantity what, double time) const {
        const double path = m_window.PathOfTime(time);
        switch (what) {
        case Quantity::SoundPath:
            return path;
        case Quantity::Depth:
            return m_channel.GetDepth(float(path));
        case Quantity::SurfaceDistance:
            return m_channel.GetSurfaceDistance(float(path));
        default:
            return time;
        }
    }

    std::optional<double> Difference(Quantity what) const {
        const auto a = TimeOfFlight(m_scan.GateA), b = TimeOfFlight(m_scan.GateB);
        if (!a || !b)
            return std::nullopt;
        return AfterTime(what, *b) - AfterTime(what, *a);
    }

    /// As if both gates were shown with the same gain.
    std::optional<double> LevelDifference() const {
        const auto a = Amplitude(m_scan.GateA), b = Amplitude(m_scan.GateB);
        auto level = a && b ? Decibels(std::abs(double(b->Amp) / a->Amp)) : std::nullopt;
        if (level) {
            const EchoCurve curve(m_channel);
            *level -= curve.RaiseOf(*b, m_scan) - curve.RaiseOf(*a, m_scan);
        }
        return level;
    }

    const CPulrec& m_channel;
    const CAScan& m_scan;
    const DisplayWindow m_window;
    const EchoPath m_path;
};

QString WithUnit(double value, int decimals, Text unitText) {
    const bool zero = std::abs(value) < 0.5 * std::pow(10, -decimals); // it has no sign
    return QString::number(zero ? 0 : value, 'f', decimals) + u' ' + LangText(unitText);
}

QString FormatValue(const CPulrec& channel, Quantity what, double value) {
    switch (what) {
    case Quantity::None:
        return {};
    case Quantity::Time:
        return WithUnit(value, channel.GetTOFAccuracy() ? 3 : 2, Text::Microsecond);
    case Quantity::SoundPath:
    case Quantity::Depth:
    case Quantity::SurfaceDistance:
        return channel.FormatLength(float(value));
    case Quantity::Height:
        return QString::number(value, 'f', 1) + u'%';
    case Quantity::Level:
    case Quantity::CurveLevel:
        break;
    }
    return WithUnit(value, 1, Text::Decibel);
}

} // namespace

std::optional<Readout> CPulrec::FormatReadout(const CAScan& scan,
                                              std::optional<ReadoutKind> kind) const {
    const auto index = size_t(kind.value_or(GetReadoutKind()));
    const bool rating = !kind && GetReadoutKind() == ReadoutKind::Aws;
    if (!scan.Evaluated || (index >= std::size(Readouts) && !rating))
        return std::nullopt;

    const Readout invalid{-1, LangText(Text::NoReading)};
    const Measurement measurement(*this, scan);
    if (rating)
        return measurement.RateIndication().value_or(invalid);
    const auto [what, where] = Readouts[index];
    const auto value = measurement.Take(what, where);
    return value ? Readout{float(*value), FormatValue(*this, what, *value)} : invalid;
}

std::array<QString, 8> CPulrec::ReadoutTexts() const {
    // Level and sound path, and where they mean something depth and surface distance.
    using enum ReadoutKind;
    constexpr ReadoutKind Shown[2][4] = {{LevelA, SoundPathA, DepthA, SurfaceDistanceA},
                                         {LevelB, SoundPathB, DepthB, SurfaceDistanceB}};
    const bool angled = GetParamInt(Param::Angle) > 0;
    std::array<QString, 8> texts;
    for (size_t i = 0; i < texts.size(); ++i) {
        const bool on = GetParamInt(i < 4 ? Param::aSwitch : Param::bSwitch) != 0;
        const auto readout = on && (angled || i % 4 < 2)
                                 ? FormatReadout(CurrentAScan(), Shown[i / 4][i % 4])
                                 : std::nullopt;
        texts[i] = readout ? readout->Text : QString();
    }
    return texts;
}

QString CPulrec::FormatLength(float length) const {
    const int decimals = InInches() ? 3 : GetParamFloat(Param::Range) < 20 ? 2 : 1;
    return WithUnit(length, decimals, InInches() ? Text::Inch : Text::Millimetre);
}

bool CPulrec::CanRecordDacPoint() const {
    return !Recorded && GetDacMode() == DacMode::Recording && GetParamInt(Param::aSwitch) == 1 &&
           !HasDbmm() && IsGateAVisible();
}
