#include "views/cscan/cscan_packing.h"

#include "foundation/compressor.h"
#include "foundation/persistence.h"
#include "foundation/round.h"

#include <cmath>

/// Key and sample count, both traces, column and row, perhaps the angle.
static size_t PackedRecordBytes(int samples, bool withAngle) {
    return 4 * (size_t(samples) + (withAngle ? 5 : 4));
}

CScanKeys::CScanKeys(const CScanData& data) : m_kind(data.Kind()), m_grid(data.Grid()) {
    if (const auto* setup = std::get_if<CFloorMapSettings>(&data.Setup()))
        m_swivels = setup->ProbeSwiveling;
}

int32_t CScanKeys::operator()(const CScanRecord& record) const {
    if (m_kind == CScanKind::MotorXY)
        return record.Column * m_grid.Rows + record.Row;
    const double key = std::floor(float(record.Column) * m_grid.LengthExtent) + float(record.Row);
    return RoundToInt(m_swivels ? record.Angle + 60 * key + 30 : key);
}

void PackRecords(FileWriter& file, const CScanRecordMap& records, const CScanKeys& keys,
                 JobContext& context) {
    std::vector<std::pair<int32_t, uint32_t>> order(records.Count()); // key and number
    for (size_t number = 0; number < order.size(); ++number)
        order[number] = {keys(records[number]), uint32_t(number)};
    if (!std::ranges::is_sorted(order))
        std::ranges::sort(order);

    const int samples = order.empty() ? 0 : records.Traces().SampleCount();
    const ObjectSizeFrame frame(file);
    file.Write(int32_t(order.size()));
    file.Write(int32_t(samples));
    const int64_t sizePosition = file.GetPosition();
    file.Write(uint32_t(0));
    const ChunkFormat format{.Count = order.size(),
                             .Length = PackedRecordBytes(samples, keys.WithAngles())};
    DataStructureCompressor(format, context).Pack(file, [&](size_t i, FileWriter& chunk) {
        const auto [key, number] = order[i];
        chunk.Write(key);
        chunk.Write(int32_t(samples));
        records.Traces().Write(number, chunk);
        chunk.Write(records[number].Column);
        chunk.Write(records[number].Row);
        if (keys.WithAngles())
            chunk.Write(records[number].Angle);
    });
    const int64_t size = file.GetPosition() - sizePosition - int64_t(sizeof(uint32_t));
    if (size > UINT32_MAX)
        throw ResultException(ZipResult::EntryTooLarge);
    file.Patch(sizePosition, uint32_t(size));
}

PackedRecords PackedRecords::Take(FileReader& file) {
    constexpr double BestDeflate = 1032; // no stream unpacks to more times its size
    const ObjectSizeFrame frame(file);
    const auto count = file.Read<int32_t>(), samples = file.Read<int32_t>();
    const FileSection archive = file.TakeSection(file.Read<uint32_t>());
    if (count < 0 || samples < 0 ||
        double(count) * double(PackedRecordBytes(samples, false)) >
            BestDeflate * double(archive.Size()))
        throw FormatSizeManagerException("More records than their archive can hold");
    return {size_t(count), samples, archive};
}

static bool IsPlaceOfScan(const CScanRecord& place, const CScanData& data) {
    const CScanGrid& grid = data.Grid();
    if (place.Row < 0 || place.Row > grid.Rows)
        return false;
    return data.IsFloorMap() ? place.Angle >= -360 && place.Angle <= 360
                             : place.Column >= 0 && place.Column <= grid.Columns;
}

void UnpackRecords(const PackedRecords& packed, int fileVersion, CScanData& data,
                   JobContext& context) {
    const bool withAngles = data.IsFloorMap();
    const ChunkFormat format{.Count = packed.Count,
                             .Length = PackedRecordBytes(packed.Samples, withAngles),
                             .SpareBytes = fileVersion < 2 ? 8 * size_t(packed.Samples) : 0};
    data.ReadRecords([&](TraceStore& traces, const CScanData::PutRecord& put) {
        const auto consume = [&](size_t number, FileReader& chunk) {
            chunk.Skip(sizeof(int32_t)); // the key does not tell the cell
            if (chunk.Read<int32_t>() != packed.Samples)
                throw FormatSizeManagerException("Records of different lengths");
            traces.Read(number, chunk);
            const CScanRecord place{chunk.Read<int32_t>(), chunk.Read<int32_t>(),
                                    withAngles ? chunk.Read<int32_t>() : 0};
            if (!IsPlaceOfScan(place, data))
                throw FormatSizeManagerException("A record outside the scan");
            put(number, place);
        };
        if (DataStructureCompressor(format, context).Unpack(packed.Archive, consume) !=
            packed.Count)
            throw FormatSizeManagerException("Records are missing");
    });
}
