#pragma once

#include <QTimer>

/// Tells a screen that the instrument has fallen silent: nothing came for three seconds, or the
/// connection is lost. An echo that stayed would be taken for what the probe sees now.
class SilenceWatch : public QObject {
    Q_OBJECT
public:
    SilenceWatch();

    /// With each record, and where the wait for the first one begins.
    void Restart() { m_patience.start(); }

signals:
    /// Again and again while it lasts: the operator may end a freeze meanwhile.
    void Silent();

private:
    QTimer m_patience;
};
