#include "foundation/current.h"
#include "foundation/persistence.h"
#include "model/channel/channel_fields.h"
#include "model/channel/dgs_data.h"
#include "model/channel/dgs_hive.h"
#include "platform/paths.h"
#include "support/channel_record_bytes.h"
#include "support/set_params.h"

#include <QDir>
#include <QTemporaryFile>

#include <gmock/gmock.h>
#include <hivex.h>

using testing::ElementsAre;
using testing::FloatNear;

namespace {

std::shared_ptr<const DgsTable> Delivered() {
    return std::make_shared<const DgsTable>(
        DgsTable::Load(Paths::DeliveredFile(QStringLiteral("dgs.bin"))).value());
}

int Column(const DgsTable& table, float distance) {
    return int(std::ranges::find(table.DistanceRatios, distance) - table.DistanceRatios.begin());
}

// ---- The delivered diagram

/// Far away a piston transducer sees a flat-bottomed hole with (pi G / A)^2 of its own pressure and
/// a back wall with pi / 2A; at the end of the near field a small hole gives 4 G^2.
TEST(DgsTable, FollowsThePistonFormulas) {
    const auto table = Delivered();
    const auto gain = [](double echo) { return float(-20 * std::log10(echo)); };
    const size_t hole = 3;
    const double diameter = double(table->DiameterRatios[hole]);
    for (const float distance : {30.0f, 60.0f, 100.0f}) {
        const auto column = size_t(Column(*table, distance));
        EXPECT_THAT(table->ReferenceGains[column], FloatNear(gain(M_PI / 2 / distance), 0.05f));
        EXPECT_THAT(table->ReflectorGains[hole][column],
                    FloatNear(gain(std::pow(M_PI * diameter / distance, 2)), 0.05f));
    }
    EXPECT_THAT(table->ReflectorGains[hole][size_t(Column(*table, 1))],
                FloatNear(gain(4 * diameter * diameter), 0.5f));
}

TEST(DgsTable, ThatIsDamagedIsNotUsed) {
    QFile file(Paths::DeliveredFile(QStringLiteral("dgs.bin")));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray whole = file.readAll();
    constexpr qsizetype countPosition = (14 + 21 + 21 + 14 * 21) * 4;
    const auto loads = [](const QByteArray& bytes) {
        QTemporaryFile copy;
        return copy.open() && copy.write(bytes) == bytes.size() && copy.flush() &&
               DgsTable::Load(copy.fileName()).has_value();
    };
    EXPECT_TRUE(loads(whole));
    EXPECT_FALSE(loads(whole.left(whole.size() - 1)));
    for (const qsizetype position : {countPosition, countPosition + 2}) // probes, length of a name
        for (const int16_t lie : {int16_t(-1), int16_t(32767)}) {
            QByteArray bytes = whole;
            ByteWriter::Patch(bytes, position, lie);
            EXPECT_FALSE(loads(bytes));
        }
    EXPECT_FALSE(DgsTable::Load(QStringLiteral("/no/such/dgs.bin")).has_value());
}

// ---- Probes and curves

DgsTable TableWith(std::initializer_list<DgsProbe> probes) {
    DgsTable table = *Delivered();
    table.Probes = probes;
    return table;
}
DgsProbe Probe(const char* name) {
    return {.Name = QString::fromLatin1(name),
            .Frequency = 4,
            .CrystalDiameter = 10,
            .DelayVelocity = 2730,
            .SoundVelocity = 5920};
}

TEST(DgsData, PrefersTheProbeOfTheFullName) {
    CPulrec owner;
    CDGSData data(owner, std::make_shared<DgsTable>(
                             TableWith({Probe("A4-45"), Probe("a4"), Probe("A"), Probe("B2")})));
    const auto select = [&](const char* name) {
        data.SelectProbeByName(QString::fromLatin1(name));
        return data.ProbeIndex();
    };
    EXPECT_EQ(select("a4-45"), 0);
    EXPECT_EQ(select("A4-60"), 1);
    EXPECT_EQ(select("A5"), 2);
    EXPECT_EQ(select("B2"), 3);
    EXPECT_EQ(select("C"), 3);
    EXPECT_EQ(select(""), 3);
    data.SelectProbe(4);
    EXPECT_EQ(data.SelectedProbe(), nullptr);
}

/// A 10 mm crystal at 4 MHz on steel has a near field of 16.9 mm; the material's velocity counts,
/// not that of the delay line.
TEST(DgsData, PlacesItsPointsByTheNearField) {
    CPulrec channel;
    channel.At(Param::RefAtten).SetValue(0);
    channel.At(Param::MatAtten).SetValue(0);
    DgsProbe delayed = Probe("delayed");
    delayed.DelayPath = 10;
    delayed.GainOffset = 2.5f;
    CDGSData data(channel, std::make_shared<DgsTable>(TableWith({Probe("plain"), delayed})));
    data.ComputeCurves();
    EXPECT_EQ(data.PointCount(), 0);

    data.SelectProbe(0);
    data.SelectDiameter(3);
    data.ComputeCurves();
    ASSERT_EQ(data.PointCount(), 21);
    const auto column = size_t(Column(*data.Table(), 1));
    EXPECT_THAT(data.Curve(0)[column].Time, FloatNear(2000 * 16.9f / 5920, 0.01f));
    // 80 % of the screen at the strongest point, and the hole below the reference.
    EXPECT_EQ(std::ranges::max(data.Curve(0), {}, &DacPoint::Level).Level, 408);
    EXPECT_LT(data.Curve(2)[column].Level, data.Curve(1)[column].Level);
    // A hole of 1 mm needs 26 dB more than the back wall, each at its best distance.
    channel.At(Param::TransLoss).SetValue(4);
    EXPECT_THAT(data.GetDgsGain(false), FloatNear(26 + 4, 0.5f));

    // 10 mm of delay line spread the beam like 4.6 mm of steel, and take 7.3 microseconds.
    data.SelectProbe(1);
    data.ComputeCurves();
    EXPECT_THAT(data.Curve(0)[column].Time,
                FloatNear(2000 * (16.9f - 4.61f) / 5920 + 7.33f, 0.01f));
    EXPECT_FLOAT_EQ(data.GetDgsGain(true), data.GetDgsGain(false) + 2.5f);

    EXPECT_THAT(data.DiameterValues(),
                ElementsAre(0.4f, 0.6f, 0.8f, 1, 1.3f, 1.5f, 2, 2.5f, 3, 3.5f, 4, 5, 6, 8));
    EXPECT_TRUE(data.DiameterTexts()[5].startsWith(QLatin1String("1.5 ")));
    EXPECT_TRUE(data.DiameterTexts()[11].startsWith(QLatin1String("5 ")));
}

TEST(DgsData, MakesNoCurvesOfImpossibleGains) {
    const auto curvesWith = [](float referenceGain, const auto& check) {
        DgsTable table = TableWith({Probe("plain")});
        table.ReferenceGains.fill(referenceGain);
        CPulrec channel;
        CDGSData data(channel, std::make_shared<DgsTable>(table));
        data.SelectProbe(0);
        data.SelectDiameter(3);
        data.ComputeCurves();
        check(data);
    };
    for (const float gain : {NAN, 1e30f, -1e30f})
        curvesWith(gain, [](const CDGSData& data) {
            EXPECT_EQ(data.PointCount(), 0);
            EXPECT_EQ(data.GetDgsGain(false), 0);
        });
    curvesWith(200, [](const CDGSData& data) { // far above the screen, and not around its back
        EXPECT_EQ(std::ranges::max(data.Curve(2), {}, &DacPoint::Level).Level, INT16_MAX);
        EXPECT_GT(std::ranges::min(data.Curve(2), {}, &DacPoint::Level).Level, 0);
    });
}

TEST(DgsData, IsReadFromRecordAndStore) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    CPulrec channel;
    FileReader record(ChannelRecordBytes{.DgsBlock = true}.Written().Bytes);
    ASSERT_EQ(channel.ReadRecord(record, {}), ResultCode::Ok);
    ASSERT_NE(channel.DgsData().SelectedProbe(), nullptr);
    EXPECT_EQ(channel.DgsData().SelectedProbe()->Name, QLatin1String("A4-45"));
    EXPECT_EQ(channel.DgsData().DiameterIndex(), 3);
    EXPECT_EQ(channel.GetParamFloat(Param::MatAtten), 51);
    EXPECT_EQ(channel.GetParamFloat(Param::RefAtten), 52);

    channel.DgsData().SaveToRegistry(QStringLiteral("here"));
    CRegistry key(QStringLiteral("KAVORN\\PELVISTA\\here"));
    key.WriteInt(QStringLiteral("LastDGSDia"), 14); // there are 14
    CPulrec other;
    other.DgsData().LoadFromRegistry(QStringLiteral("here"));
    EXPECT_EQ(other.DgsData().ProbeIndex(), channel.DgsData().ProbeIndex());
    EXPECT_EQ(other.DgsData().DiameterIndex(), -1);
    EXPECT_EQ(other.GetParamFloat(Param::TransLoss), 4);
}

// ---- The settings before DGS mode

class DgsHive : public testing::Test {
protected:
    DgsHive() {
        channel.At(Param::Gain).SetValue(41.5f);
        channel.At(Param::Range).SetValue(123.4f);
        channel.At(Param::Range).SetStepIndex(4);
        channel.At(Param::Filter).SetValue(1);
        channel.SetChoice(DacMode::Curve);
        channel.At(Param::DACPoints).SetMax(MaxDacPoints);
        channel.SetParamValue(Param::DACPoints, 2);
        channel.Curves.DacPoints[0][0] = {.Time = 5, .Gain = 30, .SampleLevel = 900};
        channel.Curves.DacPoints[0][1] = {.Time = 9, .Gain = 30, .SampleLevel = 500};
        channel.ChangeParamValue(Param::IEEnd, 12);
        channel.ChangeParamValue(Param::IEActive, 1);
        channel.TrackInterfaceEcho(8);
        channel.ChangeParamValue(Param::AGain, 36);
        channel.SetDacCurveOffset(0, 6);
        channel.SetDacCurveOffset(1, -6);
        channel.ChangeParamValue(Param::Averaging, 3);
    }
    void ApplyDgs() {
        channel.EnterDgsMode();
        channel.DgsApplied = true;
        channel.CloseDgsPanel();
        channel.ChangeParamValue(Param::Gain, 10);
    }
    SettingsStore store;
    Provide<SettingsStore> provide{store};
    CPulrec channel;
};

/// Other programs read the hive by its names, and texts.
TEST_F(DgsHive, IsARegistryHive) {
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write(MakeDgsHive(channel));
    file.flush();
    hive_h* hive = hivex_open(qPrintable(file.fileName()), 0);
    ASSERT_NE(hive, nullptr);
    const auto text = [hive](const char* key, const char* name) {
        const auto node = hivex_node_get_child(hive, hivex_root(hive), key);
        char* value = hivex_value_string(hive, hivex_node_get_value(hive, node, name));
        const std::string copy = value ? value : "(none)";
        free(value);
        return copy;
    };
    EXPECT_EQ(text("Receiver", "Gain"), "41.5");
    EXPECT_EQ(text("Receiver", "Filter"), "1");
    EXPECT_EQ(text("Digital", "Range"), "123.4");
    EXPECT_EQ(text("Digital", "RangeStep"), "4");
    EXPECT_EQ(text("Digital", "DacPoints"), "2");
    EXPECT_EQ(text("Digital", "OldDacCurve"), "1");
    EXPECT_EQ(text("Pulser", "PRF"), "500");
    const auto digital = hivex_node_get_child(hive, hivex_root(hive), "Digital");
    hive_type type;
    size_t size = 0;
    hivex_value_type(hive, hivex_node_get_value(hive, digital, "DACArray"), &type, &size);
    EXPECT_EQ(type, hive_t_binary);
    EXPECT_EQ(size, 48u);
    hivex_close(hive);
}

TEST_F(DgsHive, BringsTheSettingsToAnotherChannel) {
    ApplyDgs();
    channel.ChangeParamValue(Param::AlarmLogicA, 1);
    channel.EnableStandardLevel(true);
    channel.ChangeParamValue(Param::Averaging, 5);
    FileWriter file;
    channel.WriteRecord(file, {});

    SettingsStore otherStore;
    const Provide<SettingsStore> provideOther(otherStore);
    CPulrec other;
    other.ContextName = QStringLiteral("elsewhere");
    FileReader record(file.Bytes());
    ASSERT_EQ(other.ReadRecord(record, {}), ResultCode::Ok);
    EXPECT_EQ(other.GetParamFloat(Param::Gain), 10);
    EXPECT_TRUE(other.StandardLevelOn);
    other.EnterDgsMode();
    other.BeginDgsModify();
    other.CloseDgsPanel();
    EXPECT_EQ(other.GetParamFloat(Param::Gain), 41.5f);
    EXPECT_EQ(other.GetParamFloat(Param::Range), 123.4f);
    EXPECT_EQ(other.At(Param::Range).StepIndex(), 4);
    EXPECT_EQ(other.GetParamInt(Param::DACPoints), 2);
    EXPECT_EQ(other.Curves.DacPoints[0][1].SampleLevel, 500);
    EXPECT_EQ(other.GetParamInt(Param::IEActive), 1);
    EXPECT_EQ(other.GetParamFloat(Param::IEEnd), 12);
    EXPECT_TRUE(other.StandardLevelOn) << "it was set within the mode";
    EXPECT_EQ(other.GetParamInt(Param::AlarmLogicA), 1);
    EXPECT_EQ(other.GetParamInt(Param::Averaging), 5);
    EXPECT_TRUE(other.AGainOn);
    EXPECT_EQ(other.GetParamFloat(Param::AGain), 36);
    EXPECT_THAT(CurveOffsets(other), testing::ElementsAre(6, -6, 0));
    const double point = other.TimeOf(other.Curves.DacPoints[0][1]);
    other.TrackInterfaceEcho(10); // 2 microseconds later than the echo that the curve was behind
    EXPECT_NEAR(other.TimeOf(other.Curves.DacPoints[0][1]), point + 2, 0.001);
}

TEST_F(DgsHive, NeedsNoRoomOnTheDisk) {
    const QByteArray hive = MakeDgsHive(channel);
    const QString folder = Paths::Runtime();
    ASSERT_TRUE(QDir(folder).removeRecursively());
    QFile inItsPlace(folder); // nothing can be written there any more
    ASSERT_TRUE(inItsPlace.open(QIODevice::WriteOnly));
    EXPECT_EQ(MakeDgsHive(channel).size(), hive.size());
    inItsPlace.remove();
}

/// A recording keeps the hive of its file to itself: the set-ups that a live channel wants back
/// stay, and saving gives the file its own hive again.
TEST_F(DgsHive, OfARecordingStaysInIt) {
    ApplyDgs();
    channel.SaveToRegistry();
    const QByteArray bytes = ChannelRecordBytes{.DgsHive = "as it came"}.Written().Bytes;
    CPulrec recording;
    recording.Recorded = true;
    FileReader record(bytes);
    ASSERT_EQ(recording.ReadRecord(record, {}), ResultCode::Ok);
    FileWriter file;
    recording.WriteRecord(file, {});
    EXPECT_TRUE(file.Bytes().contains("as it came"));
    channel.LoadFromRegistry(channel.ContextName);
    ASSERT_TRUE(channel.SettingsWithoutDgs());
    EXPECT_EQ(channel.SettingsWithoutDgs()->GetParamFloat(Param::Gain), 41.5f);
}

/// Nobody knows what was set before it.
TEST_F(DgsHive, ThatAFileLacksHindersNobodyToEndTheMode) {
    const QByteArray file =
        ChannelRecordBytes{.Params = {{int(Param::DACMode), ValueOf(DacMode::Dgs)},
                                      {int(Param::DACPoints), 5},
                                      {int(Param::Gain), 48}},
                           .DgsBlock = true,
                           .DgsHive = ""}
            .Written()
            .Bytes;
    const auto read = [&](CPulrec& live) {
        FileReader record(file);
        ASSERT_EQ(live.ReadRecord(record, {}), ResultCode::Ok);
    };
    CPulrec keeps(ChannelKind::Live), ends(ChannelKind::Live), ofScan(ChannelKind::Live);
    read(keeps);
    EXPECT_EQ(keeps.GetDacMode(), DacMode::Dgs);
    keeps.LeaveDgsMode();
    ofScan.DgsAllowed = false;
    read(ofScan);
    for (const CPulrec* live : {&keeps, &ofScan}) {
        EXPECT_EQ(live->GetDacMode(), DacMode::Curve);
        EXPECT_FALSE(live->DgsApplied);
        EXPECT_EQ(live->GetParamInt(Param::DACPoints), 5);
        EXPECT_EQ(live->GetParamFloat(Param::Gain), 48);
    }
    read(ends);
    ends.EnterDgsMode();
    ends.BeginDgsModify();
    ends.CloseDgsPanel();
    EXPECT_EQ(ends.GetDacMode(), DacMode::Off);
}

TEST_F(DgsHive, ThatIsDamagedLeavesNoSettings) {
    const QByteArray whole = MakeDgsHive(channel);
    const auto gainIn = [&](const QByteArray& hive) {
        return ReadDgsHive(hive, channel)->GetParamFloat(Param::Gain);
    };
    EXPECT_EQ(gainIn(whole), 41.5f);
    for (const QByteArray& bytes : {QByteArray(), QByteArray("regf"), whole.left(4096)})
        EXPECT_EQ(gainIn(bytes), 30);
    // Whatever a byte is changed to, reading ends well.
    for (qsizetype i = 4096; i < whole.size(); i += 7) {
        QByteArray bytes = whole;
        bytes[i] = char(~bytes[i]);
        ReadDgsHive(bytes, channel);
    }
}

} // namespace
