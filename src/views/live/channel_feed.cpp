#include "views/live/channel_feed.h"

#include "link/data_record.h"
#include "model/channel/pulrec.h"

#include <algorithm>
#include <iterator>

void ChannelFeed::FollowInterfaceEcho(const CChannelAScans& item) {
    CPulrec& channel = Channel();
    if (std::ranges::any_of(m_batch,
                            [&](CAScan* scan) { return channel.HasIeSampleMismatch(*scan); }))
        return m_batch.clear();
    channel.SplitIEAScansParallel(m_batch);
    item.TellSurface();
}

std::span<CAScan* const> ChannelFeed::ProcessChannelItem(const CChannelAScans& item) {
    CPulrec& channel = Channel();
    m_batch.clear();
    for (const ObjectPool::Handle& scan : item.scans)
        m_batch.push_back(scan.get());
    if (channel.GetParamInt(Param::IEActive) == 1)
        FollowInterfaceEcho(item);
    else
        std::ranges::for_each(
            m_batch, [&](CAScan* scan) { channel.EndWithRange(*scan, AScanLayout::MaxPoints); });
    if (m_batch.empty())
        return {};
    // Where no surface was seen, nothing lies in the same place as in the others.
    m_shown.clear();
    std::ranges::copy_if(m_batch, std::back_inserter(m_shown),
                         [](const CAScan* scan) { return !scan->SurfaceMissing; });
    if (m_shown.empty())
        m_shown = m_batch;
    m_envelope.ClearProcParams();
    channel.ProcessAScanBatch(m_shown, m_envelope);
    for (const CAScan* scan : m_shown) // the channel follows the earliest interface echo
        if (scan->IETime >= 0)
            m_envelope.IETime = std::min(m_envelope.IETime, scan->IETime);
    channel.SetCurrentAScan(m_envelope);
    return m_batch;
}

void ChannelFeed::Forget() {
    Channel().CurrentAScan().Resize(0);
    if (IAlarmOutput* output = Channel().Alerter)
        output->SetState(false, false);
}
