#pragma once

#include "model/channel/pulrec.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "report/texts.h"
#include "support/dialog_script.h"
#include "support/recording_instrument.h"
#include "support/synthetic_ascan.h"
#include "ui/param_control.h"
#include "ui/screen.h"

/// A live channel that is not the application's, and a window in place of its screen.
class ChannelDialogs : public testing::Test, public MessageTarget {
protected:
    ChannelDialogs() {
        Set({{Param::USVelocity, 5000},
             {Param::Range, 50},
             {Param::DisplayDelay, 0},
             {Param::Gain, 30}});
        channel.SetOwnerWindow(this);
        screen.resize(800, 600);
        screen.show();
    }
    void Set(std::initializer_list<std::pair<Param, float>> values) {
        for (const auto& [param, value] : values) {
            channel.SetParamValue(param, value);
            channel.Settle();
        }
        channel.UpdateGates(CPulrec::AllGates);
    }
    float Value(Param param) const { return channel.GetParamFloat(param); }
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::ParamValue)
            told.push_back(Param(message.code));
        return 0;
    }

    Texts texts;
    SettingsStore store;
    Provide<SettingsStore> provideStore{store};
    CAppPreferences preferences;
    Provide<CAppPreferences> providePreferences{preferences};
    RecordingInstrument instrument;
    CPulrec channel{ChannelKind::Live};
    struct BareScreen : QWidget, IScreen {
    } screen;
    std::vector<Param> told; ///< what the channel's owner heard
};

inline void ClickControl(CBaseDialog& dialog, int id) {
    dialog.Control<QAbstractButton>(id).click();
}
