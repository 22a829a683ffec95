#pragma once

#include "ui/key_target.h"

#include <QCursor>
#include <QElapsedTimer>
#include <QRect>
#include <QTimer>

#include <functional>
#include <memory>
#include <optional>

class QMouseEvent;
enum class Text : int;

/// Something that the operator is choosing on a picture, click by click. Mouse, finger and keys are
/// all the same to it: it is told places, which count in the picture's own steps (columns, cells).
class PointerPick {
public:
    virtual ~PointerPick() = default;

    /// The pick before it has ended.
    virtual void Begin() {}
    /// The places that the pointer can reach now.
    virtual QRect Bounds() const = 0;
    /// A picture that is larger than its control moves on while the pointer is beside it.
    virtual bool ScrollsAtEdge() const { return true; }
    virtual QCursor Pointer() const { return Qt::CrossCursor; }
    /// What the operator is to choose next.
    virtual Text Hint() const { return {}; }
    /// The button stays pressed as long as this goes on: a click on it does no more than end it.
    virtual bool IsSwitchedBy(const QWidget& /*button*/) const { return false; }

    virtual void Move(QPoint place) = 0;
    /// The left button went down at the place that Move was told last; Click follows when it comes
    /// up. For picks that can be dragged.
    virtual void Press() {}
    /// Takes the place that Move was told last. True when that was the last click.
    virtual bool Click() = 0;
    /// After the last click, when mouse and keys are free again.
    virtual void Finish() {}
    /// Takes the last click back, for picks of many clicks. False when there is none: then a right
    /// click or Esc ends the pick.
    virtual bool StepBack() { return false; }
    /// Takes back what was chosen so far.
    virtual void Cancel() = 0;
    /// The operator has begun another pick, or gone to a dialog.
    virtual void Leave() { Cancel(); }
    /// It goes on when he comes back from another window.
    virtual bool OutlastsOtherWindows() const { return true; }
};

/// What a control tells about its picture, so that places can be picked on it. Positions are those
/// of its mouse events, and may lie anywhere on the desktop.
class PickSurface {
public:
    /// How many pixels it lies beside the picture; 0 on it.
    virtual int DistanceFromPicture(QPoint position) const = 0;
    /// Beside the picture, the nearest place that is in sight.
    virtual QPoint PlaceUnder(QPoint position) const = 0;
    /// How an arrow key moves the place, where the picture is turned or mirrored.
    virtual QPoint PlaceStep(QPoint direction) const { return direction; }
    /// The arrow keys have moved there.
    virtual void BringIntoSight(QPoint /*place*/) {}
    /// There is more of the picture to be seen on the side where this position lies.
    virtual bool HasMoreAt(QPoint /*position*/) const { return false; }
    /// Shows one step more of it; gives the place for the pointer.
    virtual QPoint ScrollTowards(QPoint position) { return PlaceUnder(position); }
    /// Milliseconds between two such steps.
    virtual int ScrollInterval() const { return 100; }

protected:
    ~PickSurface() = default;
};

/// How many pixels a position lies outside an area.
int DistanceFrom(const QRect& area, QPoint position);

/// Runs the picks of one control, one at a time. A running pick follows the mouse in the whole
/// window, and holds the instrument keys: a left click on the picture, or Enter, counts; so does a
/// click so near to the picture that the hand has only slipped over its edge. The arrows move by
/// one place; a right click or Esc steps back or cancels. A click on a button or whatever else is
/// worked by clicks ends it, and does its own work; only what scrolls the picture lets the pick go
/// on. On another picture or an empty place a click is a mistake, and changes nothing; nor does a
/// click that brings the window back. The control sees no mouse event meanwhile, and is repainted
/// after each step.
class Picker : public QObject, public MessageTarget {
    Q_OBJECT
public:
    Picker(QWidget& control, PickSurface& surface);

    /// Takes the place of the pick that is running.
    void Begin(std::unique_ptr<PointerPick> pick, QPoint firstPlace);
    void Cancel();
    /// As if the operator had pointed there. Only while a pick is running.
    void MoveTo(QPoint place);
    /// Null while there is none.
    const PointerPick* Running() const { return m_pick.get(); }
    static bool RunsIn(const QWidget& window);
    /// Before anybody asks what the window holds: half a pick is nothing to save.
    static void LeaveAllOf(const QWidget& window);
    /// For a dialog that belongs to the pick, which goes on afterwards.
    void Interrupt(const std::function<void()>& dialog);

    intptr_t OnMessage(const Message& message) override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

signals:
    /// NoText when nothing is to be chosen any more.
    void HintChanged(Text hint);

private:
    /// `ofControl`: the click was on it.
    bool IsMeant(bool ofControl) const;
    bool OnMouse(const QWidget& under, const QMouseEvent& event);
    void Follow();
    void OnControlEvent(const QEvent& event);
    void GoAway();
    bool BringsWindowBack();
    void ShowHint();
    void Step(QPoint direction);
    void Click();
    void StepBack();
    void Leave();
    std::unique_ptr<PointerPick> Release();

    QWidget& m_control;
    PickSurface& m_surface;
    std::unique_ptr<PointerPick> m_pick;
    std::unique_ptr<KeyTargetScope> m_keys;
    TargetRef m_keysBefore;                ///< gets the keys that a pick has no use for
    std::optional<QCursor> m_usualPointer; ///< that the control has of its own
    Text m_hint = {};
    QPoint m_place;
    QPoint m_position; ///< of the mouse
    QTimer m_edgeTimer;
    bool m_pressed = false; ///< a release without a press belongs to what began the pick
    bool m_interrupted = false;
    bool m_away = false; ///< the operator is in another window
    QElapsedTimer m_backSince;
};
