#pragma once

#include "setup/section_table.h"
#include "ui/base_dialog.h"

class CPulrec;

/// The settings of a channel as they are when it is handed in.
class CCTL_Instrument : public SectionTable {
    Q_OBJECT
public:
    using SectionTable::SectionTable;
    void Init(const CPulrec& channel);
};

/// Shows that table; nothing can be changed here.
class CInstrumentDlg : public CDialogNC {
    Q_OBJECT
public:
    static constexpr int Table = 1541;

    CInstrumentDlg(QWidget* parent, const CPulrec& channel);

protected:
    void OnInitDialog() override;
    void OnCancel() override { EndDialog(IDOK); }
};
