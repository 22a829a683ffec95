#pragma once

#include <QTimer>

/// Tells a screen that the instrument has fallen silent: nothing came for three seconds, or the
/// connection is lost. An echo that stayed would be taken for what the probe sees now.
class SilenceWatch : public QObject {
    Q_OBJECT
public:
    SilenceWatch();

    /// With each record, and where the wait for the first one begins. True when it ends a silence.
    bool Restart() {
        m_patience.start();
        return std::exchange(m_silent, false);
    }
    bool IsSilent() const { return m_silent; }

signals:
    /// Again and again while it lasts: the operator may end a freeze meanwhile. News at first.
    void Silent(bool isNews);

private:
    QTimer m_patience;
    bool m_silent = false;
};
