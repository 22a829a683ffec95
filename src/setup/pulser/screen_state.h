#pragma once

#include "model/channel/pulrec.h"
#include "setup/param_popup.h"

#include <optional>

/// Whose channel the pulser/receiver screen works on.
enum class ChannelSource {
    Live,      ///< the instrument's, on its running A-scan
    File,      ///< that of a settings file or template; nothing goes to the instrument
    Recording, ///< a copy of a recorded scan's, which Apply hands back
};

/// How far the operator has come in the DGS panel.
enum class DgsStage {
    Editing,  ///< probe, reflector and losses may change
    Computed, ///< the gain is set, but closing the panel still undoes everything
    Applied,
};

/// Of the motorised scanner.
struct MotorState {
    bool Present = false;    ///< the instrument reports its controller
    bool Waiting = false;    ///< for the motor-control client to answer
    bool Connected = false;  ///< it has
    bool AwaitingZ = false;  ///< the instrument was asked for the height
    bool FileOpened = false; ///< the channel holds a place to drive to
};

/// What the pulser/receiver screen knows besides its channel. Its parts share one of these: each
/// changes its own fields, and all that is shown follows from this and the channel.
struct ScreenState {
    ChannelSource Source = ChannelSource::Live;
    bool Motorised = false;    ///< the set-up of a motorised scan
    bool TemplateFile = false; ///< the file that is shown is a template
    bool HasData = false;      ///< the instrument has sent a record
    bool GpsFix = false;       ///< the receiver has one now
    bool FullScreen = false;
    std::optional<CParamPopup::Kind> Popup = {};
    bool ApiMode = false;
    bool SizeHasKeys = false; ///< that of the API tool's reference, in place of the page's slots
    bool LogarithmicReference = false; ///< asked for; it is shown on the receiver's page
    int SelectedCurve = -1;            ///< whose slider the keys move; -1 hides the sliders
    int SelectedTemplate = -1;         ///< the curve of the template that the offset buttons move
    DgsStage Dgs = DgsStage::Editing;
    MotorState Motor = {};

    bool IsLive() const { return Source == ChannelSource::Live; }
};
