#pragma once

#include "ui/base_dialog.h"
#include "ui/changed_dialog.h"

#include <array>

/// The operator chooses a colour for each of the three levels of segments. Saved colours are seen
/// at once in all open scans.
class CDLG_SegmentColorsManager : public CDialogNC {
    Q_OBJECT
public:
    explicit CDLG_SegmentColorsManager(QWidget* parent = nullptr);

    void reject() override { CancelOrAsk(*this, m_colors != m_first); }

protected:
    void OnSize(const QSize& size) override;
    void OnOK() override;

private:
    std::array<int32_t, 3> m_colors, m_first;
};
