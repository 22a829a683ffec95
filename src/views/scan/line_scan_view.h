#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "ui/buttons.h"
#include "ui/ctlt_base.h"
#include "ui/zoom.h"
#include "views/scan/line_scan_data.h"
#include "views/scan/line_scan_pick.h"

#include <QPointer>

#include <memory>

enum class Text : int;

/// Base of the controls that show a scan along one line as a picture: what is in sight of a long
/// one, the A-scan of the selected column, segments and defects, and whatever the operator picks
/// on it. The scan itself is a LineScanData that the derived control owns; the picture and its axes
/// are the derived control's, too.
///
/// Columns are those of the whole scan, rows those of the picture.
class CCTLT_BaseScan : public CCtlT_Base, private PickSurface {
    Q_OBJECT
public:
    explicit CCTLT_BaseScan(QWidget* parent = nullptr);
    ~CCTLT_BaseScan() override;

    /// Null while nothing is shown.
    virtual LineScanData* Data() const = 0;
    /// Shows another scan of the same kind, or none, and gives the former one.
    virtual std::unique_ptr<LineScanData> ExchangeData(std::unique_ptr<LineScanData> scan) = 0;
    /// The columns and rows that are in sight at once.
    virtual QSize PictureSize() const = 0;
    /// Of the whole picture.
    virtual int TotalRows() const { return PictureSize().height(); }

    /// The control that shows the A-scan of the selected column; not owned. What the operator
    /// changes there, such as the gates, holds for the scan.
    void SetAScanView(CCTL_AScanZ8M1* view);
    CCTL_AScanZ8M1* AScanView() const { return m_ascanView; }

    /// A list of defects that has borrowed the view shows it without cursors and segments.
    bool ShowCursors = true;
    bool ShowDefectLabels = true;

    // --- What is in sight
    int FirstColumn() const { return First().x(); }
    int FirstRow() const { return First().y(); }
    /// As far as the scan goes.
    void ScrollTo(int first, int firstRow);
    void ScrollTo(int first) { ScrollTo(first, FirstRow()); }
    /// Brings a column into sight that isn't.
    void ScrollToColumn(int column);
    /// While a scan runs the view follows the probe: it has no scroll buttons and takes no mouse.
    void SetFollowing(bool on);
    LineScanGeometry Geometry() const {
        return {PictureRect(), double(FirstColumn()), double(PictureSize().width()), ZoomOf(*this)};
    }
    /// The place under a point of ClientRect(); beside the picture the nearest one.
    QPoint PlaceAt(QPoint point) const;

    // --- The selected column
    virtual int SelectedColumn() const = 0; ///< -1 for none
    /// Shows its A-scan with the settings of its segment; -1 for none.
    void SelectColumn(int column);
    void SelectDefect(int32_t id);

    // --- Picks. A new one takes the place of the one that is going on.
    void BeginPick(std::unique_ptr<LineScanPick> pick);
    void CancelPick() { m_picker.Cancel(); }
    const LineScanPick* Pick() const {
        return static_cast<const LineScanPick*>(m_picker.Running());
    }
    void BeginAScanRecovery() { BeginPick(std::make_unique<AScanRecoveryPick>(*this)); }
    /// Takes the A-scan away. A pick of something else goes on.
    void EndAScanRecovery();
    void BeginMapSettingsPick() { BeginPick(std::make_unique<MapSettingsPick>(*this)); }
    void BeginSegmentPick() { BeginPick(std::make_unique<SegmentPick>(*this)); }
    void BeginManualDefect() { BeginPick(std::make_unique<DefectPick>(*this)); }

    /// After a change of settings or segments: evaluates the scan anew and shows it. A segment
    /// that was picked becomes one of the scan's.
    void ApplyScanSettings();

    /// Tells the operator something without ending the pick.
    void ShowNotice(const QString& text);

    /// Changed parameters of the settings in use.
    intptr_t OnMessage(const Message& message) override;

signals:
    void ColumnSelected(int column); ///< -1 for none
    void Scrolled();
    /// The operator has changed settings, or they were applied.
    void SettingsChanged();
    /// The A-scan for which the operator wants other settings is selected.
    void SettingsPicked();
    /// What to pick next; NoText for nothing.
    void HintChanged(Text textId);
    void DefectSelected(int32_t id);
    void DefectAdded(int32_t id);
    void DefectCancelled();

protected:
    /// Where the picture lies in ClientRect().
    virtual QRect PictureRect() const = 0;
    virtual void StoreSelectedColumn(int column) = 0;
    /// Forms and evaluates all A-scans with the settings of their columns.
    virtual void Reevaluate() = 0;
    /// In the A-scan view, which exists. As it was recorded, unless a kind of scan knows better.
    virtual void ShowColumnAScan(int column);
    void ShowSelectedAScan();

    /// Columns or rows by which a scroll button moves at first.
    int ScrollStep = 200;

    /// To be called with a new scan before the old one is deleted.
    void BindData(LineScanData* scan);
    /// Segments, defects and the pick, over the picture.
    void DrawOverlay(QPainter& painter) const;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    int DistanceFromPicture(QPoint position) const override {
        return DistanceFrom(PictureRect(), ToClient(position));
    }
    QPoint PlaceUnder(QPoint position) const override { return PlaceAt(ToClient(position)); }
    void BringIntoSight(QPoint place) override;
    bool HasMoreAt(QPoint position) const override { return !DirectionOfMore(position).isNull(); }
    QPoint ScrollTowards(QPoint position) override;

    QPoint First() const { return Data() ? Data()->InSight : QPoint(); }
    /// The places that are in sight.
    QRect Seen() const { return {First(), PictureSize()}; }
    QPoint DirectionOfMore(QPoint position) const;
    int LastFirstColumn() const;
    int LastFirstRow() const { return std::max(TotalRows() - PictureSize().height(), 0); }
    void UpdateScrollButtons();
    int StepOf(ScrollCode code) const;
    void SelectAt(QPoint point);

    QPointer<CCTL_AScanZ8M1> m_ascanView;
    CScrollButton m_left{Qt::LeftArrow, this}, m_right{Qt::RightArrow, this};
    CScrollButton m_up{Qt::UpArrow, this}, m_down{Qt::DownArrow, this};

    Picker m_picker{*this, *this};
    bool m_pressed = false; ///< a release without a press belongs to a window that has closed
    bool m_editPending = false;
};
