#include "tofd/screen_support.h"
#include "views/tofd/screen/tofd_report.h"

using testing::HasSubstr;
using testing::Not;

class TofdReport : public TofdScreenFixture {};

TEST_F(TofdReport, TellsHowThePictureCameAboutAndWhatWasMeasured) {
    OperatedTofdScreen screen(Write());
    const auto report = [&screen] {
        CPrinter printer;
        WriteLineScanReport(screen.Scan(), {}, screen.ReportParts(), printer);
        return TextsOf(printer);
    };
    EXPECT_THAT(report(), Not(HasSubstr("Measurement")));
    screen.Choose(CmdSoft);
    screen.Choose(CmdSaftOn);
    for (int i = 0; i < 4; ++i)
        screen.Scan().AddMeasurement({238, 68}, {238, 103});
    const std::string said = report();
    for (const char* text :
         {"TOFD Scan, Encoder Based", "Scan Length: 300.0 mm|Base: 80 mm|Encoder: Wheel|",
          "Logic: Negative|Contrast: Soft", "Linearization: On|SAFT: On|Remove Lateral Wave: Off",
          "Measurement 4|L = 129.8 mm|H = 11.9 mm|dH = 6 mm"})
        EXPECT_THAT(said, HasSubstr(text));
}

TEST_F(TofdReport, PicturesShowTheWholeScanWhateverIsInSightAndNeverSaft) {
    CPulrec channel;
    const auto scan = Record({.Length = 1600, .Finished = 0.2}, channel);
    scan->SetVerticalZoom(2);
    const std::vector<QImage> strips = CreateImageBitmaps(*scan);
    EXPECT_EQ(strips.size(), 3u);
    scan->InSight = {700, 900};
    EXPECT_EQ(CreateImageBitmaps(*scan), strips);

    scan->SetLinearized(true);
    const std::vector<QImage> linear = CreateImageBitmaps(*scan);
    scan->SetSaft(true);
    EXPECT_EQ(CreateImageBitmaps(*scan), linear);
    EXPECT_NE(linear.front(), strips.front());
}

TEST_F(TofdReport, TellsTheSeparationFromWhichItsDepthsFollow) {
    CPulrec channel;
    const auto scan = Record({.Finished = 0}, channel);
    scan->ProbeSeparation = 62.5F;
    EXPECT_THAT(TofdReportParts(*scan).ScanParameters, testing::Contains("Base: 62.5 mm"));
    scan->Imperial = true;
    scan->ProbeSeparation = 3.15F;
    EXPECT_THAT(TofdReportParts(*scan).ScanParameters, testing::Contains("Base: 3.15 in"));
}

TEST_F(TofdReport, NoMarkStrikesThroughANumber) {
    CPulrec channel;
    const auto scan = Record({.Finished = 0}, channel);
    scan->Measurements = {{240, 250, 240, 300}};
    const TofdSight sight(*scan, QSize(551, TofdData::ViewHeight).grownBy(TofdSight::Around), {},
                          TofdData::ViewHeight);
    const QRect label = PlaceMeasurementLabels(*scan, sight).front();
    const auto number = [&] {
        return CreateImageBitmaps(*scan).front().copy({2 * label.topLeft(), 2 * label.size()});
    };
    const QImage alone = number();
    scan->Measurements.push_back({235, 50, 235, 600});
    EXPECT_EQ(number(), alone);
}

TEST_F(TofdReport, OneMeasurementFitsOnePageFromAnyWindow) {
    OperatedTofdScreen screen(Write());
    screen.resize(2400, 700);
    screen.Scan().AddMeasurement({238, 75}, {238, 92});
    CPrinter printer;
    WriteMeasurementReport(screen.Scan(), 0, DrawForPaper(screen.AScan(), {200, 160}), printer);
    EXPECT_THAT(TextsOf(printer),
                HasSubstr("Velocity: 5920 m/s|Base: 80 mm|Probe Delay: 4 µs|Measurement 1|"
                          "L = 129.8 mm|t=14.1 µs, dt=0.71 µs|H=11.9 mm, dH=6 mm|L = 129.8 mm"));
    const std::vector<ReportPage> pages = printer.Layout();
    ASSERT_EQ(pages.size(), 1u);
    ASSERT_EQ(pages[0].Pictures.size(), 2u);
    EXPECT_EQ(pages[0].Pictures[0].Place.size(), QSizeF(170, 60));
}
