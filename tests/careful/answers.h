#pragma once

#include <QPointer>
#include <QStringList>
#include <QTimer>

#include <functional>

class QDialog;

/// Answers the dialogs that the operator's steps bring up, and keeps what they told him.
class Answers {
public:
    Answers();

    QStringList TakeTold() { return std::exchange(m_told, {}); }
    /// He presses what saves, and waits for the new file: the screen may ask for its name only when
    /// it has an A-scan of its settings.
    bool SaveAs(const QString& path, const std::function<bool()>& press);

    QString File;               ///< for the next file dialog; without one it is cancelled
    bool SavesTemplate = false; ///< else settings
    int Surface = 0;            ///< the button of the curved surface's dialog to press
    float SurfaceSize = 0;      ///< to type there; 0 for nothing
    /// Is asked first: works in the dialog, ends it and gives true, or leaves it to the others.
    std::function<bool(QDialog&)> Own;

private:
    void Look();
    void Answer(QDialog& dialog);

    QTimer m_timer;
    bool m_waiting = false;
    QPointer<QDialog> m_own; ///< in which he works
    QStringList m_told;
};
