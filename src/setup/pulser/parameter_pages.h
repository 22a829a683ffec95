#pragma once

#include "setup/param_selection.h"
#include "setup/pulser/screen_state.h"
#include "ui/page_menu.h"
#include "ui/param_control.h"

#include <array>
#include <span>

class CBaseDialog;

/// The five parameters beside the A-scan, and the menu that says which they are. The channel tells
/// it when another page, or another parameter of it, is to be shown.
class ParameterPages : public QObject, public IPageView {
    Q_OBJECT
public:
    ParameterPages(CBaseDialog& screen, CPulrec& channel, ScreenState& state);
    ~ParameterPages() override;

    /// The first page, or in the spectrum display its own.
    void ShowFirstPage();
    void ShowNextPage();
    /// After a dialog has shown parameters of the page in controls of its own.
    void TakeParametersBack() { ShowSlots(0, CPulrec::PageSlots); }
    void ShowSlots(int first, int end) override;

    /// F1 to F5, left and right. False for other keys.
    bool OnKey(InstrumentKey key);
    /// Before each key that only comes because a finger stays on it.
    void OnKeyRepeat(InstrumentKey key) { m_repeatedSteps += IsStep(key); }
    /// The next step of the selected parameter need not wait for the one before.
    void OnArrowReleased();

    void Refresh();

signals:
    void Changed();

private:
    void OnSlotClicked(int slot, bool doubleClick);

    CBaseDialog& m_screen;
    CPulrec& m_channel;
    ScreenState& m_state;
    std::array<CParamControl, CPulrec::PageSlots> m_slots;
    CMenuControl m_menu;
    static bool IsStep(InstrumentKey key) {
        return key == InstrumentKey::Left || key == InstrumentKey::Right;
    }

    ParamSelection m_selection;
    int m_repeatedSteps = 0; ///< that are still to come
};

/// Has controls, one for each slot, show and follow what stands on the channel's current page.
void ShowPageSlots(CPulrec& channel, std::span<CParamControl> controls, int first, int end);
