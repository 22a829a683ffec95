#pragma once

#include "ui/single_param_dialog.h"

/// The distance between the two probes of a TOFD channel in the channel list. After OK the owner
/// stores Value() in the channel's entry.
class CDLG_TOFDBaseParam : public CDLGT_SingleParam {
    Q_OBJECT
public:
    /// Channels count from 1.
    explicit CDLG_TOFDBaseParam(int channel, QWidget* parent = nullptr);

    float Value() const { return m_param.GetValue(); }

protected:
    CPulrecParamDesc GetParamSpec() override;

private:
    int m_channel;
};
