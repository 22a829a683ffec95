#include "foundation/persistence.h"
#include "model/channel/pulrec.h"
#include "support/recording_instrument.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using enum Param;

namespace {

/// Writes the notices of a parameter between the messages to the instrument.
class Listener : public MessageTarget {
public:
    explicit Listener(std::vector<std::string>& log) : m_log(log) {}
    intptr_t OnMessage(const Message& message) override {
        const char* kind = message.id == MessageId::ParamValue  ? "value "
                           : message.id == MessageId::ParamStep ? "step "
                                                                : "state ";
        m_log.push_back(kind + std::to_string(message.code));
        if (onMessage)
            onMessage(message);
        return 0;
    }
    std::function<void(const Message&)> onMessage;

private:
    std::vector<std::string>& m_log;
};

TEST(Param, TellsItsListenerFirstThenTheInstrument) {
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    Listener listener(instrument.Log);
    instrument.Take();

    channel.At(Range).SetNotifyWindow(&listener);
    EXPECT_THAT(instrument.Take(), ElementsAre("value 11", "step 11", "state 11", "11=100"));
    channel.At(Range).SetValue(50);
    EXPECT_THAT(instrument.Take(), ElementsAre("value 11", "state 11", "11=50"));
    channel.At(Range).NextStep();
    EXPECT_THAT(instrument.Take(), ElementsAre("step 11"));

    // A listener that changes another parameter from inside: the instrument hears of that first.
    listener.onMessage = [&](const Message& message) {
        if (message.id == MessageId::ParamValue)
            channel.At(Reject).SetValue(7);
    };
    channel.At(Range).SetValue(60);
    EXPECT_THAT(instrument.Take(), ElementsAre("value 11", "13=7", "state 11", "11=60"));

    channel.At(Range).NotifyOn = false;
    channel.At(Range).SetValue(70);
    EXPECT_THAT(instrument.Take(), IsEmpty());
    EXPECT_EQ(channel.GetParamFloat(Range), 70);
}

TEST(Param, GoesInSteps) {
    struct Case {
        const char* name;
        Param param;
        float from;
        int step;
        bool up;
        float to;
        const char* text;
        bool canIncrease, canDecrease;
    };
    const Case cases[] = {
        {"up", Gain, 30, 0, true, 30.5F, "30.5", true, true},
        {"no zeros at the end", DisplayDelay, 12.4F, 3, true, 12.5F, "12.5", true, true},
        {"to the limit", Gain, 109.5F, 1, true, 110, "110", false, true},
        {"exactly to zero", DisplayDelay, 0.01F, 0, false, 0, "0", true, true},
        {"into the coarse range", Range, 99.5F, 2, true, 100, "100", true, true},
        {"in the fine range", Range, 99, 2, true, 99.5F, "99.5", true, true},
        {"with sign", Curve1, 2, 0, true, 3, "+3", true, true},
        {"zero has no sign", Curve1, 1, 0, false, 0, "0", true, true},
        {"to the last item", Damping, 9, 0, true, 10, "10", false, true},
        {"not beyond it", Damping, 10, 0, true, 10, "10", false, true},
        {"around", PulserMode, 1, 0, true, 0, "0", true, true},
        {"around the other way", Display, 0, 0, false, 5, "5", true, true},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        CPulrec channel;
        CPulrecParam& param = channel.At(c.param);
        param.Uncover(CPulrecParam::Layer::Mode); // as with a curve
        param.SetStepIndex(c.step);
        param.SetValue(c.from);
        if (c.up)
            param.StepUp();
        else
            param.StepDown();
        EXPECT_FLOAT_EQ(param.GetValue(), c.to);
        EXPECT_EQ(param.FormatValue().toStdString(), c.text);
        EXPECT_EQ(param.CanIncrease(), c.canIncrease);
        EXPECT_EQ(param.CanDecrease(), c.canDecrease);
    }
    CPulrec channel;
    channel.At(Range).SetStepIndex(2);
    channel.At(Range).SetValue(99.5F);
    channel.At(Range).StepUp();
    EXPECT_EQ(channel.At(Range).GetStepText(), QStringLiteral("1")) << "fine steps end at 100 mm";
    channel.At(MeasValue).StepUp();
    EXPECT_EQ(channel.GetParamInt(MeasValue), 0) << "disabled";
}

TEST(Param, IsExactlyWhatItWasAfterAsManyStepsBack) {
    CPulrec channel;
    const auto there = [&](Param id, float from, int steps) {
        CPulrecParam& param = channel.At(id);
        param.SetValue(from);
        for (int step = 0; step < 2 * steps; ++step)
            step < steps ? param.StepUp() : param.StepDown();
        EXPECT_EQ(param.GetValue(), from);
    };
    for (const auto& [id, typed] :
         {std::pair(Range, 63.3F), {aStart, 15.7F}, {aWidth, 2.1F}, {ProbeDelay, 0.97F}})
        there(id, channel.At(id).RoundTyped(typed), 30);
    constexpr float dragged = 21.63712F;
    there(aWidth, dragged, 1);
}

TEST(Param, TakesOnlyWhatFits) {
    CPulrec channel;
    CPulrecParam& gain = channel.At(Gain);
    gain.SetValue(500);
    EXPECT_EQ(gain.GetValue(), 110);
    gain.SetValue(std::numeric_limits<float>::quiet_NaN());
    EXPECT_EQ(gain.GetValue(), 110);
    gain.SetMax(60);
    EXPECT_EQ(gain.GetValue(), 60);
    gain.SetMin(60);
    gain.SetValue(20);
    EXPECT_EQ(gain.GetValue(), 60);
    EXPECT_FALSE(gain.CanIncrease() || gain.CanDecrease()) << "only one value is left";
    gain.SetMin(-30);
    channel.At(Display).SetValue(9);
    EXPECT_EQ(channel.GetDisplayMode(), DisplayMode::Logarithmic);
    channel.At(Display).SetValue(-3);
    EXPECT_EQ(channel.GetDisplayMode(), DisplayMode::FullWave);
    gain.SetStepIndex(99);
    gain.StepDown();
    EXPECT_EQ(gain.GetValue(), 40) << "the last step there is: 20 dB";
}

TEST(Param, UnderstandsTypedNumbers) {
    const CPulrec channel;
    EXPECT_FLOAT_EQ(channel.At(aStart).RoundTyped(30), 30);
    EXPECT_FLOAT_EQ(channel.At(aStart).RoundTyped(12.37F), 12.3F);
    EXPECT_FLOAT_EQ(channel.At(BGain).RoundTyped(12.37F), 12);
    EXPECT_FLOAT_EQ(channel.At(BGain).RoundTyped(-0.2F), -0.5F);
    EXPECT_FLOAT_EQ(channel.At(Range).RoundTyped(12.37F), 12.37F) << "two ranges";

    CPulrec inches;
    inches.MetricUnit = LengthUnit::Inches;
    inches.DefineParam(aStart);
    for (const float typed : {0.75F, 25.0F, 114.3F, 295.299F})
        EXPECT_NEAR(inches.At(aStart).RoundTyped(typed), typed, 0.0001);
}

/// A parameter's record as other programs write it.
struct RecordBytes {
    float value = 42, min = 10, max = 60;
    int16_t stepIndex = 1;
    int32_t kind = 0;
    std::vector<float> steps{0.25F, 5};
    int32_t stepCount = 2;
    QStringList items{};

    QByteArray Build(const char* className = "CPulrecParam") const {
        FileWriter body;
        WriteVersionHeader(body, QString::fromLatin1(className), 2);
        for (const float number : {0.0F, 33.0F, 0.0F})
            body.Write(number);
        body.Write(int32_t(0));
        for (const float number : {value, 0.0F, value, min, max})
            body.Write(number);
        for (const int16_t number : {int16_t(-1), int16_t(4), stepIndex})
            body.Write(number);
        for (const int32_t number : {kind, 999, stepCount, 1, 1, 0, 0, 1, 0, 0, 0})
            body.Write(number);
        body.Write(std::span<const float>(steps));
        body.Write(int32_t(items.size()));
        for (const QString& item : items)
            WriteCountedString(body, item);
        for (int i = 0; i < 11; ++i)
            WriteCountedString(body, QStringLiteral("other"));
        return Framed(body.Bytes());
    }
    static QByteArray Framed(const QByteArray& body) {
        FileWriter file;
        file.Write(int64_t(body.size()));
        file.Write(~int64_t(body.size()));
        file.WriteBytes(std::as_bytes(std::span(body)));
        return file.Bytes();
    }
};

TEST(Param, ShowsATypedValueBetweenItsSteps) {
    CPulrec channel;
    for (const float range : {99.5F, 100.5F, 99.5F, 100.0F, 250.0F}) {
        channel.ChangeParamValue(Range, range);
        EXPECT_EQ(channel.At(Range).FormatValue().toFloat(), range);
    }
}

TEST(ParamRecord, RestoresValueLimitsAndSteps) {
    CPulrec channel;
    CPulrecParam& gain = channel.At(Gain);
    gain.Enable(false);
    FileReader file(RecordBytes().Build());
    gain.ReadRecord(file);
    EXPECT_EQ(file.BytesLeft(), 0);
    EXPECT_EQ(gain.GetValue(), 42);
    EXPECT_EQ(gain.Min(), 10);
    EXPECT_EQ(gain.Max(), 60);
    EXPECT_EQ(gain.GetStepText(), QStringLiteral("5"));
    EXPECT_EQ(gain.GetDefaultText(), QStringLiteral("33"));
    EXPECT_EQ(gain.Id(), Gain);
    EXPECT_TRUE(gain.CanIncrease() && gain.CanDecrease());
}

TEST(ParamRecord, OfVersionOneHoldsValueAndStep) {
    FileWriter body;
    WriteVersionHeader(body, QStringLiteral("CPulrecParam"), 1);
    body.Write(55.0F);
    body.Write(int16_t(3));
    FileReader file(RecordBytes::Framed(body.Bytes()));
    CPulrec channel;
    channel.At(Gain).ReadRecord(file);
    EXPECT_EQ(channel.GetParamFloat(Gain), 55);
    EXPECT_EQ(channel.At(Gain).StepIndex(), 3);
    EXPECT_EQ(channel.At(Gain).Max(), 110);
}

TEST(ParamRecord, KeepsTheChoicesOfAnotherInstrument) {
    // Another hardware type has longer pulses than the one that is connected.
    CPulrec channel;
    const int known = int(channel.At(PulseWidth).Items().size());
    RecordBytes record{.value = float(known + 1), .min = 0, .max = float(known + 1), .kind = 1};
    record.steps = {};
    record.stepCount = 0;
    for (int i = 0; i < known + 2; ++i)
        record.items.append(QString::number(i));
    FileReader file(record.Build());
    channel.At(PulseWidth).ReadRecord(file);
    EXPECT_EQ(channel.At(PulseWidth).GetValueText(), QString::number(known + 1));
    EXPECT_EQ(channel.At(PulseWidth).Items()[2].trimmed(), QStringLiteral("50"));
}

TEST(ParamRecord, ReadsWhatItWrote) {
    CPulrec source, target;
    source.At(Gain).SetMax(90);
    source.At(Gain).SetValue(45);
    source.At(Display).SetValue(3);
    FileWriter written;
    source.At(Gain).WriteRecord(written);
    source.At(Display).WriteRecord(written);
    FileReader file(written.Bytes());
    target.At(Gain).ReadRecord(file);
    target.At(Display).ReadRecord(file);
    EXPECT_EQ(file.BytesLeft(), 0);
    EXPECT_EQ(target.GetParamFloat(Gain), 45);
    EXPECT_EQ(target.At(Gain).Max(), 90);
    EXPECT_EQ(target.GetDisplayMode(), DisplayMode::RF);
}

TEST(ParamRecord, RefusesDamage) {
    const auto read = [](const QByteArray& bytes) {
        CPulrec channel;
        FileReader file(bytes);
        channel.At(Gain).ReadRecord(file);
        return channel.GetParamFloat(Gain);
    };
    const QByteArray whole = RecordBytes().Build();
    const QByteArray body = whole.mid(16);
    const qsizetype header = 8 + 5 * 2 + 8 + 13 * 2 + 2;
    const qsizetype needed = body.size() - 11 * (8 + 6 * 2); // without the texts at the end
    for (qsizetype size = 0; size < needed; ++size) {
        EXPECT_THROW(read(whole.first(size)), CCException) << "file ends at " << size;
        if (size >= header) {
            EXPECT_THROW(read(RecordBytes::Framed(body.first(size))), CCException)
                << "frame ends at " << size;
        }
    }
    EXPECT_THROW(read(RecordBytes{.stepCount = 0x7FFFFFFF}.Build()), CCException);
    EXPECT_THROW(read(RecordBytes{.stepCount = -1}.Build()), CCException);
    EXPECT_THROW(read(RecordBytes{.value = std::numeric_limits<float>::infinity()}.Build()),
                 CCException);
    EXPECT_THROW(read(RecordBytes{.kind = 1}.Build()), CCException);
    EXPECT_THROW(read(RecordBytes().Build("CTemplateData")), CCException);
    const auto damaged = [&](qsizetype place) {
        QByteArray bytes = whole;
        bytes[16 + header + place] = char(bytes[16 + header + place] ^ 3);
        return bytes;
    };
    for (const qsizetype place : {-2, 16, 24}) // the version; the value and its copy
        EXPECT_THROW(read(damaged(place)), CCException) << place;
    EXPECT_EQ(read(RecordBytes{.stepIndex = 1000}.Build()), 42);
}

TEST(ParamRegistry, KeepsValueAndStep) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    CRegistry key(QStringLiteral("Test"));
    CPulrec source, target;
    source.At(Gain).SetValue(45.5F);
    source.At(Gain).SetStepIndex(4);
    source.At(Gain).SaveToRegistry(key);
    target.At(Gain).LoadFromRegistry(key);
    EXPECT_EQ(target.GetParamFloat(Gain), 45.5F);
    EXPECT_EQ(target.At(Gain).StepIndex(), 4);

    target.At(Reject).SetValue(50);
    target.At(Reject).Enable(false);
    target.At(Reject).LoadFromRegistry(key);
    EXPECT_EQ(target.GetParamFloat(Reject), 0) << "not stored: the default";
    EXPECT_TRUE(target.At(Reject).IsEnabled());

    key.WriteFloat(QStringLiteral("Gain"), std::numeric_limits<float>::quiet_NaN());
    key.WriteInt(QStringLiteral("GainStp"), -5);
    target.At(Gain).LoadFromRegistry(key);
    EXPECT_EQ(target.GetParamFloat(Gain), 30);
    EXPECT_EQ(target.At(Gain).StepIndex(), 0);
}

} // namespace
