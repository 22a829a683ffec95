#include "app/app_test_support.h"
#include "app/settings_menu.h"
#include "foundation/persistence.h"
#include "model/cscan_store.h"
#include "report/page_text.h"
#include "report/printer.h"
#include "setup/cscan/settings_viewer.h"
#include "support/byte_writer.h"

#include <gmock/gmock.h>

namespace {

constexpr auto Metric = LengthUnit::Millimetres, Imperial = LengthUnit::Inches;

const CXYScanSettings SomeXY{2,    120, 80,  300, -48.5, InspectionTechnique::Attenuation,
                             true, 343, true};
const CFloorMapSettings SomeFloorMap{5, 20, 150, MicrophonePlace::Behind, true, -12.5, 0, 75, true};
const CMotorXYScanSettings SomeMotor{0.5F,
                                     70,
                                     90,
                                     InspectionTechnique::Attenuation,
                                     true,
                                     AreaPlacing::TwoPoints,
                                     40,
                                     0.25,
                                     ScanPattern::Spiral,
                                     127,
                                     254,
                                     {66, 85},
                                     {116, 135},
                                     {67, 86},
                                     {117, 136},
                                     true,
                                     false,
                                     "",
                                     "Rad Ä",
                                     "B",
                                     2,
                                     1};

class SetupRecords : public testing::Test {
protected:
    /// The bytes are this record, and the record is written as these bytes.
    template <class Settings>
    static void ExpectBlock(const ByteWriter& bytes, const Settings& settings) {
        FileReader file(bytes.Bytes);
        EXPECT_EQ(Settings::ReadRecord(file), settings);
        EXPECT_EQ(file.BytesLeft(), 0);
        FileWriter written;
        settings.WriteRecord(written);
        EXPECT_EQ(written.Bytes(), bytes.Bytes);
    }
    static void PutMotorFields(ByteWriter& b, int16_t version) {
        b.Put(version).Put(0.5F).Put(70.0).Put(90.0F).PutAll<int32_t>({1, 1, 1, 1}).Put(0.25);
        b.Put(40).Put(int16_t(2)).PutAll<double>({127, 254, 66, 85, 116, 135, 67, 86, 117, 136});
        b.Put(1);
    }
    AppHouse m_house;
};

TEST_F(SetupRecords, BlocksOfFiles) {
    ByteWriter xy, floorMap, motor;
    xy.Frame([&] {
        xy.Put(int16_t(1)).Put(2.0F).Put(120.0F).PutAll<double>({80, 300, -48.5});
        xy.Put(1).Put(1).Put(343.0).Put(1);
    });
    ExpectBlock(xy, SomeXY);
    EXPECT_EQ(xy.Bytes.size(), 16 + 54);

    floorMap.Put(int16_t(1))
        .Put(150.0F)
        .PutAll<int32_t>({5, 20, 1, 1})
        .Put(-12.5)
        .Put(75.0F)
        .Put(1);
    ExpectBlock(floorMap, SomeFloorMap);
    EXPECT_EQ(floorMap.Bytes.size(), 38);

    motor.Frame([&] {
        PutMotorFields(motor, 2);
        motor.Put(0).PutAll<char16_t>({1, 0, 6, u'R', u'a', u'd', u' ', u'Ä', 0, 2, u'B', 0, 2, 1});
    });
    ExpectBlock(motor, SomeMotor);
    FileWriter plain;
    CMotorXYScanSettings().WriteRecord(plain);
    EXPECT_EQ(plain.Bytes().size(), 16 + 152);
}

TEST_F(SetupRecords, AnOlderBlockTakesNothingFromThisComputerAndANewerOneIsRefused) {
    SomeMotor.SaveToRegistry();
    ByteWriter bytes;
    bytes.Frame([&] { PutMotorFields(bytes, 1); }).Frame([&] { PutMotorFields(bytes, 3); });
    FileReader file(bytes.Bytes);
    const auto old = CMotorXYScanSettings::ReadRecord(file);
    EXPECT_EQ(old.RegionLength, 90);
    EXPECT_TRUE(old.SingleEncoder);
    EXPECT_EQ(old.XAxisEncoderName, "");
    EXPECT_EQ(GuardFileOperation([&] {
                  CMotorXYScanSettings::ReadRecord(file);
                  return ResultCode::Ok;
              }),
              ResultCode::NotSupported);
}

TEST_F(SetupRecords, StayInTheStoreWithinTheirLimits) {
    SomeXY.SaveToRegistry();
    SomeMotor.SaveToRegistry();
    SomeFloorMap.SaveToRegistry();
    EXPECT_EQ(CXYScanSettings::LoadFromRegistry(Metric), SomeXY);
    EXPECT_EQ(CMotorXYScanSettings::LoadFromRegistry(Metric), SomeMotor);
    EXPECT_EQ(CFloorMapSettings::LoadFromRegistry(Metric), SomeFloorMap);

    SetupKey("XY Settings").WriteString("USVelocity", "500");
    SetupKey("XY Settings").DeleteValue("BaseWidth");
    EXPECT_EQ(CXYScanSettings::LoadFromRegistry(Imperial).USVelocity, 380);
    EXPECT_EQ(CXYScanSettings::LoadFromRegistry(Imperial).BaseWidth, 4);
    SetupKey("Motor XY Settings").WriteString("RelativePoint1X", "10");
    EXPECT_EQ(CMotorXYScanSettings::LoadFromRegistry(Metric).RelativePoint1, MotorPlace(10, 85));
    SetupKey("FloorMap Settings").WriteString("minAngle", "25.9");
    SetupKey("FloorMap Settings").WriteString("maxAngle", "31");
    const auto floorMap = CFloorMapSettings::LoadFromRegistry(Imperial);
    EXPECT_EQ(std::tuple(floorMap.minAngle, floorMap.maxAngle, floorMap.base),
              std::tuple(25, 10, 4.0F));
}

TEST_F(SetupRecords, AChangeOfUnitPutsAsideOnlyWhatHasAUnit) {
    SomeXY.SaveToRegistry();
    SavePositionCalc({.USVelocity = 0.0343, .MicRad = 4});
    SaveMotorZPosition(12.5);
    SaveAmplitudeMapChoice(MapOf::XY, false);
    SaveAmplitudeMapChoice(MapOf::MotorXY, false);
    SetupKey("Motor XY Strategy").WriteString("XIndex", "2");
    ChangeUnit(Imperial);
    EXPECT_EQ(CXYScanSettings::LoadFromRegistry(Imperial).ScanIdx, 0.05F);
    EXPECT_EQ(LoadPositionCalc().USVelocity, 0.0343);
    EXPECT_EQ(LoadMotorZPosition(), 12.5);
    EXPECT_FALSE(LoadAmplitudeMapChoice(MapOf::XY) || LoadAmplitudeMapChoice(MapOf::MotorXY));
    EXPECT_TRUE(SetupKey("Motor XY Strategy").Exists());
    ChangeUnit(Metric);
    EXPECT_EQ(CXYScanSettings::LoadFromRegistry(Metric), SomeXY);

    SavePositionCalc({.USVelocity = 0.039, .MicRad = -1});
    EXPECT_EQ(LoadPositionCalc().USVelocity, 0.038);
    EXPECT_EQ(LoadPositionCalc().MicRad, 4.2);
}

TEST_F(SetupRecords, InWords) {
    using testing::IsSupersetOf;
    EXPECT_THAT(DescribeSettings(SomeXY, Metric).Rows,
                IsSupersetOf({"Scan Index = 2.0mm", "Curvature Diameter = 300.00mm",
                              "Sound Velocity in Air = 343.00 m/s"}));
    auto inches = CMotorXYScanSettings::Defaults(Imperial);
    inches.OffsetX = 127;
    EXPECT_THAT(DescribeSettings(inches, Imperial).Rows,
                IsSupersetOf({"Scan Index = 0.05in", "Scan Pitch = 0.05in", "X-Offset = 5.00in",
                              "Scan Speed = 0.4 in/s", "Scan Strategy = Length"}));
    EXPECT_THAT(DescribeSettings(SomeFloorMap, Metric).Rows,
                IsSupersetOf({"Microphones Position = Behind", "Max Angle = 20°"}));
}

TEST_F(SetupRecords, NoLineOfTheirReportsIsCutOff) {
    CPrinter printer;
    for (const CXYEncoderSettings& settings :
         std::vector<CXYEncoderSettings>{SomeXY, SomeMotor, SomeFloorMap})
        WriteReport(settings, printer, Metric);
    const QString page = LinesOf(printer.Layout().at(0)).join(u' ');
    for (const char* last :
         {"Region Width = 80.00mm", "Scan Speed = 40 mm/s", "Scan Pitch = 0.25mm",
          "Scanning Strategy = Spiral", "343 m/s", "Y-Offset = 254.00mm", "Y axis encoder B",
          "Normalize To DAC: Yes", "=Behind"})
        EXPECT_TRUE(page.contains(last)) << last << " in " << page.toStdString();
}

} // namespace
