#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "setup/pulser/button_states.h"
#include "simulator/running_simulator.h"
#include "views/strips/live/live_strips.h"

/// On a live strip screen: scans by encoder, saves, looks at the file, and goes back.
static void ScanStrips(Operator& inspector, RunningSimulator& instrument, const char* window,
                       const QString& file) {
    const auto screen = []() -> CDLG_MultiStrip& { return TheOnly<CDLG_MultiStrip>(); };
    const auto clickWhenEnabled = [&](int id) {
        inspector.WaitFor(Operator::Widget(window));
        inspector.WaitUntil("A control of the strips stays disabled", [&] {
            return screen().FindControl(id)->isEnabled() && !QApplication::activeModalWidget();
        });
        inspector.Click(Operator::Control(window, id));
    };
    instrument.Order("specimen plate");
    instrument.Order("probe 0 200"); // on the line of its inclusions
    clickWhenEnabled(CDLG_MultiStrip::IdTimeBased);
    inspector.WaitFor(Operator::Control(window, CDLG_MultiStrip::IdEncoder));
    ScanUntil(inspector, window,
              [&] { return screen().GetState() == CDLG_MultiStrip::State::Scanning; });
    instrument.Order("move 40 80");
    inspector.WaitUntil("The strips do not grow", [&] {
        const Strip& strip = screen().Inspection().Strips.back();
        return strip.Count() * screen().Inspection().Step > 75;
    });
    inspector.Picture("live " + file.left(3));
    inspector.Key("F8");
    clickWhenEnabled(CDLG_MultiStrip::SaveButton);
    SaveAs(inspector, file);
    inspector.WaitUntil("The save does not end", [] { return !QApplication::activeModalWidget(); });
    inspector.Key("F8"); // which clears it
    clickWhenEnabled(CDLG_MultiStrip::OpenButton);
    PickFile(inspector, inspector.Folder() + u'/' + file);
    inspector.WaitFor(Operator::Widget("StripPanel"));
    inspector.Picture("recorded " + file.left(3));
    inspector.Choose({LangText(Text::File), LangText(Text::ExitItem)});
    clickWhenEnabled(CDLG_MultiStrip::IdBack);
}

void RecordStrips(Operator& inspector, RunningSimulator& instrument) {
    inspector.Key("F8");
    ScanStrips(inspector, instrument, "CDLG_MultiStrip", "MSS00001.lmss");
}

void RecordFdbScan(Operator& inspector, RunningSimulator& instrument) {
    const auto pulser = [](PulserButton id) { return Operator::Control("CPulrecDlg", int(id)); };
    inspector.Key("F2");
    inspector.Click(Operator::Text(LangText(Text::FdbScan)));
    inspector.Click(pulser(PulserButton::Open));
    PickFile(inspector, "PU000001.prms");
    inspector.WaitUntil("The settings were not taken",
                        [] { return GetActivePulrec().GetParamInt(Param::aWidth) == 11; });
    Operator::Ask(
        [] { GetActivePulrec().ChangeParamValue(Param::Display, ValueOf(DisplayMode::Spectrum)); });
    inspector.Click(pulser(PulserButton::Next));
    ScanStrips(inspector, instrument, "CDLG_FDBScan", "FDB00001.lfdb");
    inspector.Click(pulser(PulserButton::Close));
    inspector.WaitFor(Operator::Text(LangText(Text::BScan)));
    inspector.Key("Escape");
    inspector.WaitFor(Operator::Text(LangText(Text::PulserReceiver)));
}
