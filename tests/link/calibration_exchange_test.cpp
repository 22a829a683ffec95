#include "link/calibration_exchange.h"
#include "model/channel/channel_list.h"
#include "platform/paths.h"
#include "platform/settings_store.h"
#include "support/connected_instrument.h"
#include "support/full_disk.h"

#include <QDir>

#include <gmock/gmock.h>

namespace {

class Exchange : public testing::Test {
protected:
    Exchange() {
        m_channels.Allocate(1, ChannelKind::Live);
        ForgetFiles();
    }
    /// So that each has to be fetched.
    static void ForgetFiles() {
        QDir folder(Paths::ApplicationData());
        for (const QString& name : folder.entryList({"calib*.dat"}))
            folder.remove(name);
    }

    SettingsStore m_settings;
    Provide<SettingsStore> m_provideSettings{m_settings};
    ChannelsSettingsManager m_channels;
    Provide<ChannelsSettingsManager> m_provideChannels{m_channels};
};

TEST_F(Exchange, EndsOnceWithWhatTheInstrumentDid) {
    using enum CalibrationAnswer;
    struct Case {
        QStringList Before, After; ///< orders around the start
        CalibrationAnswer Answer;
        CalibrationExchange::Options Options = {};
    };
    const Case cases[] = {
        {{}, {}, Ready},
        {{"refuse on"}, {}, Refused},
        {{"silence on"}, {"lose"}, LinkLost},
        {{"send 4102 01"}, {}, Warning},
        {{"habit ready 60000"}, {"send 8194 10"}, Ready, {.ReadyForAny = true}},
    };
    for (const Case& c : cases) {
        ConnectedInstrument instrument;
        ForgetFiles(); // one may have come after the end of the case before
        for (const QString& order : c.Before)
            instrument.Simulator.Order(order);
        std::vector<CalibrationAnswer> answers;
        CalibrationExchange exchange;
        exchange.Start(
            CalibrationKind::LineScan, CalibrationFile::BScan,
            [&](CalibrationAnswer answer) { answers.push_back(answer); }, c.Options);
        for (const QString& order : c.After)
            instrument.Simulator.Order(order);
        EXPECT_TRUE(WaitUntil([&] { return !answers.empty(); }));
        WaitUntil([&] { return answers.size() > 1; }, 30);
        EXPECT_THAT(answers, testing::ElementsAre(c.Answer));
        EXPECT_FALSE(instrument.Connection.ActiveScreen());
    }
}

TEST_F(Exchange, NeedsNoRoomOnTheDisk) {
    ConnectedInstrument instrument;
    const FullDisk full(0);
    std::optional<CalibrationAnswer> answer;
    CalibrationExchange exchange;
    exchange.Start(CalibrationKind::LineScan, CalibrationFile::BScan,
                   [&](CalibrationAnswer given) { answer = given; });
    ASSERT_TRUE(WaitUntil([&] { return answer.has_value(); }));
    EXPECT_EQ(*answer, CalibrationAnswer::Ready);
}

TEST_F(Exchange, ACancelledCalibrationDoesNotGoOutWhenItsFileComes) {
    ConnectedInstrument instrument;
    CalibrationExchange exchange;
    exchange.Start(CalibrationKind::Motor, CalibrationFile::Motor, [](auto) { FAIL(); });
    exchange.Cancel();
    bool ready = false;
    exchange.Start(CalibrationKind::LineScan, CalibrationFile::Tofd,
                   [&](CalibrationAnswer answer) { ready = answer == CalibrationAnswer::Ready; });
    ASSERT_TRUE(WaitUntil([&] { return ready; }));
    for (const QByteArray& sent : instrument.Simulator.Received(4097))
        EXPECT_NE(sent.at(1), char(CalibrationFile::Motor));
}

TEST_F(Exchange, UsesNoChannelThatAnotherScreenHasLeft) {
    ConnectedInstrument instrument({.ChannelCount = 2});
    { const ActiveScreenScope twoChannels({}, {1, 2}); }
    CalibrationExchange exchange;
    exchange.Start(CalibrationKind::LineScan, CalibrationFile::BScan, [](auto) {});
    instrument.Simulator.Order("still 700"); // after such a pause it is told all again
    const auto told = [&] { return instrument.Simulator.Received(4122); };
    ASSERT_TRUE(WaitUntil([&] { return !told().empty(); }) && instrument.IsHeardOut());
    for (const QByteArray& settings : told())
        EXPECT_EQ(settings.front(), 1);
}

TEST_F(Exchange, AStoredFileGoesOnlyToTheInstrumentThatSentIt) {
    const QByteArray left = QByteArray::fromHex("0163C0FFEE");
    const std::pair<const char*, bool> visits[] = {
        {"NORTH", false}, {"NORTH", true}, {"SOUTH", false}};
    for (const auto& [name, getsIt] : visits) {
        ConnectedInstrument instrument({.Name = name});
        EXPECT_EQ(instrument.Simulator.Received(4097).contains(left), getsIt) << name;
        instrument.Simulator.Order("send 4098 63C0FFEE");
        ASSERT_TRUE(
            WaitUntil([] { return QDir(Paths::ApplicationData()).exists("calib099.dat"); }));
    }
}

TEST_F(Exchange, ADialogBorrowsTheInstrumentAndGivesItBack) {
    struct Listener : MessageTarget {
        intptr_t OnMessage(const Message&) override { return 0; }
    } screen, dialog, other;
    const CPulrec* first = m_channels.GetChannelSettings(1);
    ConnectedInstrument instrument({.ChannelCount = 4});
    EXPECT_EQ(m_channels.Count(), 4);
    EXPECT_EQ(m_channels.GetChannelSettings(1), first);

    std::optional<ActiveScreenScope> screenScope(std::in_place, &screen, std::vector{2});
    {
        const ActiveScreenScope borrowed(&other, {3});
        EXPECT_EQ(m_channels.FirstActiveChannel(), 3);
    }
    EXPECT_EQ(instrument.Connection.ActiveScreen().Get(), &screen);
    EXPECT_THAT(m_channels.CollectActiveChannels(), testing::ElementsAre(m_channels.GetChannel(2)));
    m_channels.GetChannelSettings(2)->SendValue(Param::Gain, 17);
    EXPECT_TRUE(
        WaitUntil([&] { return instrument.Simulator.Channel(2).At(ChannelSetup::Gain) == 17; }));

    const ActiveScreenScope listening(&dialog);
    screenScope.reset();
    EXPECT_EQ(instrument.Connection.ActiveScreen().Get(), &dialog);
}

} // namespace
