#pragma once

#include "ui/base_dialog.h"

/// Asks whether a live channel is saved as settings or as a template.
class CDLG_FileTypeMenu : public CDialogNC {
    Q_OBJECT
public:
    enum FileType { Params = 1173, Template = 1174 }; ///< also the ids of their buttons

    explicit CDLG_FileTypeMenu(QWidget* parent = nullptr);

    /// After IDOK.
    FileType Choice() const { return m_choice; }

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;

private:
    FileType m_choice = Params;
};
