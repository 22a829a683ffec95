#pragma once

#include "ui/picker.h"
#include "views/cscan/control/cscan_geometry.h"
#include "views/cscan/cscan_area.h"
#include "views/cscan/cscan_placement.h"

#include <QWidget>

class CScrollButton;

enum class CScanMouseMode {
    Off,
    Mark,
    Length,
    Width,
    Depth,
    Polygon,
    SectionLine,
    DepthSlice,
    Segment,
    VirtualAScan
};

/// Shows a C-scan of any kind: plan view, colour scale and side view, with axes and cursors, and
/// runs the picks on them. It fills whatever size it has; 570 x 541 is what it was designed for.
/// It keeps no picture: whoever changes the scan's View, Colors or cuts calls Refresh.
class CCTLT_CScan : public QWidget, private PickSurface {
    Q_OBJECT
public:
    explicit CCTLT_CScan(QWidget* parent = nullptr);
    ~CCTLT_CScan() override;

    /// Not owned; null shows nothing.
    void SetData(CScanData* scan);
    /// Null also while it is suspended.
    const CScanData* Data() const { return m_kept ? nullptr : m_data; }
    /// Draws anew; an end view follows.
    void Refresh();
    /// Around a job that rebuilds the scan: the control and its end view do not look at it, and
    /// keep their pictures. Resume refreshes, and tells the mark's A-scan again.
    void Suspend();
    void Resume();

    /// Refreshes a running scan, with its probe if there is one; a plan that scrolls follows it.
    void TrackProbePosition(const std::optional<CScanProbe>& probe);

    /// Begins a pick, which writes into the scan's View as it goes. Off cancels the one that runs.
    /// Cancelling takes away what the pick had made: mark, both cursors, profile or line.
    void EnterMouseMode(CScanMouseMode mode);
    CScanMouseMode MouseMode() const { return m_picker.Running() ? m_mode : CScanMouseMode::Off; }
    /// Tells the A-scan of the marked cell, if there is a mark.
    void SelectCellAtMark();

    /// Only a motorised scan follows it.
    void SetProjectionMode(CScanProportion proportion);
    CScanProportion ProjectionMode() const { return m_proportion; }
    /// Whether a plan that does not fit has buttons for it, as it has to begin with.
    void OfferScrolling(bool on);
    /// To these pixels of the whole plan, as far as it goes.
    void ScrollTo(QPoint scroll);
    /// Where everything lies; only with a scan.
    CScanGeometry Geometry() const;

    /// The 256 colours of the plan's palette, without the filter's cut.
    QList<QRgb> ColorTable() const;
    /// On white, pixel for pixel as on the screen.
    QImage CreateSnapshotBitmap() const { return CreateSnapshotBitmap(Geometry()); }
    /// Reports take Geometry().ForPaper(). `upperPart`: only down to the plan's bottom.
    QImage CreateSnapshotBitmap(const CScanGeometry& geometry, bool upperPart = false) const;

signals:
    /// The pointer is over another cell while no mark is placed, or the mark has moved. Null for a
    /// cell without a record; the A-scan lasts only for the call.
    void CellShown(const CAScan* scan);
    /// The operator has changed View: by a step of a pick, by its end, or by removing the mark.
    void ViewChanged();
    /// Mouse and keys are free again.
    void PickEnded(CScanMouseMode mode, bool completed);
    /// These come after PickEnded, when dialogs may be run. The screen tells Text::AreaTooSmall.
    void SegmentPicked(const CScanSegmentPick& segment);
    void AreaMeasured(const CScanArea& area);
    void AreaTooSmall();

    /// For the end view.
    void Refreshed();
    void AboutToSuspend();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    friend class CScanPick;
    int DistanceFromPicture(QPoint position) const override;
    QPoint PlaceUnder(QPoint position) const override;
    void BringIntoSight(QPoint place) override;
    bool HasMoreAt(QPoint position) const override;
    QPoint ScrollTowards(QPoint position) override;
    QPoint EdgeDirection(QPoint position) const;
    bool PicksDepth() const;

    void Draw(QPainter& painter, const CScanGeometry& geometry, const QColor& ink,
              bool withScale = true) const;
    void ShowCell(CScanCell cell);
    void MakeScrollButtons();
    void UpdateScrollButtons();
    /// To the right and down on the screen, also when flipped.
    void ScrollBy(QPoint pixels);

    CScanData* m_data = nullptr;
    std::optional<QPixmap> m_kept; ///< the picture, while suspended
    CScanProportion m_proportion = CScanProportion::Off;
    QPoint m_scroll;
    CScanMouseMode m_mode = CScanMouseMode::Off;
    std::optional<CScanCell> m_shownCell;
    std::optional<CScanProbe> m_probe;
    bool m_rightPressed = false;
    std::vector<CScrollButton*> m_scrollButtons;
    bool m_offersScrolling = true;
    Picker m_picker;
};
