#include "careful/settings_hand.h"

#include "pulser/pulser_test_support.h"

CParamControl* FindControl(CPulrecDlg& screen, Param param) {
    const auto shown = [&]() -> CParamControl* {
        for (auto* control : screen.findChildren<CParamControl*>())
            if (control->isVisible() && control->isEnabled() && control->GetParam() &&
                control->GetParam()->Id() == param && control->GetParam()->IsEnabled())
                return control;
        return nullptr;
    };
    if (auto* control = shown())
        return control;
    auto& menu = screen.Control<CMenuControl>(1024);
    if (!menu.isVisible() || !menu.isEnabled())
        return nullptr;
    for (int page = 0; page < CMenuControl::PageCount; ++page)
        for (int slot = 0; slot < CPulrec::PageSlots; ++slot)
            if (screen.Channel().PageParam(page, slot) == param) {
                menu.SelectPage(page);
                PulserOperator::Settle();
                return shown();
            }
    return nullptr;
}

bool Type(CPulrecDlg& screen, Param param, float value) {
    CParamControl* control = FindControl(screen, param);
    if (!control)
        return false;
    const CPulrecParam& chosen = *control->GetParam();
    if (chosen.IsNumeric()) {
        const float typed = chosen.RoundTyped(value);
        if (typed < chosen.Min() - 0.0001F || typed > chosen.Max() + 0.0001F)
            return false; // the keypad says so
        control->ChangeValue(typed);
        return true;
    }
    for (int step = 0; step < chosen.ItemCount() && chosen.GetValue() != value; ++step) {
        control->OnStepUp();
        PulserOperator::Settle();
        if (control = FindControl(screen, param); !control)
            return true;
    }
    return true;
}
