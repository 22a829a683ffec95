#pragma once

#include "ui/base_dialog.h"
#include "views/scan/defect_record.h"

class CCTL_DefectsTable;

/// The bare table of some defects, without their scan: the operator changes statuses, exports
/// them, or chooses the defect to go to.
class CDLG_DefectsTable : public CDialogNC {
    Q_OBJECT
public:
    /// A result beside IDOK and IDCANCEL. It keeps the changes, as IDOK does.
    static constexpr int GoTo = 3;

    /// An exported table names the file, and the settings of the search.
    CDLG_DefectsTable(DefectMap& defects, bool imperial, QWidget* parent = nullptr,
                      const FoundDefects& lastSearch = {}, const QString& file = {});

    int32_t SelectedDefect() const; ///< -1 for none

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    /// Asks whether to keep changes, if there are any.
    void OnCancel() override;

private:
    DefectMap& m_defects;
    const QStringList m_heading;
    CCTL_DefectsTable& m_table;
};
