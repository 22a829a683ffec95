#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "platform/paths.h"
#include "setup/multi_ascan/multi_ascan_dialog.h"
#include "setup/pulser/button_states.h"
#include "simulator/running_simulator.h"
#include "views/strips/multi/live_multi_ascan.h"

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

void RecordViews(Operator& inspector, RunningSimulator& instrument) {
    const char* const live = "CDLG_MAInsp";
    instrument.Order("pass 60");
    inspector.Key("F8");
    WaitUntilReadyToScan(inspector, live);
    const auto timeBased = []() -> QCheckBox& {
        return TheOnly<CDLG_MAInsp>().Control<QCheckBox>(CDLG_MAInsp::IdTimeBased);
    };
    inspector.WaitUntil("There is no encoder", [&] { return timeBased().isEnabled(); });
    inspector.Click(Operator::Control(live, CDLG_MAInsp::IdTimeBased));
    inspector.WaitUntil("The scan stays one by time", [&] { return !timeBased().isChecked(); });
    ScanUntil(inspector, live, [] {
        const Strip& last = TheOnly<CDLG_MAInsp>().Inspection().Strips.back();
        return last.PositionOf(last.Count()) > 70;
    });
    inspector.Picture("three views as strips");
    inspector.Key("F8");
    inspector.Key("F12");
    SaveAs(inspector, "MA000001.lmai");
    inspector.WaitUntil("Saving does not end", [] { return !QApplication::activeModalWidget(); });
    WaitUntilReadyToScan(inspector, live);
    inspector.Key("F8"); // which clears the scan
    inspector.Key("F11");
    PickFile(inspector, inspector.Folder() + "/MA000001.lmai");

    inspector.WaitFor(Operator::Widget("CDLG_MultiAScanPP"));
    inspector.WaitFor(Operator::Widget("StripPanel"));
    inspector.Click(Operator::Text(LangText(Text::VerticalDirection)));
    inspector.Picture("the views as they were recorded");
    inspector.Choose({LangText(Text::File), LangText(Text::Print)});
    PrintAs(inspector, "multi-A-scan report.pdf");
    inspector.Choose({LangText(Text::File), LangText(Text::ExitItem)});
    WaitUntilReadyToScan(inspector, live);
    inspector.Key("Escape");
    inspector.WaitFor(Operator::Widget("CDLG_MultiAscan"));
}

void LeaveViews(Operator& inspector) {
    inspector.Click(Operator::Control("CDLG_MultiAscan", CDLG_MultiAscan::IdClose));
    inspector.Click(Operator::Control("CPulrecDlg", int(PulserButton::Close)));
    inspector.WaitFor(Operator::Text(LangText(Text::MultiAScan)));
    inspector.Key("Escape");
    inspector.WaitFor(Operator::Text(LangText(Text::PulserReceiver)));
}
