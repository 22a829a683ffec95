#include "views/cscan/cscan_view_blocks.h"

#include "foundation/persistence.h"
#include "views/cscan/cscan_file_pixels.h"

#include <cmath>

namespace {

constexpr int16_t BlockVersion = 1, Padding = 0;
constexpr float UnknownGain = std::numeric_limits<float>::lowest();
constexpr int MarkTop = 19; ///< the mark's line counts from the control's top, not the plan's

void WriteFlag(FileWriter& file, bool flag) {
    file.Write(int32_t(flag));
}

bool ReadFlag(FileReader& file) {
    return file.Read<int32_t>() != 0;
}

float ReadNumber(FileReader& file) {
    const auto value = file.Read<float>();
    if (!std::isfinite(value))
        throw FormatSizeManagerException("A value that is no number");
    return value;
}

template <class T>
T ReadUpTo(FileReader& file, T last) {
    const auto value = file.Read<int16_t>();
    if (value < 0 || value > int(last))
        throw FormatSizeManagerException("A choice that there is not");
    return T(value);
}

void ReadBlockVersion(FileReader& file) {
    if (file.Read<int16_t>() != BlockVersion)
        throw FormatSizeManagerException("A block of an unknown version");
}

// --- What both kinds of view block have

size_t StoredCursors(const CScanData& data) {
    return data.IsFloorMap() ? 4 : 6;
}

void WriteCursors(FileWriter& file, const CScanData& data) {
    for (const CScanMeasureItem& item : std::span(data.View.Cursors).first(StoredCursors(data))) {
        WriteFlag(file, item.On);
        file.Write(item.Value);
    }
}

void ReadCursors(FileReader& file, CScanData& data) {
    const CScanGrid& grid = data.Grid();
    const auto deepest = float(data.DepthOfSample(data.SampleCount() - 1)); // beyond the gate, too
    const std::pair<float, float> limits[] = {
        {0, grid.LengthExtent}, {0, grid.WidthExtent}, {0, std::max(deepest, 0.F)}};
    for (size_t i = 0; i < StoredCursors(data); ++i) {
        const auto [low, high] = limits[i / 2];
        if (ReadFlag(file))
            data.View.Cursors[i] = {true, std::clamp(ReadNumber(file), low, high)};
        else
            file.Skip(sizeof(float));
    }
}

/// The first cut of a file is that of the picture which a scan with a curve opens with.
std::array<ColorMode, 2> ModesOfCuts(const CScanData& data) {
    if (data.HasDac())
        return {ColorMode::Dac, ColorMode::Linear};
    return {ColorMode::Linear, ColorMode::Dac};
}

void WriteCut(FileWriter& file, const CScanData& data, ColorMode mode) {
    file.Write(int16_t(data.Filter.CutOn(data.Colors, mode)));
}

void ReadCut(FileReader& file, CScanData& data, ColorMode mode) {
    data.Filter.SetCut(ReadUpTo<int16_t>(file, NoFilterCut), data.Colors, mode);
}

void WriteFilter(FileWriter& file, const CScanData& data) {
    const CScanDepthWindow window = data.DepthWindow();
    file.Write(window.Start);
    file.Write(window.End);
    for (const ColorMode mode : ModesOfCuts(data))
        WriteCut(file, data, mode);
}

void ReadFilter(FileReader& file, CScanData& data) {
    const CScanDepthWindow whole = data.WholeDepth();
    const float start = ReadNumber(file), end = ReadNumber(file);
    if (const bool unset = start < 0 && end < 0; !unset && start <= end)
        data.SetDepthWindow(
            {std::clamp(start, whole.Start, whole.End), std::clamp(end, whole.Start, whole.End)});
    for (const ColorMode mode : ModesOfCuts(data))
        ReadCut(file, data, mode);
}

/// As it comes from a file that holds only what the present scale and gate make of it.
CScanFilter FilterInForce(const CScanData& data) {
    CScanFilter filter;
    filter.SetDepths(data.DepthWindow(), data.WholeDepth());
    for (const ColorMode mode : ModesOfCuts(data))
        filter.SetCut(data.Filter.CutOn(data.Colors, mode), data.Colors, mode);
    return filter;
}

void WriteOwnFilter(FileWriter& file, const CScanFilter& filter) {
    for (const float value :
         {filter.Weakest[0], filter.Weakest[1], filter.Depths.Start, filter.Depths.End})
        file.Write(value);
}

void ReadOwnFilter(FileReader& file, CScanFilter& filter) {
    for (float* value :
         {&filter.Weakest[0], &filter.Weakest[1], &filter.Depths.Start, &filter.Depths.End})
        *value = ReadNumber(file);
}

void ReadGainChange(FileReader& file, CScanData& data) {
    const float gain = ReadNumber(file);
    if (gain == 0)
        return;
    data.RecordedGain.reset(); // only newer files still know it
    if (gain != data.Channel().GetParamFloat(Param::Gain))
        data.SetGain(gain);
}

// --- XY scans

void WriteSection(FileWriter& file, const CScanData& data) {
    const CScanSectionState& section = data.View.Section;
    file.Write(section.Mode);
    file.Write(Padding);
    for (const float value : {section.Length, section.Width, section.Depth, section.Spare})
        file.Write(value);
    const CScanCell cell = data.Grid().CellAt({section.Length, section.Width});
    for (const int32_t index : {cell.Row, cell.Column, data.Grid().SliceAt(section.Depth)})
        file.Write(index);
}

void ReadSection(FileReader& file, CScanData& data) {
    const CScanGrid& grid = data.Grid();
    CScanSectionState& section = data.View.Section;
    section.Mode = ReadUpTo(file, CScanSectionState::Kind::Off);
    file.Skip(sizeof Padding);
    section.Length = std::clamp(ReadNumber(file), 0.F, grid.LengthExtent);
    section.Width = std::clamp(ReadNumber(file), 0.F, grid.WidthExtent);
    section.Depth = ReadNumber(file);
    file.Read(section.Spare);
    file.Skip(3 * sizeof(int32_t)); // row, column and slice follow from the millimetres
    if (!data.HasSections())
        section.Mode = CScanSectionState::Kind::Off;
}

void WriteXYView(FileWriter& file, const CScanData& data) {
    file.Write(data.RecordedGate.Start);
    file.Write(data.RecordedGate.Width);
    file.Write(int16_t(data.RecordedGate.Threshold));
    file.Write(data.GainChange());
    WriteFlag(file, data.View.Mark.has_value());
    if (data.View.Mark) {
        const QPoint pixel = CScanFilePixels(data).PixelOf(*data.View.Mark);
        file.Write(int32_t(pixel.x()));
        file.Write(int32_t(pixel.y() + MarkTop));
    }
    WriteCursors(file, data);
    WriteSection(file, data);
    WriteFilter(file, data);
}

std::optional<QPoint> ReadXYView(FileReader& file, CScanData& data) {
    data.RecordedGate = {ReadNumber(file), ReadNumber(file), file.Read<int16_t>()};
    ReadGainChange(file, data);
    std::optional<QPoint> mark;
    if (ReadFlag(file)) {
        const CScanFilePixels plan(data);
        const auto x = file.Read<int32_t>(), y = file.Read<int32_t>();
        if (x >= 0 && y >= MarkTop)
            mark = QPoint(std::min(x, plan.Length.Pixels - 1),
                          std::min(y - MarkTop, plan.Width.Pixels - 1));
    }
    ReadCursors(file, data);
    ReadSection(file, data);
    ReadFilter(file, data);
    return mark;
}

// --- Floor maps

void WriteFloorView(FileWriter& file, const CScanData& data) {
    WriteCursors(file, data);
    WriteFilter(file, data);
    WriteCut(file, data, ModesOfCuts(data)[1]); // once more
    file.Write(Padding);
    const VirtualAScanLine& line = data.View.Line;
    file.Write(line.Length);
    file.Write(line.Start);
    file.Write(line.Angle);
    file.Write(line.Stage);
    file.Write(Padding);
    WriteFlag(file, line.Visible);
    file.Write(data.GainChange());
    WriteFlag(file, data.Normalized);
}

void ReadFloorView(FileReader& file, CScanData& data) {
    ReadCursors(file, data);
    ReadFilter(file, data);
    ReadCut(file, data, ModesOfCuts(data)[1]);
    file.Skip(sizeof Padding);

    // A line that is not shown may hold anything.
    const int64_t lineStart = file.GetPosition();
    file.Skip(16);
    if (ReadFlag(file)) {
        const CScanGrid& grid = data.Grid();
        VirtualAScanLine& line = data.View.Line;
        file.Seek(lineStart);
        line.Length = std::clamp(ReadNumber(file), 0.F, grid.LengthExtent + grid.WidthExtent);
        line.Start = std::clamp(file.Read<int32_t>(), 0, int32_t(grid.LengthExtent));
        line.Angle = std::clamp(ReadNumber(file), -90.F, 90.F);
        line.Stage = ReadUpTo(file, VirtualAScanLine::Stages::Angled);
        file.Skip(sizeof Padding);
        line.Visible = ReadFlag(file);
    }
    ReadGainChange(file, data);
    data.Normalized = ReadFlag(file) && data.HasDac();
}

} // namespace

void WriteEvaluation(FileWriter& file, const CScanData& data) {
    WriteCursors(file, data);
    WriteOwnFilter(file, data.Filter);
    file.Write(data.GainChange());
}

void WriteDisplayBlock(FileWriter& file, const CScanData& data) {
    const ObjectSizeFrame frame(file);
    file.Write(BlockVersion);
    const CScanView& view = data.View;
    WriteFlag(file, view.Flipped);
    if (!data.IsFloorMap())
        for (const bool flag : {view.DistanceMap, view.ThicknessMask, view.CurvedSection})
            WriteFlag(file, flag);
}

void ReadDisplayBlock(FileReader& file, CScanKind kind, CScanView& view) {
    const ObjectSizeFrame frame(file);
    ReadBlockVersion(file);
    view.Flipped = ReadFlag(file);
    if (kind != CScanKind::FloorMap) // -1 stands for a choice that was never made
        for (bool* flag : {&view.DistanceMap, &view.ThicknessMask, &view.CurvedSection})
            *flag = file.Read<int32_t>() == 1;
}

void WriteViewBlock(FileWriter& file, const CScanData& data) {
    const ObjectSizeFrame frame(file);
    file.Write(BlockVersion);
    data.IsFloorMap() ? WriteFloorView(file, data) : WriteXYView(file, data);
    // Readers that don't know these pass over them.
    const bool otherPicture = !data.IsFloorMap() && data.Normalized != data.HasDac();
    const bool ownFilter = otherPicture || data.Filter != FilterInForce(data);
    if (!ownFilter && (data.GainChange() == 0 || !data.RecordedGain))
        return;
    file.Write(data.RecordedGain.value_or(UnknownGain));
    if (ownFilter)
        WriteOwnFilter(file, data.Filter);
    if (otherPicture)
        WriteFlag(file, data.Normalized);
}

std::optional<QPoint> ReadViewBlock(FileReader& file, CScanData& data) {
    const ObjectSizeFrame frame(file);
    ReadBlockVersion(file);
    std::optional<QPoint> mark;
    if (data.IsFloorMap())
        ReadFloorView(file, data);
    else
        mark = ReadXYView(file, data);
    if (file.BytesLeft() >= int64_t(sizeof(float)))
        if (const float gain = ReadNumber(file); gain != UnknownGain)
            data.RecordedGain = gain;
    if (file.BytesLeft() >= int64_t(sizeof(CScanFilter)))
        ReadOwnFilter(file, data.Filter);
    if (file.BytesLeft() >= int64_t(sizeof(int32_t)))
        data.Normalized = ReadFlag(file) && data.HasDac();
    return mark;
}
