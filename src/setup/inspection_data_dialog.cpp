#include "setup/inspection_data_dialog.h"

#include "foundation/language.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QLabel>
#include <QPainter>

static constexpr ControlLayout InspectionDataControls[] = {
    {.Id = CInspDataDlg::Lines, .Factory = Make<QLabel>},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Ok},
};

static QString InspectionLines(const CInspDataDlg::Data& data) {
    const auto line = [](Text label, const QString& value) {
        return LangText(label) + u' ' + value;
    };
    QStringList lines{line(Text::ScanNameLabel, data.Name),
                      line(Text::ScanLengthLabel, data.Length),
                      data.Seconds.isEmpty() ? line(Text::EncoderLabel, data.Encoder)
                                             : line(Text::ScanTimeLabel,
                                                    data.Seconds + u' ' + LangText(Text::Second))};
    if (!data.Averaging.isEmpty())
        lines << line(Text::AveragingLabel, data.Averaging);
    return lines.join(u'\n');
}

CInspDataDlg::CInspDataDlg(QWidget* parent, const Data& inspection)
    : CBaseDialog({.Controls = InspectionDataControls, .Frame = DialogLayout::NoFrame}, parent) {
    auto& label = Control<QLabel>(Lines);
    label.setTextFormat(Qt::PlainText); // the name comes from a file
    label.setFont(UiFont(10));
    label.setText(InspectionLines(inspection));
    // In a window of another size the letters grow by whole pixels, and so a little more.
    const int width = std::clamp(label.sizeHint().width() * 21 / 20 + 20, 260, 700);
    const int height = inspection.Averaging.isEmpty() ? 105 : 125;
    ResizeClient({width, height});
    label.setGeometry(10, 5, width - 20, height - 45);
    PlaceControl(IDOK, {(width - 80) / 2, height - 35, 80, 30});
    Control<CSmallButton>(IDOK).SetFontSize(12);
}

void CInspDataDlg::OnInitDialog() {
    CentreWindow();
    TakeKeys();
}

void CInspDataDlg::OnPaint(QPainter& painter) {
    painter.setPen(ThemeColor(ThemeText));
    painter.drawRect(ClientRect().adjusted(0, 0, -1, -1));
}
