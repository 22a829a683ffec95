#include "views/live/live_ascan.h"

#include "foundation/text.h"
#include "link/data_record.h"
#include "model/channel/channel_list.h"

const CChannelAScans* ActiveChannelItem(const CLinkDataRecord& record) {
    ChannelsSettingsManager* channels = ChannelList();
    for (size_t i = 0; channels && i < record.channels.size(); ++i)
        if (const CChannelSettingsEntry* entry = channels->GetChannel(int(i) + 1);
            entry && entry->Active)
            return record.channels[i].scans.empty() ? nullptr : &record.channels[i];
    return nullptr;
}

LiveAScan::LiveAScan(QWidget* parent) : CCTL_AScanZ8M1(parent) {
    constexpr int Interval = 50; // ms between two pictures
    ExtendOnDoubleClick = false;
    EmptyText = Text::NoAScanHere;
    m_nextPicture.setSingleShot(true);
    m_nextPicture.setInterval(Interval);
    connect(&m_nextPicture, &QTimer::timeout, this, &LiveAScan::ShowCurrent);
}

void LiveAScan::SetChannel(CPulrec& channel) {
    m_feed.emplace(channel).Forget(); // what it holds is of another time
    AttachPulrec(&channel);
    UpdateAll();
    DisableIEGateDrag();
}

std::span<CAScan* const> LiveAScan::ProcessIncomingData(const CChannelAScans& item) {
    const std::span<CAScan* const> scans = m_feed->ProcessChannelItem(item);
    if (!scans.empty() && !m_nextPicture.isActive())
        m_nextPicture.start();
    return scans;
}

void LiveAScan::ForgetAScan() {
    m_feed->Forget();
    ShowCurrent();
}

void LiveAScan::ShowCurrent() {
    Presenter.UpdateGates(); // they follow the interface echo
    RefreshFromPulrec();
    emit Shown();
}
