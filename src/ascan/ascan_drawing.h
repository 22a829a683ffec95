#pragma once

#include "signal/display_mode.h"

#include <QColor>
#include <QString>

#include <array>
#include <map>
#include <vector>

// What an A-scan view draws: plain values, without a channel and without a widget. Places along
// the trace are fractions of the view's width, heights are fractions of its height from the bottom.

struct ASCAN_GATE {
    bool Visible = false;
    bool Draggable = true;
    float Start = 0;
    float Width = 0;
    float Level = 0;
    QColor Color = Qt::black;
};

/// Points that are spread evenly over the width.
struct ASCAN_CURVE {
    bool Visible = false;
    std::vector<float> Points;
    QColor Color = Qt::black;
};

struct ASCAN_MARKER {
    enum Form { Circle, Diamond, TriangleUp, TriangleDown, Square };
    bool Visible = false;
    float X = 0;         ///< of the centre
    float Y = 1;         ///< of the centre, from the top
    float Size = 0.025F; ///< of the width
    QColor Color = Qt::red;
    Form Shape = Diamond;
};

/// A vertical line.
struct ASCAN_CURSOR {
    bool Visible = false;
    float Position = 0;
    QColor Color = Qt::red;
};

/// Everything above the grid of one A-scan view. CAScanPresenter fills it from a channel.
struct AScanDrawing {
    enum GateId { GateA, GateB, GateIE, GateCount };
    enum CurveId { DacCurve, Curve1, Curve2, Curve3, Template1, Template2, Template3, CurveCount };

    ::DisplayMode DisplayMode = DisplayMode::FullWave; ///< says what the trace's numbers mean
    bool Extended = false; ///< the last eleventh of the width lies beyond the range
    /// The trace, from the first to the last sample: display ordinates, where 511 is full screen
    /// height and in RF the zero line; in the spectrum display amplitudes up to 199.
    std::vector<float> Trace;
    std::array<ASCAN_GATE, GateCount> Gates;
    std::array<ASCAN_CURVE, CurveCount> Curves;
    std::array<ASCAN_MARKER, 2> Peaks; ///< of gates A and B
    std::map<int, ASCAN_CURSOR> Cursors;
    QString GainText; ///< the gain that the trace was made with

    QColor Background = QColor(230, 230, 230);
    QColor Grid = QColor(150, 150, 150);
    QColor TraceColor = QColor(50, 50, 50);
    QColor Fill; ///< of the area below the trace; invalid for none

    /// The gate that the operator is moving; a changed channel leaves it alone. -1 for none.
    int HeldGate = -1;
};

/// The rows of a plot, from the top, that trace numbers fall on. Views differ in nothing but how
/// their full height is counted.
struct AScanRows {
    int Bottom = 0;  ///< row of nothing
    int Centre = 0;  ///< row of the zero line in RF
    int Full = 0;    ///< rows between ordinate 0 and ordinate 1023, which is 200 %
    double Half = 0; ///< rows between the zero line and 100 % in RF

    /// The row of one number of a trace. Numbers above the screen give rows above the plot.
    int Row(DisplayMode displayMode, float value) const;
};

/// The ASCAN_GATE::Level of a threshold in percent, and back. In RF 0 % lies in the middle.
float GateLevelOf(int percent, DisplayMode displayMode);
int GatePercentOf(float level, DisplayMode displayMode);

/// Where an echo stands in the logarithmic display, in dB above the bottom; 200 are the whole
/// height. `percent` is the echo's height in the linear display.
double LogarithmicLevel(double percent, double gainDb);
