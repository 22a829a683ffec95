#include "views/strips/strip_view_section.h"

#include "foundation/data_vector.h"
#include "foundation/persistence.h"
#include "ui/display_services.h"
#include "views/scan/evaluation.h"
#include "views/scan/scan_file.h"

#include <algorithm>
#include <cmath>

namespace {

const QString SectionClass = QStringLiteral("CDLG_MultiStripPP");
constexpr int16_t SectionVersion = 4;

/// Of a strip's state word. What else it may hold is a pick that was not finished.
enum StripStateBits : int32_t {
    CursorPlaced = 3,
    Measured = 12,
    StripHidden = 1 << 24,
    StandardLevelOn = 1 << 25,
    SettingsEdited = 1 << 26,
};
constexpr int32_t FinishedRange = 3; ///< the kind of a measurement's mark

void WriteStripRecord(DataVector& record, const Strip& strip, const StripGeometry& geometry,
                      bool imperial) {
    const auto pixel = [&](float position) {
        return geometry.ContentOf(geometry.SlotOf(position));
    };
    const bool measured = strip.Measurement.has_value();
    record.WriteInt32(strip.Cursor.has_value());
    record.WriteInt32(strip.Cursor ? pixel(*strip.Cursor) : -1);
    record.WriteInt32((strip.Cursor ? CursorPlaced : 0) | (measured ? Measured : 0) |
                      (strip.Hidden ? StripHidden : 0) |
                      (strip.Settings().StandardLevelOn ? StandardLevelOn : 0) |
                      (strip.SettingsEdited ? SettingsEdited : 0));
    record.WriteInt32(measured).WriteInt32(measured ? FinishedRange : 0);
    const auto [start, end] = strip.Measurement.value_or(StripMeasurement());
    for (const float position : {start, end})
        record.WriteInt32(measured ? pixel(position) : 0);
    for (const float position : {start, end})
        record.WriteString(measured ? FormatLengthWithUnit(position, imperial) : QString());
}

void ReadStripRecord(DataVector& record, Strip& strip, const StripGeometry& geometry) {
    int32_t shown = 0, cursor = -1, state = 0, visible = 0, kind = 0, start = 0, end = 0;
    for (int32_t* value : {&shown, &cursor, &state, &visible, &kind, &start, &end})
        record.ReadInt32(*value);
    QString startLabel, endLabel;
    record.ReadString(startLabel).ReadString(endLabel);

    const auto position = [&](int pixel) {
        return geometry.PositionOf(
            geometry.SlotAtContent(std::clamp(pixel, 0, geometry.Extent - 1)));
    };
    // A strip that lay otherwise was not as long, but its labels tell the truth.
    const auto labelled = [&](const QString& label, int pixel) {
        constexpr int UnitLetters = 2;
        bool isNumber = false;
        const float length = label.left(label.size() - UnitLetters).toFloat(&isNumber);
        if (!isNumber || !std::isfinite(length))
            return position(pixel);
        return geometry.PositionOf(std::clamp(geometry.SlotOf(length), 0, geometry.Slots - 1));
    };
    if ((state & CursorPlaced) == CursorPlaced && cursor >= 0)
        strip.Cursor = position(cursor);
    if ((state & Measured) == Measured && visible)
        strip.Measurement = {labelled(startLabel, start), labelled(endLabel, end)};
    strip.Hidden = state & StripHidden;
    strip.SettingsEdited = state & SettingsEdited;
}

void WriteMarkers(FileWriter& file, const StripInspection& inspection) {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, SectionClass, SectionVersion);
    const StripGeometry geometry = inspection.Geometry(FileStripLength);
    DataVector record;
    record.WriteInt32(int32_t(inspection.Strips.size()));
    for (const Strip& strip : inspection.Strips)
        WriteStripRecord(record, strip, geometry, inspection.Imperial);
    const auto firstVisible = std::ranges::find(inspection.Strips, false, &Strip::Hidden);
    record.WriteInt32(std::min(geometry.ContentOf(inspection.FirstSlot), geometry.MaxScroll()));
    record.WriteInt32(firstVisible == inspection.Strips.end() ? 0 : firstVisible->Count());
    record.WriteInt32(0).WriteInt32(geometry.Slots); // what is saved of the scan: all
    file.WriteBytes(record.Bytes());
}

/// Gives the version of the section.
int ReadMarkers(FileReader& file, StripInspection& inspection) {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (const HeaderResult header = ReadVersionHeader(file, SectionClass, version);
        header != HeaderResult::Ok)
        throw ResultException(header == HeaderResult::OtherClass ? ResultCode::NotSupportedArchive
                                                                 : ResultCode::Damaged);
    if (file.Read<int32_t>() != std::ssize(inspection.Strips))
        throw FormatSizeManagerException("Markers of other strips than there are");
    const auto bytes = file.Take(file.BytesLeft());
    DataVector record(QByteArray(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes)));
    const StripGeometry geometry = inspection.Geometry(FileStripLength);
    for (Strip& strip : inspection.Strips)
        ReadStripRecord(record, strip, geometry);
    int32_t scroll = 0;
    record.ReadInt32(scroll);
    inspection.FirstSlot = geometry.SlotAtContent(std::clamp(scroll, 0, geometry.MaxScroll()));
    return version;
}

} // namespace

void WriteEvaluation(FileWriter& file, const StripInspection& inspection) {
    WriteDefects(file, inspection.DefectsToKeep());
    for (const Strip& strip : inspection.Strips) {
        file.Write(strip.Type());
        const auto [start, end] = strip.Measurement.value_or(StripMeasurement());
        file.Write(start);
        file.Write(end);
        for (const bool flag : {strip.Measurement.has_value(), strip.Hidden})
            file.Write(int32_t(flag));
        WriteSettings(file, strip.Settings());
        WriteSettings(file, strip.Segments);
    }
}

void WriteViewSection(FileWriter& file, const StripInspection& inspection) {
    WriteMarkers(file, inspection);
    {
        const ObjectSizeFrame frame(file);
        WriteDefects(file, inspection.Defects);
        file.Write(int32_t(inspection.ShowDefects));
    }
    inspection.AsLoaded.Save(file);
    const ObjectSizeFrame frame(file);
    for (const Strip& strip : inspection.Strips) {
        strip.Segments.Write(file);
        file.Write(int32_t(strip.ShowSegments));
    }
}

ResultCode ReadViewSection(FileReader& file, StripInspection& inspection) {
    const int version = ReadMarkers(file, inspection);
    ResultCode result = version > SectionVersion ? ResultCode::NewerVersion : ResultCode::Ok;
    {
        const ObjectSizeFrame frame(file);
        ReadDefects(file, inspection.Defects);
        if (version >= 2)
            inspection.ShowDefects = file.Read<int32_t>() != 0;
    }
    KeepResult(result, inspection.AsLoaded.Load(file));
    if (version < 3)
        return result;
    const ObjectSizeFrame frame(file);
    for (Strip& strip : inspection.Strips) {
        KeepResult(result, strip.Segments.Read(file));
        strip.ShowSegments = file.Read<int32_t>() != 0;
    }
    return result;
}
