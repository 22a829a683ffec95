#include "foundation/file_reader.h"
#include "model/channel/dgs_data.h"
#include "model/channel/pulrec.h"
#include "model/instrument.h"
#include "platform/settings_store.h"
#include "report/channel_report.h"
#include "report/excel_export.h"
#include "report/page_text.h"
#include "report/printer.h"
#include "report/settings_report.h"
#include "report/texts.h"
#include "support/synthetic_ascan.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

class ChannelReports : public testing::Test {
protected:
    /// Every line of every cell and paragraph, one string.
    static std::string Written(const CPrinter& report) {
        QStringList words;
        for (const ReportPage& page : report.Layout())
            for (const PageText& text : page.Texts)
                words << text.Text;
        return words.join(u' ').toStdString();
    }
    std::string Settings() const {
        CPrinter report;
        WriteSettingsReport(m_channel, report);
        return Written(report);
    }

    Texts m_texts;
    SettingsStore m_store;
    Provide<SettingsStore> m_provide{m_store};
    CPulrec m_channel;
};

TEST_F(ChannelReports, SettingsArePrintedWithTheirUnits) {
    m_channel.InstrumentName = "PX-7";
    struct Case {
        std::vector<std::pair<Param, float>> Values;
        const char* Text;
    };
    const Case cases[] = {
        {{}, "Instrument ID=PX-7"},
        {{{Param::Gain, 40}}, "Gain=40 dB"},
        {{{Param::Gain, 40.5F}}, "Gain=40.5 dB"},
        {{{Param::Range, 150}}, "Range=150 mm"},
        {{{Param::Range, 12.5F}}, "Range=12.5 mm"},
        {{{Param::Reject, 5}, {Param::Display, 0}}, "Reject=5 %"},
        {{{Param::Display, 3}}, "Reject=0 %"},
        {{{Param::Display, 4}, {Param::LowFFT, 0.5F}, {Param::HighFFT, 10}},
         "Display=FFT FFT Range=0.5-10 MHz"},
        {{{Param::DACMode, 2}, {Param::Curve1, 2}}, "DAC Mode=TCG Curve 1=Off"},
        {{{Param::DACMode, 1}, {Param::Display, 0}, {Param::Curve1, 2}}, "Curve 1=+2 dB"},
        {{{Param::aSwitch, 0}}, "Gate A=Off"},
        {{{Param::Filter, 0}, {Param::Frequency, 1}, {Param::LowCut, 2}, {Param::HighCut, 8}},
         "Filter=Off Frequency=0.35-1.3 MHz"},
        {{{Param::Filter, 1}}, "Filter=On Frequency=2-8 MHz"},
    };
    for (const Case& c : cases) {
        for (const auto& [param, value] : c.Values)
            m_channel.At(param).ForceValue(value);
        m_channel.Settle();
        EXPECT_THAT(Settings(), HasSubstr(c.Text));
    }
    m_channel.At(Param::FiringLevel).SetMin(0);
    m_channel.At(Param::FiringLevel).ForceValue(0);
    EXPECT_THAT(Settings(), Not(HasSubstr("Firing Level")));
    m_channel.MetricUnit = LengthUnit::Inches;
    m_channel.At(Param::Range).ForceValue(3.5F);
    EXPECT_THAT(Settings(), HasSubstr("Range=3.5 in "));
}

TEST_F(ChannelReports, SettingsNameEachPulseShapeOfTheInstrument) {
    InstrumentInfo info;
    const Provide<InstrumentInfo> provided(info);
    for (const auto& [hardwareType, shape, text] : {std::tuple(8, 1, "Pulse Shape=Bipolar Damping"),
                                                    {10, 1, "Pulse Shape=Bipolar 1 "},
                                                    {10, 2, "Pulse Shape=Bipolar 2 "}}) {
        info.HardwareType = hardwareType;
        m_channel.DefineParam(Param::PulseShape);
        m_channel.At(Param::PulseShape).ForceValue(float(shape));
        EXPECT_THAT(Settings(), HasSubstr(text));
    }
}

TEST_F(ChannelReports, AGateHasAGainOnlyWhereItIsUsed) {
    m_channel.At(Param::AGain).ForceValue(30);
    for (const auto& [on, text] : {std::pair(false, "A Gain=Off"), {true, "A Gain=30 dB"}}) {
        m_channel.AGainOn = on;
        CPrinter report;
        WriteReport(m_channel, report, {});
        EXPECT_THAT(Written(report), HasSubstr(text));
        EXPECT_THAT(Settings(), HasSubstr(text));
    }
}

TEST_F(ChannelReports, ReadoutsFollowTheGates) {
    ShowEchoes(m_channel, {{0.3, 0.8}, {0.6, 0.5}}, 40);
    const struct {
        float A, B;
        bool ShowsA, ShowsB;
    } cases[] = {
        {1, 1, true, true}, {1, 0, true, false}, {0, 1, false, true}, {0, 0, false, false}};
    for (const auto& c : cases) {
        m_channel.At(Param::aSwitch).ForceValue(c.A);
        m_channel.At(Param::bSwitch).ForceValue(c.B);
        CPrinter report;
        WriteReport(m_channel, report, {});
        const std::string text = Written(report);
        EXPECT_EQ(text.find("V(A):") != std::string::npos, c.ShowsA);
        EXPECT_EQ(text.find("V(B):") != std::string::npos, c.ShowsB);
        EXPECT_EQ(text.find("ΔV:") != std::string::npos, c.ShowsA && c.ShowsB);
        EXPECT_THAT(text, HasSubstr("A-Scan Report"));
        EXPECT_THAT(text, Not(HasSubstr("Δs: 3"))) << "without pictures there is no velocity";
    }
}

TEST_F(ChannelReports, TheDistanceAtAnotherVelocityHasAnotherName) {
    ShowEchoes(m_channel, {{0.3, 0.8}, {0.6, 0.5}}, 40);
    for (const Param gate : {Param::aSwitch, Param::bSwitch})
        m_channel.At(gate).ForceValue(1);
    CPrinter report;
    WriteReport(
        m_channel, report,
        {.AScan = QImage(300, 100, QImage::Format_RGB32), .Velocity = 2700, .DeltaS = "4.2 mm"});
    const std::string text = Written(report);
    EXPECT_THAT(text, HasSubstr("Δs 1 = 4.2 mm"));
    EXPECT_THAT(text, HasSubstr("Δs: "));
}

/// Without them nobody can work out a depth behind the first leg, or a level over a locked curve.
TEST_F(ChannelReports, WhatDepthsAndLevelsFollowFromIsNamedWhereItIsUsed) {
    const auto reports = [&] {
        CPrinter report;
        WriteReport(m_channel, report, {});
        return std::array{Settings(), Written(report)};
    };
    for (const auto& [param, value] :
         {std::pair{Param::Thickness, 10.0F}, {Param::Diameter, 200.0F}, {Param::Angle, 45.0F}})
        m_channel.At(param).ForceValue(value);
    for (const std::string& text : reports())
        EXPECT_THAT(text, Not(testing::AnyOf(HasSubstr("Thickness="), HasSubstr("DAC Lock="),
                                             HasSubstr("IE Gate="))));
    for (const auto& [param, value] : {std::pair{Param::IEStart, 5.0F},
                                       {Param::IEEnd, 20.5F},
                                       {Param::IEThreshold, 35.0F},
                                       {Param::IEActive, 1.0F}})
        m_channel.At(param).ForceValue(value);
    for (const std::string& text : reports()) {
        EXPECT_THAT(text, HasSubstr("IE Gate=5-20.5 µs"));
        EXPECT_THAT(text, HasSubstr("IE Threshold=35%"));
    }
    m_channel.SetUseThickness(true);
    for (const std::string& text : reports()) {
        EXPECT_THAT(text, HasSubstr("Thickness=10"));
        EXPECT_THAT(text, Not(HasSubstr("Diameter=")));
    }
    m_channel.SetUseDiameter(true);
    m_channel.At(Param::DACMode).ForceValue(1);
    m_channel.Curves.DACLock = true;
    m_channel.Curves.DACLockOffsetGain = -6; // recorded with 6 dB less
    for (const std::string& text : reports()) {
        EXPECT_THAT(text, HasSubstr("Diameter=200"));
        EXPECT_THAT(text, HasSubstr("DAC Lock=+6 dB"));
    }
    m_channel.At(Param::Angle).ForceValue(0);
    EXPECT_THAT(Settings(), Not(HasSubstr("Thickness="))) << "a straight probe needs none";
}

TEST_F(ChannelReports, ADgsCurveOfAnInspectionIsThatOfTheProbeItWasMadeWith) {
    m_channel.EnterDgsMode();
    m_channel.DgsData().SelectProbeByName("A4-60");
    m_channel.DgsData().SelectDiameter(5);
    m_channel.DgsApplied = true;
    m_channel.CloseDgsPanel();
    FileWriter inspection;
    m_channel.WriteRecord(inspection, {});

    CPulrec opened; // where another probe was chosen last
    opened.Recorded = true;
    FileReader file(inspection.Bytes());
    ASSERT_EQ(opened.ReadRecord(file, {}), ResultCode::Ok);
    m_channel.DgsData().SelectProbe(0);
    m_channel.CopyFrom(opened);
    CPrinter report;
    WriteReport(m_channel, report, {});
    EXPECT_THAT(Written(report),
                testing::AllOf(HasSubstr("Probe: A4-60"), HasSubstr("Diameter=1.5 mm")));
}

TEST_F(ChannelReports, NoLineIsCutOff) {
    for (const auto& [param, value] : {std::pair{Param::Angle, 45.0F},
                                       {Param::MeasMode, ValueOf(MeasuringMode::FlankFirstPeak)},
                                       {Param::IEStart, 100.5F},
                                       {Param::IEEnd, 120.5F},
                                       {Param::IEActive, 1.0F}})
        m_channel.At(param).ForceValue(value);
    m_channel.SetUseDiameter(true);
    for (const double margin : {20, 25}) {
        CPrinter report;
        report.SetPageSetup({.Margins = {margin, 20, margin, 20}});
        WriteSettingsReport(m_channel, report);
        report.NewPage();
        WriteReport(m_channel, report, {});
        for (const ReportPage& page : report.Layout())
            for (const PageText& text : page.Texts)
                EXPECT_TRUE(text.Clip.isNull()) << text.Text.toStdString();
    }
}

TEST_F(ChannelReports, SpectrumReportHasItsMarkersAndParametersOnTheNextPage) {
    m_channel.SetChoice(DisplayMode::Spectrum);
    m_channel.FftMarkers[0].Frequency = 3.25F;
    m_channel.FftMarkers[2].Frequency = 5;
    CPrinter report;
    const QImage picture(300, 100, QImage::Format_RGB32);
    WriteReport(m_channel, report, {.AScan = picture, .Scale = picture, .SecondAScan = picture});
    const auto pages = report.Layout();
    ASSERT_EQ(pages.size(), 2u);
    EXPECT_THAT(LinesOf(pages[0]), Contains(QString("Measurement: f M = 5 MHz, f 1 = 3.25 MHz")));
    EXPECT_THAT(LinesOf(pages[1]).join(u'\n').toStdString(), HasSubstr("High Limit="));
}

TEST_F(ChannelReports, SettingsAreTheSameUntilOneOfThoseThatCountDiffers) {
    CPulrec other;
    const auto same = [&](Param param, float difference) {
        other.CopyFrom(m_channel);
        other.At(param).ForceValue(m_channel.GetParamFloat(param) + difference);
        return m_channel.HasSameSettings(other);
    };
    EXPECT_TRUE(same(Param::Gain, 0.005F));
    EXPECT_FALSE(same(Param::Gain, 0.5F));
    EXPECT_FALSE(same(Param::MeasMode, 1));
    EXPECT_TRUE(same(Param::AlarmSwitchA, 1));
    EXPECT_TRUE(same(Param::HighFFT, -1));
    m_channel.SetChoice(DisplayMode::Spectrum);
    EXPECT_FALSE(same(Param::HighFFT, -1)) << "in the FFT display the band counts";
}

TEST_F(ChannelReports, AnAScanFromBeforeTheChangeOfTheInterfaceGateIsFoundOut) {
    const InstrumentInfo before = CurrentInstrument();
    m_channel.At(Param::IEActive).ForceValue(1);
    const int expected = m_channel.ExpectedAScan().Requested;
    const CAScan current(expected), old(expected - 1);
    for (const int generation : {0, 1, 2}) {
        CurrentInstrument().HardwareGeneration = generation;
        EXPECT_EQ(m_channel.HasIeSampleMismatch(old), generation == 2);
        EXPECT_FALSE(m_channel.HasIeSampleMismatch(current));
    }
    m_channel.At(Param::IEActive).ForceValue(0);
    EXPECT_FALSE(m_channel.HasIeSampleMismatch(old));
    CurrentInstrument() = before;
}

TEST_F(ChannelReports, ExcelSheetHasEveryValueAndLeavesTheChannelAlone) {
    ShowEchoes(m_channel, {{0.5, 0.5}}, 40);
    ExcelSheet sheet = MakeAScanSheet(m_channel);
    EXPECT_EQ(sheet.Cell(0, 0), "A-Scan");
    const auto values = m_channel.CurrentAScan().Display();
    ASSERT_EQ(values.size(), 400u);
    EXPECT_GT(values[200], 50);
    EXPECT_EQ(sheet.Cell(201, 0), QString::number(double(values[200]), 'f', 2));
    EXPECT_NE(sheet.Cell(400, 0), "");
    EXPECT_EQ(sheet.Cell(401, 0), "");
    EXPECT_EQ(sheet.Cell(0, 1), "") << "the spectrum belongs to the FFT display";

    m_channel.SetChoice(DisplayMode::Spectrum);
    m_channel.SetParamValue(Param::HighFFT, 6);
    m_channel.SetParamValue(Param::LowFFT, 4);
    m_channel.ApplyParamChanges();
    sheet = MakeAScanSheet(m_channel);
    EXPECT_EQ(sheet.Cell(0, 1), "FFT");
    int count = 0;
    while (!sheet.Cell(count + 1, 1).isEmpty())
        ++count;
    ASSERT_GT(count, 100);
    const double band =
        double(m_channel.At(Param::HighFFT).Max() - m_channel.At(Param::LowFFT).Min());
    EXPECT_EQ(sheet.Cell(0, 2),
              QString::asprintf("Each FFT cell represent %3.5f KHz", band * 1000 / count));
    EXPECT_EQ(m_channel.GetParamFloat(Param::HighFFT), 6);
    EXPECT_EQ(m_channel.GetParamFloat(Param::LowFFT), 4);
}
