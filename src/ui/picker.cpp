#include "ui/picker.h"

#include <QMouseEvent>
#include <QWidget>

#include <algorithm>

Picker::Picker(QWidget& control, PickSurface& surface) : m_control(control), m_surface(surface) {
    control.setMouseTracking(true);
    control.installEventFilter(this);
    connect(&m_edgeTimer, &QTimer::timeout, this, [this] {
        MoveTo(m_surface.ScrollTowards(m_position));
        if (!m_surface.HasMoreAt(m_position))
            m_edgeTimer.stop();
    });
}

Picker::~Picker() {
    m_control.releaseMouse();
}

// --- Beginning and end

void Picker::Begin(std::unique_ptr<PointerPick> pick, QPoint firstPlace) {
    Leave();
    m_control.setFocus();
    m_keysBefore = KeyTargetOf(&m_control);
    m_keys = std::make_unique<KeyTargetScope>(
        &m_control, this, KeyOptions{.ArrowsOnPress = true, .ArrowCapture = true});
    m_pick = std::move(pick);
    m_pick->Begin();
    HoldMouse();
    MoveTo(firstPlace);
}

void Picker::HoldMouse() {
    if (m_pick && m_control.isVisible())
        m_control.grabMouse(m_pick->Pointer());
}

std::unique_ptr<PointerPick> Picker::Release() {
    m_edgeTimer.stop();
    m_keys.reset();
    m_pressed = false;
    m_control.releaseMouse();
    m_control.update();
    return std::move(m_pick);
}

void Picker::Cancel() {
    if (m_pick)
        Release()->Cancel();
}

void Picker::Leave() {
    if (m_pick && !m_interrupted)
        Release()->Leave();
}

void Picker::Interrupt(const std::function<void()>& dialog) {
    m_edgeTimer.stop();
    m_control.releaseMouse();
    m_interrupted = true;
    dialog();
    m_interrupted = false;
    HoldMouse();
}

// --- Steps

void Picker::MoveTo(QPoint place) {
    const QRect bounds = m_pick->Bounds();
    m_place = {std::clamp(place.x(), bounds.left(), bounds.right()),
               std::clamp(place.y(), bounds.top(), bounds.bottom())};
    m_pick->Move(m_place);
    m_control.update();
}

void Picker::Step(QPoint direction) {
    m_edgeTimer.stop();
    MoveTo(m_place + m_surface.PlaceStep(direction));
    m_surface.BringIntoSight(m_place);
}

void Picker::Click() {
    m_control.update();
    if (m_pick->Click())
        Release()->Finish();
}

// --- Keys and mouse

intptr_t Picker::OnMessage(const Message& message) {
    if (message.id != MessageId::InstrumentKey || !m_pick || m_interrupted)
        return 0;
    switch (InstrumentKey(message.code)) {
    case InstrumentKey::Escape:
        Cancel();
        break;
    case InstrumentKey::Enter:
        Click();
        break;
    case InstrumentKey::Left:
        Step({-1, 0});
        break;
    case InstrumentKey::Right:
        Step({1, 0});
        break;
    case InstrumentKey::Up:
        Step({0, -1});
        break;
    case InstrumentKey::Down:
        Step({0, 1});
        break;
    default:
        return Send(m_keysBefore, message);
    }
    return 0;
}

void Picker::OnMouse(const QMouseEvent& event) {
    m_position = event.position().toPoint();
    if (event.type() == QEvent::MouseMove) {
        if (!m_pick->ScrollsAtEdge() || !m_surface.HasMoreAt(m_position)) {
            m_edgeTimer.stop();
            MoveTo(m_surface.PlaceUnder(m_position));
        } else if (!m_edgeTimer.isActive()) {
            m_edgeTimer.start(m_surface.ScrollInterval());
        }
    } else if (event.type() != QEvent::MouseButtonRelease) {
        m_pressed = true;
        m_edgeTimer.stop();
        if (event.button() == Qt::LeftButton) { // a finger comes down without having moved there
            MoveTo(m_surface.PlaceUnder(m_position));
            m_pick->Press();
        }
    } else if (std::exchange(m_pressed, false)) {
        if (event.button() == Qt::LeftButton)
            Click();
        else if (event.button() == Qt::RightButton)
            Cancel();
    }
}

bool Picker::eventFilter(QObject*, QEvent* event) {
    if (!m_pick || m_interrupted)
        return false;
    switch (event->type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
        event->accept();
        OnMouse(static_cast<const QMouseEvent&>(*event));
        return true;
    case QEvent::Show:
        HoldMouse();
        break;
    case QEvent::FocusOut:
        if (const auto reason = static_cast<const QFocusEvent*>(event)->reason();
            reason != Qt::PopupFocusReason && reason != Qt::MenuBarFocusReason)
            Leave();
        break;
    case QEvent::WindowDeactivate:
    case QEvent::WindowBlocked:
    case QEvent::EnabledChange:
    case QEvent::Hide:
        Leave(); // a mouse that stayed held would lock the whole desktop
        break;
    default:
        break;
    }
    return false;
}
