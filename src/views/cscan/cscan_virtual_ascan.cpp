#include "views/cscan/cscan_virtual_ascan.h"

#include "views/cscan/cscan_data.h"
#include "views/cscan/cscan_file_pixels.h"

#include <QtMath>

namespace {

/// A line in the pixels in which its angle counts.
struct LineInPixels {
    LineInPixels(const CScanData& data, const VirtualAScanLine& line) : Plan(data) {
        const double angle = line.Stage == VirtualAScanLine::Stages::Angled
                                 ? qDegreesToRadians(double(line.Angle))
                                 : 0;
        Start = Plan.Length.ToPixels(line.Start);
        Right = std::sin(angle);
        Up = std::max(std::cos(angle), 1e-9);
        Steps = Plan.Width.Pixels / Up;
        if (Right != 0)
            Steps = std::min(Steps, ((Right > 0 ? Plan.Length.Pixels : 0) - Start) / Right);
    }
    CScanPlace At(double step) const {
        return {Plan.Length.ToMillimetres(Start + step * Right),
                Plan.Width.ToMillimetres(Plan.Width.Pixels - step * Up)};
    }

    CScanFilePixels Plan;
    double Start, Right, Up;
    double Steps; ///< of one pixel, until it leaves the map
};

} // namespace

CScanPlace VirtualLineEnd(const CScanData& data, const VirtualAScanLine& line) {
    const LineInPixels pixels(data, line);
    return pixels.At(pixels.Steps);
}

double VirtualLineAngle(const CScanData& data, const VirtualAScanLine& line) {
    const LineInPixels pixels(data, line);
    return qRadiansToDegrees(std::atan2(pixels.Plan.Length.ToMillimetres(pixels.Right),
                                        pixels.Plan.Width.ToMillimetres(pixels.Up)));
}

VirtualAScanLine VirtualLineThrough(const CScanData& data, int start, CScanPlace through) {
    const CScanFilePixels plan(data);
    const double bottom = data.Grid().WidthExtent;
    const double angle = std::atan2(plan.Length.ToPixels(through.Length - start),
                                    std::max(plan.Width.ToPixels(bottom - through.Width), 0.0));
    VirtualAScanLine line{.Start = start,
                          .Angle = float(qRadiansToDegrees(angle)),
                          .Stage = VirtualAScanLine::Stages::Angled,
                          .Visible = true};
    const CScanPlace end = VirtualLineEnd(data, line);
    line.Length = float(std::hypot(end.Length - start, bottom - end.Width));
    return line;
}

std::vector<int16_t> BuildVirtualAScan(const CScanData& data) {
    if (!data.IsFloorMap() || !data.View.Line.Visible)
        return {};
    const CScanGrid& grid = data.Grid();
    const LineInPixels line(data, data.View.Line);
    // A step may pass several cells; an echo in any of them is shown.
    const double cellsPerStep = std::max(double(grid.Columns) / line.Plan.Width.Pixels,
                                         double(grid.Rows) / line.Plan.Length.Pixels);
    const int looks = int(std::ceil(cellsPerStep));
    std::vector<int16_t> samples(size_t(std::max(line.Steps + 1e-6, 0.0)));
    for (size_t i = 0; i < samples.size(); ++i)
        for (int look = 0; look < looks; ++look) {
            const CScanCell cell = grid.CellAt(line.At(double(i) + (look + 0.5) / looks));
            samples[i] = std::max(samples[i], data.Layers().Highest[grid.IndexOf(cell)]);
        }
    return samples;
}
