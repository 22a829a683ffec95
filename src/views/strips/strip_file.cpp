#include "views/strips/strip_file.h"

#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "foundation/result_info.h"
#include "model/missing_surface.h"
#include "model/preferences.h"
#include "views/strips/multi/wide_block.h"
#include "views/strips/strip_block.h"
#include "views/strips/strip_view_section.h"

#include <cmath>
#include <deque>

namespace {

/// What has been added to the files from version to version.
struct StripFileFields {
    bool Colors = true, Encoder = true, Alignment = true, PicturesOfToday = true;
    bool WideTimes = true;
};

StripFileFields FieldsOf(const StripFileFormat& format, int version) {
    if (format.Wide)
        return {
            .Alignment = version >= 3, .PicturesOfToday = version >= 4, .WideTimes = version >= 2};
    if (format.FieldsByVersion)
        return {version >= 2, version >= 3, version >= 4, version >= 5};
    return {};
}

// ---- Writing

void WriteViewFrame(FileWriter& file, const StripFileFormat& format,
                    const StripInspection& inspection) {
    const ObjectSizeFrame frame(file);
    const StripColoring& coloring = inspection.Coloring;
    if (format.Wide)
        file.Write(int32_t(inspection.Imperial));
    const int strips = format.Wide ? int(inspection.Strips.size()) : 0;
    for (const int32_t value : {strips, coloring.Colors.ColorPaletteNum, int(coloring.TofdThermal),
                                int(inspection.Flip), int(coloring.NormalizeToDac)})
        file.Write(value);
    file.Write(inspection.Step);
    if (format.Wide)
        file.Write(int32_t(inspection.Vertical.value_or(false)));
    file.Write(inspection.InspectionTime);
    WriteCountedString(file, inspection.InspectionDate);
    for (const auto* param : {&inspection.ScanLength, &inspection.ScanTime, &inspection.TimeOut})
        param->WriteRecord(file);
    coloring.Colors.Write(file);
    file.Write(int32_t(inspection.AlignMarkers));
}

void WriteScreenSection(FileWriter& file, const StripFileFormat& format,
                        const StripInspection& inspection, JobContext& context) {
    const ObjectSizeFrame frame(file);
    file.Write(int32_t(inspection.TimeBased));
    if (!inspection.TimeBased) {
        WriteCountedString(file, inspection.EncoderName);
        file.Write(inspection.DistancePerCount);
    }
    if (format.Wide)
        SaveWideBlock(file, inspection, context);
    if (format.Evaluation)
        WriteViewSection(file, inspection);
}

/// Gives the pictures that could not be read.
QStringList WriteStripFile(FileWriter& file, const StripFileFormat& format,
                           const StripInspection& inspection, JobContext& context) {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, QString::fromUtf16(format.Tag), format.Version);
    WriteViewFrame(file, format, inspection);
    inspection.Channels.Save(file);
    ObjectSizeFrame cameraFrame(file);
    const CameraImages pictures = inspection.Pictures; // a second save sets them anew
    const QStringList unreadable = WriteCameraImages(file, pictures);
    cameraFrame.Detach();
    WriteScreenSection(file, format, inspection, context);
    if (format.Wide)
        return unreadable;
    for (int i = 0; const Strip& strip : inspection.Strips) {
        JobContext part(context, 1.0 / double(inspection.Strips.size()));
        SaveBlock(file, strip, i++ == inspection.ActiveStrip, part);
    }
    return unreadable;
}

// ---- Reading

void ReadUnit(FileReader& file, const StripInspection& inspection) {
    if (file.Read<int32_t>() == int(!inspection.Imperial))
        throw ResultException(inspection.Imperial ? ResultCode::FileIsMetric
                                                  : ResultCode::FileIsImperial);
}

void ReadViewFrame(FileReader& file, const StripFileFormat& format, const StripFileFields& fields,
                   StripInspection& inspection) {
    const ObjectSizeFrame frame(file);
    StripColoring& coloring = inspection.Coloring;
    if (format.Wide)
        ReadUnit(file, inspection);
    file.Skip(sizeof(int32_t));
    const auto palette = file.Read<int32_t>();
    coloring.TofdThermal = file.Read<int32_t>() > 0;
    inspection.Flip = file.Read<int32_t>() != 0;
    coloring.NormalizeToDac = file.Read<int32_t>() != 0;
    file.Read(inspection.Step);
    if (!StripInspection::IsPossibleStep(inspection.Step))
        throw FormatSizeManagerException("Columns of impossible length");
    if (format.Wide)
        inspection.Vertical = file.Read<int32_t>() != 0;
    file.Read(inspection.InspectionTime);
    inspection.InspectionDate = ReadCountedString(file);
    inspection.DefineScanParams();
    for (auto* param : {&inspection.ScanLength, &inspection.ScanTime, &inspection.TimeOut})
        param->ReadRecord(file);
    if (fields.Colors && !coloring.Colors.Read(file))
        throw FormatSizeManagerException("No colours where they belong");
    if (palette >= 0 && palette < ScanPaletteCount)
        coloring.Colors.ColorPaletteNum = palette;
    if (fields.Alignment)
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

/// Makes the strips and reads them side by side. Ok or NewerVersion.
ResultCode ReadStripBlocks(FileReader& file, StripInspection& inspection, JobContext& context) {
    inspection.CreateStrips();
    const size_t count = inspection.Strips.size();
    std::vector<LoadedBlock> loaded(count);
    std::deque<JobContext> parts;
    TaskGroup tasks;
    for (size_t i = 0; i < count; ++i)
        tasks.run([&, i, block = TakeWhatIsFramed(file),
                   part = &parts.emplace_back(context, 1.0 / double(count))] {
            loaded[i].BrokenAt = 0;
            IsWhole([&] { LoadBlock(block, inspection.Strips[i], loaded[i], *part); });
        });
    tasks.wait();
    for (const LoadedBlock& block : loaded)
        inspection.Damage.BrokenAt.push_back(block.BrokenAt);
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

void ReadPictures(const FileSection& section, const StripFileFields& fields,
                  StripInspection& inspection) {
    if (section.Size() == 0)
        return;
    FileReader file(section);
    const int frames = inspection.Geometry(1).Slots;
    if (fields.PicturesOfToday) {
        inspection.Pictures = ReadCameraImages(file, frames);
        return;
    }
    std::optional<ObjectSizeFrame> own; // the old block may have a frame of its own, or none
    if (BeginsWithFrame(section))
        own.emplace(file);
    inspection.Pictures = ReadLegacyCameraImages(file, frames);
}

void ReadEncoder(FileReader& file, const StripFileFields& fields, StripInspection& inspection) {
    inspection.TimeBased = false;
    if (fields.Encoder && file.BytesLeft() > 0) {
        inspection.TimeBased = file.Read<int32_t>() != 0;
        if (!inspection.TimeBased) {
            inspection.EncoderName = ReadCountedString(file);
            file.Read(inspection.DistancePerCount);
        }
    }
}

/// The channels whose settings are damaged get those of the recording, which an evaluated file has
/// too. Without them nobody knows what the samples mean.
void ReplaceDamagedSettings(StripInspection& inspection, const std::set<int>& channels) {
    for (size_t i = 0; i < inspection.Strips.size(); ++i) {
        Strip& strip = inspection.Strips[i];
        if (std::ranges::none_of(channels, [&](int n) {
                return inspection.Channels.GetChannel(n) == &strip.Entry();
            }))
            continue;
        const CPulrec* recorded = inspection.AsLoadedSettings(strip);
        if (!recorded)
            recorded = inspection.Wide.get();
        if (recorded) {
            const int times = strip.Settings().ExtraTOFAccuracy; // as the columns have them
            strip.Settings().CopyFrom(*recorded);
            strip.Settings().ExtraTOFAccuracy = times;
            strip.FitWindow();
            inspection.Damage.SettingsAsRecorded.insert(i);
        } else {
            strip.Columns = std::make_shared<StripColumns>();
            inspection.Damage.BrokenAt[i] = 0;
        }
    }
}

void PrepareForEvaluation(StripInspection& inspection) {
    for (Strip& strip : inspection.Strips) {
        CPulrec& settings = strip.Settings();
        settings.LeaveFreeze();
        settings.ApplyParamChanges();
        strip.UpdateBaseSegment();
    }
    if (inspection.AsLoaded.FirstActiveChannel() == 0) {
        inspection.KeepAsLoadedSettings();
        // As it was recorded, a scan without the standard level has none: the channel's own is that
        // of some set-up.
        for (const CChannelSettingsEntry* entry : inspection.AsLoaded.CollectActiveChannels())
            if (!entry->Settings->StandardLevelOn)
                entry->Settings->StandardLevel = 0;
    }
    for (Strip& strip : inspection.Strips) {
        const CPulrec* recorded = inspection.AsLoadedSettings(strip);
        strip.Columns->LeaveOut(
            FindMissingSurfaces(recorded ? *recorded : strip.Settings(), size_t(strip.Count()),
                                [&](size_t column) { return strip.Columns->Traces(int(column)); }));
    }
    if (inspection.VisibleStrips().empty())
        inspection.Strips.front().Hidden = false;
    if (inspection.Strips[size_t(inspection.ActiveStrip)].Hidden)
        inspection.ActiveStrip = inspection.VisibleStrips().front();
    inspection.DefectsInFile = inspection.Defects;
    if (!inspection.Defects.empty())
        inspection.LastSearch.Settings.reset();
}

ResultCode ReadStripFile(FileReader& file, const StripFileFormat& format,
                         StripInspection& inspection, JobContext& context) {
    file.Skip(2 * sizeof(int64_t)); // the size of all that follows, which may have been cut
    int16_t version = 0;
    if (ReadVersionHeader(file, QString::fromUtf16(format.Tag), version) != HeaderResult::Ok ||
        version < 1)
        return ResultCode::Damaged;
    ResultCode result = version > format.Version ? ResultCode::NewerVersion : ResultCode::Ok;
    const StripFileFields fields = FieldsOf(format, version);

    inspection.Imperial = GetAppPreferences().InInches(); // channels of the other unit are refused
    ReadViewFrame(file, format, fields, inspection);
    std::set<int> unset;
    KeepResult(result, inspection.Channels.Load(file, &unset));
    CheckScan(inspection);
    // Pictures and markers count in the strips' columns, which may come behind them.
    const FileSection pictures = TakeWhatIsFramed(file);
    FileReader section(TakeWhatIsFramed(file));
    ReadEncoder(section, fields, inspection);
    KeepResult(result, format.Wide ? LoadWideBlock(section, inspection, fields.WideTimes, context)
                                   : ReadStripBlocks(file, inspection, context));
    StripsDamage& damage = inspection.Damage;
    damage.Pictures = !IsWhole([&] { ReadPictures(pictures, fields, inspection); });
    if (section.BytesLeft() > 0)
        damage.Evaluation =
            !IsWhole([&] { KeepResult(result, ReadViewSection(section, inspection)); });
    ReplaceDamagedSettings(inspection, unset);
    if (damage.IsTotal())
        return result == ResultCode::NewerVersion ? RefuseNewer() : ResultCode::Damaged;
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

QByteArray EvaluationOf(const StripInspection& inspection) {
    FileWriter file;
    WriteEvaluation(file, inspection);
    return file.Bytes();
}

ScanSaved SaveStripFile(const QString& path, const StripFileFormat& format,
                        const StripInspection& inspection, JobContext& context) {
    return SaveScanFile(path, context, [&](FileWriter& file) {
        return WriteStripFile(file, format, inspection, context);
    });
}
