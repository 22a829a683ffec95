#pragma once

#include "ui/ctlt_base.h"
#include "views/strips/strip_marks.h"

#include <QImage>

/// Shows one strip of any kind: the columns that are in sight, and the marks over them. It keeps
/// their picture until the geometry changes or it is told to draw them again. Its chart handles the
/// mouse.
class CCTL_AScanStrip : public CCtlT_Base {
    Q_OBJECT
public:
    /// The inspection outlives the control.
    CCTL_AScanStrip(const StripInspection& inspection, int strip, QWidget* parent = nullptr);

    const Strip& Shown() const { return m_inspection.Strips[size_t(m_strip)]; }
    int GetStripThickness() const;
    const StripGeometry& Geometry() const { return m_geometry; }
    void SetGeometry(const StripGeometry& geometry);
    /// After a change of columns, settings, type or colours. Marks need only update().
    void RedrawStrip();
    /// RedrawStrip where only these columns have changed.
    void RedrawColumns(ColumnRange columns);
    /// The columns as they are shown, without marks.
    const QImage& Picture();

    bool Active = false; ///< has a red frame
    PassingMarks Passing;
    /// Draws over everything else; (0, 0) is the corner of the picture.
    std::function<void(QPainter&)> DrawExtra;

    intptr_t OnMessage(const Message& message) override;

protected:
    void DrawContents(QPainter& painter) override;
    void DrawBorder(QPainter& painter) override;

private:
    /// Pixels of the content that are in sight.
    void DrawPiece(int from, int to);
    QPoint PlaceOf(const StripGeometry& piece) const;

    const StripInspection& m_inspection;
    int m_strip;
    StripGeometry m_geometry;
    QImage m_picture;      ///< null when it has to be drawn
    StripGeometry m_drawn; ///< what it shows
    ColumnRange m_stale;   ///< slots of which it shows an earlier state
};
