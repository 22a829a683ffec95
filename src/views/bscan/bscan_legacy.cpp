#include "views/bscan/bscan_legacy.h"

#include "foundation/parallel.h"
#include "foundation/persistence.h"
#include "foundation/round.h"
#include "foundation/zip.h"

namespace {

constexpr int TraceSamples = 400;

/// One trace of each column, where there is one.
using Traces = std::vector<std::vector<int16_t>>;

/// The unpacked archive, up to `limit` and one byte more: only at its end is the checksum tested.
QByteArray Unpack(const FileSection& packed, int64_t limit) {
    const ZipArchive archive(packed);
    QByteArray bytes(limit + 1, Qt::Uninitialized);
    const size_t size = archive.OpenFirst().Read(std::as_writable_bytes(std::span(bytes)));
    bytes.truncate(qsizetype(size));
    return bytes;
}

Traces UnpackTraces(const FileSection& packed, int version, int columns) {
    const bool hasPresenceWord = version == 5;
    constexpr int64_t longestEntry = 4 + 2 * TraceSamples;
    FileReader content(Unpack(packed, columns * longestEntry));
    Traces traces(static_cast<size_t>(columns));
    for (auto& trace : traces) {
        const int64_t start = content.GetPosition();
        const bool present =
            hasPresenceWord ? content.Read<int32_t>() != 0 : content.Read<uint16_t>() != 0xFFFF;
        if (!present)
            continue;
        if (!hasPresenceWord)
            content.Seek(start); // it was the first sample
        trace = content.ReadVector<int16_t>(TraceSamples);
    }
    if (content.BytesLeft() != 0)
        throw FormatSizeManagerException("More A-scans than columns");
    return traces;
}

/// The channel's settings once more, as the channel record has them, and the DAC table.
void SkipChannelValues(FileReader& file) {
    constexpr int64_t displayToRange = 4 + 4 + 4, samplesToGate = 2 + 4 + 4 + 4 + 4 + 2;
    constexpr int64_t gainToLogic = 4 + 2 + 2 + 2, dacTableAndMode = 400 * 4 + 4;
    file.Skip(displayToRange + samplesToGate + gainToLogic + dacTableAndMode);
}

ResultCode ReadView(FileReader& file, int version, BScanData& data) {
    const ObjectSizeFrame frame(file);
    const bool hasViewState = version > 2 && file.Read<int32_t>() != 0;
    if (hasViewState) {
        // More than there are can be passed over in a block that holds nothing else.
        const int64_t start = file.GetPosition();
        if (version == 3 && file.Read<int16_t>() > std::ssize(data.Cursors))
            return ResultCode::Ok;
        file.Seek(start);
        ReadCursors(file, data);
        if (version >= 4) {
            const ResultCode result = data.BaseSettings().ReadRecord(file, {.ApplyFreeze = false});
            if (!IsRead(result))
                return result;
        }
    }
    if (version >= 4)
        data.MapSettingsChanged = file.Read<int32_t>() != 0;
    return ResultCode::Ok;
}

} // namespace

ResultCode ReadLegacyInspection(FileReader& file, int version, BScanData& data) {
    const ResultCode result = ReadRecordedChannel(file, data);
    if (!IsRead(result))
        return result;
    data.ScanName = ReadCountedString(file);
    ReadUnitAndLength(file, data);
    file.Read(data.ScanTime);
    if (data.ScanTime == 0)
        data.InspectionName = ReadCountedString(file);
    file.Read(data.StartDelay);
    SkipChannelValues(file);

    if (data.OwnSettings().ShownSamples() != TraceSamples)
        return ResultCode::Damaged;
    if (!data.Imperial && data.Scale.TickStep == 25)
        data.Scale.TickStep = 50;
    const bool fitsWidth = data.Scale.AxisSpan == RoundToInt(data.ScanLength);
    SetStoredColumnCount(data, !fitsWidth ? data.Scale.ColumnCount : version == 1 ? 766 : 760);
    const FileSection packed[] = {TakeFramed(file), TakeFramed(file)};
    Traces traces[2];
    ParallelFor(
        2, [&](size_t i) { traces[i] = UnpackTraces(packed[i], version, data.GetAScanCount()); });
    const auto& [first, second] = traces;
    const std::vector<int16_t> silence(TraceSamples);
    for (size_t i = 0; i < second.size(); ++i) {
        if (second[i].empty())
            continue;
        CAScan& scan = data.WritableAScan(int(i));
        scan.Resize(TraceSamples);
        scan.SetData(first[i].empty() ? silence : first[i], second[i]);
    }
    if (version > 1)
        if (const ResultCode view = ReadView(file, version, data); view != ResultCode::Ok)
            return view;
    if (version > 2)
        data.Pictures = ReadLegacyCameraImages(file, data.RecordedCount());
    return result;
}
