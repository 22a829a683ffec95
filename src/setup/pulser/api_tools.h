#pragma once

#include "setup/pulser/screen_state.h"
#include "setup/pulser/value_label.h"
#include "ui/param_control.h"

class CBaseDialog;

/// Sizes a reflector by the half-amplitude width of its peak-hold envelope: Define takes the factor
/// from a reference of known size, Evaluate applies it.
class ApiTools {
public:
    ApiTools(CBaseDialog& screen, CPulrec& channel, const ScreenState& state);

    void Define();
    void Evaluate();
    void Refresh();

private:
    void ShowFactor();

    CPulrec& m_channel;
    const ScreenState& m_state;
    CParamControl m_referenceSize;
    ValueLabel m_factor, m_size;
    bool m_failed = false, m_wasDefined = false;
};
