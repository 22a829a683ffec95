#include "views/strips/fft/fft_report.h"

#include "foundation/language.h"
#include "report/printer.h"
#include "ui/theme.h"
#include "views/strips/fft/fft_marks.h"

#include <QPainter>

/// The piece with the lowest and the highest frequency beside the edges of its strip.
static QImage WithFrequencies(const QImage& piece, int thickness, const FftInspection& inspection) {
    constexpr int Room = 62, Gap = 4;
    QImage image(piece.size() + QSize(Room, 0), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.drawImage(Room, 0, piece);
    painter.setPen(Qt::black);
    painter.setFont(UiFont(8));
    const QRect beside(0, piece.height() - thickness, Room - Gap, thickness);
    painter.drawText(beside, Qt::AlignRight | Qt::AlignTop,
                     FormatFrequency(inspection.FrequencyAt(0)));
    painter.drawText(beside, Qt::AlignRight | Qt::AlignBottom,
                     FormatFrequency(inspection.FrequencyAt(FftInspection::Rows - 1)));
    return image;
}

static std::vector<QImage> FftPieces(const StripReportSections& report,
                                     const FftInspection& inspection) {
    StripImageLayout layout = report.LayoutOnPaper(false);
    layout.Thickness = FftInspection::Rows;
    layout.DrawExportOverlay = [&](QPainter& painter, const StripGeometry& piece) {
        DrawFrequencyMarks(painter, inspection, piece, FftInspection::Rows);
    };
    std::vector<QImage> pieces = report.RenderPieces(0, layout);
    for (QImage& piece : pieces)
        piece = WithFrequencies(piece, layout.Thickness, inspection);
    return pieces;
}

void WriteFftReport(const FftInspection& inspection, const QString& path, const ShownAScan& shown,
                    CPrinter& printer) {
    StripReportSections report(inspection.Chart, printer);
    report.AddTitle(Text::InspectionReport,
                    LangText(Text::FdbScan) + QStringLiteral(" - ") + LangText(Text::FftStrip));
    report.AddRecording();
    report.AddSignatures(path);
    printer.NewLine();

    const Strip& strip = inspection.Spectra();
    report.AddSettings(strip);
    report.AddShownAScan(strip, shown);
    report.AddPieces(FftPieces(report, inspection), false);
    report.AddMeasurement(strip);

    QStringList results;
    if (const std::optional<BandDepth> band = inspection.Band())
        results << LangText(Text::MainFrequencyOffset) + QStringLiteral(": -%1 ").arg(int(*band)) +
                       LangText(Text::Decibel);
    if (const auto& range = inspection.Range)
        results << DescribeFrequencyRange(inspection, std::array{range->Row1, range->Row2});
    report.SetStyle(ReportAlign::Left, 10, PlainFont);
    for (const QString& line : results)
        report.AddLine(line);
}
