#pragma once

#include "model/channel/modes.h"
#include "setup/pulser/button_states.h"

class CBaseDialog;
class CSmallButton;
enum class PictureId : int;
enum class Text : int;

/// Caption and icon of a button that leads to this state.
std::pair<Text, PictureId> FreezeButtonFace(FreezeMode next);

/// Gives the pulser/receiver screen its buttons, and shows on them what StateOf says. The screen
/// owns them and hears of presses in OnCommand.
class ButtonPanel {
public:
    ButtonPanel(CBaseDialog& screen, const CPulrec& channel, const ScreenState& state);

    /// `ready`: the scan that follows can begin.
    void Refresh(bool ready);

private:
    struct Face;
    Face FaceOf(PulserButton button, bool ready) const;
    void PlaceTemplateRow();
    CSmallButton& Button(PulserButton button) const;

    CBaseDialog& m_screen;
    const CPulrec& m_channel;
    const ScreenState& m_state;
};
