#pragma once

#include "model/channel/pulrec_param.h"
#include "ui/base_dialog.h"

/// Sets the trigger box up, and shows what it sees. Every way out keeps the settings.
class CDLG_ExternalTrigger : public CDialogNC {
    Q_OBJECT
public:
    enum Ids {
        Logic = 1016,
        Duration = 1017,
        Active = 1130,
        Connection = 1541,
        Input,
        Events,
        ResetCounter,
    };

    explicit CDLG_ExternalTrigger(QWidget* parent = nullptr);

    void done(int result) override;

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;

private:
    void ShowBox();

    CPulrecParam m_logic, m_duration;
    int m_events = 0;
};
