#pragma once

#include "views/cscan/cscan_data.h"

/// Where a probe is, in millimetres: X across the scan as the scanner counts it, Y along it.
struct ProbePosition {
    double X = 0, Y = 0;
    int Angle = 0; ///< degrees; only a floor map's swivelling probe has one
    bool operator==(const ProbePosition&) const = default;
};

/// How far a floor map's probe is from the zero line, in the direction of its beam.
double BeyondZeroLine(const CFloorMapSettings& setup, const ProbePosition& position);

/// The probe of a running scan, as its picture shows it.
struct CScanProbe {
    ProbePosition Position;
    bool Outside = false;
};

/// Finds the record for each A-scan of a running scan, and adds it there. One for each scan.
class CScanPlacement {
public:
    explicit CScanPlacement(CScanData& data) : m_data(data) {}

    enum class Placed { Yes, Unseen, Outside, Unfit, NoMemory };
    Placed AddAScan(const ProbePosition& position, const TraceRecord& traces);
    /// The next A-scan stands only for its own cell.
    void BreakWay() { m_last.reset(); }

    /// Nothing outside the area.
    std::optional<CScanRecord> RecordAt(const ProbePosition& position) const;

private:
    CScanRecord FillGap(const CScanRecord& place);

    CScanData& m_data;
    std::optional<CScanRecord> m_last; ///< of a motorised scan
};
