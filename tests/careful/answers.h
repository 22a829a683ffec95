#pragma once

#include <QPointer>
#include <QStringList>
#include <QTimer>

#include <functional>

class CPulrecDlg;
class QDialog;

/// Answers the dialogs that the operator's steps bring up, and keeps what they told him.
class Answers {
public:
    Answers();

    QStringList TakeTold() { return std::exchange(m_told, {}); }

    QString File;          ///< for the next file dialog; without one it is cancelled
    int Surface = 0;       ///< the button of the curved surface's dialog to press
    float SurfaceSize = 0; ///< to type there; 0 for nothing
    /// Works in the settings of a recording, and ends them. Without it they are left as they are.
    std::function<void(CPulrecDlg&)> Edit;

private:
    void Look();
    void Answer(QDialog& dialog);

    QTimer m_timer;
    bool m_waiting = false;
    QPointer<QDialog> m_edited; ///< its answer is under way
    QStringList m_told;
};
