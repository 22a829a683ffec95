#include "views/bscan/bscan_report.h"

#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "views/bscan/bscan_ctrl.h"

static QStringList ScanParameters(const CBScanCtrl& view) {
    const BScanData& scan = *view.Data();
    QStringList lines = {Labelled(Text::ScanLength, view.FormatScanLength())};
    lines << ScanMethodLines(scan.ScanTime, scan.StartDelay, scan.InspectionName);
    return lines << LangText(Text::AveragingLabel) +
                        QStringLiteral(" %1").arg(
                            scan.BaseSettings().GetParamInt(Param::Averaging));
}

ScanReportParts BScanReportParts(const CBScanCtrl& view) {
    const BScanData& scan = *view.Data();
    return {
        .ScanType = scan.GetScanTypeName(),
        .ScanName = scan.ScanName,
        .ScanParameters = ScanParameters(view),
        .Strips = view.CreateImageBitmaps(),
        .PictureNote = Labelled(Text::FlipHorizontal, OnOrOff(scan.IsFlipped())),
        .AddMeasurements = [&view](CPrinter& printer) { view.AddReportMeasurements(printer); },
    };
}
