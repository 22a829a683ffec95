#pragma once

#include "ui/ctlt_base.h"

class CPulrec;

/// The heights of an A-scan, written beside it: percent, or decibels of the spectrum. Top and
/// height are the A-scan's.
class CCTL_AScanMarkings : public CCtlT_Base {
    Q_OBJECT
public:
    explicit CCTL_AScanMarkings(QWidget* parent = nullptr) : CCtlT_Base(parent) {}

    /// Not owned. Redraw() after a change of its display.
    void SetChannel(const CPulrec* channel) { m_channel = channel; }
    /// CCTL_AScan::ScaleHeight of the A-scan.
    void SetScaleHeight(int height) { m_scaleHeight = height; }

protected:
    void DrawContents(QPainter& painter) override;
    QMargins Border() const override { return {}; }

private:
    void DrawScale(QPainter& painter) const;
    void DrawSpectrumScale(QPainter& painter) const;

    int PlotHeight() const { return ClientSize().height() - m_scaleHeight - 1; }

    const CPulrec* m_channel = nullptr;
    int m_scaleHeight = 10;
};
