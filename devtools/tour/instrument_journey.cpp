#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "simulator/running_simulator.h"

static Operator::Place Labelled(Text text) {
    return Operator::Text(LangText(text));
}

void ConnectInstrument(Operator& inspector) {
    inspector.Click(Labelled(Text::Instrument));
    inspector.WaitFor(Labelled(Text::Operate));
    inspector.Picture("main menu");
    inspector.Click(Labelled(Text::Operate));
    inspector.WaitFor(Labelled(Text::PulserReceiver));
    inspector.Picture("connected");
}

void LookAtScanMenus(Operator& inspector) {
    inspector.Key("F2");
    inspector.WaitFor(Labelled(Text::BScan));
    inspector.Picture("line scans");
    inspector.Key("Escape");
    inspector.WaitFor(Labelled(Text::PulserReceiver));
}

void LoseConnection(Operator& inspector, RunningSimulator& instrument) {
    instrument.Order("lose");
    inspector.WaitFor(Labelled(Text::Ok));
    inspector.Picture("connection lost");
    inspector.Click(Labelled(Text::Ok));
    inspector.Click(Labelled(Text::Back));
    inspector.Click(Labelled(Text::Operate));
    inspector.WaitFor(Labelled(Text::PulserReceiver));
}

void ReturnToBrowser(Operator& inspector) {
    inspector.Click(Labelled(Text::Back));
    inspector.Click(Labelled(Text::PostProcessingButton));
    inspector.WaitFor(Operator::Widget("CPPBrowser"));
}
