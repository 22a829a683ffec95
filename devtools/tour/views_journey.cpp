#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "platform/paths.h"
#include "setup/multi_ascan/multi_ascan_dialog.h"
#include "setup/pulser/button_states.h"
#include "simulator/running_simulator.h"

void SetUpViews(Operator& inspector, RunningSimulator& instrument) {
    const auto control = [](int id) { return Operator::Control("CDLG_MultiAscan", id); };
    instrument.Order("probe 50");
    inspector.Key("F2");
    inspector.Click(Operator::Text(LangText(Text::MultiAScan)));
    inspector.Click(Operator::Control("CPulrecDlg", int(PulserButton::Next)));
    inspector.WaitFor(Operator::Widget("CDLG_MultiAscan"));

    inspector.Key("F11");
    PickFile(inspector, Paths::ResultsRoot() + "/Tank 12 - shell, three views.lmlt");
    inspector.Click(Operator::Text(LangText(Text::PeakHold)));
    inspector.Click(Operator::Text(LangText(Text::Unfreeze)));
    inspector.WaitFor(Operator::Text(LangText(Text::Freeze)));
    inspector.Picture("three views of one A-scan");

    inspector.DoubleClick(Operator::Widget("CCTL_AScanZ8M1"));
    inspector.WaitFor(Operator::Widget("CZoomLabel"));
    inspector.Picture("one view enlarged");
    inspector.Key("Escape");
    inspector.WaitFor(control(CDLG_MultiAscan::IdNext));
}

void LeaveViews(Operator& inspector) {
    inspector.Click(Operator::Control("CDLG_MultiAscan", CDLG_MultiAscan::IdClose));
    inspector.Click(Operator::Control("CPulrecDlg", int(PulserButton::Close)));
    inspector.WaitFor(Operator::Text(LangText(Text::MultiAScan)));
    inspector.Key("Escape");
    inspector.WaitFor(Operator::Text(LangText(Text::PulserReceiver)));
}
