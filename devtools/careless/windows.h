#pragma once

#include <QPointer>
#include <QWidget>

#include <vector>

// What an operator sees of the program. Nothing here knows any screen.

QWidgetList ShownWindows();
/// The program reads, writes or waits, and shows that.
bool IsAtWork();

/// Something to aim at: a control, an entry of a menu, a row of a list.
struct Aim {
    QPointer<QWidget> Widget;
    QRect Place;           ///< in the widget
    QString Name;          ///< the same in every window of its kind
    bool Commands = false; ///< a button or an entry of a menu
};
std::vector<Aim> AimsIn(QWidget* window);

/// What would leave the operator helpless if it lasted; empty for nothing.
QString Trouble();
