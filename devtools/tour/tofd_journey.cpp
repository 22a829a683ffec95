#include "devtools/samples/tofd_samples.h"
#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "setup/pulser/button_states.h"
#include "simulator/running_simulator.h"
#include "views/tofd/screen/live_tofd.h"

#include <QApplication>

static const CTOFDPPCtrl& TofdView() {
    return TheOnly<CTOFDPPCtrl>();
}

/// Clicks at columns and rows, once the pick has begun and the picture has its size for it.
static void PickPlaces(Operator& inspector, std::initializer_list<QPoint> places) {
    inspector.WaitUntil("No pick has begun", [] { return TofdView().Pick() != nullptr; });
    for (const QPoint place : places) {
        QPointF part;
        Operator::Ask([&] {
            TheOnly<CTOFDPPCtrl>().ScrollToColumn(place.x());
            const QPointF point = TofdView().Sight().At(place) + QPointF(0.5, 0.5);
            part = {point.x() / TofdView().width(), point.y() / TofdView().height()};
        });
        inspector.ClickAt(Operator::Widget("CTOFDPPCtrl"), part);
    }
}

void MeasureCrack(Operator& inspector) {
    inspector.DoubleClick(Operator::Row("Vessel 7 - seam 2, by hand.ltfd"));
    inspector.WaitFor(Operator::Widget("CTOFDPPCtrl"));
    inspector.Picture("TOFD scan");

    inspector.Choose({LangText(Text::Edit), LangText(Text::RemoveLateralWave), LangText(Text::On)});
    PickPlaces(inspector, {{1, 60}, {1, 48}, {1, 72}, {0, 60}, {494, 60}});
    inspector.WaitUntil("The lateral wave is still there",
                        [] { return TofdView().Data()->IsLateralWaveRemoved(); });

    const auto measure = [&](Text kind) {
        inspector.Choose(
            {LangText(Text::Measurements), LangText(Text::AddMeasurement), LangText(kind)});
    };
    measure(Text::Length);
    PickPlaces(inspector, {{202, 75}, {275, 75}});
    measure(Text::Height);
    PickPlaces(inspector, {{238, 75}, {238, 75}});
    inspector.MoveTo(Operator::Widget("CTOFDPPCtrl"), {0.6, 0.21});
    inspector.Picture("height of the crack");
    PickPlaces(inspector, {{238, 92}});
    inspector.WaitUntil("The crack is not measured",
                        [] { return TofdView().Data()->Measurements.size() == 2; });
    inspector.Picture("straightened TOFD scan");

    inspector.Choose({LangText(Text::File), LangText(Text::Print)});
    PrintAs(inspector, "TOFD report.pdf");

    inspector.Choose({LangText(Text::Edit), LangText(Text::Saft), LangText(Text::On)});
    inspector.Picture("SAFT");
    inspector.Choose({LangText(Text::File), LangText(Text::ExitItem)});
    Discard(inspector);
}

void RecordTofdScan(Operator& inspector, RunningSimulator& instrument) {
    instrument.Order("pass 60");
    inspector.Key("F2");
    inspector.Click(Operator::Text(LangText(Text::TofdScan)));
    inspector.WaitFor(Operator::Widget("CPulrecDlg"));
    Operator::Ask([] { SetUpOnWeld(GetActivePulrec()); });
    inspector.Click(Operator::Control("CPulrecDlg", int(PulserButton::Next)));

    WaitUntilReadyToScan(inspector, "CTOFDDlg");
    for (const char* key : {"F1", "F1", "Right", "F2", "Left", "Left"}) // 150 mm, 80 apart
        inspector.Key(key);
    ScanUntil(inspector, "CTOFDDlg", [] {
        const TofdData& scan = *TofdView().Data();
        return scan.ProbeSeparation == 80 && scan.IsFilled(scan.PositionToColumn(140));
    });
    inspector.Picture("live TOFD scan");
    inspector.Key("Escape");
    inspector.Key("F12");
    PickFile(inspector, "LTFD0001.ltfd");
    inspector.WaitUntil("The scan was not saved", [] {
        return QFile::exists(DefaultFolderOf(TofdView().window()) + "/LTFD0001.ltfd") &&
               !QApplication::activeModalWidget();
    });
    WaitUntilReadyToScan(inspector, "CTOFDDlg");
    inspector.Key("F11");
    PickFile(inspector, "LTFD0001.ltfd");
    inspector.WaitFor(Operator::Widget("CTOFDPPDlg"));
    inspector.Picture("the weld as it was recorded");

    inspector.Key("Escape");
    LeaveLineScan(inspector, "CTOFDDlg");
}
