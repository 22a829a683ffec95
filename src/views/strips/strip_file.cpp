#include "views/strips/strip_file.h"

#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "model/preferences.h"
#include "views/strips/strip_block.h"
#include "views/strips/strip_view_section.h"

#include <cmath>
#include <deque>

namespace {

/// The versions in which fields were added.
constexpr int WithColors = 2, WithEncoder = 3, WithAlignment = 4, WithPicturesOfToday = 5;

// ---- Writing

void WriteViewFrame(FileWriter& file, const StripInspection& inspection) {
    const ObjectSizeFrame frame(file);
    const StripColoring& coloring = inspection.Coloring;
    for (const int32_t value : {0, coloring.Colors.ColorPaletteNum, int(coloring.TofdThermal),
                                int(inspection.Flip), int(coloring.NormalizeToDac)})
        file.Write(value);
    file.Write(inspection.Step);
    file.Write(inspection.InspectionTime);
    WriteCountedString(file, inspection.InspectionDate);
    for (const auto* param : {&inspection.ScanLength, &inspection.ScanTime, &inspection.TimeOut})
        param->WriteRecord(file);
    coloring.Colors.Write(file);
    file.Write(int32_t(inspection.AlignMarkers));
}

void WriteScreenSection(FileWriter& file, const StripFileFormat& format,
                        const StripInspection& inspection) {
    const ObjectSizeFrame frame(file);
    file.Write(int32_t(inspection.TimeBased));
    if (!inspection.TimeBased) {
        WriteCountedString(file, inspection.EncoderName);
        file.Write(inspection.DistancePerCount);
    }
    if (format.Evaluation)
        WriteViewSection(file, inspection);
}

/// Gives the pictures that could not be read.
QStringList WriteStripFile(FileWriter& file, const StripFileFormat& format,
                           const StripInspection& inspection, JobContext& context) {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, QString::fromUtf16(format.Tag), format.Version);
    WriteViewFrame(file, inspection);
    inspection.Channels.Save(file);
    ObjectSizeFrame cameraFrame(file);
    const QStringList unreadable = WriteCameraImages(file, inspection.Pictures);
    cameraFrame.Detach();
    WriteScreenSection(file, format, inspection);
    for (int i = 0; const Strip& strip : inspection.Strips) {
        JobContext part(context, 1.0 / double(inspection.Strips.size()));
        SaveBlock(file, strip, i++ == inspection.ActiveStrip, part);
    }
    return unreadable;
}

// ---- Reading

void ReadViewFrame(FileReader& file, int version, StripInspection& inspection) {
    const ObjectSizeFrame frame(file);
    StripColoring& coloring = inspection.Coloring;
    file.Skip(sizeof(int32_t));
    const auto palette = file.Read<int32_t>();
    coloring.TofdThermal = file.Read<int32_t>() > 0;
    inspection.Flip = file.Read<int32_t>() != 0;
    coloring.NormalizeToDac = file.Read<int32_t>() != 0;
    file.Read(inspection.Step);
    if (!StripInspection::IsPossibleStep(inspection.Step))
        throw FormatSizeManagerException("Columns of impossible length");
    file.Read(inspection.InspectionTime);
    inspection.InspectionDate = ReadCountedString(file);
    inspection.DefineScanParams();
    for (auto* param : {&inspection.ScanLength, &inspection.ScanTime, &inspection.TimeOut})
        param->ReadRecord(file);
    if (version >= WithColors && !coloring.Colors.Read(file))
        throw FormatSizeManagerException("No colours where they belong");
    if (constexpr int LastPalette = 6; palette >= 0 && palette <= LastPalette)
        coloring.Colors.ColorPaletteNum = palette;
    if (version >= WithAlignment)
        inspection.AlignMarkers = file.Read<int32_t>() != 0;
}

void CheckScan(const StripInspection& inspection) {
    const float longest = std::min(float(StripInspection::MaxLength(inspection.Imperial)),
                                   inspection.Step * StripColumns::MaxColumns);
    const auto isWithin = [](const CPulrecParam& param, float most) {
        return param.GetValue() >= 0 && param.GetValue() <= most;
    };
    bool sound = isWithin(inspection.ScanLength, longest) && inspection.ScanLength.GetValue() > 0 &&
                 isWithin(inspection.ScanTime, INT16_MAX) &&
                 isWithin(inspection.TimeOut, INT16_MAX);
    constexpr int MaskBits = 32;
    uint32_t channels = 0;
    for (const CChannelSettingsEntry* entry : inspection.Channels.CollectActiveChannels()) {
        const auto type = unsigned(entry->StripType);
        sound = sound && std::has_single_bit(type) && type <= unsigned(StripType::Fft) &&
                std::abs(entry->Offset) <= longest && entry->Channel >= 1 &&
                entry->Channel <= std::min(inspection.Channels.Count(), MaskBits) &&
                !(channels >> (entry->Channel - 1) & 1);
        if (sound)
            channels |= 1U << (entry->Channel - 1);
    }
    if (!sound || channels == 0 || inspection.Channels.Count() > MaskBits)
        throw FormatSizeManagerException("A scan that nobody recorded");
}

/// Side by side. Ok or NewerVersion.
ResultCode ReadStripBlocks(FileReader& file, StripInspection& inspection, JobContext& context) {
    const size_t count = inspection.Strips.size();
    std::vector<LoadedBlock> loaded(count);
    std::deque<JobContext> parts;
    TaskGroup tasks;
    for (size_t i = 0; i < count; ++i)
        tasks.run([&, i, block = TakeFramed(file),
                   part = &parts.emplace_back(context, 1.0 / double(count))] {
            loaded[i] = LoadBlock(block, inspection.Strips[i], *part);
        });
    tasks.wait();
    for (size_t i = 0; i < count; ++i)
        if (loaded[i].Active)
            inspection.ActiveStrip = int(i);
    return std::ranges::any_of(loaded, &LoadedBlock::NewerVersion) ? ResultCode::NewerVersion
                                                                   : ResultCode::Ok;
}

bool BeginsWithFrame(const FileSection& section) {
    FileReader file(section);
    if (file.BytesLeft() < 2 * int64_t(sizeof(int64_t)))
        return false;
    const auto size = file.Read<int64_t>();
    return file.Read<int64_t>() == ~size;
}

void ReadPictures(const FileSection& section, int version, StripInspection& inspection) {
    if (section.Size() == 0)
        return;
    FileReader file(section);
    const int frames = inspection.Geometry(1).Slots;
    if (version >= WithPicturesOfToday) {
        inspection.Pictures = ReadCameraImages(file, frames);
        return;
    }
    std::optional<ObjectSizeFrame> own; // the old block may have a frame of its own, or none
    if (BeginsWithFrame(section))
        own.emplace(file);
    inspection.Pictures = ReadLegacyCameraImages(file, frames);
}

ResultCode ReadScreenSection(const FileSection& section, int version, StripInspection& inspection) {
    FileReader file(section);
    inspection.TimeBased = false;
    if (version >= WithEncoder && file.BytesLeft() > 0) {
        inspection.TimeBased = file.Read<int32_t>() != 0;
        if (!inspection.TimeBased) {
            inspection.EncoderName = ReadCountedString(file);
            file.Read(inspection.DistancePerCount);
        }
    }
    return file.BytesLeft() > 0 ? ReadViewSection(file, inspection) : ResultCode::Ok;
}

void PrepareForEvaluation(StripInspection& inspection) {
    for (Strip& strip : inspection.Strips) {
        CPulrec& settings = strip.Settings();
        settings.LeaveFreeze();
        settings.ApplyParamChanges();
        // The level of a recording without it is that of some set-up, not of this scan.
        if (!settings.StandardLevelOn)
            settings.StandardLevel = 0;
        strip.UpdateBaseSegment();
    }
    inspection.KeepAsLoadedSettings();
    if (inspection.VisibleStrips().empty())
        inspection.Strips.front().Hidden = false;
    if (inspection.Strips[size_t(inspection.ActiveStrip)].Hidden)
        inspection.ActiveStrip = inspection.VisibleStrips().front();
}

ResultCode ReadStripFile(FileReader& file, const StripFileFormat& format,
                         StripInspection& inspection, JobContext& context) {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, QString::fromUtf16(format.Tag), version) != HeaderResult::Ok ||
        version < 1)
        return ResultCode::Damaged;
    ResultCode result = version > format.Version ? ResultCode::NewerVersion : ResultCode::Ok;
    const int fields = format.FieldsByVersion ? version : WithPicturesOfToday;

    inspection.Imperial = GetAppPreferences().InInches(); // channels of the other unit are refused
    ReadViewFrame(file, fields, inspection);
    KeepResult(result, inspection.Channels.Load(file));
    CheckScan(inspection);
    inspection.CreateStrips();
    // These two count in the strips' columns, which come behind them.
    const FileSection pictures = TakeFramed(file), section = TakeFramed(file);
    KeepResult(result, ReadStripBlocks(file, inspection, context));
    ReadPictures(pictures, fields, inspection);
    KeepResult(result, ReadScreenSection(section, fields, inspection));
    PrepareForEvaluation(inspection);
    return result;
}

} // namespace

StripsOpened OpenStripFile(const QString& path, const StripFileFormat& format,
                           JobContext& context) {
    return OpenScanFile(path, context, [&](FileReader& file) {
        auto inspection = std::make_unique<StripInspection>();
        const ResultCode code = ReadStripFile(file, format, *inspection, context);
        return StripsOpened{code, IsRead(code) ? std::move(inspection) : nullptr};
    });
}

ScanSaved SaveStripFile(const QString& path, const StripFileFormat& format,
                        const StripInspection& inspection, JobContext& context) {
    return SaveScanFile(path, context, [&](FileWriter& file) {
        return WriteStripFile(file, format, inspection, context);
    });
}
