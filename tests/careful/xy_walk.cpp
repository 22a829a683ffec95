#include "careful/xy_walk.h"

#include "careful/strips_walk.h"

static CScanSample PatchIn(bool inches, bool overCurve) {
    CScanSample patch = HandPatch;
    if (inches)
        patch = {.Setup = CXYScanSettings{.ScanIdx = 0.16F,
                                          .BaseWidth = 4,
                                          .RegionWidth = 2.4,
                                          .ZeroLineOffset = -Edge},
                 .Imperial = true};
    std::get<CXYScanSettings>(patch.Setup).NormalizeToDAC = overCurve;
    return patch;
}

XyWalk::XyWalk(const LiveCase& live, bool overCurve)
    : ScanWalk("XY scan", PlatePatch(), live),
      m_desk(PatchIn(live.Imperial, overCurve), live.Generation),
      m_cell(live.Imperial ? 0.16 * 25.4 : 4) {
    m_alwaysAtFlank = m_mayViewGate = true;
    if (overCurve)
        RecordKnownCurve(GetActivePulrec(), live.Imperial ? 25.4 : 1);
    if (live.Imperial)
        m_desk.Order("base 101.6");
}

void XyWalk::Begin() {
    m_desk.Order("probe 50 300");
    m_desk.Open();
    WaitForSettings(); // the three seconds before a scan pass in no time here
    m_desk.WarmUp();
    m_place = {-1, 0};
    m_scanning = true;
}

/// Cell by cell, and from the end of a line to the next one.
std::vector<Leg> XyWalk::Move(double way) {
    constexpr int CellsInLine = 23, Lines = 14;
    std::vector<Leg> legs;
    for (double gone = 0; gone < std::abs(way) / 2; gone += m_cell) {
        if (++m_place.Row >= CellsInLine)
            m_place = {0, std::min(m_place.Column + 1, Lines - 1)};
        const double along = (m_place.Row + 0.5) * m_cell;
        const double across = (m_place.Column + 0.5) * m_cell;
        m_desk.PutProbe(along, Edge + across);
        legs.push_back({.From = along, .To = along, .Across = across});
    }
    return legs;
}

void XyWalk::End() {
    m_desk.PutProbe(50, 300);
    m_scanning = false;
}

bool XyWalk::Open(const QString& path) {
    JobContext job;
    m_opened = OpenCScan(CScanKind::XY, path, job).Data;
    return m_opened != nullptr;
}

std::vector<SeenPlace> XyWalk::LookAt(bool opened) {
    return PlacesOf(opened ? *m_opened : m_desk.Scan());
}

/// By the colour of the cell. Nothing at the ends of the scale.
static std::optional<double> HeightOf(const CScanData& scan, CScanCell cell) {
    const uint8_t level = scan.Volume().Strongest(cell);
    if (level == 0 || level >= LevelNoData)
        return {};
    const CColorRepresentation& colors = scan.Colors;
    const auto along = [part = level / double(LevelNoData)](float strongest, float weakest) {
        return std::lerp(double(strongest), double(weakest), part);
    };
    return 100 * (scan.Normalized ? std::pow(10, along(colors.MaxDBDAC, colors.MinDBDAC) / 20)
                                  : along(colors.MaxDB, colors.MinDB));
}

std::vector<SeenPlace> PlacesOf(const CScanData& scan) {
    const double cell = double(scan.Grid().RowSize);
    std::vector<SeenPlace> seen;
    for (int column = 0; column < scan.Grid().Columns; ++column)
        for (int row = 0; row < scan.Grid().Rows; ++row)
            seen.push_back({.Where = {.Along = (row + 0.5) * cell,
                                      .Across = (column + 0.5) * cell,
                                      .Reach = cell / 2,
                                      .WasPut = true},
                            .Depth = scan.Distance({row, column}),
                            .Height = HeightOf(scan, {row, column}),
                            .IsOverCurve = scan.Normalized});
    return seen;
}
