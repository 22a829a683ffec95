#pragma once

#include "ui/single_param_dialog.h"

/// How far a channel's probe stands ahead of the first one. After OK the owner stores Value() in
/// the channel's entry.
class CDLG_ChannelOffsetParam : public CDLGT_SingleParam {
    Q_OBJECT
public:
    /// Channels count from 1.
    explicit CDLG_ChannelOffsetParam(int channel, QWidget* parent = nullptr);

    float Value() const { return m_param.GetValue(); }

protected:
    CPulrecParamDesc GetParamSpec() override;

private:
    int m_channel;
};
