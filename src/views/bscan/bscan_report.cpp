#include "views/bscan/bscan_report.h"

#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "views/bscan/bscan_ctrl.h"

static QStringList ScanParameters(const CBScanCtrl& view) {
    const BScanData& scan = *view.Data();
    const auto seconds = [](Text label, int value) {
        return LangText(label) + QStringLiteral(" %1 ").arg(value) + LangText(Text::Second);
    };
    QStringList lines = {LangText(Text::ScanLength) + QStringLiteral(": ") +
                         view.FormatScanLength()};
    if (scan.ScanTime != 0)
        lines << seconds(Text::ScanTimeLabel, scan.ScanTime)
              << LangText(Text::StartDelay) + QStringLiteral(": %1 ").arg(scan.StartDelay) +
                     LangText(Text::Second);
    else
        lines << LangText(Text::EncoderLabel) + u' ' + scan.InspectionName;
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
        .PictureNote =
            LangText(Text::FlipHorizontal) + QStringLiteral(": ") + OnOrOff(scan.IsFlipped()),
        .AddMeasurements = [&view](CPrinter& printer) { view.AddReportMeasurements(printer); },
    };
}
