#include "devtools/samples/two_channel_sample.h"
#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "model/preferences.h"
#include "platform/paths.h"
#include "setup/two_channels/file_chooser.h"
#include "setup/two_channels/multi_channel_dialog.h"
#include "simulator/running_simulator.h"

void SetUpTwoChannels(Operator& inspector, RunningSimulator& instrument) {
    const auto setup = [](int id) { return Operator::Control("CDLG_MultiChannel", id); };
    instrument.Order("offset 2 20");
    instrument.Order("probe 30");
    Operator::Ask([] { // where the samples are
        GetAppPreferences().SetDefaultFolder(ScanStage::Channel, Paths::ResultsRoot());
    });
    inspector.Click(Operator::Text(LangText(Text::MultiChannelSettings)));
    for (const int n : {1, 2}) {
        inspector.Click(Operator::Row(TwoChannelSample::SettingsFiles[n - 1]));
        inspector.Click(Operator::Text(LangText(Text::SetToChannel).arg(n)));
    }
    inspector.Picture("settings files of two channels");
    inspector.Click(Operator::Control("CDLG_MultiChFileSel", CDLG_MultiChFileSel::IdNext));

    inspector.Click(setup(CDLG_MultiChannel::IdLoad));
    PickFile(inspector, Paths::ResultsRoot() + u'/' + TwoChannelSample::SetupFile);
    inspector.Click(Operator::Text(LangText(Text::Unfreeze)));
    inspector.WaitFor(Operator::Text(LangText(Text::Freeze)));
    inspector.Click(setup(CDLG_MultiChannel::IdPrint));
    PrintAs(inspector, "two channels report.pdf");
    inspector.WaitFor(setup(CDLG_MultiChannel::IdNext));
    inspector.Picture("two channels");
}

void LeaveTwoChannels(Operator& inspector) {
    for (const char* screen : {"CDLG_MultiChannel", "CDLG_MultiChFileSel"})
        inspector.Click(Operator::Control(screen, CChannelListScreen::IdBack));
    inspector.WaitFor(Operator::Text(LangText(Text::PulserReceiver)));
}
