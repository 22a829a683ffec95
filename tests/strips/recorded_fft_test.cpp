#include "devtools/samples/strips_samples.h"
#include "foundation/persistence.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "report/page_text.h"
#include "report/printer.h"
#include "report/texts.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulrec_dlg.h"
#include "support/box_reader.h"
#include "support/byte_writer.h"
#include "support/dialog_script.h"
#include "support/operated_screen.h"
#include "ui/buttons.h"
#include "ui/notice_box.h"
#include "views/strips/fft/fft_file.h"
#include "views/strips/fft/fft_report.h"
#include "views/strips/fft/recorded_fdb.h"
#include "views/strips/fft/recorded_fft.h"
#include "views/strips/screen/strip_edit_dialog.h"
#include "views/strips/strip_block.h"

#include <QLabel>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

namespace {

/// 50 mm, of which the second half has a coarse grain; spectra from 1 to 10 MHz.
std::unique_ptr<StripInspection> ShortFdbScan() {
    StripSample sample = FdbScanSample();
    sample.Length = 50;
    sample.Plate.CoarseFrom = 25;
    sample.Plate.Inclusions.clear();
    return Record(sample);
}

/// The screen with an operator at it.
class OperatedSpectra : public Operated<CDLG_FFTStripPP> {
public:
    OperatedSpectra() {
        const auto scan = ShortFdbScan();
        SetInput(std::make_unique<FftInspection>(*scan, scan->Strips[1]), QStringLiteral("a.lfdb"));
        show();
    }
    std::string Says(int id) const { return Control<QLabel>(id).text().toStdString(); }

    void Mouse(QEvent::Type type, float position, float megahertz, Qt::MouseButton button) {
        CCTL_AScanStrip& strip = Chart().StripAt(0);
        const QPoint point =
            strip.ClientRect().topLeft() +
            QPoint(Chart().Geometry().MiddleOf(position),
                   qRound((megahertz - 1) / 9 * float(strip.GetStripThickness() - 1)));
        QMouseEvent event(type, point, strip.mapToGlobal(point), button, button, {});
        QWidget* receiver = &strip;
        if (Chart().Pick()) { // the chart holds the mouse
            receiver = &Chart();
            QMouseEvent held(type, point + strip.pos(), event.globalPosition(), button, button, {});
            return void(QApplication::sendEvent(receiver, &held));
        }
        QApplication::sendEvent(receiver, &event);
    }
    void Move(float position, float megahertz = 5) {
        Mouse(QEvent::MouseMove, position, megahertz, Qt::NoButton);
    }
    void Click(float position, float megahertz = 5, Qt::MouseButton button = Qt::LeftButton) {
        Mouse(QEvent::MouseButtonPress, position, megahertz, button);
        Mouse(QEvent::MouseButtonRelease, position, megahertz, button);
        Wait();
    }
    void Measure(int command, float position, float first, float second) {
        Choose(command);
        for (const float megahertz : {5.0F, first, second})
            Click(position, megahertz);
    }
};

class FftView : public testing::Test {
protected:
    Texts texts;
    SettingsStore settings;
    Provide<SettingsStore> provideSettings{settings};
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("a.lfft"));
};
using enum CDLG_FFTStripPP::ControlIds;

TEST_F(FftView, TheSpectrumFollowsThePointerUntilOneIsRecovered) {
    OperatedSpectra screen;
    EXPECT_EQ(screen.windowTitle(), QStringLiteral("a.lfdb - FFT Strip"));
    EXPECT_EQ(screen.Chart().StripAt(0).ClientSize(),
              QSize(FftInspection::FileLength, FftInspection::Rows));
    const auto leave = [&] {
        QEvent event(QEvent::Leave);
        QApplication::sendEvent(&screen.Chart().StripAt(0), &event);
    };
    screen.Move(10);
    EXPECT_EQ(screen.Says(PositionReadout), "10.0mm");
    leave();
    EXPECT_EQ(screen.Says(PositionReadout), "");
    EXPECT_TRUE(screen.AScanView().Drawing.Trace.empty());

    screen.Choose(CmdRecoveryOn);
    screen.Click(30);
    screen.Move(10);
    leave();
    screen.Measure(CmdFrequencyRangeOn, 40, 10, 1);
    EXPECT_EQ(screen.Says(PositionReadout), "30.0mm");
    EXPECT_FALSE(screen.AScanView().Drawing.Trace.empty());
    EXPECT_EQ(screen.Says(RangeReadout), "Frequency Range : 1.00 MHz - 10.00 MHz");

    for (const int command :
         std::array<int, 3>{CmdRecoveryOn, CmdFrequencyRangeOn, CmdMapSettingsOn}) {
        screen.Choose(command);
        screen.Click(20, 5, Qt::RightButton);
        EXPECT_EQ(screen.IsChecked(command), command == CmdFrequencyRangeOn) << command;
        EXPECT_FALSE(screen.Chart().Pick()) << command;
    }
    EXPECT_EQ(screen.Says(RangeReadout), "Frequency Range : 1.00 MHz - 10.00 MHz");
}

TEST_F(FftView, ItShowsSpectraWhateverTheDisplayOfTheStripWasSetTo) {
    const auto scan = ShortFdbScan();
    CPulrec& shown = scan->Strips[1].Settings();
    shown.ChangeParamValue(Param::aSwitch, 1);
    shown.ChangeParamValue(Param::Display, float(DisplayMode::Logarithmic));
    Operated<CDLG_FFTStripPP> screen;
    screen.SetInput(std::make_unique<FftInspection>(*scan, scan->Strips[1]), {});
    EXPECT_EQ(screen.AScanView().Drawing.DisplayMode, DisplayMode::Spectrum);
    EXPECT_EQ(screen.Inspection()->Current().GetParamInt(Param::aSwitch), 1); // as the report says
    screen.Save(path);
    ASSERT_EQ(screen.Open(path), ResultCode::Ok);
    EXPECT_EQ(screen.AScanView().Drawing.DisplayMode, DisplayMode::Spectrum);
}

TEST_F(FftView, TheMainFrequencyHasOneBandAtMostAndEndsWithNewSettings) {
    OperatedSpectra screen;
    screen.Choose(CmdRecoveryOn);
    screen.Click(10);
    screen.Choose(CmdMainFrequencyOn);
    screen.Click(40);
    screen.Move(10, 10);
    EXPECT_EQ(screen.Says(MainReadout), "10.00 MHz - ");
    screen.Click(10, 10);
    screen.Move(10, 1);
    EXPECT_EQ(screen.Says(MainReadout), "1.00 MHz - 10.00 MHz");
    screen.Click(10, 1);
    const auto& [lower, upper, main] = screen.AScanView().FftMarkers;
    EXPECT_NEAR(main.Frequency, 3.3, 0.2) << "of the column of the first click";
    EXPECT_NEAR(main.Amplitude, 190, 1);
    EXPECT_FALSE(lower.IsSet());

    screen.Choose(NarrowBandButton);
    EXPECT_NEAR(upper.Amplitude, 190 * 0.708, 2);
    screen.Choose(WideBandButton);
    EXPECT_NEAR(upper.Amplitude, 19, 2);
    EXPECT_FALSE(screen.Control<CSmallButton>(NarrowBandButton).IsPressed());
    screen.Choose(WideBandButton);
    EXPECT_FALSE(upper.IsSet());

    const QImage recorded = screen.Chart().StripAt(0).Picture();
    const auto labels = [&] {
        screen.grab();
        QApplication::processEvents();
        return screen.findChild<FrequencyAxis*>()->Labels().join(u' ').toStdString();
    };
    DialogScript script;
    script.In<CPulrecDlg>([](CPulrecDlg& dialog) {
        dialog.Channel().ChangeParamValue(Param::HighFFT, 6);
        dialog.Control<QAbstractButton>(int(PulserButton::Next)).click();
    });
    screen.Choose(CmdMapSettingsOn);
    screen.Click(10);
    EXPECT_EQ(labels(), "1.00 MHz 6.00 MHz");
    EXPECT_NE(screen.Chart().StripAt(0).Picture(), recorded);
    EXPECT_TRUE(screen.IsChecked(CmdMapSettingsOn) && screen.IsChecked(CmdMainFrequencyOff) &&
                screen.IsChecked(CmdRecoveryOff));
    EXPECT_FALSE(screen.FindControl(WideBandButton)->isVisible());
    script.Press<CNoticeBox>(IDYES);
    screen.Choose(CmdMapSettingsOff);
    EXPECT_EQ(labels(), "1.00 MHz 10.00 MHz");
    EXPECT_EQ(screen.Chart().StripAt(0).Picture(), recorded);
}

TEST_F(FftView, AChangeThatWasTakenBackIsNotAskedFor) {
    OperatedSpectra screen;
    const auto edit = [&](float highest) {
        DialogScript script;
        script.In<CPulrecDlg>([=](CPulrecDlg& dialog) {
            dialog.Channel().ChangeParamValue(Param::HighFFT, highest);
            dialog.Control<QAbstractButton>(int(PulserButton::Next)).click();
        });
        screen.Choose(CmdMapSettingsOn);
        screen.Click(10);
    };
    const std::pair<std::function<void()>, int> changes[] = {
        {[&] { screen.Measure(CmdFrequencyRangeOn, 33, 2, 8); }, CmdFrequencyRangeOff},
        {[&] {
             screen.Measure(CmdMainFrequencyOn, 10, 2, 8);
             screen.Choose(NarrowBandButton);
         },
         CmdMainFrequencyOff},
        {[&] { edit(6); }, CmdMapSettingsOff},
    };
    for (const auto& [change, back] : changes) {
        EXPECT_FALSE(HasUnsavedWork(&screen)) << back;
        change();
        EXPECT_TRUE(HasUnsavedWork(&screen)) << back;
        const BoxReader yes;
        screen.Choose(back);
        EXPECT_FALSE(HasUnsavedWork(&screen)) << back;
    }
}

TEST_F(FftView, MeasurementsOnlyEndWithTheFrequenciesThatAreShown) {
    OperatedSpectra screen;
    screen.Measure(CmdMainFrequencyOn, 10, 2, 8);
    screen.Measure(CmdFrequencyRangeOn, 33, 2, 8);
    const std::string range = screen.Says(RangeReadout);
    const auto areThere = [&] {
        return screen.IsChecked(CmdMainFrequencyOn) && screen.IsChecked(CmdFrequencyRangeOn) &&
               screen.Says(RangeReadout) == range;
    };
    ASSERT_TRUE(areThere());
    screen.Choose(CmdMapSettingsOff); // by a slip: nothing was changed
    EXPECT_TRUE(areThere());

    using Values = std::map<Param, float>;
    const auto edit = [&](const Values& values) {
        DialogScript script;
        script.In<CPulrecDlg>([=](CPulrecDlg& dialog) {
            for (const auto& [param, value] : values)
                dialog.Channel().ChangeParamValue(param, value);
            dialog.Control<QAbstractButton>(int(PulserButton::Next)).click();
        });
        screen.Choose(CmdMapSettingsOn);
        screen.Click(10);
    };
    edit({{Param::Gain, 24}});
    EXPECT_TRUE(areThere());
    edit({{Param::HighFFT, 6}});
    EXPECT_FALSE(areThere());
}

TEST_F(FftView, ANewGainHoldsAlsoUnderTheStandardLevel) {
    OperatedSpectra screen;
    CPulrec leveled;
    leveled.CopyFrom(screen.Inspection()->Current());
    leveled.ChangeParamValue(Param::aSwitch, 1);
    leveled.StandardLevelOn = true;
    leveled.StandardLevel = 0.8F;
    EXPECT_FALSE(leveled.HasStandardLevel()) << "a spectrum has no echo to bring there";
    const_cast<FftInspection*>(screen.Inspection())->SetSettings(leveled);
    const float set = leveled.GetParamFloat(Param::Gain);
    DialogScript script;
    script.In<CPulrecDlg>([=](CPulrecDlg& dialog) {
        EXPECT_EQ(dialog.Channel().GetParamFloat(Param::Gain), set);
        dialog.Channel().ChangeParamValue(Param::Gain, set + 6);
        dialog.Control<QAbstractButton>(int(PulserButton::Next)).click();
    });
    screen.Choose(CmdMapSettingsOn);
    screen.Click(10);
    EXPECT_EQ(screen.Inspection()->Current().GetParamFloat(Param::Gain), set + 6);
}

TEST_F(FftView, SettingsThatAreOnlyLookedAtChangeNothing) {
    OperatedSpectra screen;
    screen.Measure(CmdFrequencyRangeOn, 33, 2, 8);
    const std::string measured = screen.Says(RangeReadout);
    DialogScript script;
    script.Press<CPulrecDlg>(int(PulserButton::Next));
    screen.Choose(CmdMapSettingsOn);
    screen.Click(10);
    EXPECT_EQ(screen.Says(RangeReadout), measured);
    screen.Choose(CmdFrequencyRangeOff);
    EXPECT_FALSE(HasUnsavedWork(&screen));
}

TEST_F(FftView, ASavedFileShowsTheSameAndADamagedOneChangesNothing) {
    OperatedSpectra first, second;
    first.resize(1300, 900);
    first.Choose(CmdFlip);
    first.Measure(CmdMainFrequencyOn, 10, 2, 8);
    first.Choose(WideBandButton);
    first.Measure(CmdFrequencyRangeOn, 33, 2.22F, 7.77F);
    first.Choose(CmdRecoveryOn);
    first.Click(41.5F);
    first.Save(path);
    first.resize(second.size());
    const auto expectSame = [&] {
        for (const int id : {PositionReadout, RangeReadout})
            EXPECT_EQ(second.Says(id), first.Says(id));
        EXPECT_EQ(second.Chart().grab().toImage(), first.Chart().grab().toImage());
        EXPECT_EQ(second.AScanView().FftMarkers, first.AScanView().FftMarkers);
    };
    ASSERT_EQ(second.Open(path), ResultCode::Ok);
    expectSame();
    QFile::resize(path, 10000); // in the settings
    EXPECT_EQ(second.Open(path), ResultCode::Damaged);
    expectSame();
}

/// The fields of a file that was saved during a pick: 100 columns on 7.2 pixels each. They were
/// recorded up to 10 MHz, and are shown up to 9 MHz.
struct FftFields {
    QString Tag = QStringLiteral("FFTStrip");
    int Version = 1;
    float Step = 0.5F, Length = 50, Cursor = 8;
    uint32_t State = 0x8400'0000 | 0x40 | 0x30 | 0x3;
    int32_t Mode = 2, SecondRow = -1, CursorPixel = 0;
    QStringList Recording = {};        ///< date and encoder, which files of earlier versions lack
    std::vector<int32_t> Behind = {7}; ///< of a later version, where there is no recording
};

std::unique_ptr<FftInspection> NarrowedSpectra(float secondCursor) {
    const auto scan = ShortFdbScan();
    auto spectra = std::make_unique<FftInspection>(*scan, scan->Strips[1]);
    spectra->Current().SetParamValue(Param::HighFFT, 9);
    spectra->Spectra().Fft = {2, secondCursor, 20};
    return spectra;
}

QByteArray BytesOf(const FftFields& is, const FftInspection& spectra) {
    FileWriter records, pictures, block;
    JobContext context;
    spectra.Recorded().WriteRecord(records, {});
    spectra.Current().WriteRecord(records, {});
    WriteCameraImages(pictures, {});
    SaveBlock(block, spectra.Spectra(), false, context);
    ByteWriter file;
    file.Frame([&] {
        file.Header(is.Tag, is.Version).Frame([&] {
            file.Put(1).Put(is.Step).Put(is.Length).Put(is.State).Put(is.Mode);
            file.PutAll(std::vector{1, 1, 1, 30, is.SecondRow, 108, is.CursorPixel});
            for (const QString& text : is.Recording)
                file.Text(text);
            file.PutAll(is.Behind);
        });
        file.PutBytes(records.Bytes()).Frame([&] { file.PutBytes(pictures.Bytes()); });
        file.PutBytes(block.Bytes());
    });
    return file.Bytes;
}

FftOpened OpenFftFields(const FftFields& is, const QString& path) {
    FileWriter file;
    file.WriteBytes(BytesOf(is, *NarrowedSpectra(is.Cursor)));
    file.SaveTo(path);
    JobContext context;
    return OpenFftStripFile(path, context);
}

/// Only the first trace has echoes.
TEST_F(FftView, SpectraAreThoseOfTheTraceThatWasRecorded) {
    int16_t& today = GetAppPreferences().AScanLogic;
    const QScopedValueRollback keep(today);
    today = TraceLogic::Maximum;
    const auto spectra = NarrowedSpectra(8);
    const TraceRecord recorded = spectra->Spectra().Traces(0);
    const std::vector<int16_t> silence(recorded.First.size());
    auto columns = std::make_shared<StripColumns>();
    for (int i = 0; i < spectra->Spectra().Count(); ++i)
        columns->AppendAScan({recorded.First, silence});
    spectra->Spectra().Columns = columns;
    JobContext context;
    ASSERT_EQ(SaveFftStripFile(path, *spectra, context).Code, ResultCode::Ok);

    today = TraceLogic::Minimum;
    for (const int answer : {IDYES, IDNO}) {
        DialogScript script;
        script.Press<CNoticeBox>(answer);
        OperatedSpectra screen;
        ASSERT_EQ(screen.Open(path), ResultCode::Ok);
        const Strip& strip = screen.Chart().Inspection()->Strips.front();
        const auto values = strip.Settings().ComputeSpectrum(strip.GetAScan(5), 100);
        EXPECT_EQ(std::ranges::max(values) > 0, answer == IDYES);
    }
}

TEST_F(FftView, FilesAreWrittenFieldByField) {
    const auto spectra = NarrowedSpectra(8);
    JobContext context;
    spectra->Chart.Flip = true;
    spectra->Chart.TimeBased = false;
    spectra->Chart.EncoderName = QStringLiteral("Wheel 2");
    spectra->Spectra().Cursor = 12.5F;
    spectra->Range = {.Column = 15, .Row1 = 30, .Row2 = 200};
    spectra->Frequencies = spectra->CalcMainFrequency(context);
    spectra->ShowBand(BandDepth::Wide);
    ASSERT_EQ(SaveFftStripFile(path, *spectra, context).Code, ResultCode::Ok);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const FftFields finished = {.State = 0x400'0000 | 0x180 | 0x30 | 0x3,
                                .Mode = 0,
                                .SecondRow = 200,
                                .CursorPixel = 180,
                                .Recording = {spectra->Chart.InspectionDate, "Wheel 2"},
                                .Behind = {0, 0}}; // seconds
    EXPECT_TRUE(file.readAll() == BytesOf(finished, *spectra));
}

TEST_F(FftView, FilesAreReadFieldByField) {
    const FftOpened opened =
        OpenFftFields({.Version = 2, .CursorPixel = FftInspection::FileLength / 4 + 2}, path);
    ASSERT_EQ(opened.Code, ResultCode::NewerVersion);
    const FftInspection& is = *opened.Data;
    EXPECT_TRUE(is.Chart.Flip && is.SettingsChanged());
    EXPECT_EQ(is.Recorded().GetParamFloat(Param::HighFFT), 10);
    EXPECT_EQ(is.Current().GetParamFloat(Param::HighFFT), 9);
    EXPECT_EQ(is.RecoveredColumn(), 25);
    EXPECT_EQ(is.Band(), BandDepth::Wide);
    EXPECT_NEAR(is.Frequencies.at(99).Main.Frequency, 3.3, 0.2);
    EXPECT_FALSE(is.Range) << "its pick was not finished";
    EXPECT_EQ(OpenFftFields({.CursorPixel = INT32_MAX}, path).Data->RecoveredColumn(), 99);

    const FftFields damaged[] = {{.Tag = QStringLiteral("FDBScan")},
                                 {.Step = 0},
                                 {.Length = -1},
                                 {.Step = 0.01F, .Length = 20000}};
    for (int i = 0; const FftFields& fields : damaged)
        EXPECT_EQ(OpenFftFields(fields, path).Code, ResultCode::Damaged) << i++;
    EXPECT_TRUE(OpenFftFields({.Cursor = 1e30F}, path).Data->Chart.Damage.Evaluation);

    OpenFftFields({}, path);
    GetAppPreferences().MeasUnit = LengthUnit::Inches;
    JobContext context;
    EXPECT_EQ(OpenFftStripFile(path, context).Code, ResultCode::FileIsMetric);
    GetAppPreferences().MeasUnit = LengthUnit::Millimetres;
}

TEST_F(FftView, DamagedSettingsGiveTheirPlaceToTheOthers) {
    const auto spectra = NarrowedSpectra(8); // recorded up to 10 MHz, now up to 9
    JobContext context;
    ASSERT_EQ(SaveFftStripFile(path, *spectra, context).Code, ResultCode::Ok);
    const QByteArray whole = FileReader::LoadBytes(path);
    const auto record = [&](int n) { // the place of its class
        const QString name = QStringLiteral("VEX7-4");
        const QByteArrayView text(reinterpret_cast<const char*>(name.utf16()), 2 * name.size());
        const qsizetype first = whole.indexOf(text);
        return n == 0 ? first : whole.indexOf(text, first + 1);
    };
    const struct {
        std::vector<qsizetype> Wrong;
        float Recorded, Current;
    } cases[] = {{{record(0)}, 9, 9}, {{record(1)}, 10, 10}, {{record(0), record(1)}, 0, 0}};
    for (const auto& [wrong, recorded, current] : cases) {
        QByteArray bytes = whole;
        for (const qsizetype place : wrong)
            bytes[place] = 'x';
        FileWriter file;
        file.WriteBytes(bytes);
        file.SaveTo(path);
        const FftOpened opened = OpenFftStripFile(path, context);
        ASSERT_EQ(opened.Data != nullptr, wrong.size() == 1);
        if (!opened.Data)
            continue;
        EXPECT_EQ(opened.Data->Recorded().GetParamFloat(Param::HighFFT), recorded);
        EXPECT_EQ(opened.Data->Current().GetParamFloat(Param::HighFFT), current);
        EXPECT_EQ(opened.Data->Spectra().Count(), spectra->Spectra().Count());
        EXPECT_EQ(DescribeDamage(opened.Data->Chart).split(u'\n').size(), 2);
    }
}

TEST_F(FftView, AReportTellsHowTheScanWasRecordedAlsoAfterSaving) {
    const auto scan = ShortFdbScan();
    scan->InspectionDate = QStringLiteral("3-Mar-2011 09:15");
    scan->EncoderName = QStringLiteral("Wheel 2");
    scan->ScanTime.SetValue(30);
    scan->TimeOut.SetValue(4);
    const struct {
        bool TimeBased;
        QStringList Lines;
    } cases[] = {{false, {"Encoder: Wheel 2"}}, {true, {"Scan Time: 30 s", "Start Delay: 4 s"}}};
    for (const auto& is : cases) {
        scan->TimeBased = is.TimeBased;
        const FftInspection spectra(*scan, scan->Strips[1]);
        JobContext context;
        ASSERT_EQ(SaveFftStripFile(path, spectra, context).Code, ResultCode::Ok);
        const FftOpened again = OpenFftStripFile(path, context);
        for (const FftInspection* inspection : {&spectra, &std::as_const(*again.Data)}) {
            CPrinter printer;
            WriteFftReport(*inspection, path, {}, printer);
            const QStringList page = LinesOf(printer.Layout().front());
            const qsizetype date = page.indexOf(QStringLiteral("Date: 3-Mar-2011 09:15"));
            EXPECT_EQ(page.mid(date + 2, is.Lines.size()), is.Lines)
                << qPrintable(page.join(u'\n'));
        }
    }
}

TEST_F(FftView, TheReportHasWhatWasMeasured) {
    using testing::HasSubstr, testing::Not;
    OperatedSpectra screen;
    const auto report = [&] {
        CPrinter printer;
        WriteFftReport(*screen.Inspection(), screen.FilePath(),
                       {&screen.AScanView(), screen.Inspection()->RecoveredColumn()}, printer);
        QStringList lines;
        for (const ReportPage& page : printer.Layout())
            lines += LinesOf(page);
        return lines.join(u'\n').toStdString();
    };
    const std::string plain = report();
    screen.Measure(CmdMainFrequencyOn, 10, 2, 8);
    screen.Choose(WideBandButton);
    screen.Measure(CmdFrequencyRangeOn, 33, 1, 10);
    screen.Choose(CmdRecoveryOn);
    screen.Click(12);
    screen.Inspection()->Current().SetParamValue(Param::Gain, 40);
    const std::string text = report();
    for (const char* always : {"FDB Scan - FFT Strip", "Scan Length: 50.0mm", "a.lfdb", "1 Of 1"})
        EXPECT_THAT(plain, HasSubstr(always));
    for (const char* measured : {"Original Pulrec:", "L = 12.0 mm", "Main Frequency Offset: -20 dB",
                                 "Frequency Range : 1.00 MHz - 10.00 MHz"}) {
        EXPECT_THAT(plain, Not(HasSubstr(measured)));
        EXPECT_THAT(text, HasSubstr(measured));
    }
}

TEST_F(FftView, AnFdbScanLendsItsSpectraAndKeepsItsStrips) {
    CDLG_FDBScanPP screen;
    screen.SetInspection(ShortFdbScan());
    screen.show();
    auto& menu = *screen.findChild<CMyMenuBar*>();
    const Strip& spectra = screen.Inspection()->Strips[1];
    DialogScript script;
    script.In<CDLG_FFTStripPP>([&](CDLG_FFTStripPP& view) {
        EXPECT_EQ(view.Inspection()->Spectra().Columns, spectra.Columns);
        view.Inspection()->Current().SetParamValue(Param::HighFFT, 6);
        view.reject();
    });
    script.Press<CNoticeBox>(IDNO); // its changed settings are not saved
    emit menu.Command(CmdStripInView + 1);
    EXPECT_EQ(spectra.Settings().GetParamFloat(Param::HighFFT), 10);
    EXPECT_TRUE(screen.isVisible());

    for (const int strip : {0, 1}) {
        script.In<CDLG_StripEdit>([&](CDLG_StripEdit& dialog) {
            const auto offers = [&](int id) { return dialog.FindControl(id)->isEnabled(); };
            EXPECT_FALSE(offers(dialog.HiddenBox) || offers(dialog.MapChoice));
            EXPECT_EQ(offers(dialog.SegmentChangeButton), strip == 0);
            dialog.reject();
        });
        emit menu.Command(CmdStripSettings + strip);
    }
}

} // namespace
