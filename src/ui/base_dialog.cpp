#include "ui/base_dialog.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "ui/buttons.h"
#include "ui/dialog_frame.h"
#include "ui/modal.h"
#include "ui/param_control.h"
#include "ui/theme.h"
#include "ui/under_way.h"
#include "ui/zoom.h"

#include <QGroupBox>
#include <QKeyEvent>
#include <QPainter>
#include <QScreen>
#include <QTimer>
#include <QWindow>

static constexpr double UnitWidth = 1.5;
static constexpr double UnitHeight = 1.625;

QSize DialogUnits(const QSize& units) {
    return {RoundToInt(units.width() * UnitWidth), RoundToInt(units.height() * UnitHeight)};
}

QRect DialogUnits(const QRect& units) {
    return {QPoint(RoundToInt(units.x() * UnitWidth), RoundToInt(units.y() * UnitHeight)),
            DialogUnits(units.size())};
}

static constexpr char ControlIdProperty[] = "controlId";

int ControlId(const QWidget* control) {
    const QVariant id = control->property(ControlIdProperty);
    return id.isValid() ? id.toInt() : -1;
}

void SetControlId(QWidget* control, int id) {
    control->setProperty(ControlIdProperty, id);
}

void SetControlText(QWidget* control, const QString& text) {
    const bool isGroup = qobject_cast<QGroupBox*>(control);
    control->setProperty(isGroup ? "title" : "text", text);
}

/// The area inside the frame: parent of the controls, painted by the dialog.
class ClientArea : public QWidget {
public:
    explicit ClientArea(CBaseDialog* dialog) : QWidget(dialog), m_dialog(dialog) {}

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), palette().window());
        painter.scale(m_dialog->m_zoom, m_dialog->m_zoom);
        if (m_dialog->IsInitialised())
            m_dialog->OnPaint(painter);
    }

private:
    CBaseDialog* m_dialog;
};

static Qt::WindowFlags WindowKind(DialogLayout::FrameKind frame) {
    switch (frame) {
    case DialogLayout::SystemFrame:
        return Qt::Dialog;
    case DialogLayout::ChildWindow:
        return Qt::Widget;
    case DialogLayout::OwnFrame:
    case DialogLayout::NoFrame:
        break;
    }
    return Qt::Dialog | Qt::FramelessWindowHint;
}

CBaseDialog::CBaseDialog(const DialogLayout& layout, QWidget* parent)
    : QDialog(parent, WindowKind(layout.Frame)) {
    if (layout.Frame == DialogLayout::ChildWindow) {
        setWindowFlags(Qt::Widget); // QDialog makes itself a window of its own
        setAttribute(Qt::WA_Moved); // and would centre itself over its parent
    }
    if (layout.Frame == DialogLayout::OwnFrame)
        m_frame = new DialogFrame(this, layout.CloseButton, layout.SizeButtons);
    m_client = new ClientArea(this);
    if (layout.CaptionId != Text::NoText)
        setWindowTitle(LangText(layout.CaptionId));
    for (const ControlLayout& row : layout.Controls) {
        QWidget* control = row.Factory(m_client);
        control->setGeometry(DialogUnits(row.Place));
        if (row.TextId != Text::NoText)
            SetControlText(control, LangText(row.TextId));
        control->setEnabled(row.Enabled);
        control->setVisible(row.Visible);
        AddControl(control, row.Id);
    }
    if (!layout.Size.isEmpty())
        ResizeClient(DialogUnits(layout.Size));
}

void CBaseDialog::Initialise() {
    if (m_initialised)
        return;
    OnBeforeInitDialog();
    GrowWithOwner();
    PlaceClient();
    OnInitDialog();
    m_initialised = true;
    OnAfterInitDialog();
    if (m_growth != Growth::Own)
        ZoomControls(*m_client, m_zoom);
    PlaceClient();
}

int CBaseDialog::DoModal() {
    m_ended = false;
    setWindowModality(Qt::WindowModal);
    Initialise();
    return m_ended ? result() : RunModal(*this);
}

void CBaseDialog::done(int result) {
    m_ended = true;
    QDialog::done(result);
}

bool CBaseDialog::event(QEvent* event) {
#if QT_VERSION >= QT_VERSION_CHECK(6, 6, 0)
    if (event->type() == QEvent::DevicePixelRatioChange && isWindow() && isVisible())
        OnScaleChanged();
#endif
    if (event->type() != QEvent::DeferredDelete || !HasModalDialog(this))
        return QDialog::event(event);
    AfterDialogs(this, [self = QPointer(this)] { delete self; });
    return true;
}

/// The desktop draws larger or smaller, and Qt lays the window out for the size that it had before.
void CBaseDialog::OnScaleChanged() {
    if (m_growth == Growth::WithOwner) {
        QTimer::singleShot(200, this, [this] { // its owner has its new size by then
            GrowWithOwner();
            CentreWindow();
        });
        return;
    }
    // Asked for another size, the desktop tells the one that it has.
    const QSize size = windowHandle()->size();
    setMinimumSize(minimumSize().boundedTo(size));
    windowHandle()->resize(size + QSize(0, 1));
    windowHandle()->resize(size);
}

void CBaseDialog::setVisible(bool visible) {
    if (visible) {
        Initialise();
        if (m_wantedKeys && !m_keys)
            m_keys = std::make_unique<KeyTargetScope>(this, this, *m_wantedKeys);
    }
    QDialog::setVisible(visible);
    if (!visible)
        m_keys.reset();
}

/// Qt centres a dialog that nobody has placed, but leaves room for a frame of the desktop.
void CBaseDialog::showEvent(QShowEvent* event) {
    const bool placed = testAttribute(Qt::WA_Moved) || windowState() != Qt::WindowNoState;
    const bool centres = !placed && windowFlags().testFlag(Qt::FramelessWindowHint);
    if (event->spontaneous())
        return QDialog::showEvent(event);
    if (centres)
        CentreWindow();
    if (!isModal())
        KeepOffStop(*this);
    QDialog::showEvent(event);
    if (centres)
        setAttribute(Qt::WA_Moved, false); // still by nobody
}

void CBaseDialog::TakeKeys(const KeyOptions& options) {
    m_wantedKeys = options;
    m_keys.reset();
    if (isVisible())
        m_keys = std::make_unique<KeyTargetScope>(this, this, options);
}

void CBaseDialog::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F12 || key == InstrumentKey::Enter)
        OnCommand(IDOK);
    else if (key == InstrumentKey::Escape)
        reject();
}

intptr_t CBaseDialog::OnMessage(const Message& message) {
    if (message.id == MessageId::InstrumentKey)
        OnKey(InstrumentKey(message.code));
    return 0;
}

void CBaseDialog::OnCommand(int id) {
    if (id == IDOK)
        OnOK();
    else if (id == IDCANCEL)
        OnCancel();
}

void CBaseDialog::keyPressEvent(QKeyEvent* event) {
    if (!isWindow()) // Esc and Enter are for the dialog that this is a part of
        return event->ignore();
    if (CParamControl::TypeIntoSelected(*this, *event))
        return;
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!enter)
        return QDialog::keyPressEvent(event);
    const QWidget* ok = FindControl(IDOK);
    if (ok && ok->isEnabled())
        OnCommand(IDOK);
}

// --- Controls

QWidget* CBaseDialog::FindControl(int id) const {
    const auto found = m_controls.find(id);
    return found == m_controls.end() ? nullptr : found->second.data();
}

void CBaseDialog::AddControl(QWidget* control, int id) {
    if (control->parentWidget() != m_client)
        control->setParent(m_client);
    SetControlId(control, id);
    if (id < 0)
        return;
    m_controls[id] = control;
    if (auto* button = qobject_cast<CHoldButton*>(control))
        connect(button, &CHoldButton::Command, this, [this, id] { OnCommand(id); });
    else if (auto* standard = qobject_cast<QAbstractButton*>(control))
        connect(standard, &QAbstractButton::clicked, this, [this, id] { OnCommand(id); });
}

void CBaseDialog::PlaceControl(int id, const QRect& place) {
    if (QWidget* control = FindControl(id))
        PlaceZoomed(*control, place);
}

void CBaseDialog::SetText(int id, const QString& text) {
    if (QWidget* control = FindControl(id))
        SetControlText(control, text);
}

void CBaseDialog::EnableControl(int id, bool on) {
    if (QWidget* control = FindControl(id))
        control->setEnabled(on);
}

// --- Size and place

QMargins CBaseDialog::FrameMargins() const {
    return m_frame ? DialogFrame::Margins : QMargins();
}

QMargins CBaseDialog::GrownFrame() const {
    return m_frame ? m_frame->GrownMargins() : QMargins();
}

QRect CBaseDialog::ClientRect() const {
    return {QPoint(), (QSizeF(FrameRect().size().shrunkBy(GrownFrame())) / m_zoom).toSize()};
}

QRect CBaseDialog::FrameRect() const {
    QRect place({}, m_resizable ? size() : minimumSize());
    place.moveCenter(rect().center());
    return place;
}

void CBaseDialog::ResizeClient(const QSize& size) {
    resize((size * m_zoom).grownBy(GrownFrame()));
}

void CBaseDialog::GrowFor(const QSize& display) {
    m_display = display;
}

QSize RoomFor(const QWidget& window) {
    constexpr QSize DesktopFrame(12, 40); // about as much as desktops draw around a window
    const bool framed = !window.windowFlags().testFlag(Qt::FramelessWindowHint);
    return window.screen()->availableSize() - (framed ? DesktopFrame : QSize(0, 0));
}

void CBaseDialog::GrowWithOwner() {
    const bool isScreen = m_growth != Growth::WithOwner;
    if (m_growth == Growth::WithWindow || (isScreen && !parentWidget()))
        return; // it has chosen its size
    const QSize design = ClientRect().size().grownBy(FrameMargins());
    const QPoint middle = geometry().center();
    m_zoom = parentWidget()        ? ZoomOf(*parentWidget())
             : m_display.isEmpty() ? ZoomFor(screen()->availableSize())
                                   : ZoomFor(m_display);
    if (isWindow() && m_display.isEmpty()) {
        const QSizeF room = RoomFor(*this);
        m_zoom = std::min({m_zoom, room.width() / design.width(), room.height() / design.height()});
    }
    if (m_frame)
        m_frame->SetZoom(m_zoom);
    const QSize window = Grown(design);
    if (isScreen)
        m_zoom = 1; // which follows from its size
    else if (m_resizable)
        SetSizeLimits(m_smallest, m_largest);
    else
        setFixedSize(window);
    QRect place({}, window);
    place.moveCenter(middle);
    resize(window);
    if (isWindow() && testAttribute(Qt::WA_Moved))
        MoveOntoDesktop(place.topLeft()); // it was centred before
    if (m_initialised)
        ZoomControls(*m_client, m_zoom);
}

/// From the size of a window in the design.
QSize CBaseDialog::Grown(const QSize& window) const {
    return (window.shrunkBy(FrameMargins()).expandedTo({0, 0}) * m_zoom)
        .grownBy(GrownFrame())
        .boundedTo({QWIDGETSIZE_MAX, QWIDGETSIZE_MAX});
}

/// Of a screen. Its letters shrink only where the display has no room for its smallest size.
double CBaseDialog::ZoomOfWindow() const {
    const QSizeF least = m_smallest.expandedTo({1, 1});
    const double room = std::min(width() / least.width(), height() / least.height());
    return room < 1 ? room : std::max(ZoomFor(size()), 1.0);
}

void CBaseDialog::SetSizeLimits(const QSize& smallest, const QSize& largest) {
    m_smallest = smallest;
    m_largest = largest;
    const bool grows = m_growth == Growth::WithOwner;
    setMaximumSize(grows ? Grown(largest) : largest);
    setMinimumSize(
        (grows ? Grown(smallest) : smallest).boundedTo(maximumSize()).boundedTo(RoomFor(*this)));
}

void CBaseDialog::SetResizable(bool on) {
    m_resizable = on;
    if (on)
        SetSizeLimits({0, 0});
    else
        setFixedSize(size());
}

void CBaseDialog::MoveWindow(const QRect& window) {
    if (!m_resizable)
        return;
    move(window.topLeft());
    resize(window.size() - (frameGeometry().size() - size()));
}

void CBaseDialog::CentreWindow() {
    const QWidget* owner = parentWidget() ? parentWidget()->window() : nullptr;
    const QRect around = owner ? owner->frameGeometry() : screen()->availableGeometry();
    QRect window(QPoint(), frameGeometry().size());
    window.moveCenter(around.center());
    MoveOntoDesktop(window.topLeft());
}

void CBaseDialog::MoveOntoDesktop(const QPoint& corner) {
    const QRect desktop = screen()->availableVirtualGeometry();
    const QSize size = frameGeometry().size().expandedTo(this->size()); // one less at first
    move(std::max(desktop.left(), std::min(corner.x(), desktop.right() + 1 - size.width())),
         std::max(desktop.top(), std::min(corner.y(), desktop.bottom() + 1 - size.height())));
}

void CBaseDialog::resizeEvent(QResizeEvent* event) {
    QDialog::resizeEvent(event);
    PlaceClient();
}

void CBaseDialog::PlaceClient() {
    if (m_frame) {
        if (m_growth == Growth::WithWindow || (m_growth == Growth::Own && !parentWidget()))
            m_frame->SetZoom(ZoomOfWindow());
        m_frame->setGeometry(FrameRect());
    }
    const QRect inside = FrameRect().marginsRemoved(GrownFrame());
    m_client->setGeometry(inside);
    if (!m_initialised || std::exchange(m_toldSize, inside.size()) == inside.size())
        return;
    if (m_growth == Growth::WithWindow) {
        m_zoom = ZoomOfWindow();
        ZoomLetters(*m_client, m_zoom);
    }
    OnSize(ClientRect().size());
}

// --- CDialogNC

static DialogLayout WithOwnFrame(DialogLayout layout) {
    layout.Frame = DialogLayout::OwnFrame;
    return layout;
}

CDialogNC::CDialogNC(const DialogLayout& layout, QWidget* parent)
    : CBaseDialog(WithOwnFrame(layout), parent) {}
