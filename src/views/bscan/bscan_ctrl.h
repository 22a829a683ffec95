#pragma once

#include "views/bscan/bscan_data.h"
#include "views/scan/line_scan_view.h"

class CPrinter;

/// Shows a B-scan: for each column a bar from the start of gate A down to the echo, with the axes,
/// the cursors and what the operator picks. The picture has 600 columns whatever the size of the
/// control.
class CBScanCtrl : public CCTLT_BaseScan {
    Q_OBJECT
public:
    /// Rows that the depth cursors count in, here and in files.
    static constexpr int RowCount = BScanData::ImageHeight;

    explicit CBScanCtrl(QWidget* parent = nullptr);
    ~CBScanCtrl() override;

    /// Shows another scan and deletes the former one. Null for none.
    void SetData(std::unique_ptr<BScanData> scan) { ExchangeData(std::move(scan)); }
    std::unique_ptr<LineScanData> ExchangeData(std::unique_ptr<LineScanData> scan) final;
    BScanData* Data() const override { return m_data.get(); }

    QSize PictureSize() const override { return {BScanData::ImageWidth, RowCount}; }
    int SelectedColumn() const override;
    void ToggleFlip();

    enum CursorPair { Length, Thickness };
    void BeginCursorPick(CursorPair pair);
    /// Ends their pick, too.
    void RemoveCursors(CursorPair pair);
    /// A position along the scan or a depth; nothing for a cursor that isn't set.
    std::optional<float> GetCursorValue(CursorPair pair, int index) const;

    /// A scan that is being recorded: marks where the probe is and keeps it in sight.
    void ShowProbe(float position);
    void HideProbe();

    /// Numbers as the operator reads them, with their unit.
    QString FormatPosition(double position) const;
    QString FormatDepth(double depth) const;
    /// As measured with the column's own settings; "##" without an echo.
    QString FormatColumnDepth(int column) const;
    QString FormatScanLength() const;

    /// The whole scan with cursors, defects and segments, for a report. A long one comes in several
    /// strips, each with its own axes.
    std::vector<QImage> CreateImageBitmaps() const;
    /// A page with the cursors' values; none without cursors.
    void AddReportMeasurements(CPrinter& printer) const;

signals:
    /// Cursors of this pair moved, were set or taken away.
    void CursorsMoved(CBScanCtrl::CursorPair pair);

protected:
    QRect PictureRect() const override;
    void StoreSelectedColumn(int column) override;
    void Reevaluate() override;
    QMargins Border() const override { return {}; }
    void DrawContents(QPainter& painter) override;

private:
    friend class CursorPick;
    void ClearCursors(CursorPair pair);
    QString FormatLength(double length, int decimals) const;
    /// A narrow gate gives one decimal more.
    QString FormatDepthIn(const CPulrec& settings, double depth) const;
    QImage DrawForReport(const QImage& scan, const LineScanGeometry& geometry) const;
    void DrawFrame(QPainter& painter, const LineScanGeometry& geometry) const;
    void DrawPositionAxis(QPainter& painter, const LineScanGeometry& geometry) const;
    void DrawCursors(QPainter& painter, const LineScanGeometry& geometry) const;
    void DrawCursorMarkers(QPainter& painter, const LineScanGeometry& geometry) const;
    void DrawProbe(QPainter& painter, const LineScanGeometry& geometry) const;

    std::unique_ptr<BScanData> m_data;
    std::optional<float> m_probe;
};
