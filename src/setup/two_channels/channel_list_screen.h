#pragma once

#include "link/active_screen.h"
#include "model/channel/channel_list.h"
#include "setup/devices/pulser_alarm.h"
#include "ui/base_dialog.h"
#include "ui/buttons.h"
#include "ui/screen.h"

struct CLinkDataRecord;

/// Base of the two screens on which channels 1 and 2 of the channel list are set up: their window,
/// Back and Next with their keys, and what the active channels have to do with the instrument.
class CChannelListScreen : public CDialogNC, public IScreen {
    Q_OBJECT
public:
    static constexpr int IdBack = 1012;

    intptr_t OnMessage(const Message& message) override;

protected:
    explicit CChannelListScreen(int nextId);

    /// Controls are placed for this client area, and grow with the window.
    QSize DesignSize() const;
    /// Where the row of Back and Next has a button.
    QRect ButtonPlace(int left) const { return {left, DesignSize().height() - 45, 70, 40}; }
    void Put(QWidget* control, int id, const QRect& place);
    CSmallButton& AddButton(int id, const QString& text, const QRect& place);

    /// For keys: a command may open a dialog, which must not run inside the key's handling.
    void PressSoon(int id);
    void Leave(int result);

    /// The active entries are those that are heard from now on.
    void Listen();
    /// Sends each of them whole.
    void SendAllChannelParams();
    /// The instrument has one pulse rate. Where the two channels differ, the operator chooses one;
    /// false when he chose to go back, and the screen is being left.
    bool CheckPrfConsistency();

    virtual void OnDataPacket(const CLinkDataRecord& record) = 0;
    /// The channels' pulses are safe by then. Without a message the alarm is over.
    virtual void ShowPulserAlarm(const QString& message) = 0;

    void OnAfterInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override { Leave(StageResult::Back); }

    ChannelsSettingsManager& m_list;

private:
    void OnInstrumentAlarm(bool on);

    const int m_nextId;
    std::optional<ActiveScreenScope> m_listening;
    PulserAlarm m_alarm;
};
