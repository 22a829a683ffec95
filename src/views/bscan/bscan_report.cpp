#include "views/bscan/bscan_report.h"

#include "foundation/language.h"
#include "views/bscan/bscan_ctrl.h"

static QStringList ScanParameters(const CBScanCtrl& view) {
    const BScanData& scan = *view.Data();
    const auto seconds = [](int label, int value) {
        return LangText(label) + QStringLiteral(" %1 ").arg(value) + LangText(188);
    };
    QStringList lines = {LangText(182) + QStringLiteral(": ") + view.FormatScanLength()};
    if (scan.ScanTime != 0)
        lines << seconds(229, scan.ScanTime)
              << LangText(184) + QStringLiteral(": %1 ").arg(scan.StartDelay) + LangText(188);
    else
        lines << LangText(189) + u' ' + scan.InspectionName;
    return lines << LangText(230) + QStringLiteral(" %1").arg(
                                        scan.BaseSettings().GetParamInt(Param::Averaging));
}

ScanReportParts BScanReportParts(const CBScanCtrl& view) {
    const BScanData& scan = *view.Data();
    return {
        .ScanType = scan.GetScanTypeName(),
        .ScanName = scan.ScanName,
        .ScanParameters = ScanParameters(view),
        .Strips = view.CreateImageBitmaps(),
        .PictureNote = LangText(209) + QStringLiteral(": ") + LangText(scan.IsFlipped() ? 82 : 83),
        .AddMeasurements = [&view](CPrinter& printer) { view.AddReportMeasurements(printer); },
    };
}
