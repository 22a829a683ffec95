#pragma once

#include "foundation/result_code.h"
#include "ui/base_dialog.h"

#include <QDateTime>

class CPulrec;
class CTemplateData;

/// Stores the A-scan of a channel as a curve of a template file: as the first of a new one, or
/// beside those of a file with the same set-up. The operator chooses the curve's colour here. It
/// ends when the file is written, or the operator gives up.
class CDLG_TemplateManager : public CDialogNC {
    Q_OBJECT
public:
    enum ControlIds { Save = 1023, Palette = 1178, Label = 1179 };

    CDLG_TemplateManager(QWidget* parent, CPulrec& channel);
    ~CDLG_TemplateManager() override;

    /// Comes before the dialog is run. False when the operator cancels.
    bool ChooseFile();

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;

private:
    /// Takes the curves of the chosen file. Gives the reason why none can be added to them.
    std::optional<Text> OpenExistingFile();
    /// Not over what a colleague has saved there while the colour was chosen.
    ResultCode SaveFile(CTemplateData& file);
    void OnSave();
    /// Who the questions belong to: this dialog once it is shown.
    QWidget* Asker() { return isVisible() ? this : parentWidget(); }

    CPulrec& m_channel;
    QString m_path;
    QDateTime m_time;                          ///< of the file that was chosen; invalid for none
    std::unique_ptr<CTemplateData> m_existing; ///< null for a new file
};

/// The whole of it, over the veiled screen. True when the template is in a file.
bool SaveTemplate(QWidget* screen, CPulrec& channel);
