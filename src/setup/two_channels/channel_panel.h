#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "link/silence_watch.h"
#include "model/channel/channel_list.h"
#include "model/channel/strip_type.h"
#include "setup/param_selection.h"
#include "setup/pulser/live_data.h"
#include "setup/pulser/value_notice.h"
#include "ui/param_control.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

/// One half of the two-channel set-up: a channel's live A-scan, its gain and gate A, and the strip
/// that it is to feed. It edits its entry of the channel list in place, and no other.
class CCTL_ChannelSettings : public QWidget, public MessageTarget {
    Q_OBJECT
public:
    // clang-format off
    enum {
        IdAScan = 4096, IdFirstParam, IdTitle = 4102, IdFileName, IdOffsetText, IdStripTypes,
        IdPe, IdMap, IdTofd, IdTofdBase, IdOffset, IdStandardLevel,
    };
    // clang-format on

    /// The entry has to outlive it. Its controls are placed for `design`, and grow with it.
    CCTL_ChannelSettings(CChannelSettingsEntry& entry, const QSize& design);
    ~CCTL_ChannelSettings() override;

    /// Shows the entry anew, if it is active. The offsets count from the reference channel, which
    /// has none itself.
    void BindChannel(bool isReference);
    /// Shows what the channel is now, with the map strip while it cannot feed the chosen one.
    /// It follows every change by itself, a moment later.
    void Refresh();
    /// The keys come here: the selected parameter shows it.
    void SetActive(bool on);
    void OnInstrumentKey(InstrumentKey key);

    void OnDataPacket(const CLinkDataRecord& record);
    /// An echo that stayed would be taken for what the probe sees now.
    void ForgetAScan();

    /// What the channel, or its instrument, has in force in place of what was set.
    ValueNotice TakeNotice() { return std::exchange(m_notice, {}); }
    CCTL_AScanZ8M1& AScan() { return m_ascan; }
    LiveData& Data() { return m_data; }
    intptr_t OnMessage(const Message& message) override;

signals:
    void Touched();

protected:
    bool eventFilter(QObject* control, QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    CPulrec& Channel() const { return *m_entry.Settings; }
    void LayoutChildren();
    void ConnectChildren();
    void ShowAScan();
    template <class Dialog>
    void Edit(float& value);

    CChannelSettingsEntry& m_entry;
    const QSize m_design;
    LiveData m_data;
    ValueNotice m_notice;

    QLabel m_title, m_fileName, m_offsetText;
    CCTL_AScanZ8M1 m_ascan;
    std::array<CParamControl, 5> m_params;
    QGroupBox m_stripTypes;
    std::array<QRadioButton, 3> m_strips;
    CSmallButton m_tofdBase, m_offset;
    QCheckBox m_standardLevel;

    ParamSelection m_selection;
    int m_focused = 0; ///< the parameter that is selected while the panel is active
    QTimer m_nextRefresh, m_nextPicture;
    SilenceWatch m_silence;
};
