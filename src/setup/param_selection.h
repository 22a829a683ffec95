#pragma once

#include "ui/key_target.h"

#include <QObject>

#include <vector>

class CParamControl;

/// Which of up to five parameter controls the keys act on. F1 to F5 or a touch select one, its key
/// once more gives the next step size, left and right step its parameter, Enter opens the keypad.
class ParamSelection : public QObject {
    Q_OBJECT
public:
    static constexpr int NoControl = -1;

    /// Marks them with their keys; none is selected then. They are not owned.
    void SetControls(std::vector<CParamControl*> controls);
    /// Any index that no control has selects none.
    void Select(int index);
    int Selected() const { return m_selected; }
    CParamControl* SelectedControl() const;

    /// False for a key that means nothing here.
    bool OnKey(InstrumentKey key);

    bool OnlyEnabled = false; ///< the operator cannot select a disabled parameter

signals:
    /// The operator touched this control or came to it with its key; it is selected already.
    void Chosen(int index);

private:
    void Choose(int index);

    std::vector<CParamControl*> m_controls;
    int m_selected = NoControl;
};
