#pragma once

#include "setup/pulser/screen_state.h"
#include "setup/pulser/value_label.h"
#include "ui/param_control.h"

class CBaseDialog;

/// Sizes a reflector by the half-amplitude width of its peak-hold envelope: Define takes the factor
/// from a reference of known size, Evaluate applies it.
class ApiTools : public QObject {
    Q_OBJECT
public:
    ApiTools(CBaseDialog& screen, CPulrec& channel, ScreenState& state);

    void Define();
    void Evaluate();
    void Refresh();
    /// False for a key that isn't for the size of the reference.
    bool OnKey(InstrumentKey key);

signals:
    void Changed();

private:
    void ShowFactor();

    CPulrec& m_channel;
    ScreenState& m_state;
    CParamControl m_referenceSize;
    ValueLabel m_factor, m_size;
    bool m_failed = false, m_wasDefined = false;
};
