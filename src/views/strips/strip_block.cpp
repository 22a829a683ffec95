#include "views/strips/strip_block.h"

#include "foundation/archive.h"
#include "foundation/compressor.h"
#include "foundation/persistence.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace {

const QString BlockClass = QStringLiteral("CCTL_AScanStrip");
constexpr int16_t BlockVersion = 5;
constexpr int FirstWithKind = 4, FirstWithTimes = 5;

/// Gives the version that the file has.
int32_t ClassHeader(Archive& archive, const QString& name, int32_t version) {
    if (const ArchiveResult result = SerializeClassHeader(archive, name, version);
        result != ArchiveResult::Ok)
        throw ResultException(ResultCode::ArchiveResult, int(result));
    return version;
}

/// What a block holds before its columns, written and read by the same lines.
struct BlockHead {
    StripType Type;
    TofdStripLook Tofd;
    FftStripLook Fft;
    int32_t Active = 0, Count = 0;
    int32_t Version = BlockVersion;

    void Serialize(Archive& archive) {
        SerializeControl(archive);
        Version = ClassHeader(archive, BlockClass, Version);
        archive.Fields(Active, Count);
        if (int32_t first = 0; Version >= 3)
            archive.Fields(first);
        if (Version >= FirstWithKind)
            SerializeKind(archive);
    }

    /// How the strip's control was painted and scrolled. None of it is of use when it is read.
    static void SerializeControl(Archive& archive) {
        const QString chart = QStringLiteral("CCtlStrip");
        ClassHeader(archive, QStringLiteral("CCtlT_Base"), 1);
        int32_t background = 0xFF0000, rate = 0, interval = 0, border = 1, fills = 0, paintMode = 1;
        QString windowClass = chart;
        archive.Fields(background, rate, interval, border, fills, paintMode, windowClass);
        if (int32_t scroll = 0, column = 0; ClassHeader(archive, chart, 2) < 2)
            archive.Fields(scroll, column);
    }

    void SerializeKind(Archive& archive) {
        switch (Type) {
        case StripType::Map:
            ClassHeader(archive, QStringLiteral("CCTL_VolumetricStrip"), 1);
            break;
        case StripType::Pe:
            ClassHeader(archive, QStringLiteral("CCTL_PEStrip"), 1);
            break;
        case StripType::Tofd:
            ClassHeader(archive, QStringLiteral("CCTL_TOFDStrip"), 1);
            SerializeTofd(archive);
            break;
        case StripType::Fft:
            ClassHeader(archive, QStringLiteral("CTL_FFTStrip"), 1);
            archive.Fields(Fft.FirstCursor, Fft.SecondCursor, Fft.BandMode);
            if (!std::isfinite(Fft.FirstCursor) || !std::isfinite(Fft.SecondCursor))
                throw FormatSizeManagerException("A frequency that is no number");
            break;
        }
    }

    void SerializeTofd(Archive& archive) {
        int32_t inverted = Tofd.Inverted, rectified = Tofd.Rectified;
        auto upper = int16_t(Tofd.Upper), lower = int16_t(Tofd.Lower),
             thermal = int16_t(Tofd.Thermal);
        archive.Fields(Tofd.DisplayChoice, inverted, upper, lower, thermal, rectified);
        Tofd = {Tofd.DisplayChoice, inverted != 0, upper, lower, thermal != 0, rectified != 0};
    }
};

ChunkFormat StripChunks(int count) {
    // Three words, and both traces of the longest A-scan with their times.
    return {.Count = size_t(count), .Longest = 3 * 4 + AScanLayout::MaxPoints * 2 * (2 + 4)};
}

} // namespace

void PackColumns(FileWriter& file, const StripColumns& columns, const ColumnChunks& chunks,
                 JobContext& context) {
    DataStructureCompressor(StripChunks(columns.Count()), context)
        .Compress(file, [&](size_t column, FileWriter& chunk) {
            const TraceRecord traces = columns.StoredTraces(int(column));
            if (chunks.Flagged)
                chunk.Write(int32_t(traces.HasSamples()));
            if (chunks.Flagged && !traces.HasSamples())
                return;
            chunk.Write(columns.State(int(column)));
            chunk.Write(int32_t(traces.SampleCount()));
            WriteTraces(chunk, traces, traces.SampleCount(), chunks.Times);
        });
}

UnpackedColumns UnpackColumns(FileReader& file, int count, const ColumnChunks& chunks,
                              JobContext& context) {
    if (count < 0 || count > StripColumns::MaxColumns)
        throw FormatSizeManagerException("A strip of impossible length");
    // Most A-scans have one length. A few may be from before the settings were in force.
    std::vector<std::atomic<int>> lengths(AScanLayout::MaxPoints + 1);
    const auto usualLength = [&lengths] {
        return int(std::max_element(lengths.begin(), lengths.end()) - lengths.begin());
    };
    UnpackedColumns unpacked;
    size_t whole = 0;
    // The first A-scan decides about the length. If it was an odd one, all are read once more.
    const auto unpack = [&](const auto& read) {
        std::ranges::fill(lengths, 0);
        const auto begin = [&] {
            unpacked.Columns = std::make_shared<StripColumns>(chunks.Times);
            unpacked.Columns->Grow(count);
            unpacked.Columns->TakeLength(usualLength());
        };
        begin();
        whole = read();
        if (unpacked.Columns->SampleCount() != usualLength()) {
            begin();
            read();
        }
    };
    const auto consume = [&](size_t column, FileReader& chunk) {
        if (chunks.Flagged && chunk.Read<int32_t>() == 0)
            return;
        const auto state = chunk.Read<ColumnState>();
        const auto samples = chunk.Read<int32_t>();
        unpacked.Columns->ReadColumn(int(column), state, samples, chunk);
        if (state != ColumnState::Empty && samples > 0)
            ++lengths[size_t(samples)];
    };
    const auto consumeExactly = [&](size_t column, FileReader& chunk) {
        const int64_t start = chunk.GetPosition();
        if (!chunks.Flagged || chunk.Read<int32_t>() != 0) {
            chunk.Skip(sizeof(ColumnState));
            const auto samples = chunk.Read<int32_t>();
            if (chunk.BytesLeft() != int64_t(samples) * (chunks.Times ? 12 : 4))
                throw FormatSizeManagerException("A column of another length");
        }
        chunk.Seek(start);
        consume(column, chunk);
    };
    const FileSection archive = TakeWhatIsFramed(file);
    const DataStructureCompressor compressor(StripChunks(count), context);
    try {
        unpack([&] { return archive.Size() > 0 ? compressor.Unpack(archive, consume) : 0; });
    } catch (const FormatSizeManagerException&) {
        unpack([&] { return compressor.Salvage(archive, consumeExactly); });
        unpacked.Columns->EmptyFrom(int(whole));
    }
    if (whole < size_t(count))
        unpacked.BrokenAt = int(whole);
    return unpacked;
}

static void WriteBlockHead(FileWriter& file, const Strip& strip, bool active) {
    Archive archive(file);
    BlockHead{strip.Type(), strip.Tofd, strip.Fft, active, strip.Count()}.Serialize(archive);
}

void SaveBlock(FileWriter& file, const Strip& strip, bool active, JobContext& context) {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, BlockClass, BlockVersion);
    file.Write(int32_t(0));
    file.Write(int32_t(strip.Count()));
    WriteBlockHead(file, strip, active);
    PackColumns(file, *strip.Columns, {.Times = strip.Settings().GetTOFAccuracy() != 0}, context);
}

void LoadBlock(const FileSection& block, Strip& strip, LoadedBlock& loaded, JobContext& context) {
    FileReader file(block);
    int16_t version = 0;
    if (const HeaderResult header = ReadVersionHeader(file, BlockClass, version);
        header != HeaderResult::Ok)
        throw ResultException(header == HeaderResult::OtherClass ? ResultCode::NotSupportedArchive
                                                                 : ResultCode::Damaged);
    loaded.NewerVersion = version > BlockVersion;
    const int64_t first = file.Read<int32_t>(), count = file.Read<int32_t>() - first;
    Archive archive(file);
    BlockHead head{strip.Type(), strip.Tofd, strip.Fft};
    try {
        head.Serialize(archive);
    } catch (const ResultException& failure) { // of one of the classes in it
        loaded.NewerVersion |= failure.Detail() == int(ArchiveResult::NewerVersion);
        throw;
    }
    if (first < 0 || count != head.Count)
        throw FormatSizeManagerException("A strip of impossible length");

    const bool withTimes = head.Version >= FirstWithTimes && strip.Settings().GetTOFAccuracy() != 0;
    const UnpackedColumns unpacked = UnpackColumns(file, head.Count, {.Times = withTimes}, context);
    strip.Columns = unpacked.Columns;
    strip.Tofd = head.Tofd;
    strip.Fft = head.Fft;
    if (head.Version < FirstWithTimes)
        strip.Settings().ExtraTOFAccuracy = 0;
    loaded.Active = head.Active != 0;
    loaded.BrokenAt = unpacked.BrokenAt;
}
