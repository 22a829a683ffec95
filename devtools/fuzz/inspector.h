#pragma once

#include "app/screens.h"
#include "devtools/fuzz/file_parts.h"

#include <QPointer>
#include <QTimer>

class QAction;

/// Looks at whatever a file has opened, as fast as the program goes: draws it, has it reported,
/// and tries a few things. He answers every dialog that comes up while he lives.
class Inspector {
public:
    enum Zeal { Absent, OnlyLooks, TriesThings };
    /// The same `whim` makes him do the same.
    Inspector(Zeal zeal, uint32_t whim);

    bool IsAbsent() const { return m_zeal == Absent; }

    /// In the screen that the browser would choose, or in this one.
    ResultCode Open(const QString& path);
    ResultCode Open(ScreenId screen, const ScreenSetup& setup);
    /// Draws the window, and so many times chooses a command or clicks somewhere.
    void Try(QWidget& window, int things);

private:
    void Examine(CBaseDialog& screen);
    void TrySomething(QWidget& window);
    void Answer(QDialog& dialog);

    Zeal m_zeal;
    Dice m_dice;
    QTimer m_watch;
    QList<QPointer<QDialog>> m_answering;
    int m_patience = 6; ///< things that he still tries in dialogs
};

/// The entries of the window's menu bar that can be chosen now.
QList<QAction*> CommandsOf(const QWidget& window);
