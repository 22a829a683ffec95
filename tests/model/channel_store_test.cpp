#include "foundation/current.h"
#include "model/channel/channel_fields.h"
#include "model/channel/channel_list.h"
#include "support/channel_record_bytes.h"
#include "support/recording_instrument.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::Each;
using testing::ElementsAre;

namespace {

const QString Context = QStringLiteral("BScan\\VEX7-4");

/// A channel's set-up in the settings store.
class ChannelStore : public testing::Test {
protected:
    SettingsStore store;
    Provide<SettingsStore> provide{store};
};

TEST_F(ChannelStore, BringsBackTheLastSetUp) {
    CPulrec saved;
    saved.ContextName = Context;
    saved.At(Param::Range).SetValue(50);
    saved.At(Param::aSwitch).SetValue(1);
    saved.At(Param::aThreshold).SetValue(45);
    saved.SetChoice(DacMode::Curve);
    saved.At(Param::DACPoints).SetMax(MaxDacPoints);
    saved.SetParamValue(Param::DACPoints, 3);
    for (int i = 0; i < 3; ++i)
        saved.Curves.DacPoints[0][size_t(i)] = {.Time = float(i + 1), .SampleLevel = 900 - i};
    saved.AGainOn = true;
    saved.SetParamValue(Param::AGain, 12);
    saved.SetParamValue(Param::aWidth, 8);
    saved.SetGateAView(true);
    std::vector<int16_t> first(50, 5), second(50, 6);
    first[49] = 300;
    saved.CurrentAScan().Resize(50);
    saved.CurrentAScan().SetData(first, second);
    saved.FftMarkers[1] = {.Frequency = 3.5f, .Column = 10, .Row = 20};
    saved.Freeze = FreezeMode::Frozen;
    saved.SaveToRegistry();

    CPulrec loaded;
    loaded.LoadFromRegistry(Context);
    EXPECT_EQ(loaded.ContextName, Context);
    EXPECT_EQ(loaded.GetParamFloat(Param::Range), 8);
    EXPECT_EQ(loaded.GetParamFloat(Param::aThreshold), 45);
    EXPECT_EQ(loaded.GetParamInt(Param::DACPoints), 3);
    EXPECT_EQ(loaded.Curves.DacPoints[0][2].SampleLevel, 898);
    EXPECT_TRUE(loaded.AGainOn);
    EXPECT_EQ(loaded.GetParamFloat(Param::AGain), 12);
    EXPECT_EQ(loaded.GetParamFloat(Param::BGain), loaded.GetParamFloat(Param::Gain));
    EXPECT_EQ(loaded.At(Param::Range).OwnValue(), 50);
    EXPECT_EQ(loaded.Freeze, FreezeMode::Frozen);
    ASSERT_EQ(loaded.CurrentAScan().SampleCount(), 50);
    EXPECT_EQ(loaded.CurrentAScan().GetSamples()[49], 300);
    EXPECT_EQ(loaded.FftMarkers[1].Row, 20);

    // A missing trace, and a value of another type.
    CRegistry key = ChannelKey(Context);
    key.WriteInt(QStringLiteral("Display"), std::bit_cast<int32_t>(3.0f)); // RF
    key.DeleteValue(QStringLiteral("AScanNeg"));
    key.WriteString(QStringLiteral("DACCurvePoints"), QStringLiteral("text"));
    key.WriteString(QStringLiteral("Range"), QStringLiteral("50"));
    key.WriteInt(QStringLiteral("GateAView"), 0);
    CPulrec other;
    other.LoadFromRegistry(Context);
    EXPECT_THAT(other.CurrentAScan().GetSamples2(), Each(511));
    EXPECT_EQ(other.GetParamInt(Param::DACPoints), 0);
    EXPECT_EQ(other.GetDacMode(), DacMode::Off);
    EXPECT_EQ(other.GetParamFloat(Param::Range), 100);

    // Peak hold is taken up again, but not its A-scan.
    key.WriteInt(QStringLiteral("Freeze"), 2);
    CPulrec held;
    held.LoadFromRegistry(Context);
    EXPECT_EQ(held.Freeze, FreezeMode::PeakHold);
    EXPECT_FALSE(held.CurrentAScan().HasSamples());
}

TEST_F(ChannelStore, IgnoresTheOtherUnitAndResetsWithoutASetUp) {
    CPulrec saved;
    saved.At(Param::Gain).SetValue(50);
    saved.SaveToRegistry(Context);
    ChannelKey(Context).WriteInt(QStringLiteral("MetricUnit"), 1);
    CPulrec channel;
    channel.At(Param::Gain).SetValue(20);
    channel.LoadFromRegistry(Context);
    EXPECT_EQ(channel.GetParamFloat(Param::Gain), 20);
    channel.LoadFromRegistry(QStringLiteral("never used"));
    EXPECT_EQ(channel.GetParamFloat(Param::Gain), 30);
}

/// A report prints them.
TEST_F(ChannelStore, HasWhatWasMeasuredOnTheSpectrumOfEachSetUp) {
    CPulrec channel;
    const auto enter = [&channel](const char* setUp) {
        channel.SaveToRegistry();
        channel.LoadFromRegistry(QLatin1String(setUp));
        return std::pair(channel.FftMarkers[0].Frequency, channel.FftMeasure());
    };
    enter("Weld");
    channel.FftMarkers[0].Frequency = 3.5F;
    EXPECT_EQ(enter("Never used"), std::pair(-1.0F, -1));
    enter("Plate");
    EXPECT_EQ(enter("Never used"), std::pair(-1.0F, -1));
    EXPECT_EQ(enter("Weld"), std::pair(3.5F, 1));
}

/// One set-up draws limits that would cut the values of the next.
TEST_F(ChannelStore, IsNotCutByTheLimitsOfTheSetUpBefore) {
    using enum Param;
    constexpr std::pair<Param, float> values[] = {
        {USVelocity, 5920}, {Range, 500},     {PulseWidth, 5}, {PulseShape, 1}, {PulseWidth, 150},
        {Filter, 1},        {LowCut, 10},     {LowFFT, 3},     {HighFFT, 8},    {UseDiameter, 1},
        {Diameter, 2000},   {Thickness, 300}, {aSwitch, 1},    {aStart, 450}};
    CPulrec saved;
    for (const auto& [param, value] : values)
        saved.ChangeParamValue(param, value);
    saved.SetIEGateTimes(100, 120); // behind 75 mm of water
    saved.SetChoice(DacMode::Curve);
    saved.SetParamValue(DACPoints, 3);
    saved.SaveToRegistry(Context);

    CPulrec channel;
    for (const auto& [param, value] : {std::pair(PulseWidth, 5.0f),
                                       {Filter, 1},
                                       {HighCut, 5},
                                       {UseDiameter, 1},
                                       {Diameter, 100},
                                       {LowFFT, 9},
                                       {DACMode, 3},
                                       {aSwitch, 1},
                                       {aSwitch, 0}})
        channel.ChangeParamValue(param, value);
    channel.Settle();
    channel.LoadFromRegistry(Context);
    for (const Param param : {USVelocity, Range, PulseWidth, PulseShape, LowCut, LowFFT, HighFFT,
                              Diameter, Thickness, aStart, IEStart, IEEnd, DACPoints, DACMode})
        EXPECT_FLOAT_EQ(channel.GetParamFloat(param), saved.GetParamFloat(param)) << int(param);
    EXPECT_FLOAT_EQ(channel.At(Range).Min(), 0.74f);

    channel.LoadFromRegistry(QStringLiteral("never used"));
    const CPulrec fresh;
    for (int i = 0; i < ParamCount; ++i)
        EXPECT_FLOAT_EQ(channel.GetParamFloat(Param(i)), fresh.GetParamFloat(Param(i))) << i;
}

/// Without a stored set-up the channel starts anew, and the instrument with it.
TEST_F(ChannelStore, WithoutASetUpEndsFreezeAndDgsMode) {
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    channel.SetFreezeMode(FreezeMode::Frozen);
    channel.DgsApplied = true;
    instrument.Take();
    channel.LoadFromRegistry(QStringLiteral("never used"));
    EXPECT_EQ(channel.Freeze, FreezeMode::Live);
    EXPECT_EQ(channel.NextFreeze(), FreezeMode::Frozen);
    EXPECT_FALSE(channel.DgsApplied);
    EXPECT_THAT(instrument.Log, Contains("100=0"));
}

TEST_F(ChannelStore, TellsALiveInstrument) {
    CPulrec saved;
    saved.At(Param::Gain).SetValue(50);
    saved.SaveToRegistry(Context);
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    instrument.Take();
    channel.LoadFromRegistry(Context);
    for (const char* line : {"4=50", "zone A", "zone B"})
        EXPECT_THAT(instrument.Log, Contains(line));
}

// ---- The channel list

TEST_F(ChannelStore, ListIsAddressedFromOne) {
    ChannelsSettingsManager list;
    EXPECT_EQ(list.FirstActiveChannel(), 0);
    EXPECT_EQ(list.Allocate(3, ChannelKind::Offline), 3);
    EXPECT_EQ(list.GetChannel(0), nullptr);
    EXPECT_EQ(list.GetChannel(4), nullptr);
    EXPECT_EQ(list.GetChannelSettings(4), nullptr);
    EXPECT_EQ(list.GetChannel(3)->Channel, 3);
    list.GetChannel(3)->Active = true;
    EXPECT_EQ(list.FirstActiveChannel(), 3);
    EXPECT_THAT(list.CollectActiveChannels(), ElementsAre(list.GetChannel(3)));

    list.GetChannel(3)->Settings->At(Param::Gain).SetValue(44);
    list.SetChannel(1, *list.GetChannel(3));
    EXPECT_EQ(list.GetChannel(1)->Channel, 1);
    EXPECT_TRUE(list.GetChannel(1)->Active);
    EXPECT_EQ(list.GetChannelSettings(1)->GetParamFloat(Param::Gain), 44);

    const Provide<ChannelsSettingsManager> provideList(list);
    EXPECT_EQ(&GetActivePulrec(), list.GetChannelSettings(1));
}

class ChannelListFile : public testing::Test {
protected:
    ChannelListFile() {
        list.Allocate(2, ChannelKind::Offline);
        CChannelSettingsEntry& entry = *list.GetChannel(2);
        entry.FilePath = QStringLiteral("C:\\weld.prms");
        entry.StripType = 4;
        entry.Channel = 7;
        entry.Active = true;
        entry.Offset = 1.5f;
        entry.TofdBase = 60;
        entry.GainLevel = 80;
        entry.Settings->At(Param::Gain).SetValue(44);
        list.ParallelFiring = false;
        FileWriter file;
        list.Save(file);
        bytes = file.Bytes();
    }
    ResultCode Load(ChannelsSettingsManager& target, const QByteArray& from) {
        return GuardFileOperation([&] {
            FileReader file(from);
            return target.Load(file);
        });
    }
    ChannelsSettingsManager list;
    QByteArray bytes;
};

TEST_F(ChannelListFile, HoldsEveryField) {
    RecordingInstrument instrument;
    ChannelsSettingsManager loaded;
    ASSERT_EQ(Load(loaded, bytes), ResultCode::Ok);
    ASSERT_EQ(loaded.Count(), 2);
    const CChannelSettingsEntry& entry = *loaded.GetChannel(2);
    EXPECT_EQ(entry.FilePath, QStringLiteral("C:\\weld.prms"));
    EXPECT_EQ(entry.StripType, 4);
    EXPECT_EQ(entry.Channel, 7);
    EXPECT_TRUE(entry.Active);
    EXPECT_EQ(entry.Offset, 1.5f);
    EXPECT_EQ(entry.TofdBase, 60);
    EXPECT_EQ(entry.GainLevel, 80);
    EXPECT_EQ(entry.Settings->GetParamFloat(Param::Gain), 44);
    EXPECT_FALSE(loaded.ParallelFiring);
    EXPECT_THAT(instrument.Log, testing::IsEmpty());

    // Older lists end before the firing mode.
    QByteArray older = bytes.left(bytes.size() - 4);
    const int64_t size = older.size() - 16, check = ~size;
    std::memcpy(older.data(), &size, 8);
    std::memcpy(older.data() + 8, &check, 8);
    loaded.ParallelFiring = true;
    EXPECT_EQ(Load(loaded, older), ResultCode::Ok);
    EXPECT_TRUE(loaded.ParallelFiring);
}

TEST_F(ChannelListFile, ThatIsDamagedLeavesTheListAsItWas) {
    ChannelsSettingsManager loaded;
    loaded.Allocate(1, ChannelKind::Offline);
    const CPulrec* const channel = loaded.GetChannelSettings(1);
    QByteArray otherClass = bytes;
    otherClass[16 + 18 + 8] = 'c';
    QByteArray manyEntries = bytes;
    manyEntries[16 + 18 + 8 + 48 + 2 + 3] = 0x7F;
    for (const QByteArray& damaged : {otherClass, manyEntries, bytes.left(bytes.size() / 2)})
        EXPECT_EQ(Load(loaded, damaged), ResultCode::Damaged);
    EXPECT_EQ(loaded.GetChannelSettings(1), channel);
}

/// A list as another program writes it.
ByteWriter ListBytes(const char* className = "ChannelsSettingsManager", int version = 1,
                     const ChannelRecordBytes& second = {}) {
    ByteWriter out;
    out.Frame([&] {
        out.Header(QString::fromLatin1(className), version).Mark("count").Put(int32_t(2));
        for (const int n : {1, 2}) {
            out.Put(int32_t(n == 2)).Put(1.5f).Put(60.0f).Put(80.0f);
            out.Put(int32_t(n + 5)).Put(int32_t(4)).Text(QStringLiteral("C:\\weld.prms"));
            out.Mark("record" + std::to_string(n));
            (n == 2 ? second : ChannelRecordBytes{}).Write(out);
        }
        out.Mark("firing").Put(int32_t(0));
    });
    return out;
}

TEST_F(ChannelListFile, OfAnotherProgramIsRead) {
    ChannelsSettingsManager loaded;
    ASSERT_EQ(Load(loaded, ListBytes().Bytes), ResultCode::Ok);
    ASSERT_EQ(loaded.Count(), 2);
    const CChannelSettingsEntry& entry = *loaded.GetChannel(2);
    EXPECT_TRUE(entry.Active);
    EXPECT_FALSE(loaded.GetChannel(1)->Active);
    EXPECT_EQ(entry.Offset, 1.5f);
    EXPECT_EQ(entry.TofdBase, 60);
    EXPECT_EQ(entry.GainLevel, 80);
    EXPECT_EQ(entry.Channel, 7);
    EXPECT_EQ(entry.StripType, 4);
    EXPECT_EQ(entry.FilePath, QStringLiteral("C:\\weld.prms"));
    EXPECT_EQ(entry.Settings->GetParamFloat(Param::Gain), 42.5f);
    EXPECT_FALSE(loaded.ParallelFiring);
    EXPECT_EQ(Load(loaded, ListBytes("ChannelsSettingsManager", 2).Bytes),
              ResultCode::NewerVersion);
    EXPECT_EQ(Load(loaded, ListBytes("ChannelsSettingsManager", 1, {.Version = 12}).Bytes),
              ResultCode::NewerVersion);
}

TEST_F(ChannelListFile, CutAnywhereLeavesTheListAsItWas) {
    ChannelsSettingsManager loaded;
    loaded.Allocate(1, ChannelKind::Offline);
    const CPulrec* const channel = loaded.GetChannelSettings(1);
    const auto expect = [&](const QByteArray& file, ResultCode expected) {
        EXPECT_EQ(Load(loaded, file), expected);
        EXPECT_EQ(loaded.GetChannelSettings(1), channel);
        EXPECT_TRUE(loaded.ParallelFiring);
    };
    const ByteWriter whole = ListBytes();
    for (const qsizetype cut : whole.FieldEnds) {
        // What the records hold is cut elsewhere.
        const bool inRecord =
            (cut > whole.Marks.at("record1") + 50 && cut < whole.Marks.at("record2") - 100) ||
            (cut > whole.Marks.at("record2") + 50 && cut < whole.Marks.at("firing") - 20);
        if (inRecord || cut >= whole.Marks.at("firing"))
            continue;
        SCOPED_TRACE(cut);
        QByteArray damaged = whole.Bytes.left(cut);
        expect(damaged, ResultCode::Damaged);
        if (cut < 16)
            continue;
        ByteWriter::PatchFrame(damaged, 0, cut - 16);
        expect(damaged, ResultCode::Damaged);
    }
    for (const int32_t lie : {-1, 3, 0x7FFFFFFF}) {
        QByteArray damaged = whole.Bytes;
        ByteWriter::Patch(damaged, whole.Marks.at("count"), lie);
        expect(damaged, ResultCode::Damaged);
    }
    expect(ListBytes("ChannelsSettings").Bytes, ResultCode::Damaged);
    expect(ListBytes("ChannelsSettingsManager", 1, {.Unit = 1}).Bytes, ResultCode::FileIsImperial);
    expect(ListBytes("ChannelsSettingsManager", 1, {.ClassName = QStringLiteral("VEX")}).Bytes,
           ResultCode::Damaged);
}

TEST_F(ChannelStore, BringsBackAGateViewAndARaisedSlope) {
    using enum Param;
    InstrumentInfo info;
    info.IEAvailable = true;
    const Provide<InstrumentInfo> provideInfo(info);
    CPulrec saved;
    saved.ContextName = Context;
    saved.ChangeParamValue(ProbeDelay, 5);
    saved.StepParamUp(IEActive);
    saved.StepParamUp(aSwitch);
    saved.SetGateAView(true);
    saved.OnInstrumentIEFlags();
    saved.StepParamDown(DACMode);
    saved.ChangeParamValue(DBMM, 0.1F);
    saved.StepDacOffsetUp();
    saved.SaveToRegistry();

    CPulrec loaded;
    loaded.LoadFromRegistry(Context);
    EXPECT_NEAR(loaded.GateA().Start, saved.GateA().Start, 1e-6);
    EXPECT_FALSE(loaded.At(aStart).IsEnabled()) << "it fills the display";
    ASSERT_GT(saved.Curves.DacOffset, 0);
    EXPECT_EQ(loaded.Curves.DacOffset, saved.Curves.DacOffset);
    EXPECT_EQ(loaded.Curves.DacTable[0], saved.Curves.DacTable[0]);
}

TEST_F(ChannelStore, OfOneKindOfScanHasNoTofdViewOfAnother) {
    ChannelsSettingsManager list;
    list.Allocate(1, ChannelKind::Offline);
    const Provide<ChannelsSettingsManager> channels(list);
    GetActivePulrec().SetParamValue(Param::TofdMode, 1);
    LoadScanTypeSettings(QStringLiteral("BScan"));
    EXPECT_EQ(GetActivePulrec().GetParamInt(Param::TofdMode), 0);
}

TEST_F(ChannelStore, KeepsTheActiveEntriesOfTheList) {
    CRegistry key(QStringLiteral("KAVORN\\PELVISTA\\MultiChFileSel\\"));
    ChannelsSettingsManager list;
    list.Allocate(3, ChannelKind::Offline);
    for (const int n : {1, 2, 3})
        list.GetChannel(n)->Active = true;
    list.SaveToRegistry(key);
    list.GetChannel(2)->Active = false;
    list.GetChannel(3)->Offset = 2.5f;
    list.SaveToRegistry(key);

    ChannelsSettingsManager loaded;
    loaded.Allocate(3, ChannelKind::Offline);
    loaded.LoadFromRegistry(key);
    EXPECT_TRUE(loaded.GetChannel(1)->Active);
    EXPECT_FALSE(loaded.GetChannel(2)->Active);
    EXPECT_TRUE(loaded.GetChannel(3)->Active);
    EXPECT_EQ(loaded.GetChannel(3)->Offset, 2.5f);
}

} // namespace

TEST_F(ChannelStore, ASetUpInTheLogarithmicDisplayHasItsGatesLocked) {
    CPulrec saved, fromStore, fromRecord;
    saved.StepParamDown(Param::Display);
    ASSERT_EQ(saved.GetDisplayMode(), DisplayMode::Logarithmic);
    saved.SaveToRegistry(Context);
    fromStore.LoadFromRegistry(Context);
    FileWriter written;
    saved.WriteRecord(written, {});
    FileReader file(written.Bytes());
    ASSERT_EQ(fromRecord.ReadRecord(file, {}), ResultCode::Ok);
    for (CPulrec* loaded : {&fromStore, &fromRecord}) {
        for (const bool open : {false, true}) {
            for (const Param param : {Param::aSwitch, Param::bSwitch, Param::Reject})
                EXPECT_EQ(loaded->At(param).IsEnabled(), open) << int(param);
            loaded->StepParamUp(Param::Display);
        }
    }
}
