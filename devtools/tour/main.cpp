// The tour: an inspection from the file to the report, with mouse and keys, in the real program.
// Leaves its pictures in the folder that the command line names, and speaks the language named
// there. scripts/tour gives it a screen.

#include "app/application.h"
#include "devtools/tour/journeys.h"
#include "foundation/language.h"
#include "simulator/running_simulator.h"

#include <QApplication>
#include <QFile>
#include <QThread>

namespace {

void Browse(Operator& inspector) {
    inspector.WaitFor(Operator::Widget("CPPBrowser"));
    inspector.Picture("browser");
}

void ChooseLanguage(Operator& inspector, const QString& language) {
    for (const Text button : {Text::Settings, Text::Language})
        inspector.Click(Operator::Text(LangText(button)));
    inspector.Click(Operator::Row(language));
    inspector.Picture("language");
    inspector.Click(Operator::Text(LangText(Text::Ok)));
    inspector.WaitFor(Operator::Text(LangText(Text::Language)));
    inspector.Key("Escape");
}

void Evaluate(Operator& inspector) {
    const auto scan = Operator::Widget("CBScanCtrl");
    inspector.DoubleClick(Operator::Row("Tank 12 - shell plate 4, line 1.lbsi"));
    inspector.WaitFor(scan);
    inspector.Picture("B-scan");
    inspector.Choose({LangText(Text::Settings), LangText(Text::FlipHorizontal)});
    inspector.Picture("flipped");
    inspector.Choose({LangText(Text::Settings), LangText(Text::FlipHorizontal)});

    inspector.Choose({LangText(Text::Measurements), "X", LangText(Text::On)});
    inspector.ClickAt(scan, {0.5, 0.5});
    inspector.ClickAt(scan, {0.75, 0.5});
    inspector.Choose({LangText(Text::Measurements), "Y", LangText(Text::On)});
    inspector.ClickAt(scan, {0.6, 0.4});
    inspector.ClickAt(scan, {0.6, 0.7});
    inspector.Picture("measured");

    inspector.Choose({LangText(Text::Settings), LangText(Text::ChangeSettings),
                      LangText(Text::ChangeMapSegmentSettings), LangText(Text::AddSegment)});
    inspector.ClickAt(scan, {0.2, 0.5});
    inspector.ClickAt(scan, {0.4, 0.5});
    inspector.Picture("segment");
    inspector.ClickAt(scan, {0.3, 0.5});
    inspector.WaitFor(Operator::Widget("CPulrecDlg"));
    inspector.Picture("settings of the segment");
    inspector.Click(Operator::Text(LangText(Text::Apply)));

    inspector.Choose({LangText(Text::AScanRecovery), LangText(Text::On)});
    inspector.ClickAt(scan, {0.6, 0.5});
    inspector.Picture("A-scan of the pocket");
}

/// The desktop of the tour has no printer, so the report becomes a PDF file beside the pictures.
void Report(Operator& inspector) {
    const QString report = inspector.Folder() + "/inspection report.pdf";
    QFile::remove(report); // of an earlier tour
    inspector.Choose({LangText(Text::File), LangText(Text::Print)});
    inspector.Click(Operator::Text(LangText(Text::Printer)));
    inspector.WaitFor(Operator::Widget("QFileDialog"));
    inspector.Key("ctrl+a");
    inspector.Paste(report);
    inspector.Picture("print");
    inspector.Key("Return");
    inspector.WaitFor(Operator::Text(LangText(Text::PdfReportSaved)));
    inspector.Picture("printed");
    inspector.Click(Operator::Text(LangText(Text::Ok)));
    inspector.WaitUntil("There is no report", [&] { return QFile(report).size() > 0; });
    inspector.Choose({LangText(Text::File), LangText(Text::ExitItem)});
    inspector.WaitFor(Operator::Text(LangText(Text::DiscardWork)));
    inspector.Picture("nothing is lost without a question");
    Discard(inspector);
}

void Leave(Operator& inspector) {
    constexpr int exit = 1012;
    inspector.Click(Operator::Control("CPPBrowser", exit));
}

} // namespace

int main(int argc, char** argv) {
    QApplication::setApplicationName(QStringLiteral("Pelvista"));
    QApplication application(argc, argv);
    Operator inspector(application.arguments().value(1, QStringLiteral(".")));
    // The tour has an instrument of its own, and meets no other.
    RunningSimulator instrument({.ChannelCount = 2});
    SearchRange range{{QHostAddress(instrument.Address())}};
    const Provide<SearchRange> provideRange(range);
    const std::unique_ptr<QThread> tour(QThread::create([&] {
        Browse(inspector);
        if (const QString language = application.arguments().value(2); !language.isEmpty())
            ChooseLanguage(inspector, language);
        Evaluate(inspector);
        ListDefects(inspector);
        Report(inspector);
        MeasureCrack(inspector);
        MeasurePocket(inspector);
        EvaluateStrips(inspector);
        ConnectInstrument(inspector);
        SetUpChannel(inspector, instrument);
        LookAtScanMenus(inspector);
        TestEncoder(inspector, instrument);
        RecordBScan(inspector, instrument);
        RecordTofdScan(inspector, instrument);
        SetUpViews(inspector, instrument);
        RecordViews(inspector, instrument);
        LeaveViews(inspector);
        ScanByHand(inspector, instrument);
        ScanWithMotor(inspector, instrument);
        SetUpTwoChannels(inspector, instrument);
        RecordStrips(inspector, instrument);
        LeaveTwoChannels(inspector);
        RecordFdbScan(inspector, instrument);
        LoseConnection(inspector, instrument);
        ReturnToBrowser(inspector);
        Leave(inspector);
    }));
    tour->start();
    const int result = CApplication().Run();
    tour->wait();
    return result;
}
