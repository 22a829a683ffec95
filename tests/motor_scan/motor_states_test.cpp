#include "app/app_test_support.h"
#include "foundation/language.h"
#include "model/cscan_settings.h"
#include "views/cscan/live/motor_scan.h"

#include <QStringList>

#include <gtest/gtest.h>
#include <map>
#include <random>

namespace {

using namespace std::chrono_literals;

enum class With { NoEncoder, OneEncoder, TwoEncoders };

/// 10 x 20 mm from (5, 7) in two lines: five points, 40 mm at 10 mm/s.
CMotorXYScanSettings SmallArea(With encoders) {
    return {.RegionWidth = 10,
            .RegionLength = 20,
            .ScanPitch = 10,
            .ScanStrategy = ScanPattern::Width,
            .OffsetX = 5,
            .OffsetY = 7,
            .UsingEncoder = encoders != With::NoEncoder,
            .SingleEncoder = encoders != With::TwoEncoders,
            .XAxisEncoderIndex = 0,
            .YAxisEncoderIndex = 2};
}

/// Plays events, given in words, to a motor scan, and notes in words what comes of them.
class MotorStory : IMotorListener {
public:
    explicit MotorStory(With encoders = With::NoEncoder, bool newer = true)
        : MotorStory(MotorPlan::Of(SmallArea(encoders), LengthUnit::Millimetres, newer)) {}
    explicit MotorStory(const MotorPlan& plan) : Scan(*this, plan), m_end(plan.Path.back()) {
        Scan.Open(m_now);
    }

    /// Through the rate measurement, with 1000 A-scans in its five seconds.
    std::string Measure() { return Play("on 1s on 5s thousand"); }
    MotorStory& Idle() {
        Measure();
        Play("4112 on");
        return *this;
    }

    std::string Play(const QString& events) {
        for (const QString& event : events.split(u' ', Qt::SkipEmptyParts))
            Happen(event);
        return std::exchange(m_said, {}).join(u' ').toStdString();
    }

    MotorScanControl Scan;

private:
    static MotorRecord At(MotorPlace motor) {
        return {.Motor = motor, .EncoderInputs = 5, .EncoderConnected = true};
    }
    void Record(const MotorRecord& record) {
        if (Scan.OnRecord(m_now, record))
            m_said << "recorded";
    }
    void Happen(const QString& event) {
        const MotorPlace first{5.02, 6.98};
        const std::map<QString, std::function<void()>> events = {
            {"start", [&] { Scan.StartOrPause(); }},
            {"yes", [&] { Scan.OnMessageBoxAnswer(true); }},
            {"no", [&] { Scan.OnMessageBoxAnswer(false); }},
            {"area", [&] { Scan.ShowArea(); }},
            {"stop", [&] { Scan.StopMotorScan(); }},
            {"rest", [&] { Scan.Rest(); }},
            {"clear", [&] { Scan.OnCleared(); }},
            {"close", [&] { Scan.Close(); }},
            {"on", [&] { Record(At(first)); }},
            {"beside",
             [&] {
                 Record(At({5.021, 7}));
             }},
            {"end",
             [&] {
                 Record(At({m_end.x, m_end.y}));
             }},
            {"thousand", [&] { Record({.AScans = 1000, .Motor = first}); }},
            {"nomotor", [&] { Record({.EncoderInputs = 5}); }},
            {"unplugged", [&] { Record({.Motor = first, .EncoderInputs = 1}); }},
            {"cut", [&] { Record({.Cut = true}); }},
            {"silence", [&] { Scan.OnSilence(); }},
            {"gone", [&] { Scan.Interrupt(); }},
            {"4112", [&] { Scan.OnInstrumentConfirm(); }},
            {"8198", [&] { Scan.OnMotorScanDone(); }},
            {"8200", [&] { Scan.OnEncodersZeroed(); }},
            {"8", [&] { Scan.OnMotorPaused(m_now); }},
            {"11", [&] { Scan.OnMotorStopped(); }},
            {"12", [&] { Scan.OnMotorReady(); }},
            {"ended", [&] { m_deaf = true, Scan.OnClientEnded(); }},
            {"deaf", [&] { m_deaf = true; }},
            {"nopoints", [&] { m_refusing = true; }},
        };
        if (event.startsWith("step="))
            Scan.OnMotorStep(m_now, event.mid(5).toInt());
        else if (const int seconds = event.chopped(1).toInt(); seconds && event.endsWith(u's'))
            Scan.OnTick(m_now += std::chrono::seconds(seconds));
        else
            events.at(event)();
    }

    MotorRefusal SendPoints(std::span<const MOTOR_POINT> points, int32_t, int32_t) override {
        if (m_deaf || m_refusing)
            return Text::MotorCommandNotSent;
        m_said << (points.front().flag ? "path" : "outline");
        return {};
    }
    bool SendCode(MotorCode code) override {
        if (!m_deaf)
            m_said << QString::number(int(code));
        return !m_deaf;
    }
    void SendMotorIpcFlag(bool on) override { m_said << (on ? "16(1)" : "16(0)"); }
    void SwitchMotorOn() override { m_said << "4133"; }
    void SendDataRate(int rate) override { m_said << QString("rate=%1").arg(rate); }
    void CountFrom(MotorPlace motor) override { m_said << QString("from=%1").arg(motor.X); }
    void ZeroCounters(int32_t mask) override { m_said << QString("4123=%1").arg(mask); }
    void ClearScan() override { m_said << "cleared"; }
    void OnArrived() override { m_said << "arrived"; }
    void ShowLinkState(Text what) override {
        m_said << (what == Text::MotorNotConnected           ? "lost"
                   : what == Text::MotorEncoderMissing       ? "encoder!"
                   : what == Text::MotorPlacesWithoutEncoder ? "alone"
                                                             : "found");
    }
    void OnTrouble(Text what) override {
        m_said << (what == Text::InstrumentDidNotAnswer ? "unanswered"
                   : what == Text::MotorNotStopped      ? "unstopped"
                                                        : "unsent");
    }

    const MOTOR_POINT m_end;
    LiveTime m_now{};
    QStringList m_said;
    bool m_deaf = false, m_refusing = false;
};

struct MotorSequence {
    const char* Name;
    QString Before, Events; ///< what comes of the first is not looked at
    const char* Expected;
    MotorScanControl::State Then;
    With Encoders = With::NoEncoder;
    bool Newer = true;
};

TEST(MotorScan, Sequences) {
    using enum MotorScanControl::State;
    const QString started = "start yes step=0 ", recording = started + "12 on on step=1 ";
    const QString paused = recording + "start 8 ";
    const MotorSequence sequences[] = {
        {"Start asks first", "", "start", "7", Asking},
        {"No moves nothing", "start", "no yes", "", Idle},
        {"Yes goes", "start", "yes yes", "4133 1", Running},
        {"ready, then the first point", started, "on 12 beside on beside", "13 recorded recorded",
         Running},
        {"one encoder", "start yes", "step=0 on 12 beside on on", "from=5.02 from=5.02 13 recorded",
         Running, With::OneEncoder, false},
        {"one encoder is set at every fourth step to where the motor is", recording,
         "step=2 step=3 end step=4", "recorded from=5", Running, With::OneEncoder},
        {"two encoders", started, "on 12 beside on on", "from=5.02 13 16(0) recorded", Running,
         With::TwoEncoders},
        {"older hardware waits for 8200", started, "8200 12 on on", "4123=5", Running,
         With::TwoEncoders, false},
        {"and goes on with it", started + "12", "8200 on", "13 16(0) recorded", Running,
         With::TwoEncoders, false},
        {"not with that of the scan before", started + "12 stop 11 clear start yes",
         "12 8200 on 8200 on", "4123=5 13 16(0) recorded", Running, With::TwoEncoders, false},
        {"unless that never comes", started + "12 4s stop 11 clear start yes", "12 8200 on",
         "4123=5 13 16(0) recorded", Running, With::TwoEncoders, false},
        {"unless that was lost in a silence", started + "12 silence 8 on start",
         "12 8200 step=0 step=0 on", "4123=5 13 16(0) recorded", Running, With::TwoEncoders, false},
        {"ready again zeroes nothing", recording, "step=0 12 beside on", "13 16(0) recorded",
         Running, With::TwoEncoders},
        {"steps outside the path", started + "12", "step=5 step=-1 on", "13 recorded", Running},
        {"a cut record says nothing", recording, "cut on", "recorded", Running},
        {"4112 changes nothing", recording, "4112 on", "recorded", Running},
        {"the end", recording, "8198 11 on start", "3 path arrived 16(1)", Stopped},
        {"the next scan", recording + "8198 11", "clear start yes on", "7 4133 1", Running},
        {"what comes late of the scan before is none of it", recording + "stop 11 clear start yes",
         "12 step=4 end end step=0 on on on", "from=5 from=5.02 13 recorded recorded", Running,
         With::OneEncoder},
        {"whether or not the next one tells its first step", recording + "stop 11 clear start yes",
         "12 step=4 end on on step=1 on", "from=5.02 13 recorded recorded", Running,
         With::OneEncoder},
        {"nor is its end", recording + "stop 11 clear start yes", "8198 12 on on",
         "13 recorded recorded", Running},

        {"records go on until the pause is confirmed", recording, "start start on 8 on",
         "2 recorded", Paused},
        {"and again from the resume on", paused, "step=1 on start on step=1 beside step=1 on",
         "10 recorded recorded recorded", Running},
        {"and while the motor rolls on, but not when it is moved later", paused,
         "beside on thousand 1s on beside", "recorded recorded", Paused},
        {"also when it has stood for a moment, whose records took long", paused,
         "beside 1s beside 1s beside on", "recorded recorded", Paused},
        {"also when the resume has overtaken its records", paused, "start beside on step=1 beside",
         "10 recorded recorded recorded", Reentering},
        {"and its steps", paused, "start beside step=2 on step=2 beside step=2 on",
         "10 recorded recorded recorded recorded", Running},
        {"a pause while resuming counts anew", paused, "start step=1 start 8 start step=1 on",
         "10 2 10 recorded", Reentering},
        {"no 13 after a pause", started + "12", "start on 8 on", "2", Paused},
        {"but after the resume", started + "12 start 8", "start step=0 step=0 on", "10 13 recorded",
         Running},
        {"stop", recording, "stop on 11 12 start yes", "path 3 16(1)", Stopped},
        {"stop in a pause", paused, "stop start", "path 3", Stopped},
        {"no clearing while it moves", recording, "clear area", "", Running},
        {"leaving", paused, "close start area", "3", Stopped},

        {"the area", "", "area start area step=1 12 on", "outline 1", ShowingArea},
        {"its end", "area", "8198 11", "3 path 16(1)", Stopped},
        {"the area is no answer", "start", "area yes", "outline 1", ShowingArea},
        {"the path follows the outline", "area 11 clear", "start yes", "7 path 4133 1", Running},
        {"the client has stopped", recording, "11 on clear start yes", "16(1) 7 path 4133 1",
         Running},
        {"its word before the start does not count", "12", "start yes on", "7 path 4133 1",
         Running},
        {"a late answer to a stop", recording + "stop clear start yes", "11", "3 16(1)", Stopped},

        {"the motor is lost", recording, "nomotor nomotor on", "3 lost found", Stopped},
        {"also in a pause", paused, "nomotor on start", "3 lost found", Stopped},
        {"an encoder is lost", recording, "unplugged unplugged clear start area", "3 encoder!",
         Idle, With::TwoEncoders},
        {"without its one encoder the motor goes on", recording, "unplugged unplugged on",
         "alone recorded recorded found recorded", Running, With::OneEncoder},
        {"the link box is no Yes", "start", "nomotor on yes", "3 lost found", Idle},
        {"silence pauses, and Resume goes on when records are back", recording,
         "silence clear start area 8 start on start step=1 step=1 on", "2 10 recorded", Running},
        {"also in a pause", paused, "silence clear start on start step=1 step=1 on", "10 recorded",
         Running},
        {"and while resuming", paused + "start", "silence 8 on start", "2 10", Resuming},
        {"silence while the area is shown", "area", "silence", "3", Stopped},
        {"a pause for silence that does not go out", recording, "deaf silence", "unstopped",
         Stopped},
        {"the instrument is gone", paused, "silence gone clear", "3", Idle},
        {"silence is no Yes", "start", "silence on yes", "", Idle},
        {"the client ends", recording, "ended on clear start yes area", "unsent unsent", Idle},
        {"no Go without the points", "area 11 clear nopoints", "start yes area", "7 unsent unsent",
         Idle},
        {"a path that ended in silence", recording, "silence end 4s end 1s end on start",
         "2 recorded recorded 3 path arrived", Stopped},
        {"and in one that was too short to be noticed", recording, "end 5s end",
         "recorded 3 path arrived", Stopped},
        {"a pause at the end of the path is one", recording, "start end 8 end 5s end start",
         "2 recorded 10", Resuming},
        {"a pause that does not go out", recording, "deaf start on", "unstopped", Stopped},
        {"a question pauses the scan", recording, "rest 8 rest start", "2 10", Resuming},
        {"and ends the area", "area", "rest", "path 3", Stopped},
        {"a stop that does not go out", recording, "deaf stop", "unstopped", Stopped},
    };
    for (const MotorSequence& sequence : sequences) {
        SCOPED_TRACE(sequence.Name);
        MotorStory story(sequence.Encoders, sequence.Newer);
        story.Idle().Play(sequence.Before);
        EXPECT_EQ(story.Play(sequence.Events), sequence.Expected);
        EXPECT_EQ(story.Scan.GetState(), sequence.Then);
    }
}

/// Whatever happens in whatever order: what sets the motor going comes of the operator alone, Go
/// runs the points that were meant, and a motor that was set going is watched until it is stopped.
TEST(MotorScan, TheMotorNeverMovesUnasked) {
    const QStringList events =
        QString("start start yes yes no area stop clear on on on beside "
                "rest end nomotor unplugged cut silence gone 4112 8198 8200 8 11 12 12 "
                "step=0 step=1 step=9 1s")
            .split(u' ');
    MotorStory story(With::TwoEncoders);
    story.Idle();
    std::mt19937 random(1);
    QString held = "path";
    bool going = false, paused = false;
    bool scans = false, late = false; // an end that is told now is that of the scan before
    int handshakes = 0;
    for (int i = 0; i < 200'000; ++i) {
        const QString event = events[qsizetype(random() % size_t(events.size()))];
        going = going && event != "11" && (event != "8198" || (scans && late));
        late = late && !(going && scans && event == "step=0");
        for (const QString& said : QString::fromStdString(story.Play(event)).split(u' ')) {
            if (said == "path" || said == "outline")
                held = said;
            if (said == "1") {
                ASSERT_TRUE(!going && (event == "yes" || event == "area"));
                ASSERT_EQ(held, event == "yes" ? "path" : "outline");
                scans = event == "yes";
            }
            ASSERT_TRUE(said != "10" || (event == "start" && going));
            ASSERT_TRUE(said != "13" || (going && !paused));
            handshakes += said == "13";
            late = late && said != "13";
            going = said == "1" || (going && said != "3");
            paused = said == "2" || (paused && said != "10" && said != "1");
        }
        late = late || (scans && !going);
        ASSERT_EQ(story.Scan.IsUnderWay(), going);
    }
    EXPECT_GT(handshakes, 0);
}

TEST(MotorScan, TheRateIsMeasuredFirst) {
    EXPECT_EQ(MotorStory().Play("4112 start area 8198"), "path 7 16(1) 3 path");
    EXPECT_EQ(MotorStory(With::OneEncoder, false).Measure(), "path 7 16(1) rate=120 recorded");
    EXPECT_EQ(MotorStory(With::NoEncoder, false).Measure(), "path 7 16(1) rate=170 recorded");
    MotorStory story(With::OneEncoder);
    EXPECT_EQ(story.Measure(), "path 7 16(1) rate=200 recorded");
    EXPECT_EQ(story.Play("on 9s"), "");
    EXPECT_TRUE(story.Scan.Waiting());
    EXPECT_EQ(story.Play("1s 20s"), "unanswered");
    EXPECT_FALSE(story.Scan.Waiting());
    EXPECT_EQ(story.Play("4112 4112 on start"), "cleared 7");

    MotorStory silent;
    EXPECT_EQ(silent.Play("15s"), "path 7 16(1) unanswered");
    EXPECT_EQ(silent.Measure(), "rate=200 recorded");
}

TEST(MotorScan, StepsAndTimeLeft) {
    const AppHouse withTexts;
    MotorStory story;
    const auto after = [&](const char* events) {
        story.Play(events);
        return story.Scan.TimeLeft();
    };
    story.Idle();
    EXPECT_EQ(after("start yes step=0 9s"), 4s);
    EXPECT_EQ(after("12 on step=1 1s"), 3s);
    EXPECT_EQ(FormatStep(story.Scan), "Step 1 of 4\n(25%)");
    EXPECT_EQ(after("start 8 9s start step=1 9s"), 3s);
    EXPECT_EQ(after("step=1 1s"), 2s);
    EXPECT_EQ(after("9s"), 0s);
    EXPECT_EQ(after("stop clear"), 4s);
    EXPECT_EQ(after("start yes step=0 8198"), 0s);

    EXPECT_EQ(FormatTimeLeft(3725s), "Time Left : 1:02:05");
    EXPECT_EQ(FormatTimeLeft(36000s), "Time Left : 10:00:00");
    EXPECT_EQ(FormatStep(MotorStory({.Path = {{0, 0, 1}}, .Outline = {}}).Scan),
              "Step 0 of 0\n(100%)");
}

TEST(MotorScan, KnowsWhereTheMotorStandsAndWhereItIsAwaited) {
    MotorStory story;
    story.Idle().Play("on 9s on start yes 12 beside 4s beside");
    EXPECT_FALSE(story.Scan.StandsAt());
    story.Play("1s");
    EXPECT_EQ(story.Scan.StandsAt(), (MotorPlace{5.021, 7}));
    EXPECT_EQ(story.Scan.AwaitedAt(), (MotorPlace{5, 7}));
    story.Play("on"); // it has arrived
    EXPECT_FALSE(story.Scan.AwaitedAt());
    story.Play("start 8 on 9s on start 4s"); // the pause does not count
    EXPECT_FALSE(story.Scan.StandsAt());
    story.Play("1s");
    EXPECT_TRUE(story.Scan.StandsAt());
    story.Play("stop");
    EXPECT_FALSE(story.Scan.StandsAt());
}

TEST(MotorScan, KnowsWhoseWordItWaitsForWhileTheMotorIsWhereItBelongs) {
    const Text program = Text::WaitingForMotorProgram, zero = Text::ScanWaitsForEncodersZero;
    const struct {
        const char* Events;
        Text Older, Newer; ///< by two encoders
    } cases[] = {
        {"start yes on", program, program},
        {"start yes on 12 on on", zero, Text::NoText},
        {"start yes on 12 on 8200 8200 beside", Text::NoText, Text::NoText},
        {"start yes beside", Text::NoText, Text::NoText}, // the motor has to come
        {"start yes on 12 on 8200 on beside start", program, program},
        {"start yes on 12 on start 8 start step=0 step=0 on", zero, Text::NoText},
        {"start yes on 12 on stop 11 clear area on", Text::NoText, Text::NoText},
    };
    for (const auto& [events, older, newer] : cases)
        for (const bool isNewer : {false, true}) {
            SCOPED_TRACE(testing::Message() << events << (isNewer ? ", newer" : ", older"));
            MotorStory story(With::TwoEncoders, isNewer);
            story.Idle().Play(events);
            EXPECT_EQ(story.Scan.AwaitedWord(), isNewer ? newer : older);
        }
}

TEST(MotorScan, ThePlanIsInMillimetres) {
    CMotorXYScanSettings setup = SmallArea(With::TwoEncoders);
    setup.ScanSpeed = 80;
    const auto speeds = [&](ScanPattern pattern) {
        setup.ScanStrategy = pattern;
        const MotorPlan plan = MotorPlan::Of(setup, LengthUnit::Inches, true);
        EXPECT_EQ(plan.Outline.at(2), (MOTOR_POINT{5 + 254, 7 + 508}));
        return std::tuple(plan.SpeedX, plan.SpeedY, plan.Speed);
    };
    EXPECT_EQ(speeds(ScanPattern::Width), std::tuple(80, 10, 80));
    EXPECT_EQ(speeds(ScanPattern::Length), std::tuple(10, 80, 80));
    EXPECT_EQ(speeds(ScanPattern::Spiral), std::tuple(80, 80, 80));
    setup.UsingEncoder = false;
    EXPECT_EQ(speeds(ScanPattern::Width), std::tuple(80, 80, 80));
}

} // namespace
