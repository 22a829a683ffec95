#include "views/bscan/bscan_file.h"

#include "foundation/compressor.h"
#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "foundation/round.h"
#include "views/bscan/bscan_legacy.h"

#include <algorithm>

namespace {

const QString ClassName = QStringLiteral("CBScanCtrl");
constexpr int16_t Version = 11;
constexpr int LastLegacyVersion = 5;

// ---- The columns

/// The raw A-scans of all columns as they stand in the file, copied so that the scan itself can be
/// used while they are packed.
class PackedColumns : public DataStructureCompressor {
public:
    PackedColumns(const BScanData& data, bool withTimes) {
        for (int i = 0; i < data.GetAScanCount(); ++i) {
            WriteColumn(*data.GetAScan(i), withTimes);
            m_ends.push_back(m_chunks.GetPosition());
        }
    }
    void Write(FileWriter& file, JobContext& context) {
        m_context = &context;
        m_next = 0;
        Compress(file);
    }

protected:
    bool NextChunk(FileWriter& chunk) override {
        m_context->ThrowIfStopped();
        if (m_next == m_ends.size())
            return false;
        const int64_t start = m_next ? m_ends[m_next - 1] : 0;
        const auto bytes = std::as_bytes(std::span(m_chunks.Bytes()));
        chunk.WriteBytes(bytes.subspan(size_t(start), size_t(m_ends[m_next] - start)));
        m_context->SetProgress(double(++m_next) / double(m_ends.size()));
        return true;
    }
    bool ConsumeChunk(FileReader&) override { return false; }

private:
    void WriteColumn(const CAScan& scan, bool withTimes) {
        m_chunks.Write(int32_t(scan.HasSamples()));
        if (!scan.HasSamples())
            return;
        m_chunks.Write(int32_t(scan.SampleCount()));
        m_chunks.Write(scan.GetSamples());
        m_chunks.Write(scan.GetSamples2());
        if (!withTimes)
            return;
        const std::vector<int32_t> none(scan.HasExtra() ? 0 : size_t(scan.SampleCount()));
        m_chunks.Write(scan.HasExtra() ? scan.GetExtra() : std::span<const int32_t>(none));
        m_chunks.Write(scan.HasExtra() ? scan.GetExtra2() : std::span<const int32_t>(none));
    }

    FileWriter m_chunks;
    std::vector<int64_t> m_ends;
    size_t m_next = 0;
    JobContext* m_context = nullptr;
};

/// Makes the A-scan of one column from its chunk.
void UnpackColumn(FileReader& chunk, bool withTimes, CAScan& scan) {
    const auto read = [&chunk]<class T>(int count, std::vector<T>& values) -> std::span<const T> {
        chunk.CheckCount(count, sizeof(T));
        values.resize(size_t(count));
        chunk.Read(std::span<T>(values));
        return values;
    };
    thread_local std::vector<int16_t> first, second;
    thread_local std::vector<int32_t> firstTimes, secondTimes;
    if (chunk.Read<int32_t>() == 0)
        return;
    const auto samples = chunk.Read<int32_t>();
    read(samples, first);
    read(samples, second);
    scan.Resize(samples);
    if (withTimes) {
        read(samples, firstTimes);
        read(samples, secondTimes);
    }
    // An A-scan without times among others that have them was written with zeros.
    const auto hasTimes = [](const std::vector<int32_t>& times) {
        return std::ranges::any_of(times, [](int32_t time) { return time != 0; });
    };
    if (withTimes && (hasTimes(firstTimes) || hasTimes(secondTimes)))
        scan.SetData(first, second, firstTimes, secondTimes);
    else
        scan.SetData(first, second);
}

/// Expands the stream; the other cores make A-scans of what is there already.
class ColumnReader : public DataStructureCompressor {
public:
    ColumnReader(BScanData& data, bool withTimes, JobContext& context)
        : m_data(data), m_withTimes(withTimes), m_context(context) {}
    /// Gives how many there were.
    int Read(FileReader& file) {
        TaskGroup tasks;
        m_tasks = &tasks;
        Decompress(file);
        UnpackBatch();
        tasks.wait();
        return m_count;
    }

protected:
    bool NextChunk(FileWriter&) override { return false; }
    bool ConsumeChunk(FileReader& chunk) override {
        m_context.ThrowIfStopped();
        // A small archive can unpack to any size.
        if (m_count == m_data.GetAScanCount() || chunk.BytesLeft() > LongestChunk)
            return false;
        m_context.SetProgress(double(++m_count) / m_data.GetAScanCount());
        const auto bytes = chunk.Take(chunk.BytesLeft());
        m_batch.Bytes.insert(m_batch.Bytes.end(), bytes.begin(), bytes.end());
        m_batch.Ends.push_back(m_batch.Bytes.size());
        if (m_batch.Ends.size() == BatchSize)
            UnpackBatch();
        return true;
    }

private:
    static constexpr size_t BatchSize = 32;
    /// Two words, and both traces of the longest A-scan with their times.
    static constexpr int64_t LongestChunk = 2 * 4 + AScanLayout::MaxPoints * 2 * (2 + 4);
    struct Batch {
        int First = 0;
        std::vector<std::byte> Bytes;
        std::vector<size_t> Ends;
    };

    void UnpackBatch() {
        const int next = m_batch.First + int(m_batch.Ends.size());
        m_tasks->run(
            [this, batch = std::exchange(m_batch, {.First = next, .Bytes = {}, .Ends = {}})] {
                for (size_t i = 0, start = 0; i < batch.Ends.size(); start = batch.Ends[i++]) {
                    FileReader chunk(std::span(batch.Bytes).subspan(start, batch.Ends[i] - start));
                    UnpackColumn(chunk, m_withTimes, m_data.WritableAScan(batch.First + int(i)));
                }
            });
    }

    BScanData& m_data;
    bool m_withTimes;
    JobContext& m_context;
    int m_count = 0;
    Batch m_batch;
    TaskGroup* m_tasks = nullptr;
};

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
        data.OwnSettings().WriteRecord(file, {.CameraFrames = &data.Frames});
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
    PackedColumns m_columns;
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
    const auto keep = [&result](ResultCode part) {
        if (!IsRead(part))
            throw ResultException(part);
        result = std::max(result, part);
    };
    const ObjectSizeFrame frame(file);
    if (file.Read<int32_t>()) {
        ReadCursors(file, data);
        keep(data.BaseSettings().ReadRecord(file, {}));
        data.BaseSettings().LeaveFreeze();
    }
    data.MapSettingsChanged = file.Read<int32_t>() != 0;
    if (version >= 9)
        keep(data.LoadSegments(file));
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
    if (ColumnReader(data, withTimes, context).Read(file) != data.GetAScanCount())
        return ResultCode::Damaged;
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
    data->RebuildSegmentIndex();
    data->ReevaluateColumns();
    return {result, std::move(data)};
}

BScanOpened OpenInspection(const QString& path, JobContext& context) {
    BScanOpened opened;
    opened.Code = GuardFileOperation([&] {
        FileReader file(FileReader::LoadBytes(path));
        opened = ReadInspection(file, context);
        return opened.Code;
    });
    return opened;
}

QStringList WriteInspection(FileWriter& file, const BScanData& data, JobContext& context) {
    return UnfinishedInspection(file, data).Finish(context);
}

std::function<BScanSaved(JobContext&)> PrepareSave(const BScanData& data, const QString& path) {
    struct Unfinished {
        explicit Unfinished(const BScanData& scan) : Inspection(File, scan) {}
        FileWriter File;
        UnfinishedInspection Inspection;
    };
    return [unfinished = std::make_shared<Unfinished>(data), path](JobContext& context) {
        BScanSaved saved;
        saved.Code = GuardFileOperation([&] {
            saved.UnreadablePictures = unfinished->Inspection.Finish(context);
            return unfinished->File.SaveTo(path);
        });
        return saved;
    };
}
