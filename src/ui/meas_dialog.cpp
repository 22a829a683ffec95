#include "ui/meas_dialog.h"

#include "foundation/language.h"
#include "platform/station.h"
#include "ui/buttons.h"
#include "ui/fitting_text.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QPainter>

static constexpr int ReportId = 1000;
static constexpr int DeleteId = 1001;
static constexpr ControlLayout MeasControls[] = {
    {.Id = IDOK, .Factory = Make<CSmallButton>, .Place = {7, 52, 28, 24}},
    {.Id = ReportId, .Factory = Make<CSmallButton>, .Place = {43, 52, 28, 24}},
    {.Id = DeleteId, .Factory = Make<CSmallButton>, .Place = {79, 52, 28, 24}},
};
static constexpr DialogLayout MeasLayout = {
    .Size = {116, 83}, .Controls = MeasControls, .Frame = DialogLayout::NoFrame};

CMeasDlg::CMeasDlg(QWidget* parent) : CBaseDialog(MeasLayout, parent) {}

void CMeasDlg::OnInitDialog() {
    for (const auto& [id, icon, name] : {std::tuple(IDOK, PictureId::Accept, Text::Ok),
                                         {DeleteId, PictureId::Delete, Text::Delete},
                                         {ReportId, PictureId::Print, Text::Print}}) {
        Control<CSmallButton>(id).SetIcon(PictureIcon(icon), 16, 16);
        FindControl(id)->setAccessibleName(LangText(name));
    }
    FindControl(ReportId)->setVisible(CurrentStation().LocalPrinters > 0);
    QRect window(QPoint(), size());
    window.moveCenter(Target.center());
    move(window.topLeft());
    Client()->setFocus(); // Tab then begins with the first button
}

void CMeasDlg::OnPaint(QPainter& painter) {
    const int textHeight = DialogUnits(MeasControls[0].Place).top() - 3;
    const int band = textHeight / int(Lines.size());
    const int width = ClientRect().width();
    painter.fillRect(0, 0, width, textHeight, ThemeColor(ThemeImageBackground));
    painter.setFont(UiFont(11));
    for (int i = 0; i < int(Lines.size()); ++i) {
        painter.setPen(ThemeColor(i == 0 ? ThemeReadoutText : ThemeScale));
        DrawFittingText(painter, {4, i * band, width - 8, band}, Lines[size_t(i)]);
    }
    painter.setPen(ThemeColor(ThemeFrameOuter));
    painter.drawRect(ClientRect().adjusted(0, 0, -1, -1));
}

void CMeasDlg::OnCommand(int id) {
    switch (id) {
    case IDOK:
        return EndDialog(Close);
    case ReportId:
        return EndDialog(Report);
    case DeleteId:
        return EndDialog(DeleteMeasurement);
    default:
        return CBaseDialog::OnCommand(id);
    }
}
