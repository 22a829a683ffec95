#pragma once

#include "ui/ctlt_base.h"

class CPulrec;

/// The heights of an A-scan, written beside it: percent, or decibels of the spectrum. Its top is
/// level with the A-scan's, and it is as much higher as the A-scan's scale takes.
class CCTL_AScanMarkings : public CCtlT_Base {
    Q_OBJECT
public:
    explicit CCTL_AScanMarkings(QWidget* parent = nullptr) : CCtlT_Base(parent) {}

    /// Not owned. Redraw() after a change of its display.
    void SetChannel(const CPulrec* channel) { m_channel = channel; }

protected:
    void DrawContents(QPainter& painter) override;
    QMargins Border() const override { return {}; }

private:
    void DrawSpectrumScale(QPainter& painter) const;

    const CPulrec* m_channel = nullptr;
};
