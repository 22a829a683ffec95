#include "devtools/tour/channel_values.h"
#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "model/cscan_store.h"
#include "setup/cscan/probe_monitor_page.h"
#include "setup/pulser/button_states.h"
#include "simulator/running_simulator.h"
#include "ui/notice_box.h"
#include "views/cscan/live/live_cscan.h"

#include <QApplication>

namespace {

Operator::Place OnLiveCScan(int id) {
    return Operator::Control("CDLGT_CScan", id);
}

/// From the menu of the C-scans to the live screen, with the zero line where the probe is.
void SetUpByHand(Operator& inspector, Text kind, const char* settingsPage,
                 const ChannelValues& values) {
    inspector.Click(Operator::Text(LangText(kind)));
    inspector.WaitFor(Operator::Widget("CPulrecDlg"));
    ChangeParams(values);
    inspector.Click(Operator::Control("CPulrecDlg", int(PulserButton::Next)));
    inspector.Click(Operator::Control(settingsPage, CSetupPage::Next));
    for (const int id : {int(CDLG_ProbeLocationMonitor::SetZeroLine), int(CSetupPage::Next)})
        inspector.Click(Operator::Control("CDLG_ProbeLocationMonitor", id));
    inspector.WaitFor(Operator::Widget("CDLGT_CScan"));
}

void WaitForRecords(Operator& inspector, size_t count) {
    inspector.WaitUntil("The scan does not grow", [count] {
        return TheOnly<CDLGT_CScan>().Plan().Data()->Records().Count() >= count;
    });
}

void BackToCScanMenu(Operator& inspector, const char* settingsPage) {
    for (const char* page : {"CDLG_ProbeLocationMonitor", settingsPage})
        inspector.Click(Operator::Control(page, CSetupPage::Back));
    inspector.Click(Operator::Control("CPulrecDlg", int(PulserButton::Close)));
    inspector.WaitFor(Operator::Text(LangText(Text::XyCScan)));
}

void RecordXYScan(Operator& inspector, RunningSimulator& instrument) {
    instrument.Order("specimen patch");
    instrument.Order("probe 50 10");
    SetUpByHand(inspector, Text::XyCScan, "CDLG_XYSettings", ForThePatch);
    instrument.Order("probe 0.5 20.5");
    WaitForRecords(inspector, 1);
    instrument.Order("hurry on");
    instrument.Order("raster 0 20 100 14");
    WaitForRecords(inspector, 1300);
    instrument.Order("hurry off");
    inspector.Picture("live C-scan");

    inspector.Click(OnLiveCScan(CDLGT_CScan::IdSave));
    SaveAs(inspector, "by hand.lxyc");
    inspector.Click(OnLiveCScan(CDLGT_CScan::IdOpen));
    PickFile(inspector, inspector.Folder() + "/by hand.lxyc");
    inspector.WaitFor(Operator::Widget("CDLGT_CScanPP"));
    inspector.Picture("the C-scan as it was recorded");
    inspector.Click(Operator::Text(LangText(Text::Back)));

    inspector.ClickAt(OnLiveCScan(CDLGT_CScan::IdPages), {0.75, 0.5});
    instrument.Order("probe 18 36");
    instrument.Order("airborne off");
    inspector.WaitFor(Operator::Text(LangText(Text::ProbeSignalLost)));
    inspector.Picture("end view, and the probe's signal lost");
    instrument.Order("airborne on");
    inspector.WaitFor(Operator::Text(LangText(Text::ProbeSignalFound)));
    inspector.WaitUntil("The warm-up does not end", [] {
        return TheOnly<CDLGT_CScan>().FindControl(CDLGT_CScan::IdBack)->isEnabled();
    });
    inspector.Click(Operator::Text(LangText(Text::Close)));
    inspector.Click(OnLiveCScan(CDLGT_CScan::IdBack));
    bool asks = false; // unless the probe has touched only one place since the scan was saved
    inspector.WaitUntil("The C-scan stays open", [&asks] {
        const QWidget* active = QApplication::activeWindow();
        asks = dynamic_cast<const CNoticeBox*>(active);
        return asks || dynamic_cast<const CDLG_ProbeLocationMonitor*>(active);
    });
    if (asks)
        Discard(inspector);
    BackToCScanMenu(inspector, "CDLG_XYSettings");
}

void RecordFloorMap(Operator& inspector, RunningSimulator& instrument) {
    instrument.Order("specimen floor");
    instrument.Order("lay 0 100");
    instrument.Order("probe 0 100");
    SetUpByHand(inspector, Text::FloorMapCScan, "CDLG_FloorMapSettings",
                {{Param::USVelocity, 3240},
                 {Param::Range, 100},
                 {Param::Gain, 30},
                 {Param::Angle, 70},
                 {Param::Display, ValueOf(DisplayMode::FullWave)}});
    instrument.Order("probe 1 100");
    WaitForRecords(inspector, 1);
    instrument.Order("hurry on");
    instrument.Order("raster 0 105 80 1");
    WaitForRecords(inspector, 80);
    instrument.Order("hurry off");
    inspector.Picture("live floor map");
    inspector.Click(OnLiveCScan(CDLGT_CScan::IdBack));
    Discard(inspector);
    Operator::Ask([] { GetActivePulrec().ChangeParamValue(Param::Angle, 0); });
    BackToCScanMenu(inspector, "CDLG_FloorMapSettings");
}

} // namespace

void ScanByHand(Operator& inspector, RunningSimulator& instrument) {
    Operator::Ask([] { SavePositionCalc({.USVelocity = 0.0343}); });
    inspector.Key("F3");
    RecordXYScan(inspector, instrument);
    RecordFloorMap(inspector, instrument);
    instrument.Order("specimen auto");
    inspector.Key("Escape");
    inspector.WaitFor(Operator::Text(LangText(Text::PulserReceiver)));
}
