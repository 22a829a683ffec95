#include "views/strips/fft/fft_file.h"

#include "foundation/persistence.h"
#include "foundation/round.h"
#include "views/scan/evaluation.h"
#include "views/strips/strip_block.h"
#include "views/strips/strip_view_section.h"

#include <cmath>

namespace {

const QString FftTag = QStringLiteral("FFTStrip");
constexpr int16_t FftVersion = 1;

/// Some bits of the view's state word, and what they hold when the operator has finished.
struct StateBits {
    uint32_t Mask, Done;
    uint32_t If(bool done) const { return done ? Done : 0; }
    bool AreDoneIn(uint32_t word) const { return (word & Mask) == Done; }
};
constexpr StateBits RecoveryBits = {0x3, 0x3}, MainFrequencyBits = {0x38, 0x30},
                    RangeBits = {0x1C0, 0x180}, SettingsBit = {1U << 26, 1U << 26};

/// As they stand in the file.
struct ViewFields {
    int32_t Flip = 0;
    float Step = 1, Length = 100;
    uint32_t State = 0;
    int32_t Mode = 0; ///< of a pick that was running; it is not taken up again
    int32_t MainEnabled = 1, BandShown = 0;
    int32_t RangeEnabled = 1, Row1 = -1, Row2 = -1, RangePixel = -1;
    int32_t CursorPixel = -1;

    void Visit(auto&& visit) {
        std::apply([&](auto&... field) { (visit(field), ...); },
                   std::tie(Flip, Step, Length, State, Mode, MainEnabled, BandShown, RangeEnabled,
                            Row1, Row2, RangePixel, CursorPixel));
    }
};

ViewFields FieldsOf(const FftInspection& inspection) {
    const StripGeometry geometry = inspection.Chart.Geometry(FftInspection::FileLength);
    const int recovered = inspection.RecoveredColumn();
    ViewFields fields = {.Flip = inspection.Chart.Flip,
                         .Step = inspection.Chart.Step,
                         .Length = inspection.Chart.ScanLength.GetValue(),
                         .State = RecoveryBits.If(recovered >= 0) |
                                  MainFrequencyBits.If(!inspection.Frequencies.empty()) |
                                  RangeBits.If(inspection.Range.has_value()) |
                                  SettingsBit.If(inspection.SettingsChanged()),
                         .BandShown = inspection.Band().has_value()};
    if (recovered >= 0)
        fields.CursorPixel = geometry.ContentOf(recovered);
    if (const auto& range = inspection.Range) {
        fields.Row1 = range->Row1;
        fields.Row2 = range->Row2;
        fields.RangePixel = geometry.ContentOf(range->Column);
    }
    return fields;
}

/// How the scan behind the spectra was recorded. It is for the report only.
struct Recording {
    QString Date, Encoder = {}; ///< no encoder: by time
    int32_t ScanTime = 0, TimeOut = 0;
};

void WriteRecording(FileWriter& file, const StripInspection& scan) {
    const auto seconds = [&scan](const CPulrecParam& time) {
        return int32_t(scan.TimeBased ? RoundToInt(time.GetValue()) : 0);
    };
    WriteCountedString(file, scan.InspectionDate);
    WriteCountedString(file, scan.TimeBased ? QString() : scan.EncoderName);
    file.Write(seconds(scan.ScanTime));
    file.Write(seconds(scan.TimeOut));
}

/// Files of earlier versions end before it, or behind the date.
Recording ReadRecording(FileReader& file) {
    constexpr int CountsOfString = 8;
    Recording recording;
    if (file.BytesLeft() < CountsOfString || !ReadCountedString(file, recording.Date) ||
        file.BytesLeft() < CountsOfString || !ReadCountedString(file, recording.Encoder))
        return recording;
    file.Read(recording.ScanTime);
    file.Read(recording.TimeOut);
    return recording;
}

void SetRecording(StripInspection& scan, const Recording& recording) {
    scan.InspectionDate = recording.Date;
    scan.EncoderName = recording.Encoder;
    scan.TimeBased = recording.Encoder.isEmpty();
    scan.ScanTime.SetValue(float(recording.ScanTime));
    scan.TimeOut.SetValue(float(recording.TimeOut));
}

/// Gives the pictures that could not be read.
QStringList WriteFftStripFile(FileWriter& file, const FftInspection& inspection,
                              JobContext& context) {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, FftTag, FftVersion);
    ObjectSizeFrame viewFrame(file);
    FieldsOf(inspection).Visit([&](auto field) { file.Write(field); });
    WriteRecording(file, inspection.Chart);
    viewFrame.Detach();
    inspection.Recorded().WriteRecord(file, {});
    inspection.Current().WriteRecord(file, {});
    ObjectSizeFrame cameraFrame(file);
    const QStringList unreadable = WriteCameraImages(file, inspection.Chart.Pictures);
    cameraFrame.Detach();
    SaveBlock(file, inspection.Spectra(), false, context);
    return unreadable;
}

ViewFields ReadViewFields(FileReader& file, Recording& recording) {
    const ObjectSizeFrame frame(file);
    ViewFields fields;
    fields.Visit([&](auto& field) { file.Read(field); });
    recording = ReadRecording(file);
    if (!(StripInspection::IsPossibleStep(fields.Step) && fields.Length > 0 &&
          fields.Length <= fields.Step * StripColumns::MaxColumns))
        throw FormatSizeManagerException("A scan of impossible length");
    return fields;
}

/// When the columns are there.
void RestoreMeasurements(const ViewFields& fields, FftInspection& inspection, JobContext& context) {
    Strip& strip = inspection.Spectra();
    inspection.Chart.Flip = fields.Flip != 0;
    strip.SettingsEdited = SettingsBit.AreDoneIn(fields.State);
    if (strip.Count() == 0)
        return;
    const StripGeometry geometry = inspection.Chart.Geometry(FftInspection::FileLength);
    const auto column = [&](int pixel) {
        return std::clamp(geometry.SlotAtContent(pixel), 0, strip.Count() - 1);
    };
    const auto row = [](int value) { return std::clamp(value, 0, FftInspection::Rows - 1); };
    if (RecoveryBits.AreDoneIn(fields.State))
        strip.Cursor = strip.PositionOf(column(fields.CursorPixel));
    if (RangeBits.AreDoneIn(fields.State) && fields.RangeEnabled)
        inspection.Range = {column(fields.RangePixel), row(fields.Row1), row(fields.Row2)};
    if (!MainFrequencyBits.AreDoneIn(fields.State))
        return;
    for (const float cursor : {strip.Fft.FirstCursor, strip.Fft.SecondCursor})
        if (constexpr float Highest = 1000; !(std::abs(cursor) <= Highest)) // MHz
            throw FormatSizeManagerException("An impossible frequency");
    inspection.Frequencies = inspection.CalcMainFrequency(context);
    if (fields.BandShown)
        inspection.ShowBand(BandDepth(strip.Fft.BandMode));
}

/// Where one of the two is damaged, the other stands in for it.
void ReadSettings(FileReader& file, FftInspection& inspection, ResultCode& result) {
    const auto read = [&file](CPulrec& channel) {
        const int64_t start = file.GetPosition();
        TakeWhatIsFramed(file);
        const int64_t end = file.GetPosition();
        file.Seek(start);
        const ResultCode code = GuardFileOperation([&] { return channel.ReadRecord(file, {}); });
        file.Seek(end);
        return code;
    };
    ResultCode recorded = read(inspection.Recorded()), current = read(inspection.Current());
    StripsDamage& damage = inspection.Chart.Damage;
    if (recorded == ResultCode::Damaged && IsRead(current)) {
        inspection.Recorded().CopyFrom(inspection.Current());
        recorded = current;
        damage.RecordedSettings = true;
    } else if (current == ResultCode::Damaged && IsRead(recorded)) {
        inspection.Current().CopyFrom(inspection.Recorded());
        current = recorded;
        damage.SettingsAsRecorded = {0};
    }
    KeepResult(result, recorded);
    KeepResult(result, current);
    for (CPulrec* channel : {&inspection.Recorded(), &inspection.Current()}) {
        channel->LeaveFreeze();
        channel->ApplyParamChanges();
    }
}

ResultCode ReadFftStripFile(FileReader& file, FftInspection& inspection, JobContext& context) {
    file.Skip(2 * sizeof(int64_t)); // the size of all that follows, which may have been cut
    int16_t version = 0;
    if (ReadVersionHeader(file, FftTag, version) != HeaderResult::Ok || version < 1)
        return ResultCode::Damaged;
    ResultCode result = version > FftVersion ? ResultCode::NewerVersion : ResultCode::Ok;
    Recording recording;
    const ViewFields fields = ReadViewFields(file, recording);
    ReadSettings(file, inspection, result);
    inspection.BeginStrip(fields.Step, fields.Length);
    SetRecording(inspection.Chart, recording);

    const FileSection pictures = TakeWhatIsFramed(file);
    const double unpacking = MainFrequencyBits.AreDoneIn(fields.State) ? 0.5 : 1;
    JobContext first(context, unpacking), second(context, 1 - unpacking);
    LoadedBlock block;
    LoadBlock(TakeWhatIsFramed(file), inspection.Spectra(), block, first);
    if (block.NewerVersion)
        result = ResultCode::NewerVersion;
    StripsDamage& damage = inspection.Chart.Damage;
    damage.BrokenAt = {block.BrokenAt};
    if (damage.IsTotal())
        return ResultCode::Damaged;
    inspection.Spectra().UpdateBaseSegment();
    if (pictures.Size() > 0)
        damage.Pictures = !IsWhole([&] {
            FileReader reader(pictures);
            inspection.Chart.Pictures =
                ReadCameraImages(reader, inspection.Chart.Geometry(1).Slots);
        });
    damage.Evaluation = !IsWhole([&] { RestoreMeasurements(fields, inspection, second); });
    return result;
}

} // namespace

FftOpened OpenFftStripFile(const QString& path, JobContext& context) {
    return OpenScanFile(path, context, [&](FileReader& file) {
        auto inspection = std::make_unique<FftInspection>();
        const ResultCode code = ReadFftStripFile(file, *inspection, context);
        return FftOpened{code, IsRead(code) ? std::move(inspection) : nullptr};
    });
}

QByteArray EvaluationOf(const FftInspection& inspection) {
    ViewFields fields = FieldsOf(inspection);
    fields.State &= ~(RecoveryBits.Mask | SettingsBit.Mask);
    fields.CursorPixel = -1;
    fields.Flip = fields.BandShown = 0;
    FileWriter file;
    fields.Visit([&](auto field) { file.Write(field); });
    WriteSettings(file, inspection.Current());
    const FftStripLook& look = inspection.Spectra().Fft;
    if (!inspection.Frequencies.empty())
        for (const float cursor : {look.FirstCursor, look.SecondCursor})
            file.Write(cursor);
    return file.Bytes();
}

ScanSaved SaveFftStripFile(const QString& path, const FftInspection& inspection,
                           JobContext& context) {
    return SaveScanFile(path, context, [&](FileWriter& file) {
        return WriteFftStripFile(file, inspection, context);
    });
}
