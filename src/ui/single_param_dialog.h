#pragma once

#include "model/channel/pulrec_param.h"
#include "ui/base_dialog.h"

/// Base of the small dialogs that edit one value. A subclass says what the parameter is, and what
/// happens when the operator saves.
class CDLGT_SingleParam : public CDialogNC {
    Q_OBJECT
public:
    explicit CDLGT_SingleParam(QWidget* parent = nullptr);

protected:
    virtual CPulrecParamDesc GetParamSpec() = 0;
    virtual void OnSave() {}

    CPulrecParam m_param;

    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnOK() override;
    void OnKey(InstrumentKey key) override;
};
