#pragma once

#include "ui/picker.h"
#include "ui/scroll_bar.h"
#include "views/strips/screen/strip_ctrl.h"
#include "views/strips/screen/strip_ruler.h"

/// The strips of an inspection below or beside each other, each with a widget of the screen's at
/// its start; the ruler, and the bars that scroll along the scan and through the strips. Recorded
/// and live screens share it.
///
/// It runs the picks on its strips. Their places are a slot (x) and a pixel across the strip (y).
class StripChart : public QWidget, private PickSurface {
    Q_OBJECT
public:
    /// `vertical`: the strips run from top to bottom.
    explicit StripChart(bool vertical, QWidget* parent = nullptr);
    ~StripChart() override;

    /// The inspection outlives its time here; null for none. A pick is cancelled.
    void SetInspection(StripInspection* inspection);
    StripInspection* Inspection() const { return m_inspection; }
    CCTL_AScanStrip& StripAt(int strip) const { return *m_rows[size_t(strip)].Control; }
    /// The chart owns it until the next inspection. An A-scan of 3 : 2 fits into it, with `footer`
    /// pixels below.
    void SetSideWidget(int strip, QWidget* widget, int footer = 0);

    /// A pick is cancelled, and the start of the scan comes into sight.
    void SetVertical(bool vertical);

    int HorizontalInSight = 2, VerticalInSight = 2; ///< strips, as they lie
    int Gutter = 0; ///< free pixels at the start of the strips, for the screen's labels

    const StripGeometry& Geometry() const { return m_geometry; }
    /// After strips were hidden or shown, or the inspection was flipped or has another length.
    void RelayoutStrips();
    void RedrawAllStrips();
    /// Only the marks.
    void UpdateStrips();
    /// Makes it the active one.
    void SelectStrip(int strip);

    /// To this first pixel of the content, as far as the scan goes.
    void ScrollStripsTo(int pixel);
    /// These two bring it into sight, if it isn't; a slot with `context` pixels beyond it.
    void ScrollToSlot(int slot, int context = 20);
    void ScrollToStrip(int strip);
    /// A line on the ruler, or none.
    void ShowMarker(std::optional<float> position);

    /// Takes the place of the pick that is running. It may be clicked on all of `strips`; rows
    /// count across the first.
    void BeginPick(std::unique_ptr<PointerPick> pick, std::vector<int> strips);
    void CancelPick() { m_picker.Cancel(); }
    const PointerPick* Pick() const { return m_picker.Running(); }
    /// Tells the operator something without ending the pick.
    void ShowNotice(const QString& text);

signals:
    /// What to pick next; NoText for nothing.
    void HintChanged(Text hint);
    /// Strips have moved, or show another part of the scan.
    void Arranged();
    void ActiveStripChanged(int strip);
    /// Between horizontal and vertical; they are arranged next.
    void Turned();
    /// Without a pick: the pointer is over a strip, or over none (-1) any more.
    void Hovered(int strip, int slot);
    /// Without a pick: the left button went down and up again on a strip.
    void Clicked(int strip, int pressedSlot, int releasedSlot);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Row {
        std::unique_ptr<CCTL_AScanStrip> Control;
        std::unique_ptr<QWidget> Side = {};
    };

    int DistanceFromPicture(QPoint position) const override;
    QPoint PlaceUnder(QPoint position) const override;
    QPoint PlaceStep(QPoint direction) const override;
    void BringIntoSight(QPoint place) override { ScrollToSlot(place.x()); }
    bool HasMoreAt(QPoint position) const override;
    QPoint ScrollTowards(QPoint position) override;
    int ScrollInterval() const override { return 50; }

    void DestroyStripControls();
    void Turn(bool vertical);
    int RowsInSight() const { return m_geometry.Vertical ? VerticalInSight : HorizontalInSight; }
    int Footer() const;
    int SideLength(int rowThickness) const;
    /// From the chart's own coordinates to those of the picture of the first strip that is picked
    /// on.
    QPoint InPicture(QPoint position) const;
    int EndAt(QPoint position) const;
    void ShowGeometry();
    void OnStripMouse(int strip, const QMouseEvent& event);

    StripInspection* m_inspection = nullptr;
    StripGeometry m_geometry;
    std::vector<Row> m_rows;
    int m_footer = 0;   ///< of the widgets beside the strips, before it grows
    int m_firstRow = 0; ///< of the strips that are not hidden
    StripRuler m_ruler{this};
    CCScrollBar m_lengthBar, m_listBar;

    Picker m_picker{*this, *this};
    std::vector<int> m_pickStrips;
    std::optional<int> m_pressedSlot;
};
