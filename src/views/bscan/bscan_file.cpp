#include "views/bscan/bscan_file.h"

#include "foundation/compressor.h"
#include "foundation/persistence.h"
#include "foundation/round.h"
#include "views/bscan/bscan_legacy.h"
#include "views/scan/evaluation.h"

#include <algorithm>

namespace {

const QString ClassName = QStringLiteral("CBScanCtrl");
constexpr int16_t Version = 11;
constexpr int LastLegacyVersion = 5;

// ---- The columns

/// A chunk for each column.
ChunkFormat ColumnFormat(size_t count) {
    // Two words, and both traces of the longest A-scan with their times.
    return {.Count = count, .Longest = 2 * 4 + AScanLayout::MaxPoints * 2 * (2 + 4)};
}

/// The chunks of all columns, copied so that the scan itself can be used while they are packed.
class ColumnChunks {
public:
    ColumnChunks(const BScanData& data, bool withTimes) : m_chunks(size_t(data.GetAScanCount())) {
        for (size_t i = 0; i < m_chunks.size(); ++i) {
            const CAScan& scan = *data.GetAScan(int(i));
            m_chunks[i].Write(int32_t(scan.HasSamples()));
            if (!scan.HasSamples())
                continue;
            m_chunks[i].Write(int32_t(scan.SampleCount()));
            WriteTraces(m_chunks[i], scan.Traces(), scan.SampleCount(), withTimes);
        }
    }
    void Write(FileWriter& file, JobContext& context) const {
        DataStructureCompressor(ColumnFormat(m_chunks.size()), context)
            .Compress(file, [this](size_t i, FileWriter& chunk) {
                chunk.WriteBytes(m_chunks[i].Bytes());
            });
    }

private:
    std::vector<FileWriter> m_chunks;
};

void ReadColumns(FileReader& file, bool withTimes, BScanData& data, JobContext& context) {
    const auto count = size_t(data.GetAScanCount());
    const auto unpack = [&](size_t column, FileReader& chunk) {
        if (chunk.Read<int32_t>() != 0)
            data.WritableAScan(int(column)).Read(chunk, chunk.Read<int32_t>(), withTimes);
    };
    if (DataStructureCompressor(ColumnFormat(count), context).Decompress(file, unpack) != count)
        throw FormatSizeManagerException("Fewer A-scans than columns");
}

// ---- Writing

bool HasTimes(const BScanData& data) {
    if (data.OwnSettings().GetTOFAccuracy() == 0)
        return false;
    for (int i = 0; i < data.GetAScanCount(); ++i)
        if (data.GetAScan(i)->HasExtra())
            return true;
    return false;
}

void WriteScanBlock(FileWriter& file, const BScanData& data) {
    const ObjectSizeFrame frame(file);
    WriteCountedString(file, data.ScanName);
    file.Write(int32_t(data.Imperial));
    file.Write(data.ScanLength);
    file.Write(data.ScanTime);
    file.Write(data.StartDelay);
    file.Write(int32_t(data.GetAScanCount()));
    file.Write(int32_t(data.Spacing.has_value()));
    if (data.Spacing)
        file.Write(*data.Spacing);
    file.Write(int32_t(data.IsFlipped()));
    if (data.ScanTime == 0)
        WriteCountedString(file, data.InspectionName);
}

void WriteViewBlock(FileWriter& file, const BScanData& data) {
    const ObjectSizeFrame frame(file);
    file.Write(int32_t(data.IsRecorded()));
    if (data.IsRecorded()) {
        file.Write(int16_t(data.Cursors.size()));
        file.Write(std::span(data.Cursors));
        data.BaseSettings().WriteRecord(file, {});
    }
    file.Write(int32_t(data.MapSettingsChanged));
    data.SaveSegments(file);
    file.Write(int32_t(HasTimes(data)));
}

/// A file that holds the settings already; its pictures and A-scans are still to be packed.
class UnfinishedInspection {
public:
    UnfinishedInspection(FileWriter& file, const BScanData& data)
        : m_file(file), m_frame(file), m_pictures(data.Pictures), m_columns(data, HasTimes(data)) {
        WriteVersionHeader(file, ClassName, Version);
        data.OwnSettings().WriteRecord(
            file, {.CameraFrames = &data.Frames, .Params = data.SettingsAtStart});
        WriteScanBlock(file, data);
        WriteViewBlock(file, data);
    }
    /// Gives the pictures that could not be read.
    QStringList Finish(JobContext& context) {
        QStringList unreadable = WriteCameraImages(m_file, m_pictures);
        {
            const ObjectSizeFrame frame(m_file);
            m_columns.Write(m_file, context);
        }
        m_frame.Detach();
        return unreadable;
    }

private:
    FileWriter& m_file;
    ObjectSizeFrame m_frame;
    CameraImages m_pictures;
    ColumnChunks m_columns;
};

// ---- Reading

void ReadScanBlock(FileReader& file, int version, BScanData& data) {
    const ObjectSizeFrame frame(file);
    data.ScanName = ReadCountedString(file);
    ReadUnitAndLength(file, data);
    file.Read(data.ScanTime);
    file.Read(data.StartDelay);
    const auto storedCount = file.Read<int32_t>();
    if (version >= 7 && file.Read<int32_t>() != 0)
        data.Spacing = file.Read<float>();
    if (version >= 8)
        data.SetFlipped(file.Read<int32_t>() != 0);
    if (data.ScanTime == 0)
        data.InspectionName = ReadCountedString(file);

    if (!data.Spacing)
        return SetStoredColumnCount(data, storedCount);
    if (!(*data.Spacing > 0))
        throw FormatSizeManagerException("A-scans without a distance");
    data.SetColumnCount(data.Scale.ColumnCount);
}

/// Says whether the A-scans have times. Throws for what is no Ok or newer version.
bool ReadViewBlock(FileReader& file, int version, BScanData& data, ResultCode& result) {
    const ObjectSizeFrame frame(file);
    if (file.Read<int32_t>()) {
        ReadCursors(file, data);
        KeepResult(result, data.BaseSettings().ReadRecord(file, {}));
        data.BaseSettings().LeaveFreeze();
    }
    data.MapSettingsChanged = file.Read<int32_t>() != 0;
    if (version >= 9)
        KeepResult(result, data.LoadSegments(file));
    return version >= 10 && file.Read<int32_t>() != 0;
}

/// The A-scans have a frame of their own inside that of their block; some files have only one.
bool IsFrameInFrame(FileReader& file) {
    const int64_t start = file.GetPosition();
    file.Skip(2 * sizeof(int64_t));
    bool found = false;
    if (file.BytesLeft() >= int64_t(2 * sizeof(int64_t))) {
        const auto size = file.Read<int64_t>();
        found = file.Read<int64_t>() == ~size;
    }
    file.Seek(start);
    return found;
}

ResultCode ReadCurrentLayout(FileReader& file, int version, BScanData& data, JobContext& context) {
    ResultCode result = ReadRecordedChannel(file, data);
    if (!IsRead(result))
        return result;
    ReadScanBlock(file, version, data);
    const bool withTimes = ReadViewBlock(file, version, data, result);
    data.Pictures = version < 11 ? ReadLegacyCameraImages(file, data.RecordedCount())
                                 : ReadCameraImages(file, data.RecordedCount());

    std::optional<ObjectSizeFrame> frame;
    if (IsFrameInFrame(file))
        frame.emplace(file);
    ReadColumns(file, withTimes, data, context);
    return version > Version ? ResultCode::NewerVersion : result;
}

} // namespace

// ---- What both layouts have in common

ResultCode ReadRecordedChannel(FileReader& file, BScanData& data) {
    auto own = std::make_unique<CPulrec>();
    own->Recorded = true;
    const ResultCode result = own->ReadRecord(file, {.CameraFrames = &data.Frames});
    if (!IsRead(result))
        return result;
    own->LeaveFreeze();
    own->ApplyParamChanges();
    data.SetRecordedSettings(std::move(own));
    return result;
}

void ReadCursors(FileReader& file, BScanData& data) {
    const auto count = file.Read<int16_t>();
    if (count < 0 || size_t(count) > data.Cursors.size())
        throw FormatSizeManagerException("More cursors than there are");
    file.Read(std::span(data.Cursors).first(size_t(count)));
    for (int32_t& cursor : data.Cursors)
        cursor = std::max(cursor, -1);
    for (const auto column :
         {BScanData::LengthFirst, BScanData::LengthSecond, BScanData::SelectedColumn})
        if (!data.IsValidIndex(data.Cursors[column]))
            data.Cursors[column] = -1;
    for (const auto row : {BScanData::DepthFirst, BScanData::DepthSecond})
        if (data.Cursors[row] >= BScanData::ImageHeight)
            data.Cursors[row] = -1;
}

void ReadUnitAndLength(FileReader& file, BScanData& data) {
    const auto unit = file.Read<int32_t>();
    file.Read(data.ScanLength);
    data.Imperial = unit == 1;
    if (unit < 0 || unit > 1 ||
        !BScanData::IsAllowed({.Imperial = data.Imperial, .Length = data.ScanLength}))
        throw FormatSizeManagerException("A scan of impossible length");
    data.Scale = GetBScanScale(data.ScanLength, data.Imperial);
}

void SetStoredColumnCount(BScanData& data, int count) {
    if (count <= 0 || count > BScanData::MaxColumns)
        throw FormatSizeManagerException("A scan of impossible size");
    data.SetColumnCount(count);
    data.Scale.ColumnCount = count;
    data.Scale.AxisSpan = int(data.ScanLength / float(count) * BScanData::ImageWidth);
}

// ---- Files

BScanOpened ReadInspection(FileReader& file, JobContext& context) {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, ClassName, version) != HeaderResult::Ok || version < 1)
        return {ResultCode::Damaged, nullptr};
    auto data = std::make_unique<BScanData>();
    const ResultCode result = version <= LastLegacyVersion
                                  ? ReadLegacyInspection(file, version, *data)
                                  : ReadCurrentLayout(file, version, *data, context);
    if (!IsRead(result))
        return {result, nullptr};
    data->MakeBaseSegment();
    data->LeaveOutMissingSurfaces();
    data->ReevaluateColumns();
    return {result, std::move(data)};
}

BScanOpened OpenInspection(const QString& path, JobContext& context) {
    return OpenScanFile(path, context,
                        [&](FileReader& file) { return ReadInspection(file, context); });
}

QByteArray EvaluationOf(const BScanData& data) {
    FileWriter file;
    for (const auto cursor : {BScanData::LengthFirst, BScanData::LengthSecond}) {
        const int32_t column = data.Cursors[cursor];
        const bool mirrored = data.IsFlipped() && column >= 0;
        file.Write(mirrored ? int32_t(data.GetAScanCount()) - 1 - column : column);
    }
    for (const auto cursor : {BScanData::DepthFirst, BScanData::DepthSecond})
        file.Write(data.Cursors[cursor]);
    WriteSettings(file, data);
    return file.Bytes();
}

QStringList WriteInspection(FileWriter& file, const BScanData& data, JobContext& context) {
    return UnfinishedInspection(file, data).Finish(context);
}

std::function<ScanSaved(JobContext&)> PrepareSave(const BScanData& data, const QString& path) {
    struct Unfinished {
        explicit Unfinished(const BScanData& scan) : Inspection(File, scan) {}
        FileWriter File;
        UnfinishedInspection Inspection;
    };
    return [unfinished = std::make_shared<Unfinished>(data), path](JobContext& context) {
        return FinishScanFile(unfinished->File, path, context,
                              [&](FileWriter&) { return unfinished->Inspection.Finish(context); });
    };
}
