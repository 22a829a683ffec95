#pragma once

#include "ui/base_dialog.h"
#include "views/scan/defect_record.h"

class CCTL_DefectsTable;

/// The bare table of some defects, without their scan: the operator changes statuses, exports
/// them, or chooses the defect to go to.
class CDLG_DefectsTable : public CDialogNC {
    Q_OBJECT
public:
    /// Results beside IDOK, which keeps the changes, and IDCANCEL, without any.
    enum { GoToUnchanged = 3, GoToChanged = 4 };

    /// `search` says with what the defects were found, for the exported table.
    CDLG_DefectsTable(DefectMap& defects, bool imperial, QWidget* parent = nullptr,
                      QStringList search = {});

    int32_t SelectedDefect() const; ///< -1 for none

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override { Leave(IDOK, IDCANCEL); }

private:
    /// With one of these results; asks whether to keep changes, if there are any.
    void Leave(int changed, int unchanged);

    DefectMap& m_defects;
    const QStringList m_search;
    CCTL_DefectsTable& m_table;
};
