#include "views/strips/multi/wide_block.h"

#include "foundation/persistence.h"
#include "views/strips/strip_block.h"

static ColumnChunks WideChunks(const CPulrec& wide) {
    return {.Times = wide.GetTOFAccuracy() != 0, .Flagged = true};
}

void SaveWideBlock(FileWriter& file, const StripInspection& inspection, JobContext& context) {
    const StripColumns& columns = *inspection.Strips.front().Columns;
    file.Write(int32_t(columns.Count()));
    file.Write(int16_t(inspection.Strips.size()));
    file.Write(int32_t(inspection.ColumnsOf(inspection.ScanLength.GetValue())));
    inspection.Wide->WriteRecord(file, {});
    const ObjectSizeFrame frame(file);
    PackColumns(file, columns, WideChunks(*inspection.Wide), context);
}

ResultCode LoadWideBlock(FileReader& file, StripInspection& inspection, bool timesPossible,
                         JobContext& context) {
    const auto count = file.Read<int32_t>();
    if (file.Read<int16_t>() != std::ssize(inspection.Channels.CollectActiveChannels()))
        throw FormatSizeManagerException("Wide A-scans for other views than there are");
    file.Skip(sizeof(int32_t)); // how many the scan had room for

    auto wide = std::make_unique<CPulrec>();
    wide->Recorded = true;
    wide->SetParamValue(Param::TofdMode, 1);
    const ResultCode result = wide->ReadRecord(file, {});
    if (!IsRead(result))
        throw ResultException(result);
    if (!timesPossible)
        wide->ExtraTOFAccuracy = 0;
    for (CChannelSettingsEntry* view : inspection.Channels.CollectActiveChannels())
        view->Settings->ExtraTOFAccuracy = wide->ExtraTOFAccuracy;

    FileReader packed(TakeWhatIsFramed(file));
    const UnpackedColumns unpacked = UnpackColumns(packed, count, WideChunks(*wide), context);
    inspection.Wide = std::move(wide);
    inspection.CreateStrips();
    inspection.SetWideColumns(unpacked.Columns);
    inspection.Damage.BrokenAt.assign(inspection.Strips.size(), unpacked.BrokenAt);
    return result;
}
