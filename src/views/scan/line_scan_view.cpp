#include "views/scan/line_scan_view.h"

#include "ascan/ascan_colors.h"
#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "foundation/round.h"
#include "ui/message_box.h"

#include <QMouseEvent>

#include <algorithm>
#include <cmath>

CCTLT_BaseScan::CCTLT_BaseScan(QWidget* parent) : CCtlT_Base(parent) {
    setFocusPolicy(Qt::StrongFocus);
    connect(&m_picker, &Picker::HintChanged, this, &CCTLT_BaseScan::HintChanged);
    // A running scan brings new columns more often than anybody can see.
    if (const CZ8M1Settings* settings = Provide<CZ8M1Settings>::Current()) {
        MinRedrawInterval = RoundToInt(settings->RedrawPeriod() * 1000);
    }
    RegisterColorSchemeWindow(this); // for the colours of the segments
    for (CScrollButton* button : {&m_left, &m_right, &m_up, &m_down}) {
        button->hide();
        const bool across = button == &m_left || button == &m_right;
        connect(button, &CScrollButton::Scroll, this, [this, across](ScrollCode code) {
            const int step = StepOf(code);
            ScrollTo(FirstColumn() + (across ? step : 0), FirstRow() + (across ? 0 : step));
        });
    }
}

CCTLT_BaseScan::~CCTLT_BaseScan() = default;

// --- The scan and its settings

void CCTLT_BaseScan::SetAScanView(CCTL_AScanZ8M1* view) {
    if (m_ascanView)
        disconnect(m_ascanView, &CCTL_AScan::GateMoved, this, nullptr);
    m_ascanView = view;
    if (!view)
        return;
    if (LineScanData* scan = Data())
        view->AttachPulrec(&scan->CurrentSettings());
    connect(view, &CCTL_AScan::GateMoved, this, [this] {
        if (LineScanData* scan = Data())
            scan->MapSettingsChanged |= &scan->CurrentSettings() == &scan->BaseSettings();
        ApplyScanSettings();
    });
}

void CCTLT_BaseScan::BindData(LineScanData* scan) {
    if (scan) {
        scan->AllowDacTcgSwitch();
        scan->OnCurrentSettings = [this](CPulrec& settings) {
            settings.SetOwnerWindow(this);
            if (m_ascanView)
                m_ascanView->AttachPulrec(&settings);
        };
        scan->OnCurrentSettings(scan->CurrentSettings());
    } else if (m_ascanView) {
        m_ascanView->ClearTrace();
        m_ascanView->AttachPulrec(nullptr);
    }
}

void CCTLT_BaseScan::ApplyScanSettings() {
    LineScanData* scan = Data();
    if (!scan)
        return;
    if (!Pick())
        scan->CommitPendingSegment();
    Reevaluate();
    if (SelectedColumn() >= 0)
        scan->SelectSettingsAt(SelectedColumn());
    if (m_ascanView)
        m_ascanView->UpdateAll();
    ShowSelectedAScan();
    update();
    emit SettingsChanged();
}

intptr_t CCTLT_BaseScan::OnMessage(const Message& message) {
    if (message.id == MessageId::ParamValue) {
        const auto param = Param(message.code);
        const bool isGain = param == Param::Gain || param == Param::AGain || param == Param::BGain;
        // One change brings several messages.
        if (isGain && !std::exchange(m_editPending, true))
            QTimer::singleShot(0, this, [this] {
                m_editPending = false;
                ApplyScanSettings();
            });
        return 0;
    }
    if (message.id == MessageId::ColorSchemeChanged)
        update();
    return CCtlT_Base::OnMessage(message);
}

// --- The selected column

void CCTLT_BaseScan::SelectColumn(int column) {
    StoreSelectedColumn(column);
    if (column >= 0)
        Data()->SelectSettingsAt(column);
    ShowSelectedAScan();
    update();
    emit ColumnSelected(column);
}

void CCTLT_BaseScan::ShowSelectedAScan() {
    if (m_ascanView)
        ShowColumnAScan(SelectedColumn());
}

void CCTLT_BaseScan::ShowColumnAScan(int column) {
    const CAScan* scan = Data()->GetAScan(column);
    if (scan && scan->HasSamples())
        m_ascanView->ShowAScan(*scan);
    else
        m_ascanView->ClearTrace();
}

void CCTLT_BaseScan::EndAScanRecovery() {
    if (dynamic_cast<const AScanRecoveryPick*>(Pick()))
        CancelPick();
    if (Data() && SelectedColumn() >= 0)
        SelectColumn(-1);
}

void CCTLT_BaseScan::SelectDefect(int32_t id) {
    LineScanData& scan = *Data();
    const auto defect = scan.Defects.find(id);
    if (defect == scan.Defects.end())
        return;
    scan.SelectedDefect = id;
    for (const float edge : {defect->second.End, defect->second.Start})
        ScrollToColumn(scan.PositionToIndex(edge));
    update();
    emit DefectSelected(id);
}

/// A click without a pick.
void CCTLT_BaseScan::SelectAt(QPoint point) {
    LineScanData* scan = Data();
    if (!scan || !PictureRect().contains(point))
        return;
    const int column = PlaceAt(point).x();
    if (const int32_t defect = scan->FindDefectAtColumn(column);
        scan->ShowDefects && defect >= 0 && defect != scan->SelectedDefect)
        SelectDefect(defect);
    const int32_t segment =
        scan->Segments().FindIdAt(std::abs(scan->IndexToPosition(float(column))));
    if (ShowCursors && scan->ShowSegments && segment > 0)
        scan->SelectedSegment = segment;
    update();
}

// --- What is in sight

QPoint CCTLT_BaseScan::PlaceAt(QPoint point) const {
    const QRect area = PictureRect();
    const QSize seen = PictureSize();
    const QPoint inside = point - area.topLeft();
    // The first and the last row lie on the edges, however few pixels there are between them.
    const double x = std::floor((inside.x() + 0.5) * seen.width() / std::max(area.width(), 1));
    const double y = double(inside.y()) * (seen.height() - 1) / std::max(area.height() - 1, 1);
    const int column = FirstColumn() + std::clamp(RoundToInt(x), 0, seen.width() - 1);
    return {std::min(column, Data() ? std::max(Data()->GetAScanCount() - 1, 0) : 0),
            FirstRow() + std::clamp(RoundToInt(y), 0, seen.height() - 1)};
}

int CCTLT_BaseScan::LastFirstColumn() const {
    return Data() ? std::max(Data()->GetAScanCount() - PictureSize().width(), 0) : 0;
}

void CCTLT_BaseScan::ScrollTo(int first, int firstRow) {
    const QPoint place(std::clamp(first, 0, LastFirstColumn()),
                       std::clamp(firstRow, 0, LastFirstRow()));
    const bool moves = Data() && std::exchange(Data()->InSight, place) != place;
    UpdateScrollButtons();
    if (!moves)
        return;
    update();
    emit Scrolled();
}

void CCTLT_BaseScan::ScrollToColumn(int column) {
    constexpr int Context = 10;
    const int seen = PictureSize().width();
    if (column < FirstColumn() || column >= FirstColumn() + seen)
        ScrollTo(column < FirstColumn() ? column - Context : column + Context - seen);
}

void CCTLT_BaseScan::SetFollowing(bool on) {
    setAttribute(Qt::WA_TransparentForMouseEvents, on);
    UpdateScrollButtons();
}

int CCTLT_BaseScan::StepOf(ScrollCode code) const {
    constexpr int Page = 100;
    switch (code) {
    case ScrollCode::LineBack:
        return -ScrollStep;
    case ScrollCode::LineForward:
        return ScrollStep;
    case ScrollCode::PageBack:
        return -Page;
    case ScrollCode::PageForward:
        return Page;
    case ScrollCode::Track:
    case ScrollCode::End:
        break;
    }
    return 0;
}

void CCTLT_BaseScan::UpdateScrollButtons() {
    for (CScrollButton* button : {&m_left, &m_right, &m_up, &m_down})
        button->resize(button->sizeHint());
    const QRect area = PictureRect();
    const int top = area.top() - m_left.height() - 1;
    m_left.move(area.left() - 1, top);
    m_right.move(area.right() + 2 - m_right.width(), top);
    const bool isFollowing = testAttribute(Qt::WA_TransparentForMouseEvents);
    for (CScrollButton* button : {&m_left, &m_right})
        button->setVisible(LastFirstColumn() > 0 && !isFollowing);
    m_left.setEnabled(FirstColumn() > 0);
    m_right.setEnabled(FirstColumn() < LastFirstColumn());

    m_up.move(ClientRect().right() + 1 - m_up.width(), area.top() - 1);
    m_down.move(m_up.x(), area.bottom() + 2 - m_down.height());
    for (CScrollButton* button : {&m_up, &m_down})
        button->setVisible(LastFirstRow() > 0);
    m_up.setEnabled(FirstRow() > 0);
    m_down.setEnabled(FirstRow() < LastFirstRow());
}

void CCTLT_BaseScan::resizeEvent(QResizeEvent* event) {
    CCtlT_Base::resizeEvent(event);
    ScrollTo(FirstColumn());
}

void CCTLT_BaseScan::DrawOverlay(QPainter& painter) const {
    const LineScanData& scan = *Data();
    if (scan.ShowDefects)
        DrawDefects(painter, scan, Geometry(), ShowDefectLabels);
    if (ShowCursors && scan.ShowSegments)
        DrawSegments(painter, scan, Geometry());
    if (Pick())
        Pick()->Draw(painter, Geometry());
}

// --- Picks

void CCTLT_BaseScan::BeginPick(std::unique_ptr<LineScanPick> pick) {
    const auto middle = [this] {
        return Seen().topLeft() + QPoint(Seen().width() / 2, Seen().height() / 2);
    };
    const QPoint first = middle();
    m_picker.Begin(std::move(pick), first);
    if (Pick() && middle() != first) // the screen has made room for an A-scan
        m_picker.MoveTo(middle());
}

void CCTLT_BaseScan::ShowNotice(const QString& text) {
    m_picker.Interrupt([&] { ModalMessageBox(this, text); });
}

void CCTLT_BaseScan::BringIntoSight(QPoint place) {
    ScrollToColumn(place.x());
    ScrollTo(FirstColumn(), std::clamp(FirstRow(), place.y() + 1 - Seen().height(), place.y()));
}

/// -1, 0 or 1 for each axis: where the pointer is beside the picture and the pick could go on.
QPoint CCTLT_BaseScan::DirectionOfMore(QPoint position) const {
    const QPoint point = ToClient(position);
    const QRect area = PictureRect(), bounds = Pick()->Bounds(), seen = Seen();
    return {(point.x() > area.right() && bounds.right() > seen.right()) -
                (point.x() < area.left() && bounds.left() < seen.left()),
            (point.y() > area.bottom() && bounds.bottom() > seen.bottom()) -
                (point.y() < area.top() && bounds.top() < seen.top())};
}

QPoint CCTLT_BaseScan::ScrollTowards(QPoint position) {
    constexpr int Step = 30, Inside = 10;
    const QPoint step = DirectionOfMore(position) * Step;
    ScrollTo(FirstColumn() + step.x(), FirstRow() + step.y());
    QPoint place = PlaceUnder(position);
    if (const int more = DirectionOfMore(position).x())
        place.setX(more < 0 ? FirstColumn() + Inside
                            : FirstColumn() + PictureSize().width() - Inside);
    return place;
}

// --- The mouse without a pick

void CCTLT_BaseScan::mousePressEvent(QMouseEvent*) {
    m_pressed = true;
}

void CCTLT_BaseScan::mouseReleaseEvent(QMouseEvent* event) {
    if (std::exchange(m_pressed, false) && event->button() == Qt::LeftButton)
        SelectAt(ToClient(event->position()));
}
