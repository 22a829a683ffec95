#pragma once

#include <QObject>

class QWidget;

// What a live screen needs of the devices around the instrument. The alarm output needs nothing:
// it follows the channels of the screen's ActiveScreenScope.

/// Keeps the GPS receiver reading for as long as it lives; a member of the screen.
/// TakeGpsPosition (link/devices/gps_receiver.h) brings the fix into a file.
class ScreenGps : public QObject {
    Q_OBJECT
public:
    ScreenGps();
    ~ScreenGps() override;

    bool HasFix() const;
    /// The screen's caption with the receiver's state behind it, when there is a receiver.
    QString Caption(const QString& caption) const;
    /// Runs the position display, which follows the receiver. Nothing without a receiver.
    void ShowPosition(QWidget* screen) const;

signals:
    /// HasFix and Caption have another answer.
    void Changed();
};

/// From now on an event of the trigger box presses F8 on this screen, while it is shown and
/// neither a dialog nor a progress display stands over it.
void PressF8OnTrigger(QWidget& screen);
