#pragma once

#include "views/cscan/cscan_data.h"

#include <QImage>

// The pictures of a C-scan as its View asks for them, never flipped. They are made whenever they
// are drawn, from the volume and for no more pixels than are in sight; nothing is evaluated.

/// What the plan view shows of single cells.
class PlanLevels {
public:
    explicit PlanLevels(const CScanData& data);
    /// The strongest level, or that of the depth slice.
    uint8_t Amplitude(CScanCell cell) const;
    /// The first echo's depth, spread over the levels.
    uint8_t Distance(CScanCell cell) const;

private:
    const CScanVolume& m_volume;
    const uint8_t* m_secondVolume;
    int m_slice = -1;
    std::vector<uint8_t> m_levelOfSample;
};

/// The 256 colours of amplitudes.
ColorTable AmplitudeColors(const CScanData& data, bool withCut = true);
/// These pixels of the plan that the two axes span.
QImage PlanPicture(const CScanData& data, const CScanAxis& length, const CScanAxis& width,
                   const QRect& pixels);

/// What the side view shows of some rows, or the end view of some columns, through the depth.
class DepthProfile {
public:
    enum class Of { Rows, Columns };
    DepthProfile(const CScanData& data, Of direction, CScanAxis::Range cells);

    /// The entry of SectionColors for a pixel that shows these slices and ends at this depth.
    uint8_t Entry(CScanAxis::Range slices, double depth) const;
    /// That of these slices which holds the strongest echo, if any holds one.
    std::optional<int> StrongestOf(CScanAxis::Range slices) const;

private:
    std::vector<uint8_t> m_levels;
    bool m_mask, m_recorded = false;
    double m_echoDepth = 0;
};
ColorTable SectionColors(const CScanData& data);
/// So many pixels of an axis from `first` on. Rows run to the right and their depth downwards;
/// columns run downwards and their depth to the left.
QImage SectionPicture(const CScanData& data, DepthProfile::Of direction, const CScanAxis& along,
                      int first, int count, const CScanAxis& depth);
