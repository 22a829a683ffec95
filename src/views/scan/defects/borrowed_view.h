#pragma once

#include "views/scan/line_scan_view.h"

/// A screen's scan view, lent to another window for as long as this lives. It comes back as it
/// was: in its window, with its own scan, its A-scan view, its cursors and its first column, and
/// without defects.
class BorrowedView {
public:
    /// Moves the view into `place`; A-scans are shown in `ascan` meanwhile.
    BorrowedView(CCTLT_BaseScan& view, QWidget& place, CCTL_AScanZ8M1& ascan);
    ~BorrowedView();
    BorrowedView(const BorrowedView&) = delete;
    BorrowedView& operator=(const BorrowedView&) = delete;

    /// Shows another scan. The screen's own is set aside.
    void Show(std::unique_ptr<LineScanData> scan);
    /// The screen's own, or null.
    LineScanData* OwnScan() const { return m_setAside ? m_setAside->get() : m_view.Data(); }

private:
    CCTLT_BaseScan& m_view;
    QWidget* m_parent;
    CCTL_AScanZ8M1* m_ascan;
    int m_firstColumn, m_selectedColumn;
    std::optional<std::unique_ptr<LineScanData>> m_setAside; ///< null when the screen had none
};
