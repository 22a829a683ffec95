#pragma once

#include "signal/gain_zone.h"
#include "signal/geometry.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

// The parts of a channel's state, by concern. Plain data: CPulrec keeps them true.

/// Where a gate lies in the display; positions are fractions of the displayed range.
struct GateRecord {
    bool On = false;
    float Start = 0;
    float Width = 0;
    int16_t Threshold = 0; ///< percent of screen height; negative below the zero line in RF
};

/// One point of a DAC curve, 24 bytes in files.
struct DacPoint {
    float Time = 0;          ///< microseconds from the pulse; CPulrec::TimeOf tells the present one
    float Gain = 0;          ///< dB at which it was recorded; dB/mm points: -DBMM
    int32_t SampleLevel = 0; ///< the decoded sample of the echo
    int16_t Level = 0;       ///< level x 511 of dB/mm and DGS points
    float Amplitude = 0;     ///< fraction of screen height
    float Offset = 0;        ///< dB, the curve offset when the amplitude was computed
};

inline constexpr int MaxDacPoints = 40;
inline constexpr int CurveWidth = 400; ///< points of a curve over the display

/// Whether an attenuation in dB/mm or dB/in makes the curve. Less than a thousandth is none.
constexpr bool MakesCurve(float attenuation) {
    return attenuation > 0.0009F;
}

/// The factors that leave every echo as it is.
constexpr std::array<float, CurveWidth> WithoutTcg() {
    std::array<float, CurveWidth> factors{};
    factors.fill(1);
    return factors;
}

/// What a curve knows of the surface that its echoes lay behind. Its points have the times of their
/// place without the interface gate; while that is on, they keep their distance behind its echo.
struct CurveAnchor {
    /// Microseconds, on the scale of those times; the gate has seen none yet.
    std::optional<float> Surface = {};
    /// Then the curve stands where it was recorded whenever the gate is off. Another one stays
    /// behind the last echo that the gate has seen.
    bool MadeWithoutGate = true;
    /// Microseconds from its flank to its crest, where curves in dB/mm begin.
    std::optional<double> Crest = {};
    /// So many new A-scans have still to confirm that: it may come from one of other settings.
    int Unconfirmed = 0;
};

/// DAC, TCG and DGS curves.
struct CurveState {
    std::array<std::array<DacPoint, MaxDacPoints>, 3> DacPoints{}; ///< the last two: DGS only
    CurveAnchor Anchor;
    std::array<std::array<float, CurveWidth>, 3> DacTable{};
    std::array<float, CurveWidth> TcgTable = WithoutTcg();
    /// The echoes' points while dB/mm make the curve; they come back after it.
    std::vector<DacPoint> RecordedPoints;
    float DacOffset = 0; ///< dB; of a curve in dB/mm: its level at depth 0
    /// Of a dB/mm curve: the gain at which it has that offset. Nothing: the present one.
    std::optional<float> DacOffsetGain;
    float DacThreshold = -1; ///< gate threshold relative to the curve in dB, -1 off
    bool DACLock = false;
    float DACLockOriginalGain = 0, DACLockOffsetGain = 0;
    bool DacTcgSwitchOnly = false;
    /// The operator has chosen what is measured while points are recorded.
    bool HasOwnReadout = false;
};

enum class ViewedGate { None, A, B };

/// Gate views: the display shows just one gate.
struct GateViewState {
    /// The display has its range from the request on, whether that is ever confirmed or not.
    ViewedGate Gate = ViewedGate::None;
    bool InForce = false; ///< the instrument has confirmed it, or the view is of a file
    /// Whose view comes back after the logarithmic display, which has no gates, or after a look at
    /// the DGS panel.
    ViewedGate RestingGate = ViewedGate::None;
    float GVIEOffset = -1; ///< microseconds from the interface echo to the gate

    bool ShowsA() const { return Gate == ViewedGate::A; }
    bool ShowsB() const { return Gate == ViewedGate::B; }
    bool ShowsGate() const { return Gate != ViewedGate::None; }
};

/// The spectrum of the current A-scan and how it is made.
struct SpectrumState {
    std::vector<int16_t> FFT;
    int32_t FFTAPC = 0; ///< sample count it was computed from
    bool FFTLogNormalize = false;
    int32_t FFTLogDB = -40;
};

/// One marker on the spectrum; -1 where there is none.
struct FftMarker {
    float Frequency = -1; ///< MHz
    int16_t Column = -1;
    int16_t Row = -1; ///< 199 minus the amplitude
};
/// How markers measure, by those that are set; the number stands in the settings store. The third
/// one is a peak, the others are the edges of its band then.
constexpr int FftMeasureOf(bool first, bool second, bool third) {
    enum { Nothing = -1, Peak, Single, Difference, Band };
    return third ? (first || second ? Band : Peak) : second ? Difference : first ? Single : Nothing;
}

/// A position on earth as it stands in files.
struct GpsPosition {
    double Time = 0;                    ///< UTC, hhmmss.ss read as a number
    double Latitude = 0, Longitude = 0; ///< degrees; south and west are negative
    double Altitude = 0;
    uint8_t FixQuality = 0; ///< 0 without a fix
    int16_t Satellites = 0;
    double Hdop = 0; ///< horizontal dilution of precision
};
