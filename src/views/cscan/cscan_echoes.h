#pragma once

#include "tools/scan_palette.h"

#include <optional>
#include <span>

// The arithmetic of a C-scan: echoes in an A-scan's ordinates, and their levels.

struct EchoItem {
    int Start, Peak; ///< samples
    float Amplitude; ///< of the peak, as a rectified display would show it
};
inline constexpr size_t MostEchoes = 100;

struct EchoSearch {
    int First = 0, End = 0; ///< the samples to look at
    int Threshold = 0;      ///< percent; with RF a negative one looks below the zero line
    bool RF = false;
};
/// Each stretch above the threshold, as many as there is room for. Gives how many there are.
size_t FindEchoes(std::span<const float> ordinates, const EchoSearch& search,
                  std::span<EchoItem> echoes);
/// The first of the highest samples, whatever the threshold is.
std::optional<EchoItem> FindPeak(std::span<const float> ordinates, const EchoSearch& search);

/// Spreads a window of amplitudes over the levels, in the same way for every kind of scan.
class LevelScale {
public:
    explicit LevelScale(const CColorRepresentation& colors);

    /// From 0 at the window's lower end to Top at its upper one, and beyond.
    double Height(double amplitude) const { return std::max((amplitude - m_low) * m_slope, 0.0); }
    /// The height of an amplitude in parts of the DAC curve's.
    double HeightOnCurve(double ratio) const;

    /// 0 to LevelNoData.
    uint8_t EchoLevel(double height) const;
    uint8_t AttenuationLevel(double height) const;
    /// Never LevelNoData: a floor map shows where the beam has been.
    uint8_t FloorLevel(double height) const { return std::min(EchoLevel(height), LevelWeakest); }

private:
    static constexpr double Top = 664; ///< the ordinate of 130 %
    double m_low, m_slope, m_lowDb, m_slopeDb;
};
