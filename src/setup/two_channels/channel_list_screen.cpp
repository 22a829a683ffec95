#include "setup/two_channels/channel_list_screen.h"

#include "foundation/language.h"
#include "link/data_record.h"
#include "link/instrument_link.h"
#include "platform/station.h"
#include "setup/devices/screen_devices.h"
#include "setup/pulser/live_data.h"
#include "ui/message_box.h"
#include "ui/pictures.h"
#include "ui/screen_tools.h"
#include "ui/zoom.h"

static constexpr QSize ChannelListWindow(800, 600);

CChannelListScreen::CChannelListScreen(int nextId)
    : CDialogNC({.SizeButtons = !CurrentStation().IsInstrument}), m_list(*ChannelList()),
      m_nextId(nextId) {
    SetGrowth(Growth::Own);
    SetSizeLimits(ChannelListWindow);
    resize(ChannelListWindow);
    AddButton(IdBack, LangText(Text::Back), ButtonPlace(5))
        .SetIcon(PictureIcon(PictureId::Back), 16, 16);
    AddButton(nextId, LangText(Text::Next), ButtonPlace(DesignSize().width() - 75))
        .SetIcon(PictureIcon(PictureId::Next), 16, 16);
    PressF8OnTrigger(*this);
}

void CChannelListScreen::OnAfterInitDialog() {
    if (Setup().Code != ScreenCode::OwnWindow)
        FillDisplay(*this);
}

// --- Controls

QSize CChannelListScreen::DesignSize() const {
    return ChannelListWindow.shrunkBy(FrameMargins());
}

void CChannelListScreen::OnSize(const QSize&) {
    ZoomControls(*Client(), DesignSize());
}

void CChannelListScreen::Put(QWidget* control, int id, const QRect& place) {
    AddControl(control, id);
    control->setGeometry(place);
}

CSmallButton& CChannelListScreen::AddButton(int id, const QString& text, const QRect& place) {
    Put(new CSmallButton(text), id, place);
    return Control<CSmallButton>(id);
}

// --- Commands

void CChannelListScreen::OnCommand(int id) {
    if (id == IdBack || id == IDCANCEL)
        OnCancel();
}

void CChannelListScreen::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F8)
        PressSoon(m_nextId);
    else if (key == InstrumentKey::Escape)
        PressSoon(IdBack);
}

void CChannelListScreen::PressSoon(int id) {
    AfterKey(*this, [this, id] {
        if (FindControl(id)->isEnabled())
            OnCommand(id);
    });
}

void CChannelListScreen::Leave(int result) {
    setEnabled(false);
    LeaveScreen(this, result);
}

// --- The instrument

void CChannelListScreen::Listen() {
    m_listening.emplace(this, m_list.ActiveNumbers());
}

void CChannelListScreen::SendAllChannelParams() {
    for (const CChannelSettingsEntry* entry : m_list.CollectActiveChannels())
        SendWholeChannel(*entry->Settings);
}

bool CChannelListScreen::CheckPrfConsistency() {
    const std::vector<CChannelSettingsEntry*> active = m_list.CollectActiveChannels();
    const auto rateOf = [&](size_t index) {
        const CPulrec& channel = *active[index]->Settings;
        return std::pair(channel.GetParamInt(Param::PRF), channel.PrfEnabled);
    };
    if (active.size() < 2 || rateOf(0) == rateOf(1))
        return true;
    enum { UseFirst = 1, UseSecond, GoBack };
    const int answer = MessageBoxWithCustomButtons(
        this, LangText(Text::WhichPrfQuestion),
        {LangText(Text::UseFirst), LangText(Text::UseSecond), LangText(Text::Back)});
    if (answer == UseFirst || answer == UseSecond) {
        const auto [rate, enabled] = rateOf(answer == UseFirst ? 0 : 1);
        CPulrec& other = *active[answer == UseFirst ? 1 : 0]->Settings;
        other.SetParamValue(Param::PRF, float(rate));
        other.SetPRFEnabled(enabled);
    } else if (answer == GoBack) {
        OnCancel();
    }
    return answer != GoBack;
}

intptr_t CChannelListScreen::OnMessage(const Message& message) {
    if (message.id == MessageId::Alarm) {
        OnInstrumentAlarm(message.code != 0);
        return true;
    }
    if (message.id == MessageId::AScanData)
        OnDataPacket(**message.Data<const CLinkDataRecord*>());
    else if (isEnabled()) // else it is being left
        return CDialogNC::OnMessage(message);
    return 0;
}

void CChannelListScreen::OnInstrumentAlarm(bool on) {
    std::vector<CPulrec*> channels;
    for (const CChannelSettingsEntry* entry : m_list.CollectActiveChannels())
        channels.push_back(&*entry->Settings);
    m_alarm.Take(on, channels, *this);
    ShowPulserAlarm(m_alarm.Message());
}
