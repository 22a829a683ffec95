#pragma once

#include "model/channel/pulrec_state.h"

#include <QObject>

#include <optional>

class CPulrec;
class QWidget;

// What a live screen needs of the devices around the instrument. The alarm output needs nothing:
// it follows the channels of the screen's ActiveScreenScope.

/// Keeps the GPS receiver reading for as long as it lives; a member of the screen. What the screen
/// saves was measured where the receiver was then, wherever the operator has gone since.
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

    /// Something new is measured from now on.
    void ForgetPlace() { m_place.reset(); }
    /// It is measured here. Without a signal the place before holds.
    void NotePlace();
    /// For each live channel of the file.
    void PutPlace(CPulrec& channel) const;

signals:
    /// HasFix and Caption have another answer.
    void Changed();

private:
    std::optional<GpsPosition> m_place;
};

/// From now on an event of the trigger box presses F8 on this screen, while it is shown and
/// neither a dialog nor a progress display stands over it.
void PressF8OnTrigger(QWidget& screen);
