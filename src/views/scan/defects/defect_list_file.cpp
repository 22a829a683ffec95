#include "views/scan/defects/defect_list_file.h"

#include "foundation/persistence.h"
#include "views/scan/scan_file.h"
#include "views/scan/search_texts.h"

#include <cmath>

static const QString DefectListClass = QStringLiteral("LinescanDefectList");
static constexpr int16_t DefectListVersion = 1;
static constexpr float NoStoredLimit = -1;

/// The list of a flipped scan may give a defect from left to right: its first column in the
/// picture, and the one behind its last.
static void OrderStoredEnds(const LineScanData& scan, CDefectRecord& defect) {
    if (scan.UsesDepthMerge() ? defect.Start >= defect.End : defect.Start <= defect.End)
        return;
    std::swap(defect.Start, defect.End);
    if (scan.IsFlipped())
        for (float* end : {&defect.Start, &defect.End})
            *end = scan.IndexToPosition(float(scan.PositionToIndex(*end) - 1));
}

static DefectList ReadDefectList(FileReader& file, const DefectListKind& kind,
                                 JobContext& context) {
    const ObjectSizeFrame frame(file);
    int16_t anyVersion = 0;
    if (ReadVersionHeader(file, DefectListClass, anyVersion) != HeaderResult::Ok)
        return {};
    DefectList list = kind.ReadScan(file, context);
    if (!list.Scan)
        return list;
    if (DefectTableKind(file.Read<uint16_t>()) == DefectTableKind::Thickness)
        if (const auto limit = file.Read<float>(); std::isfinite(limit) && limit != NoStoredLimit)
            list.Scan->DefectLimit = limit;
    LoadDefectMap(file, list.Scan->Defects);
    for (auto& [id, defect] : list.Scan->Defects) {
        context.ThrowIfStopped();
        OrderStoredEnds(*list.Scan, defect);
        defect.End = std::min(defect.End, list.Scan->ScanLength); // some lists go beyond it
        list.Scan->EvaluateDefect(defect);
    }
    list.Scan->LastSearch.Settings = SearchTexts(*list.Scan);
    return list;
}

DefectList LoadDefectList(const QString& path, const DefectListKind& kind, JobContext& context) {
    return OpenScanFile(path, context,
                        [&](FileReader& file) { return ReadDefectList(file, kind, context); });
}

DefectList LoadDefectList(FileState& file, const DefectListKind& kind, JobContext& context) {
    DefectList list = LoadDefectList(file.Path(), kind, context);
    if (list.Scan)
        file.ReadContent();
    return list;
}

ScanSaved SaveDefectList(const QString& path, const DefectListKind& kind, const LineScanData& scan,
                         JobContext& context) {
    return SaveScanFile(path, context, [&](FileWriter& file) {
        const ObjectSizeFrame frame(file);
        WriteVersionHeader(file, DefectListClass, DefectListVersion);
        QStringList unreadable = kind.WriteScan(file, scan, context);
        file.Write(uint16_t(kind.Table));
        if (kind.Table == DefectTableKind::Thickness)
            file.Write(scan.DefectLimit.value_or(NoStoredLimit));
        SaveDefectMap(file, scan.Defects);
        return unreadable;
    });
}
