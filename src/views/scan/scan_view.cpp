#include "views/scan/scan_view.h"

#include "ui/message_box.h"

#include <QFocusEvent>
#include <QMouseEvent>
#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>

CCTLT_BaseScan::CCTLT_BaseScan(QWidget* parent) : CCtlT_Base(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    for (CScrollButton* button : {&m_left, &m_right}) {
        button->resize(button->sizeHint());
        button->hide();
        connect(button, &CScrollButton::Scroll, this, &CCTLT_BaseScan::OnScrollButton);
    }
}

CCTLT_BaseScan::~CCTLT_BaseScan() = default;

// --- The scan and its settings

void CCTLT_BaseScan::SetAScanView(CCTL_AScanZ8M1* view) {
    m_ascanView = view;
    if (ScanData* scan = Data())
        view->AttachPulrec(&scan->CurrentSettings());
    connect(view, &CCTL_AScan::GateMoved, this, [this] {
        if (ScanData* scan = Data())
            scan->MapSettingsChanged |= &scan->CurrentSettings() == &scan->BaseSettings();
        ApplyScanSettings();
    });
}

void CCTLT_BaseScan::BindData(ScanData* scan) {
    m_first = 0;
    if (scan) {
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
    ScanData* scan = Data();
    if (!scan)
        return;
    if (!m_pick)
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
    if (message.id != MessageId::InstrumentKey)
        return CCtlT_Base::OnMessage(message);
    const auto key = InstrumentKey(message.code);
    if (!m_pick)
        return 0;
    if (key == InstrumentKey::Escape)
        CancelPick();
    else if (key == InstrumentKey::Enter)
        ClickPick();
    else if (key >= InstrumentKey::Left && key <= InstrumentKey::Down)
        StepPointer(key);
    else
        Send(m_keysBefore, message);
    return 0;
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
    if (!m_ascanView)
        return;
    const CAScan* scan = Data()->GetAScan(SelectedColumn());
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
    ScanData& scan = *Data();
    const auto defect = scan.Defects.find(id);
    if (defect == scan.Defects.end())
        return;
    scan.SelectedDefect = id;
    ScrollToColumn(scan.PositionToIndex(defect->second.Start));
    update();
    emit DefectSelected(id);
}

/// A click without a pick.
void CCTLT_BaseScan::SelectAt(QPoint point) {
    ScanData* scan = Data();
    if (!scan || !PictureRect().contains(point))
        return;
    const int column = PlaceAt(point).x();
    if (const int32_t defect = scan->FindDefectAtColumn(column);
        scan->ShowDefects && defect >= 0 && defect != scan->SelectedDefect)
        SelectDefect(defect);
    const int32_t segment =
        scan->Segments().FindIdAt(std::abs(scan->IndexToPosition(float(column))));
    if (scan->ShowSegments && segment > 0)
        scan->SelectedSegment = segment;
    update();
}

// --- What is in sight

QPoint CCTLT_BaseScan::PlaceAt(QPoint point) const {
    const QRect area = PictureRect();
    const QSize seen = PictureSize();
    const int x = std::clamp(point.x() - area.left(), 0, area.width() - 1);
    const int y = std::clamp(point.y() - area.top(), 0, area.height() - 1);
    const int column = m_first + x * seen.width() / std::max(area.width(), 1);
    return {std::min(column, Data() ? std::max(Data()->GetAScanCount() - 1, 0) : 0),
            y * seen.height() / std::max(area.height(), 1)};
}

int CCTLT_BaseScan::LastFirstColumn() const {
    return Data() ? std::max(Data()->GetAScanCount() - PictureSize().width(), 0) : 0;
}

void CCTLT_BaseScan::ScrollTo(int first) {
    first = std::clamp(first, 0, LastFirstColumn());
    const bool moved = std::exchange(m_first, first) != first;
    UpdateScrollButtons();
    if (!moved)
        return;
    update();
    emit Scrolled();
}

void CCTLT_BaseScan::ScrollToColumn(int column) {
    constexpr int Context = 10;
    const int seen = PictureSize().width();
    if (column < m_first || column >= m_first + seen)
        ScrollTo(column < m_first ? column - Context : column + Context - seen);
}

void CCTLT_BaseScan::OnScrollButton(ScrollCode code) {
    switch (code) {
    case ScrollCode::LineBack:
        return ScrollTo(m_first - 200);
    case ScrollCode::LineForward:
        return ScrollTo(m_first + 200);
    case ScrollCode::PageBack:
        return ScrollTo(m_first - 100);
    case ScrollCode::PageForward:
        return ScrollTo(m_first + 100);
    case ScrollCode::Track:
    case ScrollCode::End:
        break;
    }
}

void CCTLT_BaseScan::UpdateScrollButtons() {
    const QRect area = PictureRect();
    const int top = area.top() - m_left.height() - 1;
    m_left.move(area.left() - 1, top);
    m_right.move(area.right() + 2 - m_right.width(), top);
    for (CScrollButton* button : {&m_left, &m_right})
        button->setVisible(LastFirstColumn() > 0);
    m_left.setEnabled(m_first > 0);
    m_right.setEnabled(m_first < LastFirstColumn());
}

void CCTLT_BaseScan::resizeEvent(QResizeEvent* event) {
    CCtlT_Base::resizeEvent(event);
    UpdateScrollButtons();
}

void CCTLT_BaseScan::DrawOverlay(QPainter& painter) const {
    const ScanData& scan = *Data();
    if (scan.ShowDefects)
        DrawDefects(painter, scan, Geometry(), ShowDefectLabels);
    if (ShowCursors && scan.ShowSegments)
        DrawSegments(painter, scan, Geometry());
    if (m_pick)
        m_pick->Draw(painter, Geometry());
}

// --- Picks

void CCTLT_BaseScan::BeginPick(std::unique_ptr<ScanPick> pick) {
    LeavePick();
    m_keysBefore = KeyTargetOf(this);
    m_keys = std::make_unique<KeyTargetScope>(
        this, this, KeyOptions{.ArrowsOnPress = true, .ArrowCapture = true});
    m_pick = std::move(pick);
    m_pick->Begin();
    setFocus();
    setCursor(Qt::CrossCursor);
    const QSize seen = PictureSize();
    MovePick({m_first + seen.width() / 2, seen.height() / 2});
}

std::unique_ptr<ScanPick> CCTLT_BaseScan::ReleasePick() {
    m_edgeTimer.stop();
    m_keys.reset();
    unsetCursor();
    return std::move(m_pick);
}

void CCTLT_BaseScan::CancelPick() {
    if (const auto pick = ReleasePick())
        pick->Cancel();
    update();
}

void CCTLT_BaseScan::LeavePick() {
    if (const auto pick = ReleasePick())
        pick->Leave();
    update();
}

void CCTLT_BaseScan::MovePick(QPoint place) {
    const QRect bounds = m_pick->Bounds();
    m_pointer = {std::clamp(place.x(), bounds.left(), bounds.right()),
                 std::clamp(place.y(), bounds.top(), bounds.bottom())};
    m_pick->Move(m_pointer);
    update();
}

void CCTLT_BaseScan::ClickPick() {
    if (m_pick->Click())
        ReleasePick()->Finish();
    update();
}

void CCTLT_BaseScan::StepPointer(InstrumentKey key) {
    QPoint place = m_pointer;
    if (key == InstrumentKey::Left || key == InstrumentKey::Right)
        place.rx() += key == InstrumentKey::Right ? 1 : -1;
    else
        place.ry() += key == InstrumentKey::Down ? 1 : -1;
    MovePick(place);
    ScrollToColumn(m_pointer.x());
}

void CCTLT_BaseScan::ShowNotice(const QString& text) {
    const QScopedValueRollback showing(m_showingNotice, true);
    ModalMessageBox(this, text);
}

void CCTLT_BaseScan::mousePressEvent(QMouseEvent* event) {
    m_pressed = true;
    // A finger comes down without having moved there.
    if (m_pick && event->button() == Qt::LeftButton)
        MovePick(PlaceAt(ToClient(event->position())));
}

void CCTLT_BaseScan::mouseMoveEvent(QMouseEvent* event) {
    if (!m_pick)
        return;
    const QPoint point = ToClient(event->position());
    ScrollAtEdge(point);
    if (!m_edgeTimer.isActive())
        MovePick(PlaceAt(point));
}

void CCTLT_BaseScan::mouseReleaseEvent(QMouseEvent* event) {
    if (!std::exchange(m_pressed, false))
        return;
    if (event->button() == Qt::RightButton)
        return CancelPick();
    if (event->button() != Qt::LeftButton)
        return;
    if (m_pick)
        ClickPick();
    else
        SelectAt(ToClient(event->position()));
}

void CCTLT_BaseScan::focusOutEvent(QFocusEvent* event) {
    CCtlT_Base::focusOutEvent(event);
    const bool toMenu =
        event->reason() == Qt::PopupFocusReason || event->reason() == Qt::MenuBarFocusReason;
    if (!toMenu && !m_showingNotice)
        LeavePick();
}

// --- A long scan moves on while the pointer is beside the picture

void CCTLT_BaseScan::ScrollAtEdge(QPoint point) {
    const QRect area = PictureRect();
    m_edge = point.x() < area.left() ? -1 : point.x() > area.right() ? 1 : 0;
    if (m_edge == 0 || !m_pick->ScrollsAtEdge() || LastFirstColumn() == 0)
        m_edgeTimer.stop();
    else if (!m_edgeTimer.isActive())
        m_edgeTimer.start(100, this);
}

void CCTLT_BaseScan::timerEvent(QTimerEvent* event) {
    if (event->timerId() != m_edgeTimer.timerId())
        return CCtlT_Base::timerEvent(event);
    constexpr int Step = 30, Inside = 10;
    const int seen = PictureSize().width();
    ScrollTo(m_first + m_edge * Step);
    int column = m_edge < 0 ? m_first + Inside : m_first + seen - Inside;
    if (m_first == 0 && m_edge < 0)
        column = 0;
    else if (m_first == LastFirstColumn() && m_edge > 0)
        column = Data()->GetAScanCount() - 1;
    MovePick({column, m_pointer.y()});
}
