#include "views/cscan/cscan_file.h"

#include "foundation/persistence.h"
#include "views/cscan/cscan_file_pixels.h"
#include "views/cscan/cscan_packing.h"
#include "views/cscan/cscan_view_blocks.h"
#include "views/scan/evaluation.h"

#include <cmath>

namespace {

constexpr int16_t CScanFileVersion = 2;

QString ClassNameOf(CScanKind kind) {
    return kind == CScanKind::FloorMap ? QStringLiteral("FMAPSCAN") : QStringLiteral("XYSCAN");
}

// --- The date, in Windows-1252

/// The characters 0x80 to 0x9F; all others are those of Latin-1.
constexpr QStringView Windows1252 = u"€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ";
static_assert(Windows1252.size() == 32);

void WriteDate(FileWriter& file, QString date) {
    date.truncate(INT16_MAX - 1);
    for (QChar& character : date)
        if (const qsizetype index = Windows1252.indexOf(character); index >= 0)
            character = QChar(0x80 + int(index));
    file.Write(int16_t(date.size() + 1));
    file.WriteBytes(date.toLatin1().append('\0'));
}

QString ReadDate(FileReader& file) {
    QString date;
    for (const uint8_t byte : file.ReadVector<uint8_t>(file.Read<int16_t>())) {
        if (byte == 0)
            break;
        date += byte >= 0x80 && byte < 0xA0 ? Windows1252[byte - 0x80] : QChar(byte);
    }
    return date;
}

// --- Reading

CXYEncoderSettings ReadSetup(FileReader& file, CScanKind kind) {
    try {
        if (kind == CScanKind::FloorMap)
            return CFloorMapSettings::ReadRecord(file);
        if (kind == CScanKind::MotorXY)
            return CMotorXYScanSettings::ReadRecord(file);
        return CXYScanSettings::ReadRecord(file);
    } catch (const ResultException& failure) {
        if (failure.Code() != ResultCode::NotSupported)
            throw;
        throw FormatSizeManagerException("A set-up of an unknown version");
    }
}

CColorRepresentation ReadColors(FileReader& file, CScanKind kind) {
    CColorRepresentation colors; // a floor map does without
    if (!colors.Read(file) && kind != CScanKind::FloorMap)
        throw FormatSizeManagerException("No colours");
    if (!std::isfinite(colors.MinDB + colors.MaxDB + colors.MinDBDAC + colors.MaxDBDAC))
        throw FormatSizeManagerException("Amplitudes that are no numbers");
    return colors;
}

/// All that stands before the records.
struct CScanHead {
    int16_t Version = 0;
    ResultCode Code = ResultCode::Ok;
    QString Date;
    CXYEncoderSettings Setup;
    CColorRepresentation Colors;
    std::unique_ptr<CPulrec> Channel = std::make_unique<CPulrec>();
    CScanView View;
    int32_t ExtraTOFAccuracy = 0;
    int16_t AScanLogic = 0;
};

CScanHead ReadHead(FileReader& file, CScanKind kind) {
    CScanHead head;
    if (ReadVersionHeader(file, ClassNameOf(kind), head.Version) != HeaderResult::Ok)
        throw FormatSizeManagerException("No C-scan of this kind");
    head.Date = ReadDate(file);
    head.Setup = ReadSetup(file, kind);
    head.Colors = ReadColors(file, kind);
    head.Channel->Recorded = true;
    head.Code = head.Channel->ReadRecord(file, {});
    if (!IsRead(head.Code))
        throw ResultException(head.Code);
    if (head.Version > CScanFileVersion)
        head.Code = ResultCode::NewerVersion;
    head.Channel->LeaveFreeze();
    head.Channel->ApplyParamChanges();
    ReadDisplayBlock(file, kind, head.View);
    file.Read(head.ExtraTOFAccuracy);
    file.Read(head.AScanLogic);
    head.Channel->SetRecordedLogic(head.AScanLogic); // the record may have that of a later day
    return head;
}

std::unique_ptr<CScanData> MakeScan(CScanHead head, const PackedRecords& packed) {
    const int samples = packed.Count ? packed.Samples : head.Channel->ShownSamples();
    if (head.Channel->ShownSamples() != samples) // its A-scan is of another kind of scan
        head.Channel->CurrentAScan().Resize(samples);
    auto data =
        std::make_unique<CScanData>(head.Setup, std::move(head.Channel), samples, packed.Count);
    data->Date = head.Date;
    data->Colors = head.Colors;
    data->View = head.View;
    data->View.DistanceMap &= data->HasSections();
    data->ExtraTOFAccuracy = head.ExtraTOFAccuracy;
    data->AScanLogic = head.AScanLogic;
    return data;
}

CScanOpened ReadCScan(FileReader& file, CScanKind kind, JobContext& context) {
    const ObjectSizeFrame frame(file);
    CScanHead head = ReadHead(file, kind);
    const ResultCode code = head.Code;
    const int version = head.Version;
    // Gain and depth window stand behind the records, which therefore come last.
    const PackedRecords packed = PackedRecords::Take(file);
    auto data = MakeScan(std::move(head), packed);
    if (file.Read<int32_t>() == 1)
        ReadCameraFrameBlock(file, &data->CameraFrames);
    const auto mark = file.Read<int32_t>() == 1 ? ReadViewBlock(file, *data) : std::nullopt;
    UnpackRecords(packed, version, *data, context);
    if (mark)
        data->View.Mark = CScanFilePixels(*data).PlaceOf(*mark);
    return {code, std::move(data)};
}

// --- Writing

FileWriter WriteHead(const CScanData& data) {
    FileWriter file;
    WriteVersionHeader(file, ClassNameOf(data.Kind()), CScanFileVersion);
    WriteDate(file, data.Date);
    std::visit([&](const auto& setup) { setup.WriteRecord(file); }, data.Setup());
    data.Colors.Write(file);
    data.Channel().WriteRecord(file, {});
    WriteDisplayBlock(file, data);
    file.Write(data.ExtraTOFAccuracy);
    file.Write(data.AScanLogic);
    return file;
}

FileWriter WriteTail(const CScanData& data, CScanSavedFrom from) {
    FileWriter file;
    const bool withFrames = !data.CameraFrames.Frames.empty();
    file.Write(int32_t(withFrames));
    if (withFrames)
        WriteCameraFrameBlock(file, &data.CameraFrames);
    const bool withView = from == CScanSavedFrom::PostProcessing;
    file.Write(int32_t(withView));
    if (withView)
        WriteViewBlock(file, data);
    return file;
}

} // namespace

CScanOpened OpenCScan(CScanKind kind, const QString& path, JobContext& context) {
    return OpenScanFile(path, context, [&](FileReader& file) {
        CScanOpened opened = ReadCScan(file, kind, context);
        opened.Data->FilePath = path;
        return opened;
    });
}

QByteArray EvaluationOf(const CScanData& data) {
    FileWriter file;
    WriteEvaluation(file, data);
    WriteSettings(file, data.Channel());
    return file.Bytes();
}

std::function<ScanSaved(JobContext&)> PrepareSave(const CScanData& data, const QString& path,
                                                  CScanSavedFrom from) {
    return
        [head = std::make_shared<const FileWriter>(WriteHead(data)), records = data.SharedRecords(),
         keys = CScanKeys(data), tail = std::make_shared<const FileWriter>(WriteTail(data, from)),
         path](JobContext& context) {
            return SaveScanFile(path, context, [&](FileWriter& file) {
                const ObjectSizeFrame frame(file);
                file.WritePart(*head);
                PackRecords(file, *records, keys, context);
                file.WritePart(*tail);
                return QStringList(); // its camera frames are in memory
            });
        };
}
