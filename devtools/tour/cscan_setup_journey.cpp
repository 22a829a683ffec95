#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "setup/cscan/motor_settings_page.h"
#include "setup/pulser/button_states.h"
#include "simulator/running_simulator.h"

void SetUpMotorScan(Operator& inspector, RunningSimulator& instrument) {
    using Area = CDLG_MotorXYSettings;
    const auto area = [](int id) { return Operator::Control("CDLG_MotorXYSettings", id); };
    const auto pulser = [](PulserButton id) { return Operator::Control("CPulrecDlg", int(id)); };
    instrument.Order("probe 100 100");
    inspector.Key("F3");
    inspector.Click(Operator::Text(LangText(Text::MotorizedXyCScan)));
    inspector.WaitUntil("The motor-control client is not there",
                        [] { return MotorClient().IsConnected(); });
    Operator::Ask([] { GetActivePulrec().ChangeParamValue(Param::aSwitch, 1); });
    inspector.Click(pulser(PulserButton::MarkZ));
    inspector.WaitFor(Operator::Text("Z Position: 12.50 mm"));
    inspector.Picture("channel of the motorised scan");
    inspector.Click(pulser(PulserButton::Next));

    inspector.WaitFor(Operator::Text("100.0 , 100.0(mm)"));
    inspector.Click(area(Area::MarkTopLeft));
    inspector.Click(area(Area::GotoPos2));
    inspector.WaitFor(Operator::Text("150.0 , 150.0(mm)"));
    inspector.Picture("area of the motorised scan");
    inspector.Click(area(Area::Next));
    inspector.WaitFor(Operator::Widget("CDLG_MotorXyScanningStrategy"));
    inspector.Picture("scanning strategy");

    inspector.Key("Escape");
    inspector.Click(area(Area::Back));
    inspector.Click(pulser(PulserButton::Close));
    inspector.Click(Operator::Text(LangText(Text::Yes)));
    inspector.WaitFor(Operator::Text(LangText(Text::MotorizedXyCScan)));
    inspector.Key("Escape");
    inspector.WaitFor(Operator::Text(LangText(Text::PulserReceiver)));
}
