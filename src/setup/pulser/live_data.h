#pragma once

#include "setup/pulser/measure_panel.h"
#include "setup/pulser/readiness.h"

#include <vector>

class CAScan;
struct CLinkDataRecord;

/// Brings the instrument's records into the channel that is being set up. It shows nothing: every
/// A-scan counts for peak hold and alarms, however few of them a screen has time to draw.
class LiveData {
public:
    /// The instrument's channel that the screen works on.
    static constexpr int ChannelNumber = 1;

    explicit LiveData(CPulrec& channel) : m_channel(channel) {}

    /// Sends the channel and asks for its A-scans; it has to be the link's target by then.
    void Start(unsigned conditions);
    /// False for a record without A-scans of the channel.
    bool Take(const CLinkDataRecord& record);

    /// The alarms of now, and those that came and went since the last call.
    GateAlarms TakeAlarms();
    /// The microphones hear the probe.
    bool HasProbeSignal() const { return m_probeSignal; }

private:
    GateAlarms CurrentAlarms() const;

    CPulrec& m_channel;
    std::vector<CAScan*> m_batch;
    GateAlarms m_alarms{};
    bool m_probeSignal = false;
};
