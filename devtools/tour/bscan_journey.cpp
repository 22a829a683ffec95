#include "devtools/samples/painted_camera.h"
#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "setup/pulser/button_states.h"
#include "simulator/running_simulator.h"
#include "views/bscan/live_bscan.h"

#include <QApplication>
#include <QFile>

namespace {

const CBScanDialog* LiveBScan() {
    for (const QWidget* window : QApplication::topLevelWidgets())
        if (const auto* screen = qobject_cast<const CBScanDialog*>(window))
            return screen;
    return nullptr;
}

/// The button of a screen of this class that can start its scan now, or null.
QAbstractButton* StartButton(const char* screen) {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->inherits(screen))
            if (auto& start = static_cast<CLiveLineScreen*>(window)->Control<QAbstractButton>(
                    CLiveLineScreen::IdStartStop);
                start.isEnabled())
                return &start;
    return nullptr;
}

} // namespace

void WaitUntilReadyToScan(Operator& inspector, const char* screen) {
    inspector.WaitUntil("The scan cannot be started", [screen] { return StartButton(screen); });
    inspector.WaitFor(Operator::Widget(screen));
}

void ScanUntil(Operator& inspector, const char* screen, const std::function<bool()>& condition) {
    WaitUntilReadyToScan(inspector, screen);
    inspector.Key("F8");
    inspector.WaitUntil("The scan does not grow", [&] {
        const auto asked = Operator::Text(LangText(Text::NotStartedInSilence))();
        if (QAbstractButton* start = asked ? StartButton(screen) : nullptr)
            start->click(); // here, so that no press can come late and stop the scan
        return condition();
    });
}

void LeaveLineScan(Operator& inspector, const char* screen) {
    WaitUntilReadyToScan(inspector, screen);
    inspector.Key("Escape");
    inspector.Click(Operator::Control("CPulrecDlg", int(PulserButton::Close)));
    inspector.WaitFor(Operator::Text(LangText(Text::BScan)));
    inspector.Key("Escape");
    inspector.WaitFor(Operator::Text(LangText(Text::PulserReceiver)));
}

void RecordBScan(Operator& inspector, RunningSimulator& instrument) {
    std::optional<PaintedCamera> camera;
    Operator::Ask([&] {
        camera.emplace([&] { return instrument.Ask([](auto& it) { return it.ProbePosition(); }); });
    });
    instrument.Order("pass 40");
    inspector.Key("F2");
    inspector.Click(Operator::Text(LangText(Text::BScan)));
    inspector.Click(Operator::Control("CPulrecDlg", int(PulserButton::Open)));
    PickFile(inspector, "PU000001.prms");
    inspector.WaitUntil("The settings were not taken",
                        [] { return GetActivePulrec().GetParamInt(Param::aWidth) == 11; });
    inspector.Click(Operator::Control("CPulrecDlg", int(PulserButton::Next)));

    WaitUntilReadyToScan(inspector, "CBScanDialog");
    inspector.Key("F10+F1");
    inspector.WaitUntil("The camera shows nothing",
                        [] { return !LiveBScan()->Camera().GetFrameBitmaps().empty(); });
    ScanUntil(inspector, "CBScanDialog", [] {
        const BScanData& scan = LiveBScan()->Scan();
        return scan.GetDepth(scan.PositionToColumn(70)) > 0;
    });
    inspector.Picture("live B-scan");
    inspector.Key("Escape");
    inspector.Key("F12");
    inspector.Click(Operator::Text(LangText(Text::Yes)));
    PickFile(inspector, "BS000001.lbsi");
    inspector.WaitUntil("The scan was not saved", [] {
        return QFile::exists(DefaultFolderOf(LiveBScan()) + "/BS000001.lbsi") &&
               !QApplication::activeModalWidget();
    });
    WaitUntilReadyToScan(inspector, "CBScanDialog");
    inspector.Key("F11");
    PickFile(inspector, "BS000001.lbsi");
    inspector.WaitFor(Operator::Widget("CBScanPPDlg"));
    inspector.Choose({LangText(Text::View), LangText(Text::Pxvu)});
    inspector.Choose({LangText(Text::AScanRecovery), LangText(Text::On)});
    inspector.ClickAt(Operator::Widget("CBScanCtrl"), {0.5, 0.5});
    inspector.Picture("the scan as it was recorded");

    inspector.Key("Escape");
    LeaveLineScan(inspector, "CBScanDialog");
    Operator::Ask([&] { camera.reset(); });
}
