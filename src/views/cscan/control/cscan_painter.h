#pragma once

#include "views/cscan/control/cscan_geometry.h"
#include "views/cscan/cscan_placement.h"

#include <QPainter>

/// Draws a C-scan control, part by part, for the time of one painting.
class CScanPainter {
public:
    CScanPainter(QPainter& painter, const CScanData& data, const CScanGeometry& geometry,
                 const QColor& ink)
        : m_painter(painter), m_data(data), m_geometry(geometry), m_ink(ink) {}

    void DrawPictures();
    /// `hint`: what to pick next, in place of the plan's title.
    void DrawAxes(Text hint = {});
    void DrawColourScale();
    void DrawCursors();
    void DrawProbe(const CScanProbe& probe);

private:
    void DrawOutOfArea();
    void DrawProbeMarker(const ProbePosition& position);
    void DrawCurvedSection();
    void DrawLengthAxis(const QRect& title);
    void DrawWidthAxis();
    void DrawDepthTicks();
    void DrawLengthLine(double length, bool throughSection);
    void DrawWidthLine(double width);
    void DrawDepthLine(double depth);

    QPainter& m_painter;
    const CScanData& m_data;
    const CScanGeometry& m_geometry;
    QColor m_ink;
};

// --- What the end view draws in the same way

/// With a frame around it.
void DrawFramedPicture(QPainter& painter, const QRect& place, const QImage& picture);
/// Of the first or the second cursor; and what is drawn under it, or a red one would be lost on a
/// red wall.
QPen MeasurePen(int which);
QPen MeasureEdge();
QPen ProfilePen();
/// The pixel of so many from `first` on in which a line at this position is drawn, if any.
std::optional<int> LinePixel(double position, int first, int count);

/// With its unit, as at the end of an axis.
QString ExtentText(const CScanData& data, double millimetres);
/// Small and turned, reading upwards in a strip that ends at `right`.
void DrawUpwards(QPainter& painter, int right, const QRect& beside, const QString& atBottom,
                 const QString& atTop, double zoom);
