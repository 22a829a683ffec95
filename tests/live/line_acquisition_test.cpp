#include "views/live/line_acquisition.h"

#include <gmock/gmock.h>

namespace {

using testing::FloatEq;
using testing::Pointwise;

using namespace std::chrono_literals;

/// Plays a script of events, and writes down what comes out and each new state:
///     open, open:RATE, again, start, stop, ack, cut, lose
///     +MS        so much time passes without a record
///     stall:MS   the same, but the program itself stands still
///     at:MM      a record; "at:-" has no encoder, "old" has the time stamp of the one before
///     held:N     records that were held up, and are handled at once
///     late:MS    a record that was held up for so long
///     anew       the instrument's clock begins again at 0
///     chosen     another encoder
///     by:time    the scans go by time from now on; "by:wheel" by encoder
///     how        writes down whether the last scan has ended by itself
///     flow:MS    records of 10 A-scans, every 100 ms; their places are not written down
///     single     the records have one A-scan from now on
///     unheard:MS the same, but the instrument is not heard for long enough yet
class LineScript : ILineListener {
public:
    LineScript(const LineRules& rules, const LineSetup& setup) : m_machine(*this, rules) {
        m_machine.Setup = setup;
    }
    QString Play(const QString& script) {
        for (const QString& word : script.split(u' ')) {
            Do(word.section(u':', 0, 0), word.section(u':', 1));
            NoteState();
        }
        return m_log.join(u' ');
    }
    /// Of a record with an A-scan for each millimetre and time stamp.
    std::vector<float> PlacesOf(const std::vector<float>& encoder,
                                const std::vector<int64_t>& stamps) {
        const LinePlace place = m_machine.OnRecord(
            m_now, {.HasEncoder = true, .Encoder = encoder.front(), .TimeStamp = stamps.back()});
        return m_machine.PositionsOf(place, encoder.size(), encoder, stamps);
    }

private:
    void Do(const QString& what, const QString& value) {
        if (what == "open")
            m_machine.Open(m_now, value.isEmpty() ? std::nullopt : std::optional(value.toDouble()));
        else if (what == "again")
            m_machine.MeasureAgain(m_now);
        else if (what == "start")
            m_machine.Start(m_now);
        else if (what == "stop")
            m_machine.Stop();
        else if (what == "ack")
            m_machine.OnRateAcknowledged(m_now);
        else if (what == "lose")
            m_machine.OnConnectionLost();
        else if (what == "cut")
            NotePlace(m_machine.OnRecord(m_now, {.Cut = true}));
        else if (what == "old")
            m_machine.OnRecord(m_now, {.TimeStamp = m_stamp});
        else if (what == "at")
            NotePlace(Record(value));
        else if (what == "held")
            for (int waiting = value.toInt() - 1; waiting >= 0; --waiting)
                NotePlace(Record("-", waiting));
        else if (what == "late")
            NotePlace(Record("-", 0, true, 1ms * value.toInt()));
        else if (what == "anew")
            m_clockZero = m_now.count();
        else if (what == "how")
            m_log << (m_machine.HasEndedByItself() ? "by-itself" : "stopped");
        else if (what == "chosen")
            m_machine.OnEncoderChosen();
        else if (what == "by")
            m_machine.Setup.TimeBased = value == "time", m_machine.OnModeChosen();
        else if (what == "single")
            m_ascans = 1;
        else if (what == "stall")
            m_machine.OnTick(m_now += 1ms * value.toInt());
        else if (what == "flow" || what == "unheard")
            Pass(value.toInt(), true, what == "flow");
        else
            Pass(what.toInt(), false);
    }
    LinePlace Record(const QString& position, int waiting = 0, bool heard = true,
                     LiveTime late = {}) {
        m_stamp = (m_now - late).count() - m_clockZero;
        return m_machine.OnRecord(m_now, {.AScans = m_ascans,
                                          .HasEncoder = position != "-",
                                          .Encoder = position.toFloat(),
                                          .TimeStamp = m_stamp,
                                          .Waiting = waiting,
                                          .Heard = heard});
    }
    void Pass(int milliseconds, bool withRecords, bool heard = true) {
        for (; milliseconds > 0; milliseconds -= 100) {
            m_now += 100ms;
            if (withRecords)
                Record("0", 0, heard);
            m_machine.OnTick(m_now);
            NoteState();
        }
    }
    void NotePlace(const LinePlace& place) {
        static const char* const kinds[] = {"", "counted", "first", "next"};
        if (place.What != LinePlace::Nowhere)
            m_log << QString::asprintf("%s%s:%.4g", place.AfterGap ? "gap," : "", kinds[place.What],
                                       double(place.Position));
    }
    void NoteState() {
        static const char* const names[] = {"Measuring", "Idle", "Armed", "Scanning", "Lost"};
        if (std::exchange(m_state, m_machine.GetState()) != m_machine.GetState())
            m_log << names[int(m_machine.GetState())];
    }
    void LiftRateLimit() override { m_log << "lift"; }
    void SendDataRate(int rate, bool confirm) override {
        m_log << QString("rate:%1%2").arg(rate).arg(confirm ? "?" : "");
    }
    void ZeroEncoder() override { m_log << "zero"; }
    void OnRateMeasured(double rate) override { m_log << QString("measured:%1").arg(rate); }
    void OnTrouble(LineTrouble trouble) override {
        static const char* const names[] = {"never-any", "no-data", "no-encoder"};
        m_log << names[int(trouble)];
    }

    LineAcquisition m_machine;
    LineAcquisition::State m_state = LineAcquisition::State::Idle;
    LiveTime m_now = 1h;
    int m_ascans = 10;
    int64_t m_clockZero = -7'000'000'000;
    int64_t m_stamp = 0;
    QStringList m_log;
};

TEST(LineAcquisition, FollowsItsEvents) {
    const LineRules newer{.TimeRatio = 0.9125};
    const LineRules older{.NewerHardware = false, .TimeRatio = 0.9125};
    const LineRules nearest{.NewerHardware = false, .RateRounding = 0.5};
    const LineRules strips{.Rate = {.Settling = 500ms, .Patience = 4s, .AnswerPatience = 5s},
                           .RateRounding = 0,
                           .TimeRatio = 0.9175,
                           .EncoderRatio = 0.9175,
                           .LiftsRateLimit = false,
                           .ScansWithoutRate = true};
    const LineSetup wheel{.Length = 100}, inches{.Imperial = true, .Length = 4};
    const LineSetup timed{.TimeBased = true, .Length = 100, .StartDelay = 2};
    const LineSetup timedNow{.TimeBased = true, .Length = 100};
    const LineSetup timedInches{.TimeBased = true, .Imperial = true, .Length = 4};
    const struct {
        const char* What;
        LineRules Rules;
        LineSetup Setup;
        const char *Script, *Outcome;
    } cases[] = {
        {"settles, counts, sends and waits", newer, wheel, "open flow:1000 at:0 flow:200 at:0",
         "lift rate:2500 Measuring counted:0.2"},
        {"only the answer to the rate ends it", newer, wheel,
         "open ack flow:2000 ack flow:2100 at:0 start ack",
         "lift rate:2500 Measuring rate:66? measured:100 Idle"},
        {"by time it asks for more", older, timed, "open flow:4100 ack",
         "rate:2500 Measuring rate:92? measured:100 Idle"},
        {"another kind rounds otherwise", nearest, wheel, "open flow:4100 ack start",
         "rate:2500 Measuring rate:65? measured:100 Idle rate:65? zero Scanning"},
        {"no data at all", older, wheel, "open +8900 start +100 at:0 ack start",
         "rate:2500 Measuring never-any Lost"},
        {"a late answer: what the network still holds comes first", older, wheel,
         "open flow:5500 ack flow:3000 single +1000 at:0 +1000 at:0 start",
         "rate:2500 Measuring rate:66? rate:1 rate:66 measured:100 Idle rate:66? zero Scanning"},
        {"no answer, while data come", older, wheel, "open flow:125300 at:0 start",
         "rate:2500 Measuring rate:66? rate:1 rate:66 measured:100 Idle rate:66? zero Scanning"},
        {"a silence is no part of the count", newer, wheel,
         "open flow:2000 +7000 unheard:500 flow:2100 ack",
         "lift rate:2500 Measuring rate:66? measured:100 Idle"},
        {"a connection that is lost", older, wheel, "open flow:5000 lose ack at:0 start",
         "rate:2500 Measuring rate:66? Lost"},
        {"a stored rate", newer, timed, "open:1000", "lift rate:2500 rate:913"},
        {"measuring again, only when idle", older, wheel, "open:1000 at:0 start again stop again",
         "rate:2500 rate:651 rate:651? zero Scanning Idle rate:2500 Measuring"},
        {"an answer that nobody waits for", older, wheel, "open:1000 at:0 ack at:0",
         "rate:2500 rate:651"},

        {"no start without an encoder", older, wheel, "open:1000 start at:- start",
         "rate:2500 rate:651"},
        {"by encoder it begins with the rate that it has", older, wheel,
         "open:1000 at:0 by:time start stop by:wheel start",
         "rate:2500 rate:651 rate:913 rate:850? Armed Idle rate:651 rate:651? zero Scanning"},
        {"begins at once, whatever is answered", newer, wheel,
         "open:1000 at:40 start at:0 at:-5 ack flow:6000 at:120 stop at:3",
         "lift rate:2500 rate:651 rate:651? zero Scanning first:0 next:-5 next:120 Idle"},
        {"in parts of an inch", older, inches, "open:1000 at:0 start at:2.54 at:50.8",
         "rate:2500 rate:651 rate:651? zero Scanning first:0.1 next:2"},
        {"not before the encoder was heard that was chosen", older, wheel,
         "open:1000 at:0 chosen start at:0 start", "rate:2500 rate:651 rate:651? zero Scanning"},
        {"a cut record is passed over", older, wheel, "open:1000 at:0 start cut at:1 cut at:2",
         "rate:2500 rate:651 rate:651? zero Scanning first:1 next:2"},
        {"the encoder is pulled", older, wheel, "open:1000 at:0 start at:- at:0 start at:0 at:-",
         "rate:2500 rate:651 rate:651? zero Scanning no-encoder Idle rate:651? zero Scanning "
         "first:0 no-encoder Idle"},
        {"silence is told once, and by encoder the scan goes on", older, wheel,
         "open:1000 at:0 start +3000 at:0 +2900 at:1 +9000 at:7 at:8 +3000 stop",
         "rate:2500 rate:651 rate:651? zero Scanning no-data first:0 next:1 no-data "
         "next:7 next:8 no-data Idle"},
        {"the program's own pause is none", older, wheel, "open:1000 at:0 start stall:8000 at:0",
         "rate:2500 rate:651 rate:651? zero Scanning first:0"},
        {"the connection is cut", older, wheel, "open:1000 at:0 start at:0 lose +9000 start",
         "rate:2500 rate:651 rate:651? zero Scanning first:0 Lost"},

        {"by the clock, after the delay", older, timed,
         "open:1000 start +1900 at:- +100 at:- +2500 at:- flow:7500 at:- +100 at:-",
         "rate:2500 rate:913 rate:850? Armed Scanning first:0 next:25 next:100 next:101 Idle"},
        {"a moment later they have their own times", older, timed,
         "open:1000 start flow:1900 +100 at:- flow:2000 +300 held:3",
         "rate:2500 rate:913 rate:850? Armed Scanning first:0 next:21 next:22 next:23"},
        {"nobody knows those of a long pause", older, timed,
         "open:1000 start flow:1900 +100 at:- flow:2000 stall:1500 held:15 +100 at:- +100 at:-",
         "rate:2500 rate:913 rate:850? Armed Scanning first:0 gap,next:36 next:37"},
        {"but the scan ends in time", older, timed,
         "open:1000 start flow:1900 +100 at:- flow:9000 stall:1500 held:15",
         "rate:2500 rate:913 rate:850? Armed Scanning first:0 gap,next:105 Idle"},
        {"nor those that trickle in behind it", older, timed,
         "open:1000 start flow:1900 +100 at:- flow:2000 stall:1500 held:1 stall:10 held:1 stall:10 "
         "held:1 "
         "+100 at:-",
         "rate:2500 rate:913 rate:850? Armed Scanning first:0 gap,next:36.2"},
        {"also with small pauses", older, timed,
         "open:1000 start flow:1900 +100 at:- flow:2000 stall:1500 held:1 stall:80 held:3 stall:80 "
         "held:3 "
         "+100 at:-",
         "rate:2500 rate:913 rate:850? Armed Scanning first:0 gap,next:37.6"},
        {"a slow stream has no pauses, though records come twice", older, timed,
         "open:1000 start held:2 +500 at:- +500 at:- +500 at:- +500 at:- +500 at:- +500 at:-",
         "rate:2500 rate:913 rate:850? Armed Scanning first:0 next:5 next:10"},
        {"a pause as the delay ends moves nothing", newer, timed,
         "open:1000 start flow:1600 +1500 late:1200 late:900 at:- +100 at:-",
         "lift rate:2500 rate:913 rate:850? Armed Scanning first:2 next:11 next:12"},
        {"nor does one that begins with Start", newer, timedNow,
         "open:1000 at:- start +600 late:500 late:100 at:-",
         "lift rate:2500 rate:913 rate:850? Armed Scanning first:1 next:5 next:6"},
        {"also where nobody knows the times", older, timed,
         "open:1000 start flow:1600 +1500 held:15 +100 at:- +100 at:-",
         "rate:2500 rate:913 rate:850? Armed Scanning gap,first:12 next:13"},
        {"by time stamps, in parts of an inch", newer, timedInches,
         "open:1000 start ack at:- +700 at:- flow:9200 +200 at:-",
         "lift rate:2500 rate:913 rate:850? Armed first:0 Scanning next:0.28 next:4.04 Idle"},
        {"time stamps that begin anew with the scan's rate", newer, timed,
         "open:1000 flow:500 start anew flow:1900 +100 at:- +2500 at:-",
         "lift rate:2500 rate:913 rate:850? Armed Scanning first:0 next:25"},
        {"or when it has just begun", newer, timedNow,
         "open:1000 flow:500 start +100 at:- anew +100 at:- +2300 at:- flow:7500 at:-",
         "lift rate:2500 rate:913 rate:850? Armed Scanning first:1 next:2 next:25 next:100"},
        {"time stamps that stand still", newer, timed,
         "open:1000 start ack flow:2500 +2500 old +2400 old +100",
         "lift rate:2500 rate:913 rate:850? Armed Scanning no-data Idle"},

        {"strips count after half a second", strips, wheel, "open flow:3600 ack",
         "rate:2500 Measuring rate:91? measured:100 Idle"},
        {"and need no answer", strips, wheel, "open flow:4700 single +1000 at:0 +1000 at:0 start",
         "rate:2500 Measuring rate:91? rate:1 rate:91 measured:100 Idle rate:91? zero Scanning"},
        {"a count that broke off is not kept", strips, timed, "open flow:2000 +2600 start",
         "rate:2500 Measuring Idle rate:2500? Armed"},
    };
    for (const auto& [what, rules, setup, script, outcome] : cases)
        EXPECT_EQ(LineScript(rules, setup).Play(script).toStdString(), outcome) << what;
}

TEST(LineAcquisition, KnowsWhetherTheLastScanHasEndedByItself) {
    LineScript scan({.NewerHardware = false}, {.TimeBased = true, .Length = 100});
    const QString log = scan.Play("open:100 start flow:11000 how start flow:500 stop how");
    EXPECT_TRUE(log.contains("Idle by-itself rate:85? Armed Scanning")) << log.toStdString();
    EXPECT_TRUE(log.endsWith("Idle stopped")) << log.toStdString();
}

TEST(LineAcquisition, TellsThePlaceOfEachAScan) {
    const std::vector<float> encoder{0, 5.08F, 10.16F};
    const std::vector<int64_t> before{800'000, 900'000, 1'000'000}, then{1'500'000, 2'000'000};
    const LineSetup inches{.Imperial = true, .Length = 4}, timed{.TimeBased = true, .Length = 100};
    LineScript wheel({}, {.Length = 100}), inInches({}, inches), byTime({}, timed);
    for (LineScript* scan : {&wheel, &inInches})
        scan->Play("open:1000 at:0 start");
    byTime.Play("open:1000 start");
    EXPECT_EQ(wheel.PlacesOf(encoder, before), encoder);
    EXPECT_THAT(inInches.PlacesOf(encoder, before), Pointwise(FloatEq(), {0.F, 0.2F, 0.4F}));
    EXPECT_THAT(byTime.PlacesOf(encoder, before), Pointwise(FloatEq(), {-2.F, -1.F, 0.F}));
    EXPECT_THAT(byTime.PlacesOf({0, 0}, then), Pointwise(FloatEq(), {5.F, 10.F}));
}

TEST(LineAcquisition, AsksForLessTheMoreOftenItDraws) {
    for (const auto& [redraws, ratio] :
         {std::pair{50, 0.9125}, {0, 0.85}, {10, 0.95}, {120, 0.825}})
        EXPECT_NEAR(RedrawRatio(redraws), ratio, 1e-4) << redraws;
}

TEST(LineAcquisition, BearsSilenceForThreeSecondsWhateverTheStartDelay) {
    LineScript script({.NewerHardware = false},
                      {.TimeBased = true, .Length = 100, .StartDelay = 15});
    EXPECT_TRUE(script.Play("open:1000 start flow:16000 +2900").endsWith("Armed Scanning"));
    EXPECT_TRUE(script.Play("+100").endsWith("Scanning no-data Idle"));
}

} // namespace
