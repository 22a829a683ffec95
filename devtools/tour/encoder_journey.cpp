#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "simulator/running_simulator.h"

void TestEncoder(Operator& inspector, RunningSimulator& instrument) {
    const auto click = [&](Text text) { inspector.Click(Operator::Text(LangText(text))); };
    for (const Text text : {Text::Back, Text::Settings, Text::Encoders, Text::EncoderSettings})
        click(text);
    inspector.Click(Operator::Row("Default"));
    inspector.Picture("encoders");
    click(Text::Test);
    inspector.WaitFor(Operator::Text("0.0 mm"));
    instrument.Order("roll 254");
    inspector.WaitFor(Operator::Text("254.0 mm"));
    inspector.Picture("encoder test");
    click(Text::Ok);
    click(Text::Close);
    inspector.WaitFor(Operator::Text(LangText(Text::XyEncoder)));
    inspector.Key("Escape");
    inspector.WaitFor(Operator::Text(LangText(Text::DisplaySettings)));
    inspector.Key("Escape");
    click(Text::Operate);
    inspector.WaitFor(Operator::Text(LangText(Text::PulserReceiver)));
}
