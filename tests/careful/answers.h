#pragma once

#include <QStringList>
#include <QTimer>

class QDialog;

/// Answers the dialogs that the operator's steps bring up, and keeps what they told him.
class Answers {
public:
    Answers();

    QStringList TakeTold() { return std::exchange(m_told, {}); }

    QString File;          ///< for the next file dialog; without one it is cancelled
    int Surface = 0;       ///< the button of the curved surface's dialog to press
    float SurfaceSize = 0; ///< to type there; 0 for nothing

private:
    void Look();
    void Answer(QDialog& dialog);

    QTimer m_timer;
    bool m_waiting = false;
    QStringList m_told;
};
