#include "ui/picker.h"

#include "foundation/text.h"
#include "ui/buttons.h"
#include "ui/ctlt_base.h"
#include "ui/dyn_menu.h"
#include "ui/page_menu.h"
#include "ui/param_control.h"
#include "ui/scroll_bar.h"
#include "ui/zoom.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMenuBar>
#include <QMouseEvent>

#include <algorithm>

int DistanceFrom(const QRect& area, QPoint position) {
    return std::max({area.left() - position.x(), position.x() - area.right(),
                     area.top() - position.y(), position.y() - area.bottom(), 0});
}

Picker::Picker(QWidget& control, PickSurface& surface)
    : QObject(&control), m_control(control), m_surface(surface) {
    control.setMouseTracking(true);
    connect(&m_edgeTimer, &QTimer::timeout, this, [this] {
        MoveTo(m_surface.ScrollTowards(m_position));
        if (!m_surface.HasMoreAt(m_position))
            m_edgeTimer.stop();
    });
}

// --- Beginning and end

void Picker::Begin(std::unique_ptr<PointerPick> pick, QPoint firstPlace) {
    Leave();
    m_control.setFocus();
    m_keysBefore = KeyTargetOf(&m_control);
    m_keys = std::make_unique<KeyTargetScope>(
        &m_control, this, KeyOptions{.ArrowsOnPress = true, .ArrowCapture = true});
    if (m_control.testAttribute(Qt::WA_SetCursor))
        m_usualPointer = m_control.cursor();
    qApp->installEventFilter(this);
    m_pick = std::move(pick);
    m_pick->Begin();
    m_control.setCursor(m_pick->Pointer());
    MoveTo(firstPlace);
}

std::unique_ptr<PointerPick> Picker::Release() {
    qApp->removeEventFilter(this);
    m_edgeTimer.stop();
    m_keys.reset();
    m_pressed = m_away = false;
    m_backSince.invalidate();
    if (const auto usual = std::exchange(m_usualPointer, {}))
        m_control.setCursor(*usual);
    else
        m_control.unsetCursor();
    m_control.update();
    std::unique_ptr<PointerPick> pick = std::move(m_pick);
    ShowHint();
    return pick;
}

void Picker::Cancel() {
    if (m_pick)
        Release()->Cancel();
}

void Picker::Leave() {
    if (m_pick && !m_interrupted)
        Release()->Leave();
}

bool Picker::RunsIn(const QWidget& window) {
    return std::ranges::any_of(window.findChildren<Picker*>(), [&](const Picker* picker) {
        return picker->m_pick && picker->m_control.window() == &window;
    });
}

void Picker::LeaveAllOf(const QWidget& window) {
    for (Picker* picker : window.findChildren<Picker*>())
        if (picker->m_control.window() == &window)
            picker->Leave();
}

void Picker::Interrupt(const std::function<void()>& dialog) {
    m_edgeTimer.stop();
    m_interrupted = true;
    dialog();
    m_interrupted = false;
}

void Picker::ShowHint() {
    const Text hint = m_pick ? m_pick->Hint() : Text::NoText;
    if (std::exchange(m_hint, hint) != hint)
        emit HintChanged(hint);
}

// --- Steps

void Picker::MoveTo(QPoint place) {
    const QRect bounds = m_pick->Bounds();
    m_place = {std::clamp(place.x(), bounds.left(), bounds.right()),
               std::clamp(place.y(), bounds.top(), bounds.bottom())};
    m_pick->Move(m_place);
    m_control.update();
    ShowHint();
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
    else
        ShowHint();
}

void Picker::StepBack() {
    if (m_pick->StepBack())
        MoveTo(m_place);
    else
        Cancel();
}

// --- Keys and mouse

intptr_t Picker::OnMessage(const Message& message) {
    if (message.id != MessageId::InstrumentKey || !m_pick || m_interrupted)
        return 0;
    switch (InstrumentKey(message.code)) {
    case InstrumentKey::Escape:
        StepBack();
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

/// It is worked by clicks, and nobody hits it by chance.
static bool IsWorkedByClicks(const QWidget& widget) {
    for (const QWidget* part = &widget; part && !part->isWindow(); part = part->parentWidget())
        if (qobject_cast<const QAbstractButton*>(part) || qobject_cast<const QMenuBar*>(part) ||
            qobject_cast<const CCScrollBar*>(part) || qobject_cast<const QComboBox*>(part) ||
            qobject_cast<const QAbstractItemView*>(part) || qobject_cast<const QLineEdit*>(part) ||
            qobject_cast<const CDynMenu*>(part) || qobject_cast<const CMenuControl*>(part) ||
            qobject_cast<const CParamControl*>(part))
            return true;
    return false;
}

static bool Scrolls(const QWidget& widget) {
    return qobject_cast<const CScrollButton*>(&widget) || qobject_cast<const CCScrollBar*>(&widget);
}

bool Picker::IsMeant(bool ofControl) const {
    constexpr int Overshoot = 16; // pixels of a window of 800 x 600
    const int beside = m_surface.DistanceFromPicture(m_position);
    return (beside > 0 || ofControl) && beside <= Overshoot * ZoomOf(m_control);
}

void Picker::Follow() {
    if (!m_pick->ScrollsAtEdge() || !m_surface.HasMoreAt(m_position)) {
        m_edgeTimer.stop();
        MoveTo(m_surface.PlaceUnder(m_position));
    } else if (!m_edgeTimer.isActive()) {
        m_edgeTimer.start(m_surface.ScrollInterval());
    }
}

/// True for what is the pick's alone.
bool Picker::OnMouse(const QWidget& under, const QMouseEvent& event) {
    m_position = m_control.mapFromGlobal(event.globalPosition()).toPoint();
    const bool ofControl = &under == &m_control || m_control.isAncestorOf(&under);
    if (ofControl && Scrolls(under)) // where nothing more is to be seen, the picture would get it
        return !under.isEnabled();
    if (event.type() == QEvent::MouseMove) {
        if (!m_away)
            Follow();
        return ofControl || m_pressed;
    }
    if (event.type() == QEvent::MouseButtonRelease) {
        if (!std::exchange(m_pressed, false))
            return ofControl;
        if (event.button() == Qt::LeftButton)
            Click();
        else if (event.button() == Qt::RightButton)
            StepBack();
        return true;
    }
    if (IsWorkedByClicks(under)) {
        const bool isSwitch = m_pick->IsSwitchedBy(under);
        Cancel();
        return isSwitch;
    }
    const bool isPicture = qobject_cast<const CCtlT_Base*>(&under);
    if ((isPicture && !ofControl) || !IsMeant(ofControl)) {
        if (event.button() == Qt::RightButton)
            StepBack();
        return isPicture || ofControl;
    }
    if (BringsWindowBack())
        return true;
    m_pressed = true;
    m_edgeTimer.stop();
    if (event.button() == Qt::LeftButton) { // a finger comes down without having moved there
        MoveTo(m_surface.PlaceUnder(m_position));
        m_pick->Press();
        ShowHint();
    }
    return true;
}

void Picker::GoAway() {
    m_edgeTimer.stop();
    m_pressed = false;
    m_away = true;
    if (!m_pick->OutlastsOtherWindows())
        Leave();
}

/// Some desktops tell that the window is active before they pass the click on, others after it.
bool Picker::BringsWindowBack() {
    constexpr int WithTheClick = 300; // ms
    return std::exchange(m_away, false) ||
           (m_backSince.isValid() && !m_backSince.hasExpired(WithTheClick));
}

void Picker::OnControlEvent(const QEvent& event) {
    switch (event.type()) {
    case QEvent::FocusOut: {
        // Where the mouse takes the focus to, its click decides.
        const auto reason = static_cast<const QFocusEvent&>(event).reason();
        if (reason == Qt::ActiveWindowFocusReason)
            GoAway();
        else if (reason != Qt::PopupFocusReason && reason != Qt::MenuBarFocusReason &&
                 reason != Qt::MouseFocusReason)
            Leave();
        break;
    }
    case QEvent::WindowDeactivate:
        GoAway();
        break;
    case QEvent::WindowActivate:
        if (std::exchange(m_away, false))
            m_backSince.start();
        break;
    case QEvent::WindowBlocked:
    case QEvent::EnabledChange:
    case QEvent::Hide:
        Leave();
        break;
    default:
        break;
    }
}

bool Picker::eventFilter(QObject* receiver, QEvent* event) {
    const auto* widget = qobject_cast<const QWidget*>(receiver);
    if (!m_pick || m_interrupted || !widget || widget->window() != m_control.window())
        return false;
    switch (event->type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease:
        if (!OnMouse(*widget, static_cast<const QMouseEvent&>(*event)))
            return false;
        event->accept(); // or the parents would get it
        return true;
    case QEvent::Leave: // of the whole window, beyond which there are no moves
        if (widget->isWindow() && !m_away) {
            m_position = m_control.mapFromGlobal(QCursor::pos());
            Follow();
        }
        return false;
    default:
        if (widget == &m_control)
            OnControlEvent(*event);
        return false;
    }
}
