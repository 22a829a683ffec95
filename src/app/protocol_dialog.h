#pragma once

#include "ui/base_dialog.h"

/// Switches the instrument's faster transfer protocol on or off.
class CDLG_ProtocolSelect : public CDialogNC {
    Q_OBJECT
public:
    enum ControlIds { GroupId = 1572, NormalId = 1573, TurboId = 1574, NoteId = 1575 };

    explicit CDLG_ProtocolSelect(QWidget* parent = nullptr);

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnPaint(QPainter& painter) override;
    void OnKey(InstrumentKey key) override;
    void OnOK() override;
};
