#include "views/cscan/screen/polygon_dialog.h"

#include "foundation/language.h"
#include "report/print_report.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/cscan/screen/cscan_report.h"
#include "views/cscan/screen/polygon_picture.h"

#include <QLabel>
#include <QMouseEvent>
#include <QPainter>

static constexpr QPoint AnalysisCorner = {0, 38};

CDLG_Polygon::CDLG_Polygon(const CScanArea& area, QWidget* parent)
    : CDialogNC({.CaptionId = Text::AreaAnalysis}, parent), m_area(area) {
    ResizeClient(AnalysisSize + QSize(0, AnalysisCorner.y()));
    SetSizeLimits(size(), size());
    const auto addButton = [this](int id, Text name, PictureId icon, int x) {
        auto* button = new CSmallButton;
        AddControl(button, id);
        button->setGeometry(x, 5, 36, 34);
        button->SetIcon(PictureIcon(icon), 16, 16);
        button->setToolTip(LangText(name));
    };
    addButton(Print, Text::Print, PictureId::Print, 454);
    addButton(IDCANCEL, Text::Close, PictureId::Close, 494);
    AddControl(new QLabel, Band);
    PlaceControl(Band, {200, 22, 250, 20});
    FindControl(Band)->setFont(UiFont(9.5));
    auto* changes = new QLabel(m_area.changes.join(QStringLiteral("; ")));
    changes->setFont(UiFont(8, QFont::Normal));
    changes->setToolTip(m_area.changes.join(u'\n'));
    AddControl(changes, Changes);
    PlaceControl(Changes, {8, 2, 440, 20});
    Client()->setMouseTracking(true);
    Client()->installEventFilter(this);
    TakeKeys();
}

void CDLG_Polygon::OnPaint(QPainter& painter) {
    painter.translate(AnalysisCorner);
    DrawAnalysis(painter, m_area);
}

bool CDLG_Polygon::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonPress)
        SetText(Band,
                BandTextAt(m_area, static_cast<QMouseEvent*>(event)->pos() / ZoomOf(*Client()) -
                                       AnalysisCorner));
    return CDialogNC::eventFilter(watched, event);
}

void CDLG_Polygon::OnCommand(int id) {
    if (id == Print)
        PrintReport(this, [this](CPrinter& printer) { WriteAreaReport(m_area, printer); });
    else
        CDialogNC::OnCommand(id);
}

void CDLG_Polygon::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Escape)
        OnCancel();
}
