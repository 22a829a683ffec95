#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "platform/paths.h"
#include "setup/pulser/button_states.h"
#include "simulator/running_simulator.h"

#include <QDirIterator>

namespace {

Operator::Place PulserControl(int id) {
    return Operator::Control("CPulrecDlg", id);
}

void ShowPulserPage(Operator& inspector, int page) {
    inspector.ClickAt(PulserControl(1024), {(page + 0.5) / 8, 0.5});
}

/// On the keypad of the parameter in this slot.
void TypeParameter(Operator& inspector, int slot, Param param, int value) {
    inspector.DoubleClick(PulserControl(1016 + slot));
    inspector.WaitFor(Operator::Widget("CDLG_NumPad"));
    inspector.Type(QString::number(value));
    inspector.Key("Return");
    inspector.WaitUntil("The value was not taken",
                        [=] { return GetActivePulrec().GetParamInt(param) == value; });
}

} // namespace

void SetUpChannel(Operator& inspector, RunningSimulator& instrument) {
    instrument.Order("probe 20");
    inspector.Key("F1");
    inspector.WaitFor(Operator::Widget("CPulrecDlg"));
    TypeParameter(inspector, 2, Param::USVelocity, 5920);
    TypeParameter(inspector, 1, Param::Range, 25);

    ShowPulserPage(inspector, CPulrec::GateAPage);
    inspector.Key("F2");
    inspector.Key("Right");
    TypeParameter(inspector, 2, Param::aStart, 2);
    TypeParameter(inspector, 3, Param::aWidth, 11);
    ShowPulserPage(inspector, CPulrec::MeasurePage);
    for (const char* key : {"F2", "Right", "Right", "F3", "Right"}) // the sound path to the peak
        inspector.Key(key);
    inspector.WaitUntil("Gate A does not read 12 mm", [] {
        const CPulrec& channel = GetActivePulrec();
        const auto path = channel.FormatReadout(channel.CurrentAScan());
        return path && std::abs(path->Value - 12) < 0.15;
    });
    inspector.Picture("channel set up");

    inspector.DoubleClick(PulserControl(1022));
    inspector.WaitFor(Operator::Widget("CZoomLabel"));
    inspector.Picture("full-screen A-scan");
    inspector.Key("Escape");

    inspector.Click(PulserControl(int(PulserButton::Save)));
    inspector.WaitFor(Operator::Widget("CDLG_FileTypeMenu"));
    inspector.Key("F1");
    inspector.WaitFor(Operator::Widget("QFileDialog"));
    inspector.Picture("saving the settings");
    inspector.Key("Return");
    inspector.WaitUntil("The settings were not saved", [] {
        return QDirIterator(Paths::ResultsRoot(), {"PU000001.prms"}, QDir::Files,
                            QDirIterator::Subdirectories)
            .hasNext();
    });
    inspector.Click(PulserControl(int(PulserButton::Next)));
    inspector.WaitFor(Operator::Text(LangText(Text::Back)));
}
