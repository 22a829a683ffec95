#pragma once

#include "ascan/ascan_painter.h"
#include "ascan/without_screen/ascan_meas.h"
#include "ascan/without_screen/roi_dialog.h"

/// The A-scan of the set-up dialogs with a channel to try it on. A double click enlarges it.
class PainterSample : public QWidget {
public:
    explicit PainterSample(DisplayMode display);

private:
    CPulrec m_channel;
    CAScanPainter m_painter;
};

/// The region picker on a recorded A-scan.
QWidget* MakeRegionPicker();
QWidget* MakeFloatingAScan();

/// The box of measured values in each of its layouts.
class MeasSample : public QWidget {
public:
    MeasSample();

private:
    std::array<CAScanMeas, 4> m_boxes;
};
