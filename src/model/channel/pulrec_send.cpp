#include "foundation/file_writer.h"
#include "model/channel/channel_fields.h"

bool CPulrec::MaySend() const {
    const IInstrument* instrument = Instrument();
    return Live && !Recorded && instrument && instrument->IsConnected();
}

// With an A-scan that stands still, its pulse, filter and interface gate may be those of another
// instrument.

void CPulrec::SendValue(Param param, float value) const {
    if (MaySend())
        Instrument()->SendParamValue(ChannelNumber, int32_t(param),
                                     NearestOfInstrument(param, value));
}

void CPulrec::SendIEGate() const {
    const bool views = GateView.ShowsGate();
    if (!MaySend() || (views && !FollowsInterfaceEcho()))
        return;
    SendValue(Param::IEActive, GetParamFloat(Param::IEActive)); // it is for the channel named last
    Instrument()->SendIEGate(views ? GetIESampleCount() : -1);
    SendValue(Param::Range, GetParamFloat(Param::Range)); // with which it comes into force
}

void CPulrec::SendAllParams() {
    if (!MaySend())
        return;
    FileWriter payload;
    payload.Write(int32_t(2)); // layout
    payload.Write(int32_t(ParamCount));
    for (const CPulrecParam& param : m_params) {
        payload.Write(int32_t(param.Id()));
        payload.Write(NearestOfInstrument(param.Id(), param.GetValue()));
    }
    payload.Write(int32_t(Curves.TcgTable.size()));
    payload.Write(std::span<const float>(Curves.TcgTable));
    payload.Write(int32_t(PrfEnabled));
    payload.Write(AScanLogic);
    payload.Write(int32_t(GetTOFAccuracy()));
    payload.WriteBytes(PackGainZoneA());
    payload.WriteBytes(PackGainZoneB());
    m_sentTcg = Curves.TcgTable;
    Instrument()->SendFullChannel(ChannelNumber, std::as_bytes(std::span(payload.Bytes())));
}
