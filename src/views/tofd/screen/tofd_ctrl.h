#pragma once

#include "views/scan/line_scan_view.h"
#include "views/tofd/screen/sight.h"
#include "views/tofd/tofd_data.h"

class TofdPick;

/// Shows a TOFD scan, recorded or live: its columns, with rulers, measurements and what
/// the operator picks. Dragging over the picture magnifies a part of it, a double click on a
/// measurement's number shows its values. All processing is the scan's own.
class CTOFDPPCtrl : public CCTLT_BaseScan {
    Q_OBJECT
public:
    explicit CTOFDPPCtrl(QWidget* parent = nullptr);
    ~CTOFDPPCtrl() override;

    /// Shows another scan as it was seen last, and deletes the former one. Null for none.
    void SetData(std::unique_ptr<TofdData> scan) { ExchangeData(std::move(scan)); }
    std::unique_ptr<LineScanData> ExchangeData(std::unique_ptr<LineScanData> scan) final;
    TofdData* Data() const override { return m_data.get(); }
    /// The way to change the scan: ends a pick before, and shows the outcome.
    void Change(const std::function<void(TofdData&)>& change);
    /// Shows the scan as it is now.
    void Refresh();
    /// After new A-scans of a running scan: keeps the probes in sight.
    void ShowLiveColumns();

    QSize PictureSize() const override;
    int TotalRows() const override { return m_data ? m_data->ImageRows() : TofdData::ViewHeight; }
    int SelectedColumn() const override { return m_data ? m_data->View.CursorColumn : -1; }
    /// Only with a scan.
    TofdSight Sight() const;
    /// False while the view is zoomed and the lateral wave lies at its lower edge, or below: a
    /// length cannot be picked above it.
    bool HasRoomBelowLateralWave() const;

    // --- Picks
    enum class Measurement { Length, Height };
    /// Nothing when the scan has as many as it can hold.
    void BeginMeasurement(Measurement kind);
    enum class WaveTool { Straightening, Removal };
    /// The operator picks its window. Nothing while the tool is on.
    void SwitchOn(WaveTool tool);
    void BeginZeroLinePick();
    /// Null for none, and for those that all kinds of scan have.
    const TofdPick* OwnPick() const;
    /// Between two places.
    void AddMeasurement(QPoint from, QPoint to);

    // --- The A-scan view
    /// Whether it has something to show; the screen makes room for it meanwhile.
    bool NeedsAScanView() const;
    /// The processed amplitudes of a column at its gain, with a line at up to two samples.
    void ShowAScanOf(int column, std::optional<int> sample1, std::optional<int> sample2);

    /// What is in sight with this measurement alone, for paper.
    QImage RenderMeasurementSnapshot(size_t index) const;

signals:
    /// Anything of the scan, the pick or the view.
    void Changed();
    /// The picked window is not that of the lateral wave alone.
    void WindowDoubted(Text reason);
    void ZeroLineMarked(TofdData::ZeroLine result);
    /// The operator wants this measurement on paper. Only a height on the time axis has an A-scan.
    void ReportWanted(size_t index, const QImage& ascan);

protected:
    QRect PictureRect() const override;
    void StoreSelectedColumn(int column) override { m_data->View.CursorColumn = column; }
    void Reevaluate() override { m_data->Reevaluate(); }
    void ShowColumnAScan(int column) override;
    QMargins Border() const override { return {}; }
    void DrawContents(QPainter& painter) override;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    void StoreLabels();
    void DrawProbes(QPainter& painter) const;
    void OpenZoomWindow(const QRect& band);
    void ShowMeasurement(size_t index);

    std::unique_ptr<TofdData> m_data;
    std::optional<QLine> m_band; ///< from where the button went down to the pointer
    bool m_popupHasAScan = false;
};
