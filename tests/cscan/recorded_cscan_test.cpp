#include "camera/camera_window.h"
#include "devtools/samples/cscan_samples.h"
#include "foundation/language.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "report/font_collection.h"
#include "report/printer.h"
#include "report/texts.h"
#include "setup/devices/gps_dialog.h"
#include "setup/gain_dialog.h"
#include "support/dialog_script.h"
#include "support/operated_screen.h"
#include "tools/filter_dialog.h"
#include "tools/palette_editor.h"
#include "views/cscan/screen/cscan_menu.h"
#include "views/cscan/screen/polygon_dialog.h"
#include "views/cscan/screen/recorded_cscan.h"
#include "views/cscan/screen/roi_edit.h"

#include <QScopedValueRollback>
#include <QSlider>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

namespace recorded_cscan_test {

using namespace CScanCommand;
using testing::HasSubstr;
using testing::Not;
using Key = InstrumentKey;

class Screen : public Operated<CDLGT_CScanPP> {
public:
    Screen(const QString& path, CScanKind kind) {
        SetUp({.Path = path, .Kind = kind});
        Open(path);
        show();
    }
    void Choose(int command) {
        OnCommand(command);
        Wait();
    }
    void ChooseColoring(int entry) {
        Side().Coloring.setCurrentIndex(entry);
        emit Side().Coloring.activated(entry);
        Wait();
    }
    void Pick(int command, std::initializer_list<CScanPlace> places) {
        Choose(command);
        Click(places);
    }
    void Click(std::initializer_list<CScanPlace> places) {
        for (const CScanPlace place : places)
            QTest::mouseClick(findChild<CCTLT_CScan*>(), Qt::LeftButton, {},
                              Plan().Geometry().PositionOf(place).toPoint());
    }

    using CDLGT_CScanPP::Evaluation;
    const CScanData& Scan() const { return *Plan().Data(); }
    CScanSidePanel& Side() const { return *findChild<CScanSidePanel*>(); }
    std::string Readouts() const {
        QStringList texts;
        for (const QLabel* label : Side().findChildren<QLabel*>())
            if (label->isVisible())
                texts << label->text();
        return texts.join(u'|').toStdString();
    }
    std::string Menus() const {
        QStringList texts;
        for (const QAction* action : m_menu.actions())
            if (action->isVisible())
                texts << action->text();
        return texts.join(u'|').toStdString();
    }
    /// With the number of pages in front.
    std::string Report(CScanReportExtent extent) const {
        CPrinter report;
        BuildReport(report, extent);
        const std::vector<ReportPage> pages = report.Layout();
        QString all = QStringLiteral("%1 pages:").arg(pages.size());
        const QRectF area =
            QRectF({}, report.GetPageSetup().TextArea(false)).adjusted(-0.1, -0.1, 0.1, 0.1);
        CFontCollection fonts;
        for (const ReportPage& page : pages) {
            for (const PageText& text : page.Texts) {
                EXPECT_TRUE(text.Clip.isNull()) << qPrintable(text.Text);
                const QPointF end(fonts.FindOrAddFont(text.Style).Width(text.Text.trimmed()), 0);
                EXPECT_TRUE(area.contains(text.Baseline) && area.contains(text.Baseline + end))
                    << qPrintable(text.Text);
                all += u'|' + text.Text;
            }
            for (const PagePicture& picture : page.Pictures)
                EXPECT_TRUE(picture.Clip.isNull() && area.contains(picture.Place));
        }
        return all.toStdString();
    }
};

class RecordedCScan : public testing::Test {
protected:
    /// The patch of plate in cells of 4 mm, unless another is given.
    Screen Open(const CScanSample& sample = {"patch.lxyc", CXYScanSettings{.ScanIdx = 4}}) const {
        return {WriteCScanSample(sample, Folder.path()), sample.Kind()};
    }
    static CScanSample SmallFloor() {
        CScanSample sample = CScanSampleOf(CScanSampleId::FloorMap);
        std::get<CFloorMapSettings>(sample.Setup).base = 50;
        return sample;
    }
    static constexpr CScanPlace Inclusion{18, 18}, Pocket{66, 34};

    Texts Language;
    QTemporaryDir Folder;
    SettingsStore Store{Folder.filePath(QStringLiteral("settings"))};
    Provide<SettingsStore> Provided{Store};
    DialogScript Script;
};

TEST_F(RecordedCScan, EachKindHasItsOwnMenus) {
    const auto xy = [](CXYScanSettings setup) {
        setup.ScanIdx = 10;
        return CScanSample{"a.lxyc", setup};
    };
    const std::pair<CScanSample, const char*> kinds[] = {
        {xy({}), "File|View|Edit|Mark|Measurement|3D View"},
        {xy({.CurvatureDiameter = 200, .IsCurvatureDiameterOn = true}),
         "File|View|Edit|Mark|Measurement|Curvature|3D View"},
        {xy({.ScanMethod = InspectionTechnique::Attenuation}), "File|View|Edit|Mark|Measurement"},
        {SmallFloor(), "File|View|Edit|Measurement|Virtual A-Scan"}};
    for (const auto& [sample, menus] : kinds)
        EXPECT_EQ(Open(sample).Menus(), menus);
}

TEST_F(RecordedCScan, TheSetUpOfAMotorisedScanKeepsToTheTextArea) {
    CScanSample sample = CScanSampleOf(CScanSampleId::Motorised);
    std::get<CMotorXYScanSettings>(sample.Setup).ScanIdx = 10;
    EXPECT_THAT(Open(sample).Report(CScanReportExtent::Full), HasSubstr("Without encoder"));
}

TEST_F(RecordedCScan, ReadingsAreTheSameOnPaperAndAfterSaving) {
    Screen screen = Open();
    screen.Choose(Flip);
    screen.Pick(MeasureLength, {{100, 30}, {50, 30}});
    for (const int begun : {MeasureLength, Polygon}) {
        screen.Choose(begun);
        PressKeys(screen, {Key::Escape});
    }
    screen.Pick(MarkOn, {Pocket});
    screen.Pick(ProfilingLX, {Inclusion});
    Script.In<CDLG_FilterSet>([](CDLG_FilterSet& filter) {
        filter.Control<QAbstractButton>(CDLG_FilterSet::PickAmplitude).click();
        PressKeys(filter, {Key::Left, Key::Left, Key::Left, Key::Enter, Key::Enter});
    });
    screen.Choose(FilteringOn);
    Script.In<CGCDlg>([](CGCDlg& gain) { PressKeys(gain, {Key::Right, Key::Enter}); });
    screen.Choose(GainChange);

    const std::string report = screen.Report(CScanReportExtent::GraphicsOnly);
    for (const char* reading :
         {"Lg = 100.0 mm", "Lr = 50.0 mm", "ΔL = -50.0 mm", "8.1dB / 2:13mm", ", X = 18."}) {
        EXPECT_THAT(screen.Readouts(), HasSubstr(reading));
        EXPECT_THAT(report, HasSubstr(reading));
    }
    EXPECT_THAT(report,
                testing::AllOf(HasSubstr("1 pages:"), HasSubstr("Gain Change|Gain = 31.0 dB"),
                               HasSubstr("TOF(A) = 2.")));

    const QString saved = Folder.filePath(QStringLiteral("saved.lxyc"));
    screen.Save(saved);
    Screen again(saved, CScanKind::XY);
    EXPECT_EQ(again.Readouts(), screen.Readouts());
    EXPECT_EQ(again.Report(CScanReportExtent::GraphicsOnly), report);
    EXPECT_EQ(again.Plan().CreateSnapshotBitmap(), screen.Plan().CreateSnapshotBitmap());
    for (const int command : {Flip, MarkOn, FilteringOn, ProfilingLX})
        EXPECT_TRUE(again.IsChecked(command)) << command;

    for (const int command : {MarkOff, FilteringOff, ProfilingOff, MeasurementOff})
        again.Choose(command);
    EXPECT_THAT(again.Readouts(), Not(HasSubstr("mm")));
    EXPECT_THAT(again.Report(CScanReportExtent::GraphicsOnly), Not(HasSubstr("TOF")));
}

TEST_F(RecordedCScan, PaperTellsWhichPartOfALargeScanItShows) {
    const Screen screen = Open(
        {"long.mxyc", CMotorXYScanSettings{.ScanIdx = 0.1F, .RegionWidth = 1, .RegionLength = 80}});
    EXPECT_THAT(
        screen.Report(CScanReportExtent::GraphicsOnly),
        testing::ContainsRegex("1 pages:.*Length: 0.0 mm ... 5[0-9].[0-9] mm Of 80.0 mm\\|"));
}

TEST_F(RecordedCScan, GateAndGainChangeOnlyWhenTheyAreAccepted) {
    Screen screen = Open();
    Script.Cancel(); // a mark is needed
    screen.Choose(Roi);
    screen.Pick(MarkOn, {Inclusion});
    const auto depth = [&] {
        return screen.Scan().Distance(screen.Scan().Grid().CellAt(Inclusion)).value_or(0);
    };
    EXPECT_NEAR(depth(), 5, 0.2);

    Script.In<CDLG_ROIEdit>([](CDLG_ROIEdit& roi) {
        for (int i = 0; i < 7; ++i) // beyond the range of 25 mm
            PressKeys(roi, {Key::Up});
        PressKeys(roi, {Key::Enter});
        EXPECT_TRUE(roi.isVisible());
        roi.Control<QAbstractButton>(CDLG_ROIEdit::Default).click();
        EXPECT_EQ(roi.Gate(), (CScanGate{2, 11, 15}));
        PressKeys(roi, {Key::Up, Key::Escape});
    });
    Script.Press<CNoticeBox>(IDNO);
    screen.Choose(Roi);
    Script.In<CGCDlg>([](CGCDlg& gain) { PressKeys(gain, {Key::Right, Key::Escape}); });
    screen.Choose(GainChange);
    EXPECT_EQ(CScanGate::Of(screen.Scan().Channel()), (CScanGate{2, 11, 15}));
    EXPECT_EQ(screen.Scan().Channel().GetParamFloat(Param::Gain), 30);

    screen.Pick(MeasureWidth, {Inclusion, Pocket});
    Script.In<CDLG_ROIEdit>([](CDLG_ROIEdit& roi) {
        PressKeys(roi, {Key::Right, Key::Right, Key::Enter});
    });
    screen.Choose(Roi);
    EXPECT_NEAR(depth(), 12, 0.2); // the back wall
    EXPECT_THAT(screen.Readouts(), HasSubstr("Xg = ")) << "still where it was measured";
    EXPECT_THAT(screen.Report(CScanReportExtent::Full),
                HasSubstr("A Start \u00A0= 6.0 mm|A Width = 11.0 mm"));
}

TEST_F(RecordedCScan, AnEditedPaletteKeepsItsNumberAndItsLimitsMakeNewLevels) {
    Screen screen = Open();
    screen.ChooseColoring(PaletteRedYellow);
    const int before = screen.Scan().Volume().Strongest({0, 0});
    Script.In<CDLG_CustomColor>([](CDLG_CustomColor& editor) {
        editor.Control<QSlider>(CDLG_CustomColor::Slider).setValue(5);
        editor.Control<QAbstractButton>(CDLG_CustomColor::LowerUpper).click();
        PressKeys(editor, {Key::Enter});
    });
    screen.ChooseColoring(ScanPaletteCount);
    EXPECT_EQ(screen.Side().Coloring.currentIndex(), PaletteRedYellow);
    EXPECT_EQ(screen.Plan().ColorTable(), ScanColorTable(PaletteRedYellow, {5, 1, 1}));
    EXPECT_LT(screen.Scan().Volume().Strongest({0, 0}), before);
}

TEST_F(RecordedCScan, TheFilterTellsTheCutThatAnotherPaletteMakesOfIt) {
    Screen screen = Open();
    Script.In<CDLG_FilterSet>([](CDLG_FilterSet& filter) {
        filter.Control<QAbstractButton>(CDLG_FilterSet::PickAmplitude).click();
        for (int level = NoFilterCut; level > 220; --level)
            PressKeys(filter, {Key::Left});
        PressKeys(filter, {Key::Enter, Key::Enter});
    });
    screen.Choose(FilteringOn);
    EXPECT_THAT(screen.Readouts(), HasSubstr("25.0dB"));
    screen.ChooseColoring(PaletteBands); // this one ends with level 233
    EXPECT_THAT(screen.Readouts(), HasSubstr("21.0dB"));
    // In 3D the same colours may stand for depths, none of which may be grey.
    EXPECT_EQ(screen.Plan().ColorTable(), ScanColorTable(PaletteBands, {}));
    screen.ChooseColoring(PaletteRainbow);
    EXPECT_THAT(screen.Readouts(), HasSubstr("25.0dB")) << "what was set has stayed";
}

TEST_F(RecordedCScan, TheFilterStaysAtItsDecibelsOnAnotherScale) {
    Screen screen = Open();
    const auto setLevel = [](int level) {
        return [=](CDLG_FilterSet& filter) {
            filter.Control<QAbstractButton>(CDLG_FilterSet::PickAmplitude).click();
            for (int i = NoFilterCut; i > level; --i)
                PressKeys(filter, {Key::Left});
            PressKeys(filter, {Key::Enter, Key::Enter});
        };
    };
    const auto decibels = [&] {
        const std::string all = screen.Readouts();
        const size_t end = all.find("dB"), begin = all.find_last_not_of("0123456789.", end - 1) + 1;
        return end == std::string::npos ? 0 : std::stod(all.substr(begin, end - begin));
    };
    const auto raiseLowerEnd = [&](int steps) {
        Script.In<CDLG_CustomColor>([=](CDLG_CustomColor& editor) {
            for (int i = 0; i < std::abs(steps); ++i)
                editor
                    .Control<QAbstractButton>(steps > 0 ? CDLG_CustomColor::RaiseLower
                                                        : CDLG_CustomColor::LowerLower)
                    .click();
            editor.Control<QAbstractButton>(IDOK).click();
        });
        screen.ChooseColoring(ScanPaletteCount);
    };
    Script.In<CDLG_FilterSet>(setLevel(220));
    screen.Choose(FilteringOn);
    ASSERT_EQ(decibels(), 25);
    const QByteArray set = screen.Evaluation();
    raiseLowerEnd(10); // to 11 %
    EXPECT_NEAR(decibels(), 25, 0.15);
    EXPECT_EQ(screen.Evaluation(), set) << "there is nothing to lose";
    screen.Choose(FilteringOff);
    raiseLowerEnd(-10);
    Script.In<CDLG_FilterSet>([](CDLG_FilterSet& filter) { PressKeys(filter, {Key::Enter}); });
    screen.Choose(FilteringOn);
    EXPECT_NEAR(decibels(), 25, 0.3) << "also the one that was offered again";
    const double offered = decibels();
    raiseLowerEnd(30); // beyond it
    raiseLowerEnd(-30);
    EXPECT_EQ(decibels(), offered);
}

TEST_F(RecordedCScan, TheCameraMakesWayForTheGpsPosition) {
    Screen screen = Open(SmallFloor());
    const_cast<CScanData&>(screen.Scan()).Channel().Gps.emplace();
    EXPECT_FALSE(screen.Camera().IsOn()) << "it would hide the plan";
    screen.Choose(CmdCamera);
    ASSERT_TRUE(QTest::qWaitFor([&] { return screen.Camera().Window()->isVisible(); }));
    const auto isShrunk = [&screen] { return screen.Camera().Window()->IsShrunk(); };
    Script.In<CDLG_GPSDataDisp>([&](CDLG_GPSDataDisp& position) {
        EXPECT_TRUE(isShrunk());
        PressKeys(position, {Key::Escape});
    });
    screen.Choose(CmdGps);
    EXPECT_FALSE(isShrunk());
}

TEST_F(RecordedCScan, APolygonIsAnalysedAndReported) {
    Screen screen = Open();
    screen.Choose(Distance);
    Script.In<CDLG_Polygon>([](CDLG_Polygon& window) {
        QTest::mouseClick(window.Client(), Qt::LeftButton, {}, {290, 200});
        EXPECT_EQ(window.Control<QLabel>(CDLG_Polygon::Band).text().toStdString(),
                  "4.75 mm ... 5.30 mm, 100.0 %");
        CPrinter report;
        WriteAreaReport(window.Area(), report);
        const std::vector<ReportPage> pages = report.Layout();
        ASSERT_EQ(pages.size(), 1U);
        EXPECT_EQ(pages[0].Pictures.size(), 2U);
        EXPECT_EQ(pages[0].Texts[1].Text, LangText(Text::AreaAnalysis));
        EXPECT_TRUE(pages[0].Texts.back().Text.endsWith(u"patch.lxyc"));
        PressKeys(window, {Key::Escape});
    });
    screen.Pick(Polygon, {{13, 13}, {23, 13}, {23, 19}, {13, 19}, {13, 19}});

    Script.In<CGCDlg>([](CGCDlg& gain) { PressKeys(gain, {Key::Right, Key::Enter}); });
    screen.Choose(GainChange);
    Script.In<CDLG_Polygon>([](CDLG_Polygon& window) {
        CPrinter report;
        WriteAreaReport(window.Area(), report);
        EXPECT_TRUE(report.Layout()[0].Texts[2].Text.startsWith("Gain Change: Gain = "));
        EXPECT_LT(window.Area().horizontalTo, 24);
        PressKeys(window, {Key::Escape});
    });
    screen.Pick(Polygon, {{13, 13}, {23, 13}, {23, 19}});
    QTest::mouseClick(&screen.Side().AScan, Qt::LeftButton); // by mistake
    QTest::mouseClick(screen.findChild<CCTLT_CScan*>(), Qt::LeftButton, {},
                      screen.Plan().Geometry().Section.center());
    screen.Click({{40, 19}});
    PressKeys(screen, {Key::Escape}); // takes back no more than this corner
    screen.Click({{13, 19}, {13, 19}});
    Script.Cancel(); // too small
    screen.Pick(Polygon, {{13, 13}, {14, 13}, {14, 14}, {14, 14}});
}

TEST_F(RecordedCScan, AFloorMapCountsFromItsBottomAndHasAFilterForEachPicture) {
    Screen screen = Open(SmallFloor());
    screen.Pick(MeasureWidth, {{10, 100}, {10, 0}});
    screen.Pick(VirtualAScanOn, {{40, 50}, {40, 10}});
    EXPECT_FALSE(screen.Side().AScan.Drawing.Trace.empty());
    for (const char* reading :
         {"Xg = 0.0 mm", "ΔX = 100.0 mm", "Range: 100.0mm\nL = 40mm ; Angle = 0°"})
        EXPECT_THAT(screen.Readouts(), HasSubstr(reading));

    Script.In<CDLG_FilterSet>([](CDLG_FilterSet& filter) {
        EXPECT_FALSE(filter.FindControl(CDLG_FilterSet::PickMinimum)->isEnabled());
        filter.Control<QAbstractButton>(CDLG_FilterSet::PickAmplitude).click();
        PressKeys(filter, {Key::Left, Key::Left, Key::Left, Key::Enter, Key::Enter});
    });
    screen.Choose(FilteringOn);
    EXPECT_THAT(screen.Readouts(), HasSubstr("-39.0dB"));
    screen.Side().Normalized.click();
    EXPECT_TRUE(screen.IsChecked(FilteringOff));
    EXPECT_THAT(
        screen.Report(CScanReportExtent::GraphicsOnly),
        HasSubstr("Normalize To DAC|" + std::string(screen.Scan().Normalized ? "On" : "Off")));
    screen.Side().Normalized.click();
    EXPECT_TRUE(screen.IsChecked(FilteringOn));

    Provide<CLDBReader>::Current()->SelectLanguage(QStringLiteral("Deutsch"));
    EXPECT_THAT(screen.Report(CScanReportExtent::Full), HasSubstr("2 pages:")); // with its camera
    screen.Choose(VirtualAScanOff);
    EXPECT_TRUE(screen.Side().AScan.Drawing.Trace.empty());
}

TEST_F(RecordedCScan, AnXYScanHasAFilterForEachScale) {
    Screen screen = Open({"curve.lxyc", CXYScanSettings{.ScanIdx = 4, .NormalizeToDAC = true}});
    ASSERT_TRUE(screen.Scan().Normalized);
    Script.In<CDLG_FilterSet>([](CDLG_FilterSet& filter) {
        filter.Control<QAbstractButton>(CDLG_FilterSet::PickAmplitude).click();
        PressKeys(filter, {Key::Left, Key::Left, Key::Left, Key::Enter, Key::Enter});
    });
    screen.Choose(FilteringOn);
    EXPECT_THAT(screen.Readouts(), HasSubstr("-39.0dB"));
    const QByteArray set = screen.Evaluation();
    for (const int filtering : {FilteringOff, FilteringOn}) {
        screen.Side().Normalized.click();
        screen.Wait();
        EXPECT_TRUE(screen.IsChecked(filtering));
        EXPECT_EQ(screen.Evaluation(), set) << "there is nothing to lose";
    }
}

TEST_F(RecordedCScan, AnInchScanSpeaksOfInchesOnly) {
    const QScopedValueRollback unit(GetAppPreferences().MeasUnit, LengthUnit::Inches);
    Screen screen = Open(
        {"inches.lxyc", CXYScanSettings{.ScanIdx = 0.25, .BaseWidth = 4, .RegionWidth = 2}, true});
    screen.Pick(MeasureLength, {{25.4, 9}, {76.2, 9}});
    screen.Choose(ProfilingY1);
    PressKeys(screen, {Key::Enter});
    Script.In<CDLG_FilterSet>([](CDLG_FilterSet& filter) {
        filter.Control<QAbstractButton>(CDLG_FilterSet::PickMaximum).click();
        PressKeys(filter, {Key::Left, Key::Enter, Key::Enter});
    });
    screen.Choose(FilteringOn);
    for (const char* reading : {"ΔL = 2.00 in", "Y = 0.297 in", "0.079:0.511in"})
        EXPECT_THAT(screen.Readouts(), HasSubstr(reading));
    screen.Choose(FilteringOff);
    EXPECT_THAT(screen.Readouts(), Not(HasSubstr("0.079:0.511in")));
    Script.In<CDLG_FilterSet>([](CDLG_FilterSet& filter) { PressKeys(filter, {Key::Enter}); });
    screen.Choose(FilteringOn);
    EXPECT_THAT(screen.Readouts(), HasSubstr("0.079:0.511in")) << "as it was before";
    EXPECT_THAT(screen.Report(CScanReportExtent::Full), Not(HasSubstr(" mm")));
}

TEST_F(RecordedCScan, TheMapOfDistancesComesBackWithTheLastProfile) {
    Screen screen = Open();
    const CScanView& view = screen.Plan().Data()->View;
    screen.Choose(Distance);
    for (const Key end : {Key::Escape, Key::Enter}) {
        screen.Choose(ProfilingY1);
        PressKeys(screen, {end});
        EXPECT_EQ(view.DistanceMap, end == Key::Escape) << "a slice has amplitudes";
    }
    screen.Choose(ProfilingOff);
    EXPECT_TRUE(view.DistanceMap);
}

TEST_F(RecordedCScan, WhatCannotBeDoneIsToldAndLeavesTheScan) {
    Screen screen = Open();
    const CScanData* scan = screen.Plan().Data();
    const QString cut = Folder.filePath(QStringLiteral("cut.lxyc"));
    QFile::copy(screen.FilePath(), cut);
    QFile::resize(cut, QFile(cut).size() / 2);
    screen.Open(cut);
    EXPECT_EQ(screen.Opened, ResultCode::Damaged);
    EXPECT_EQ(screen.Plan().Data(), scan);

    if (QGuiApplication::platformName() == u"offscreen") {
        Script.Cancel(); // no OpenGL
        screen.Choose(View3DFull);
    }
    Script.ChooseFile().Cancel();
    screen.Choose(CmdExport);
    EXPECT_GT(QFile(Folder.filePath(QStringLiteral("patch.csv"))).size(), 1000);

    // The window may go while it evaluates.
    emit screen.Side().Normalized.clicked(false);
    EXPECT_EQ(screen.Plan().Data(), nullptr);
    screen.OnLanguageChanged();
    screen.resize(900, 700);
}

} // namespace recorded_cscan_test
