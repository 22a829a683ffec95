#pragma once

#include <QAccessible>

class QWidget;

/// A control that draws itself, and so has to tell a screen reader what everybody else sees.
class ISpoken {
public:
    virtual ~ISpoken() = default;
    virtual QString SpokenName() const = 0;
    virtual QString SpokenValue() const = 0;
    virtual QAccessible::Role SpokenRole() const { return QAccessible::StaticText; }
};

/// Once, when the application starts: from then on screen readers hear of these controls.
void LetControlsSpeak();
