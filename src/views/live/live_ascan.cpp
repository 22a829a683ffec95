#include "views/live/live_ascan.h"

#include "link/data_record.h"
#include "model/channel/channel_list.h"
#include "model/instrument.h"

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
    AttachPulrec(&channel);
    UpdateAll();
    DisableIEGateDrag();
}

void LiveAScan::FollowInterfaceEcho(const CChannelAScans& item) {
    CPulrec& channel = *Channel();
    if (CurrentInstrument().HardwareGeneration < 2) { // it has aligned the trace itself
        if (item.HasInterfaceEcho())
            channel.TrackInterfaceEcho(item.interfaceEcho);
        return;
    }
    channel.UpdateSampleCount();
    if (std::ranges::any_of(m_batch,
                            [&](CAScan* scan) { return channel.HasIeSampleMismatch(*scan); }))
        return m_batch.clear();
    channel.SplitIEAScansParallel(m_batch);
}

std::span<CAScan* const> LiveAScan::ProcessIncomingData(const CChannelAScans& item) {
    CPulrec& channel = *Channel();
    m_batch.clear();
    for (const ObjectPool::Handle& scan : item.scans)
        m_batch.push_back(scan.get());
    if (channel.GetParamInt(Param::IEActive) == 1)
        FollowInterfaceEcho(item);
    if (m_batch.empty())
        return {};
    m_envelope.ClearProcParams();
    channel.ProcessAScanBatch(m_batch, m_envelope);
    for (const CAScan* scan : m_batch) // the channel follows the earliest interface echo
        if (scan->IETime >= 0)
            m_envelope.IETime = std::min(m_envelope.IETime, scan->IETime);
    channel.SetCurrentAScan(m_envelope);
    if (!m_nextPicture.isActive())
        m_nextPicture.start();
    return m_batch;
}

void LiveAScan::ForgetAScan() {
    Channel()->CurrentAScan().Reset();
    if (IAlarmOutput* output = Channel()->Alerter)
        output->SetState(false, false);
    ShowCurrent();
}

void LiveAScan::ShowCurrent() {
    if (Channel()->GetParamInt(Param::IEActive) == 1) {
        Presenter.UpdateGates(CPulrec::AllGates);
        DisableIEGateDrag();
    }
    RefreshFromPulrec();
    emit Shown();
}
