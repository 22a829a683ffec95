#include "cscan_setup/pages_test_support.h"
#include "foundation/language.h"
#include "link/payload.h"
#include "platform/mailslot.h"
#include "setup/encoders/encoder_settings.h"
#include "ui/progress.h"

#include <QSignalSpy>

#include <csignal>

namespace {

using namespace std::chrono_literals;

/// A client that only notes how it was started; the test speaks for it.
class SilentClient : public SetupPages {
protected:
    SilentClient() {
        QFile script(m_program);
        script.open(QIODevice::WriteOnly);
        script.write("#!/bin/sh\nprintf '%s\\n' \"$$ $*\" >> \"$0.starts\"\nexec sleep 300\n");
        script.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    }
    void Make(std::chrono::milliseconds patience = 300s) {
        m_client.emplace(CMotorClient::Options{m_program, patience});
        m_clientDesk.emplace(*m_client);
    }
    QStringList Starts() const {
        QFile file(m_program + ".starts");
        return file.open(QIODevice::ReadOnly)
                   ? QString(file.readAll()).split(u'\n', Qt::SkipEmptyParts)
                   : QStringList();
    }
    void Connect() {
        ASSERT_TRUE(WaitUntil([&] { return !Starts().isEmpty(); }));
        m_words = Starts().back().split(u' ');
        m_inbox.emplace(m_words.at(6), [this](const QByteArray& bytes) { m_told << bytes; });
        Say("0600");
        Say("0500");
        ASSERT_TRUE(WaitUntil([&] { return m_client->IsConnected(); }));
    }
    void Say(const char* hex) {
        ASSERT_TRUE(CMailslotClient(m_words.at(4)).Write(QByteArray::fromHex(hex)));
    }
    [[nodiscard]] static CNoticeBox* AwaitNotice(Text text) {
        CNoticeBox* found = nullptr;
        WaitUntil([&] {
            for (auto* box : Screen().findChildren<CNoticeBox*>())
                if (box->isVisible() && box->Content().Text == LangText(text))
                    found = box;
            return found;
        });
        return found;
    }
    bool IsRunning() const { return kill(m_words.at(0).toInt(), 0) == 0; }

    const QString m_program = m_folder.filePath("a client; no shell");
    std::optional<CMotorClient> m_client;
    std::optional<MotorClientDesk> m_clientDesk;
    QStringList m_words; ///< its process id and its command line
    std::optional<CMailslotServer> m_inbox;
    QByteArrayList m_told;
};
INSTANTIATE_TEST_SUITE_P(Newer, SilentClient, testing::Values(2));

TEST_P(SilentClient, IsStartedOnceAndEndsWithTheProgram) {
    Make();
    OpenChannel(CScanMenuResult::MotorXY, ScreenCode::MotorXYChannel);
    EXPECT_TRUE(WaitUntil([] {
        return Screen().windowTitle() == LangText(Text::WaitingForMotorProgram) &&
               !IsEnabled(int(PulserButton::Close));
    }));
    Order("motor on");
    AwaitRecords();
    Connect();
    Order("motor on");
    AwaitRecords();
    EXPECT_TRUE(IsEnabled(int(PulserButton::Close)));
    ASSERT_EQ(Starts().size(), 1);
    const QString number = m_words.at(4).section(u'\\', -1);
    EXPECT_EQ(
        m_words.mid(1).join(u' '),
        QString(R"(-ip %1 -ipcc MotionAgentLink\Server\%2 -ipcs MotionAgentLink\Client\%2 -hide 0)")
            .arg(m_instrument.Simulator.Address(), number));
    m_client.reset();
    EXPECT_FALSE(IsRunning());
}

TEST_P(SilentClient, NobodyWaitsForItWhenTheInstrumentIsLost) {
    Make();
    OpenChannel(CScanMenuResult::MotorXY, ScreenCode::MotorXYChannel);
    ASSERT_TRUE(WaitUntil([] { return !IsEnabled(int(PulserButton::Close)); }));
    Order("lose");
    EXPECT_TRUE(WaitUntil([] { return IsEnabled(int(PulserButton::Close)); }));
}

/// The one before may have no connection to it any more, and would never move the motor.
TEST_P(SilentClient, IsStartedAnewWhenTheInstrumentWasLost) {
    Make();
    m_client->Start();
    Connect();
    Order("lose");
    ASSERT_TRUE(WaitUntil([&] { return !m_instrument.Connection.IsConnected(); }));
    m_instrument.Operate();
    m_client->Start();
    EXPECT_TRUE(WaitUntil([&] { return Starts().size() == 2; }));
    EXPECT_FALSE(IsRunning());
}

TEST_P(SilentClient, TheEncoderSettingsStartItToo) {
    Make();
    ASSERT_TRUE(Step(ScreenCode::Settings, SettingsResult::Encoders, ScreenCode::Encoders));
    CEncSettings dialog(&Screen());
    dialog.show();
    Order("motor on");
    Connect();
    EXPECT_TRUE(AwaitNotice(Text::MotorProgramConnected));
}

TEST_P(SilentClient, SilenceAndAMissingProgramAreToldAndFreeTheScreen) {
    Make(100ms);
    OpenChannel(CScanMenuResult::MotorXY, ScreenCode::MotorXYChannel);
    ASSERT_TRUE(AwaitNotice(Text::MotorProgramSilent));
    PressKeys(Screen(), {InstrumentKey::Escape});
    QFile::remove(m_program);
    Order("motor on");
    ASSERT_TRUE(AwaitNotice(Text::MotorProgramNotStarted));
    Click(PulserButton::Close);
    EXPECT_TRUE(Reaches(ScreenCode::CScanMenu));
}

TEST_P(SilentClient, ItsMessagesArriveWhileItsQuestionIsOpen) {
    Make();
    OpenChannel(CScanMenuResult::MotorXY, ScreenCode::MotorXYChannel);
    Connect();
    QSignalSpy keys(&*m_client, &CMotorClient::KeyPressed),
        reports(&*m_client, &CMotorClient::Reported);
    Say("1400");
    CNoticeBox* question = AwaitNotice(Text::MotorProgramQuestion);
    ASSERT_TRUE(question);
    for (const char* message :
         {"", "0f", "0f00", "0f0074", "0f002600", "0f004100", "0f007401", "6300", "0c00"})
        Say(message);
    ASSERT_TRUE(WaitUntil([&] { return reports.size() == 1; }));
    EXPECT_EQ(QList<QVariantList>(keys), (QList<QVariantList>{{5}, {14}}));
    Order("send 8201 f3");
    AwaitRecords();
    EXPECT_EQ(Screen().findChildren<CNoticeBox*>().back()->Content().Text, "Connected Results: 3");
    PressKeys(Screen(), {InstrumentKey::Enter});
    PressButton(*question, 1); // No
    Say("1400");
    PressButton(*AwaitNotice(Text::MotorProgramQuestion), 0);
    ASSERT_TRUE(WaitUntil([&] { return !m_told.isEmpty(); }));
    EXPECT_EQ(m_told, QByteArrayList{QByteArray::fromHex("1300")});

    Say("0f007500"); // F6
    EXPECT_TRUE(WaitUntil([] { return GetActivePulrec().Freeze == FreezeMode::Frozen; }));

    kill(m_words.at(0).toInt(), SIGKILL);
    EXPECT_TRUE(AwaitNotice(Text::MotorProgramEnded));
    EXPECT_EQ(m_client->Move(std::array{MOTOR_POINT{1, 1}}), Text::MotorCommandNotSent);
}

TEST_P(SilentClient, ItsKeysDoNotPassADisplayOfProgress) {
    Make();
    OpenChannel(CScanMenuResult::MotorXY, ScreenCode::MotorXYChannel);
    Connect();
    QSignalSpy keys(&*m_client, &CMotorClient::KeyPressed);
    const auto progress = BeginProgress(&Screen(), "Saving");
    Say("0f007500"); // F6
    ASSERT_TRUE(WaitUntil([&] { return !keys.isEmpty(); }));
    AwaitRecords();
    EXPECT_EQ(GetActivePulrec().Freeze, FreezeMode::Live);
}

TEST_P(SilentClient, TheLongestPathGoesOutInOnePieceAndNoneOutsideTheTravel) {
    Make();
    m_client->Start();
    Connect();
    for (const MOTOR_POINT point : {MOTOR_POINT{520.1, 0}, {0, -1}, {0, 541}, {std::nan(""), 0}})
        EXPECT_EQ(m_client->Move(std::array{point}), Text::OutsideMotorTravel);
    EXPECT_EQ(m_client->Move({}), Text::NoMotorPath);

    const auto path = BuildPath({ScanPattern::Width, {}, 520, 540, 0.1});
    EXPECT_EQ(m_client->SendMotorPointList(path, 200, 100), std::nullopt);
    ASSERT_TRUE(WaitUntil([&] { return !m_told.isEmpty(); }));
    EXPECT_GE(m_told[0].size(), 216'030);
    EXPECT_EQ(m_told[0].size(), 10 + 20 * std::ssize(path));
    EXPECT_EQ(m_told[0].left(50).toHex(), "0000c800000064000000"
                                          "0000000000000000000000000000000001000000"
                                          "0000000000408040000000000000000000000000");

    EXPECT_EQ(m_client->Move(std::array{MOTOR_POINT{520.0009, -0.0009}}), std::nullopt);
    ASSERT_TRUE(WaitUntil([&] { return m_told.size() == 3; }));
    EXPECT_EQ(m_told.mid(1).join(), QByteArray::fromHex("0000 32000000 32000000 0000000000408040"
                                                        "0000000000000000 00000000 0100"));
}

} // namespace
