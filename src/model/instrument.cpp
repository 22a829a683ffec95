#include "model/instrument.h"

#include "foundation/current.h"

IInstrument* Instrument() {
    return Provide<IInstrument>::Current();
}

bool HearsInstrument() {
    return Instrument() && Instrument()->HeardFor() >= std::chrono::milliseconds(500);
}

bool HandleWaitingData(std::chrono::milliseconds patience) {
    return Instrument() && Instrument()->HandleWaitingData(patience);
}

InstrumentInfo& CurrentInstrument() {
    static InstrumentInfo none;
    InstrumentInfo* provided = Provide<InstrumentInfo>::Current();
    return provided ? *provided : none;
}
