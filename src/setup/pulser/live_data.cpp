#include "setup/pulser/live_data.h"

#include "foundation/current.h"
#include "foundation/external_settings.h"
#include "link/instrument_link.h"
#include "model/channel/pulrec.h"

#include <utility>

void RequestSetUpRate() {
    constexpr int AScansPerSecond = 25;
    if (CurrentInstrument().HardwareGeneration >= 2)
        InstrumentLink().SendDataRateEx(2, 0, 0, 0, 0);
    InstrumentLink().SendDataRate(AScansPerSecond, false);
}

void SendWholeChannel(CPulrec& channel) {
    InstrumentLink().SendExtraTofAccuracy(channel.ChannelNumber, channel.GetTOFAccuracy());
    channel.SendAllParams();
    if (channel.GetParamInt(Param::IEActive) == 1 && channel.InGateView())
        InstrumentLink().SendIEGate(channel.GetIESampleCount());
}

void StreamForSetUp() {
    const CZ8M1Settings* settings = Provide<CZ8M1Settings>::Current();
    InstrumentLink().SetDataStreaming(settings && settings->asyncPulrec);
}

void LiveData::Start(unsigned conditions) {
    RequestSetUpRate();
    SendWholeChannel(m_channel);
    if (m_channel.Freeze != FreezeMode::Frozen) { // what it holds is of another time
        m_channel.CurrentAScan().Reset();
        m_channel.CurrentAScan().Invalidate();
    }
    if (conditions & Needs::ProbeSignal)
        InstrumentLink().SendTrackingMode(1);
    StreamForSetUp();
}

void LiveData::ForgetAScan() {
    if (m_channel.Freeze != FreezeMode::Live)
        return;
    m_channel.CurrentAScan().Reset();
    m_channel.CurrentAScan().Invalidate();
    if (IAlarmOutput* output = m_channel.Alerter)
        output->SetState(false, false);
}

bool LiveData::Take(const CLinkDataRecord& record) {
    m_envelope.Reset();
    if (std::ssize(record.channels) < m_channel.ChannelNumber)
        return false;
    const CChannelAScans& item = record.channels[size_t(m_channel.ChannelNumber - 1)];
    if (!item.present || item.scans.empty())
        return false;
    m_probeSignal = record.airborneStatus != 0;
    if (CurrentInstrument().HardwareGeneration < 2 && item.HasInterfaceEcho())
        m_channel.TrackInterfaceEcho(item.interfaceEcho);
    if (m_channel.Freeze == FreezeMode::Frozen)
        return true;
    // These counts tell the A-scans of earlier settings from those of now, and where the range
    // begins in them. An instrument need confirm nothing but a gate view.
    if (m_channel.GetParamInt(Param::IEActive) == 1)
        m_channel.UpdateSampleCount();

    m_batch.clear();
    for (const ObjectPool::Handle& scan : item.scans)
        m_batch.push_back(scan.get());
    if (m_channel.FollowsInterfaceEcho() && CurrentInstrument().HardwareGeneration < 2)
        for (CAScan* scan : m_batch)
            scan->SurfaceMissing = !item.HasInterfaceEcho();
    CAScanProcParams params;
    params.Fixed = PP_NO_STANDARD_LEVEL;
    m_envelope.SetProcParams(params);
    m_channel.ProcessAScanBatch(m_batch, m_envelope);
    if (m_channel.HasIeSampleMismatch(m_envelope)) {
        m_envelope.Reset();
        return false;
    }
    m_channel.SetCurrentAScan(m_envelope);
    const GateAlarms now = CurrentAlarms();
    m_alarms = {m_alarms[0] || now[0], m_alarms[1] || now[1]};
    return true;
}

GateAlarms LiveData::CurrentAlarms() const {
    if (!m_channel.CurrentAScan().Evaluated || !IsLinearTrace(m_channel.GetDisplayMode()))
        return {};
    return {m_channel.IsGateAlarmActive(0), m_channel.IsGateAlarmActive(1)};
}

GateAlarms LiveData::TakeAlarms() {
    const GateAlarms before = std::exchange(m_alarms, {}), now = CurrentAlarms();
    return {before[0] || now[0], before[1] || now[1]};
}
