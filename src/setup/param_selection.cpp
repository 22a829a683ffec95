#include "setup/param_selection.h"

#include "ui/param_control.h"

void ParamSelection::SetControls(std::vector<CParamControl*> controls) {
    Select(NoControl);
    for (CParamControl* control : m_controls)
        control->disconnect(this);
    m_controls = std::move(controls);
    for (int i = 0; CParamControl * control : m_controls) {
        control->SetKeyIndex(i++);
        connect(control, &CParamControl::Clicked, this, &ParamSelection::Choose);
    }
}

void ParamSelection::Select(int index) {
    m_selected = index >= 0 && index < std::ssize(m_controls) ? index : NoControl;
    for (int i = 0; CParamControl * control : m_controls)
        control->SetSelected(i++ == m_selected);
}

CParamControl* ParamSelection::SelectedControl() const {
    return m_selected == NoControl ? nullptr : m_controls[size_t(m_selected)];
}

void ParamSelection::Choose(int index) {
    const CPulrecParam* param = m_controls[size_t(index)]->GetParam();
    if (OnlyEnabled && !(param && param->IsEnabled()))
        return;
    Select(index);
    emit Chosen(index);
}

bool ParamSelection::OnKey(InstrumentKey key) {
    CParamControl* selected = SelectedControl();
    if (key == InstrumentKey::Left || key == InstrumentKey::Right) {
        if (selected)
            key == InstrumentKey::Left ? selected->OnStepDown() : selected->OnStepUp();
        return true;
    }
    if (key == InstrumentKey::Enter && selected) { // where the screen has no other use for it
        selected->RequestEdit();
        return true;
    }
    const int index = int(key) - int(InstrumentKey::F1);
    if (index < 0 || index >= std::ssize(m_controls))
        return false;
    if (index == m_selected)
        selected->OnNextStepSize();
    else
        Choose(index);
    return true;
}
