#pragma once

#include "foundation/language.h"
#include "link/motor_client.h"
#include "support/cscan_desk.h"
#include "support/motor_client_record.h"

#include <QRegularExpression>

#include <gmock/gmock.h>

/// 12 x 8 cells of the patch, with a part of an inclusion and of the pocket.
inline CScanSample MotorPatch(ScanPattern pattern = ScanPattern::Width, int encoders = 0,
                              bool inches = false) {
    const double cell = inches ? 0.15 : 4;
    return {.Setup = CMotorXYScanSettings{.ScanIdx = float(cell),
                                          .RegionWidth = 12 * cell,
                                          .RegionLength = float(8 * cell),
                                          .ScanSpeed = 100,
                                          .ScanPitch = cell,
                                          .ScanStrategy = pattern,
                                          .OffsetX = 17.3,
                                          .OffsetY = 9.1,
                                          .UsingEncoder = encoders > 0,
                                          .SingleEncoder = encoders < 2,
                                          .YAxisEncoderIndex = 1},
            .Imperial = inches};
}

/// The live screen after its rate measurement, as the set-up pages leave instrument and client.
struct MotorDesk : LiveCScanDesk {
    explicit MotorDesk(const CScanSample& sample = MotorPatch(), int16_t generation = 2,
                       int pace = 50)
        : LiveCScanDesk(sample, generation) {
        qputenv("MOTOR_CLIENT_PACE", QByteArray::number(pace));
        GetActivePulrec().ChangeParamValue(Param::PRF, 1000);
        for (const char* order : {"specimen patch", "lay 0 0", "probe 30 20"})
            Order(order);
        Client.Start();
        Instrument.Calibrate(CalibrationKind::MotorScan, CalibrationFile::Motor);
        CInstrumentLink& link = InstrumentLink();
        link.SendCommand4133(1);
        link.RequestEncoderList();
        EXPECT_TRUE(
            Soon([&] { return Client.IsConnected() && EncoderList().Contains("Default"); }));
        for (const int axis : {1, 2})
            EncoderList().AssignToAxis("Default", axis);
        if (!std::get<CMotorXYScanSettings>(sample.Setup).SingleEncoder) {
            link.SendEncoderMode(1);
            link.SendEncoderAxisMask(3);
        }
        Open();
    }
    ~MotorDesk() { Screen.reset(); }

    /// The first records may still be of the settings before, which the screen passes over.
    void BeginToMeasure() {
        ASSERT_TRUE(Soon([&] {
            Listen();
            if (!IsWaiting())
                Screen->Time += std::chrono::seconds(1);
            return IsWaiting();
        }));
    }
    void Measure() {
        BeginToMeasure();
        ASSERT_TRUE(Soon([] { return HearsInstrument(); })); // a silence is no part of the rate
        Screen->Time += std::chrono::seconds(5);
    }
    void GetReady() {
        Measure();
        ASSERT_TRUE(Soon([&] {
            Listen();
            Screen->Time += std::chrono::milliseconds(100); // a busy machine has silences, too
            return !IsWaiting();
        }));
        InstrumentLink().SendDataRate(0, false); // few records came in those five seconds
        ASSERT_TRUE(Offers(CDLGT_CScan::IdStart, Text::Start));
        EXPECT_EQ(Count(), 0u);
    }
    /// On a busy machine the screen is lines behind this fast motor. Until it has seen it stand.
    void CatchUp() {
        EXPECT_TRUE(MotorStands());
        CurrentInstrument().MotorZ = 0;
        Order("send 8208 000000000000F03F");
        EXPECT_TRUE(Soon([&] { return CurrentInstrument().MotorZ == 1; }));
    }
    [[nodiscard]] bool Offers(int id, Text text) const {
        const auto& button = Screen->Control<QAbstractButton>(id);
        return Soon([&] {
            return button.isVisible() && button.isEnabled() && button.text() == LangText(text);
        });
    }
    void Press(int id, Text text) {
        ASSERT_TRUE(Offers(id, text)) << LangText(text).toStdString();
        Click(id);
    }
    void PressInBox(InstrumentKey key) {
        PressKeys(*Screen->findChildren<CDLG_MessageBox*>().back(), {key});
    }
    void Start() {
        Press(CDLGT_CScan::IdStart, Text::Start);
        ASSERT_THAT(Status().toStdString(), testing::HasSubstr("will start to move"));
        PressInBox(InstrumentKey::Enter);
    }
    void StartAndRecord() {
        GetReady();
        Start();
        ASSERT_TRUE(Soon([&] { return Count() > 1; }));
    }
    [[nodiscard]] bool Ends() const { return Offers(CDLGT_CScan::IdClear, Text::Clear); }
    [[nodiscard]] bool Hears(const QString& line) const {
        return Soon([&] { return Heard.Lines().contains(line); });
    }
    [[nodiscard]] bool MotorStands() {
        return Soon(
            [&] { return !Instrument.Simulator.Ask([](auto& it) { return it.Drives(); }); });
    }
    /// The codes that the client was told, without what follows them.
    std::string Codes() const {
        return Heard.Lines()
            .replaceInStrings(QRegularExpression(" .*"), {})
            .join(u' ')
            .toStdString();
    }
    size_t Count() const { return Scan().Records().Count(); }

    MotorClientRecord Heard;
    CMotorClient Client{{.Program = "MotionAgent"}};
};
