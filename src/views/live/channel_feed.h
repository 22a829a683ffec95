#pragma once

#include "model/ascan.h"

#include <span>
#include <vector>

class CPulrec;
struct CChannelAScans;

/// Brings what the instrument sent for one channel into that channel, which outlives it. It draws
/// nothing.
class ChannelFeed {
public:
    explicit ChannelFeed(CPulrec& channel) : m_channel(&channel) {}

    CPulrec& Channel() const { return *m_channel; }
    /// Makes the envelope of the item's A-scans the channel's current one. Gives the A-scans as a
    /// scan keeps them, without the part of the interface echo; they last as long as the record.
    /// None when they were taken with other settings. Those with SurfaceMissing belong nowhere.
    std::span<CAScan* const> ProcessChannelItem(const CChannelAScans& item);
    /// For an instrument that sends nothing: an echo that stayed would be taken for what the probe
    /// sees now.
    void Forget();

private:
    void FollowInterfaceEcho(const CChannelAScans& item);

    CPulrec* m_channel;
    std::vector<CAScan*> m_batch, m_shown;
    CAScan m_envelope;
};
