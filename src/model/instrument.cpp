#include "model/instrument.h"

#include "foundation/current.h"

IInstrument* Instrument() {
    return Provide<IInstrument>::Current();
}

InstrumentInfo& CurrentInstrument() {
    static InstrumentInfo none;
    InstrumentInfo* provided = Provide<InstrumentInfo>::Current();
    return provided ? *provided : none;
}
