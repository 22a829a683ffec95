#include "report/camera_pictures.h"

#include "foundation/language.h"
#include "report/printer.h"

void AddCameraPictures(CPrinter& printer, const std::vector<QImage>& pictures,
                       ReportAlign position) {
    if (pictures.empty())
        return;
    constexpr double Column = 80, Width = 70;
    const auto scaled = [](const QImage& picture, double width) {
        return QSizeF(picture.size()).scaled(width, width, Qt::KeepAspectRatio);
    };
    printer.BeginTable({.ColumnWidths = std::vector(pictures.size(), Column),
                        .RowHeights = {scaled(pictures.front(), Column).height()},
                        .Position = position});
    for (size_t i = 0; i < pictures.size(); ++i) {
        printer.SelectCell(0, int(i));
        printer.AddPicture(pictures[i], scaled(pictures[i], Width), position);
    }
    printer.EndTable();
}

void PrintCameraImages(CPrinter& printer, const std::vector<QImage>& pictures) {
    if (pictures.empty())
        return;
    printer.SetAlignment(ReportAlign::Centre);
    printer.SetFontSize(12);
    printer.SetFontStyle(BoldFont);
    printer.AddText(LangText(Text::Pxvu));
    printer.NewLine();
    printer.SetFontSize(10);
    printer.SetFontStyle(PlainFont);
    AddCameraPictures(printer, pictures, ReportAlign::Centre);
    printer.NewLine();
}
