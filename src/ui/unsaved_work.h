#pragma once

#include <QString>
#include <QWidgetList>

#include <functional>

class QWidget;
enum class Text : int;

/// What a window holds that would be lost with it. A screen or a dialog derives from this, and
/// whatever closes it, or puts something else in its place, goes through BeforeLoss.
class IUnsavedWork {
public:
    virtual ~IUnsavedWork() = default;

    /// Asks whether to save what no file holds yet; empty when there is nothing to lose.
    virtual QString SaveQuestion() const = 0;
    /// How the operator answers it, if not with Save and Discard.
    virtual std::pair<Text, Text> SaveAnswers() const;
    /// As the window's own command does it. `saved` is called when everything is in a file, and
    /// never when the operator cancels or the file cannot be written.
    virtual void SaveWork(std::function<void()> saved) = 0;
};

/// Also in a dialog over it.
bool HasUnsavedWork(const QWidget* window);

/// Calls `then` when nothing of the window's work, and of the dialogs over it, is lost by it: at
/// once without such work; otherwise from the event loop, if the operator has saved or discarded
/// it. He may also stay; then all is as it was, also what he had discarded already. The dialogs are
/// closed before `then`.
void BeforeLoss(QWidget* window, std::function<void()> then);
/// The same for several, which others may join meanwhile. All stay open; what `then` finds unsaved
/// in them was discarded.
void BeforeLoss(const std::function<QWidgetList()>& windows, const std::function<void()>& then);
