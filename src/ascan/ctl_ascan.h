#pragma once

#include "ascan/ascan_drawing.h"
#include "foundation/index_scaler.h"
#include "ui/ctlt_base.h"

#include <QElapsedTimer>
#include <QPolygon>

/// Draws an AScanDrawing over a grid, with a scale below it, and lets the operator move the gates.
/// It knows nothing of channels: see CCTL_AScanZ8M1.
class CCTL_AScan : public CCtlT_Base {
    Q_OBJECT
public:
    explicit CCTL_AScan(QWidget* parent = nullptr);

    /// What is shown. Redraw() after a change.
    AScanDrawing Drawing;

    /// Shows a trace of its own in place of an A-scan's, or none.
    void SetTrace(std::vector<float> trace);

    /// Columns and rows of the grid. Without a call it has ten of each, or five where it is small.
    void SetGrid(int columns, int rows);
    /// The plot keeps this height, and the scale gets what is left. 0: the scale takes its part.
    void SetPlotHeight(int height);

    bool GateDrag = true;   ///< the operator may move gates that are draggable
    bool EdgesSwap = false; ///< an edge that is dragged past the other one doesn't stop there
    void DisableIEGateDrag() { Drawing.Gates[AScanDrawing::GateIE].Draggable = false; }

    /// Where the plot's numbers lie, in rows of ClientRect().
    AScanRows Rows() const;
    /// Rows below the plot that the scale takes.
    int ScaleHeight() const;

signals:
    /// The operator has put a gate somewhere else; Drawing has its new place.
    void GateMoved(int gate);
    /// Short clicks that were no drag.
    void Clicked(QPoint position);
    void RightClicked(QPoint position);

protected:
    /// The highest sample of those that share a column or, in RF, the one farthest from the zero
    /// line; `to` is behind the last.
    size_t FindPeak(size_t from, size_t to) const;
    /// The samples that are drawn in a column; from == to for none.
    CIndexScaler::Range SamplesAt(int column) const;

    /// The pointer's place in the plot; from outside the nearest one.
    QPoint PlaceOf(const QMouseEvent& event) const;
    /// A place as fractions of the plot, which mean the same when it gets another size.
    QPointF FractionsOf(QPoint position) const;
    bool IsGateHovered() const { return m_hovered.Gate >= 0; }
    /// False while something else stands in the drawing's place. What isn't seen can't be moved.
    virtual bool IsDrawingShown() const { return true; }
    /// Back to the gate that there was before the drag.
    void CancelDrag();

    void DrawGrid(QPainter& painter);
    void DrawContents(QPainter& painter) override;
    void DrawBorder(QPainter& painter) override;
    QMargins Border() const override;
    void CreateResources() override { m_grid = {}; }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    enum class Part { Body, Start, End };
    struct Hit {
        int Gate = -1;
        Part Of = Part::Body;
    };
    struct GateLine {
        int Y = 0, Start = 0, End = 0;
    };
    struct Press {
        QPoint Position;
        QElapsedTimer Time;
        void Begin(QPoint position) {
            Position = position;
            Time.start();
        }
        /// Whatever follows is no click.
        void Forget() { Time.invalidate(); }
        bool IsClick(QPoint released) const;
    };

    int Columns() const;
    int RowsOfGrid() const;
    int TickLength() const;
    QPixmap MakeGrid() const;

    void DrawTrace(QPainter& painter);
    void DrawCurve(QPainter& painter, const ASCAN_CURVE& curve);
    void DrawLine(QPainter& painter, const QColor& color, const QColor& fill = {});
    void DrawGate(QPainter& painter, const ASCAN_GATE& gate) const;
    void DrawMarker(QPainter& painter, const ASCAN_MARKER& marker) const;

    GateLine LineOf(const ASCAN_GATE& gate) const;
    Hit HitAt(QPoint position) const;
    void UpdateHover(QPoint position);
    void DragGate(QPoint position);

    int m_columns = 0, m_rows = 0; ///< 0: by size
    int m_plotHeight = 0;
    QPixmap m_grid; ///< drawn once for each size and pair of colours
    std::pair<QColor, QColor> m_gridColors;
    QPolygon m_points; ///< of the line that is being drawn

    Hit m_hovered;
    Part m_heldPart = Part::Body; ///< of Drawing.HeldGate
    QPointF m_heldAt;             ///< where the drag began, in fractions of the plot
    ASCAN_GATE m_beforeDrag;
    Press m_leftPress, m_rightPress;
};
