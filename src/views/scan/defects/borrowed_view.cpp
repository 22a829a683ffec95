#include "views/scan/defects/borrowed_view.h"

BorrowedView::BorrowedView(CCTLT_BaseScan& view, QWidget& place, CCTL_AScanZ8M1& ascan)
    : m_view(view), m_parent(view.parentWidget()), m_ascan(view.AScanView()),
      m_firstColumn(view.FirstColumn()) {
    // The pick of an A-scan has no end of its own, and that A-scan stays.
    const bool keepsColumn = dynamic_cast<const AScanRecoveryPick*>(view.Pick());
    const int picked = view.SelectedColumn();
    view.CancelPick();
    m_selectedColumn = keepsColumn ? picked : view.SelectedColumn();
    view.ShowCursors = false;
    view.SetAScanView(&ascan);
    view.setParent(&place);
    view.show();
}

BorrowedView::~BorrowedView() {
    m_view.CancelPick();
    if (m_setAside)
        m_view.ExchangeData(std::move(*m_setAside));
    m_view.ShowCursors = m_view.ShowDefectLabels = true;
    m_view.SetAScanView(m_ascan);
    m_view.setParent(m_parent);
    m_view.show();
    if (LineScanData* scan = m_view.Data()) {
        scan->ClearDefects();
        m_view.SelectColumn(m_selectedColumn);
        m_view.ScrollTo(m_firstColumn);
    }
}

void BorrowedView::Show(std::unique_ptr<LineScanData> scan) {
    auto former = m_view.ExchangeData(std::move(scan));
    if (!m_setAside)
        m_setAside = std::move(former);
}
