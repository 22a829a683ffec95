#include "devtools/gallery/gallery.h"
#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "report/print_dialogs.h"
#include "report/printer.h"
#include "report/settings_report.h"
#include "ui/pictures.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QScrollArea>

namespace {

/// The pages of a report as they will be printed.
class PagesSample : public QScrollArea {
public:
    PagesSample() {
        setWindowTitle(QStringLiteral("Report"));
        resize(780, 560);
        CPrinter report;
        Build(report);
        auto* pages = new QWidget;
        auto* row = new QHBoxLayout(pages);
        for (const ReportPage& page : report.Layout()) {
            auto* sheet = new QLabel;
            sheet->setPixmap(QPixmap::fromImage(page.Preview(report.GetPageSetup())));
            row->addWidget(sheet);
        }
        setWidget(pages);
    }

private:
    static void Build(CPrinter& report) {
        report.SetPageSetup({.Margins = {20, 15, 20, 15}});
        report.BeginTitle();
        report.SetAlignment(ReportAlign::Centre);
        report.SetFontSize(20);
        report.SetFontStyle(BoldFont);
        report.AddText(QStringLiteral("Pelvista - ") + LangText(Text::InspectionReport));
        report.NewLine();
        report.NewLine();
        report.EndTitle();
        WriteSettingsReport(CPulrec(), report);
        report.NewPage(PageTurn::Landscape);
        report.AddPicture(PictureIcon(PictureId::Print).pixmap(600).toImage(), {60, 60},
                          ReportAlign::Centre);
        report.AddText(QStringLiteral("A landscape page."));
    }
};

} // namespace

static const GalleryTable reportEntries{
    {"print-to", [] { return new CDLG_PrintTypeSel; }},
    {"report", [] { return new PagesSample; }},
    {"select-printer", [] { return new CPrintSelDlg; }},
};
