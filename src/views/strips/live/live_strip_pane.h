#pragma once

#include "ascan/ctl_ascan_z8m1.h"

#include <QCheckBox>
#include <QLabel>

/// What stands at the start of a live strip: its A-scan, and the box for the standard level.
class LiveStripPane : public QWidget {
    Q_OBJECT
public:
    /// Below the A-scan.
    static constexpr int Footer = 22;

    /// The strip's settings outlive the pane.
    explicit LiveStripPane(CPulrec& settings, QWidget* parent = nullptr);

    /// Before the box, or in its place where that is hidden.
    void SetCaption(const QString& text);
    /// Makes a copy of it the current A-scan of the strip's settings, and shows that.
    void ShowLive(const CAScan& scan, float interfaceEcho);

    CCTL_AScanZ8M1 AScan{this};
    QCheckBox StandardLevel{this};

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    QLabel m_caption{this};
    CAScan m_latest;
};
