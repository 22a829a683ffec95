#pragma once

#include "model/cscan_settings.h"
#include "setup/section_table.h"
#include "ui/base_dialog.h"

class CPrinter;

// A C-scan's set-up in words. `unit` is that of the record's lengths: of the file that it came
// from.

SectionTable::Section DescribeSettings(const CXYEncoderSettings& settings, LengthUnit unit);
/// Appends a table of three columns.
void WriteReport(const CXYEncoderSettings& settings, CPrinter& printer, LengthUnit unit);

/// Shows the set-up that a C-scan was recorded with; nothing can be changed here.
class CDLG_SettingsViewer : public CDialogNC {
    Q_OBJECT
public:
    static constexpr int Table = 1278;

    CDLG_SettingsViewer(QWidget* parent, const CXYEncoderSettings& settings, LengthUnit unit);

protected:
    void OnInitDialog() override;
    void OnCancel() override { EndDialog(IDOK); }
};
