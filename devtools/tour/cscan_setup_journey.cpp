#include "devtools/tour/channel_values.h"
#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "setup/cscan/motor_settings_page.h"
#include "setup/pulser/button_states.h"
#include "simulator/running_simulator.h"
#include "views/cscan/live/live_cscan.h"

/// From the strategy page and back to it.
static void RecordWithMotor(Operator& inspector) {
    using Scan = CDLGT_CScan;
    const auto press = [&](Text text) { inspector.Click(Operator::Text(LangText(text))); };
    const auto recordedMoreThan = [&](size_t count) {
        inspector.WaitUntil("The scan does not grow", [count] {
            return TheOnly<Scan>().Plan().Data()->Records().Count() > count;
        });
    };
    inspector.Click(Operator::Control("CDLG_MotorXyScanningStrategy", CSetupPage::Next));
    press(Text::Start);
    inspector.WaitFor(Operator::Text(LangText(Text::StartScannerQuestion)));
    inspector.Picture("before the scanner moves");
    press(Text::Yes);
    for (const size_t count : {0, 100, 200, 300})
        recordedMoreThan(count);
    inspector.WaitUntil("The scan does not end",
                        [] { return TheOnly<Scan>().FindControl(Scan::IdSave)->isEnabled(); });
    inspector.Picture("motorised scan");

    press(Text::Save);
    SaveAs(inspector, "by motor.mxyc");
    inspector.Click(Operator::Control("CDLGT_CScan", Scan::IdOpen));
    PickFile(inspector, inspector.Folder() + "/by motor.mxyc");
    inspector.WaitFor(Operator::Widget("CDLGT_CScanPP"));
    inspector.Picture("the motorised scan as it was recorded");
    press(Text::Back);
    inspector.Click(Operator::Control("CDLGT_CScan", Scan::IdBack));
    inspector.WaitFor(Operator::Widget("CDLG_MotorXyScanningStrategy"));
}

void ScanWithMotor(Operator& inspector, RunningSimulator& instrument) {
    using Area = CDLG_MotorXYSettings;
    const auto area = [](int id) { return Operator::Control("CDLG_MotorXYSettings", id); };
    const auto pulser = [](PulserButton id) { return Operator::Control("CPulrecDlg", int(id)); };
    instrument.Order("probe 130 75");
    Operator::Ask([] {
        CMotorXYScanSettings{.ScanIdx = 2.5, .ScanSpeed = 200, .ScanPitch = 2.5}.SaveToRegistry();
    });
    inspector.Key("F3");
    inspector.Click(Operator::Text(LangText(Text::MotorizedXyCScan)));
    inspector.WaitUntil("The motor-control client is not there",
                        [] { return MotorClient().IsConnected(); });
    ChangeParams(ForThePatch);
    ChangeParams({{Param::PRF, 500}});
    inspector.Click(pulser(PulserButton::MarkZ));
    inspector.WaitFor(Operator::Text(LangText(Text::ZPositionLabel) + " 12.50 mm"));
    inspector.Picture("channel of the motorised scan");
    inspector.Click(pulser(PulserButton::Next));

    inspector.WaitFor(Operator::Text("130.0 , 75.0(mm)"));
    inspector.Click(area(Area::MarkTopLeft));
    inspector.Click(area(Area::GotoPos2));
    inspector.WaitFor(Operator::Text("180.0 , 125.0(mm)"));
    inspector.Picture("area of the motorised scan");
    inspector.Click(area(Area::Next));
    inspector.WaitFor(Operator::Widget("CDLG_MotorXyScanningStrategy"));
    inspector.Picture("scanning strategy");
    RecordWithMotor(inspector);

    inspector.Key("Escape");
    inspector.Click(area(Area::Back));
    inspector.Click(pulser(PulserButton::Close)); // the height is the one that was marked
    inspector.WaitFor(Operator::Text(LangText(Text::MotorizedXyCScan)));
    inspector.Key("Escape");
    inspector.WaitFor(Operator::Text(LangText(Text::PulserReceiver)));
}
