#include "foundation/persistence.h"
#include "model/camera_frames.h"
#include "model/channel/dgs_data.h"
#include "model/channel/param_table.h"
#include "model/channel/pulrec.h"
#include "model/template_data.h"
#include "support/channel_record_bytes.h"
#include "support/recording_instrument.h"
#include "support/set_params.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

ResultCode Read(CPulrec& channel, const QByteArray& bytes,
                const CPulrec::ReadOptions& options = {}) {
    return GuardFileOperation([&] {
        FileReader file(bytes);
        const ResultCode result = channel.ReadRecord(file, options);
        EXPECT_EQ(file.BytesLeft(), 0) << "not at the record's end";
        return result;
    });
}

QByteArray Record(const CPulrec& channel) {
    FileWriter file;
    channel.WriteRecord(file, {.IncludeDgs = true});
    return file.Bytes();
}

class Recording : public CPulrec {
public:
    Recording() { Recorded = true; }
};

TEST(ChannelRecord, OfEveryVersionIsRead) {
    for (const int version : {1, 2, 3, 8, 9, 10, 11, 12}) {
        SCOPED_TRACE(version);
        const ChannelRecordBytes record{.Version = version,
                                        .ParamVersion = version < 8 ? 1 : 2,
                                        .Params = {{35, 2}},
                                        .Samples = 40,
                                        .Times = version > 8,
                                        .Gps = true,
                                        .GateAView = true,
                                        .LastGroups = std::clamp(version - 6, 0, 5)};
        Recording channel;
        channel.Curves.DacThreshold = -3;
        ASSERT_EQ(Read(channel, record.Written().Bytes),
                  version > 11 ? ResultCode::NewerVersion : ResultCode::Ok);

        for (const Param param : {Param::Gain, Param::Range, Param::aStart, Param::MeasValue})
            EXPECT_EQ(channel.GetParamFloat(param), record.Value(int(param))) << int(param);
        EXPECT_THAT(CurveOffsets(channel), ElementsAre(3, -2, 1));
        const DacPoint& point = channel.Curves.DacPoints[0][1];
        EXPECT_EQ(point.Time, 20);
        EXPECT_EQ(point.Level, 199);
        EXPECT_EQ(point.SampleLevel, 1001);
        EXPECT_TRUE(channel.AGainOn);
        EXPECT_FALSE(channel.BGainOn);

        const CAScan& scan = channel.CurrentAScan();
        ASSERT_EQ(scan.SampleCount(), 40);
        EXPECT_EQ(scan.GetSamples()[39], 139);
        EXPECT_EQ(scan.GetSamples2()[1], 201);
        ASSERT_EQ(scan.HasExtra(), version > 8);
        EXPECT_EQ(scan.HasExtra() ? scan.GetExtra2()[2] : 402, 402);
        EXPECT_EQ(channel.FftMarkers[0].Frequency, 2.5f);
        EXPECT_EQ(channel.FftMarkers[0].Row, 50);
        // The spectrum of 1024 values is spread over the channel's 4096.
        ASSERT_EQ(channel.Spectrum.FFT.size(), 4096u);
        EXPECT_EQ(channel.Spectrum.FFT[800], version < 10 ? 200 : 800);

        EXPECT_EQ(channel.RecordedAScanLogic, 2);
        EXPECT_EQ(channel.At(Param::Range).OwnValue(), 80);
        EXPECT_EQ(channel.Gps.has_value(), version >= 2);
        if (version >= 2) {
            EXPECT_EQ(channel.Gps->Satellites, 7);
            EXPECT_EQ(channel.Gps->Hdop, 99);
        }
        EXPECT_EQ(channel.ExtraTOFAccuracy, version >= 3 ? 2 : 0);
        EXPECT_EQ(channel.StandardLevelOn, version >= 7);
        EXPECT_EQ(channel.PrfEnabled, version < 9);
        EXPECT_EQ(channel.Curves.DacThreshold, version >= 10 ? -6 : -3);
    }
}

TEST(ChannelRecord, IsWrittenAsItWasRead) {
    const ChannelRecordBytes record{
        .Params = {{35, 1}, {58, 1}}, .Samples = 50, .Times = true, .Gps = true, .GateBView = true};
    // One DAC point: two are a curve, which is computed anew from its samples.
    const ByteWriter original = record.Written();
    QByteArray expected = original.Bytes;
    Recording channel;
    channel.AScanLogic = 2;
    ASSERT_EQ(Read(channel, expected), ResultCode::Ok);
    FileWriter file;
    channel.WriteRecord(file, {});

    // The parameters carry texts of the writer's language: compare what follows them. The block of
    // the place has its absolute end in front.
    const int64_t shift = file.Bytes().size() - expected.size();
    const qsizetype end = original.Marks.at("place end");
    ByteWriter::Patch(expected, end, int64_t(end + 8 + 47 + shift));
    const auto behindParams = [](const QByteArray& bytes) {
        FileReader reader(bytes);
        const ObjectSizeFrame frame(reader);
        int16_t version = 0;
        ReadVersionHeader(reader, QStringLiteral("VEX7-4"), version);
        reader.Skip(4);
        { const ObjectSizeFrame params(reader); }
        return bytes.mid(reader.GetPosition());
    };
    const QByteArray written = behindParams(file.Bytes()), read = behindParams(expected);
    ASSERT_EQ(written.size(), read.size());
    EXPECT_EQ(std::ranges::mismatch(written, read).in1 - written.begin(), written.size());
}

/// The preference of the day may differ, and change again before the file is saved again.
TEST(ChannelRecord, OfARecordingKeepsHowItsAScansWereFormed) {
    const auto open = [](const QByteArray& record, bool recorded, int16_t today) {
        auto channel = std::make_unique<CPulrec>();
        channel->Recorded = recorded;
        channel->AScanLogic = today;
        EXPECT_EQ(Read(*channel, record), ResultCode::Ok);
        return channel;
    };
    const QByteArray record = ChannelRecordBytes{}.Written().Bytes; // of Average
    const auto first = open(record, true, TraceLogic::Off);
    EXPECT_EQ(first->AScanLogic, TraceLogic::Average);
    first->AScanLogic = TraceLogic::Minimum; // the operator looks at it so
    CPulrec copy;
    copy.CopyFrom(*first);
    EXPECT_EQ(open(Record(copy), true, TraceLogic::Off)->AScanLogic, TraceLogic::Average);

    const auto live = open(record, false, TraceLogic::Off);
    EXPECT_EQ(live->AScanLogic, TraceLogic::Off);
    EXPECT_EQ(open(Record(*live), true, TraceLogic::Minimum)->AScanLogic, TraceLogic::Average);
    live->LeaveFreeze(); // from now on its A-scans are its own
    EXPECT_EQ(open(Record(*live), true, TraceLogic::Minimum)->AScanLogic, TraceLogic::Off);
}

/// A file in the other unit, and every kind of damage, leave a live channel and its instrument as
/// they were.
TEST(ChannelRecord, ThatCannotBeReadChangesNothing) {
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    channel.At(Param::Gain).SetValue(17.5);
    const QByteArray before = Record(channel);
    const auto expectRefused = [&](const QByteArray& bytes, ResultCode expected) {
        instrument.Take();
        const ResultCode result = GuardFileOperation([&] {
            FileReader file(bytes);
            return channel.ReadRecord(file, {});
        });
        EXPECT_EQ(result, expected);
        EXPECT_THAT(instrument.Log, IsEmpty());
        EXPECT_TRUE(Record(channel) == before);
    };

    expectRefused(ChannelRecordBytes{.ClassName = QStringLiteral("VEX7-5")}.Written().Bytes,
                  ResultCode::Damaged);
    expectRefused(ChannelRecordBytes{.Unit = 1}.Written().Bytes, ResultCode::FileIsImperial);
    expectRefused(ChannelRecordBytes{.Unit = 2}.Written().Bytes, ResultCode::Damaged);
    channel.MetricUnit = LengthUnit::Inches;
    const QByteArray beforeInInches = Record(channel);
    FileReader metric(ChannelRecordBytes{}.Written().Bytes);
    EXPECT_EQ(channel.ReadRecord(metric, {}), ResultCode::FileIsMetric);
    EXPECT_TRUE(Record(channel) == beforeInInches);
    channel.MetricUnit = LengthUnit::Millimetres;

    const ChannelRecordBytes record{.Params = {{35, 2}},
                                    .DgsBlock = true,
                                    .Samples = 8,
                                    .DgsHive = "hive",
                                    .Gps = true,
                                    .CameraFrames = 1};
    const ByteWriter whole = record.Written();

    // Cut at the end of each field: as a shorter file, and as a record that ends there. Only
    // records that end with one of the later groups are complete.
    qsizetype lastGroups = whole.Bytes.size() - 8 - 12 - 4 - 4 - 4;
    for (size_t i = 0; i < whole.FieldEnds.size(); ++i) {
        // The many parameters are alike: two of them, and all that comes behind, will do.
        const qsizetype cut = whole.FieldEnds[i];
        if (i > 120 && cut < whole.Marks.at("samples") - 100)
            continue;
        SCOPED_TRACE(cut);
        QByteArray bytes = whole.Bytes.left(cut);
        if (cut < whole.Bytes.size())
            expectRefused(bytes, ResultCode::Damaged);
        if (cut < 16 || cut >= lastGroups)
            continue;
        ByteWriter::PatchFrame(bytes, 0, cut - 16);
        expectRefused(bytes, ResultCode::Damaged);
    }

    for (const char* count : {"steps", "items", "samples", "spectrum", "hive", "frames"})
        for (const int32_t lie : {-1, 0x7FFFFFFF, 0x10000000}) {
            SCOPED_TRACE(std::string(count) + " " + std::to_string(lie));
            QByteArray bytes = whole.Bytes;
            // Behind the count of the spectrum stands that of the samples.
            const qsizetype position =
                whole.Marks.at(count) + (count == std::string("samples") ? 4 : 0);
            ByteWriter::Patch(bytes, position, lie);
            expectRefused(bytes, ResultCode::Damaged);
        }
    // A few bytes must not take megabytes: a scan has a record for each of its segments.
    expectRefused(ChannelRecordBytes{.Samples = 4001, .Traces = false}.Written().Bytes,
                  ResultCode::Damaged);
    expectRefused(ChannelRecordBytes{.Params = {{35, 41}}}.Written().Bytes, ResultCode::Damaged);
    expectRefused(ChannelRecordBytes{.Params = {{4, NAN}}}.Written().Bytes, ResultCode::Damaged);
}

/// Whatever a byte is changed to, reading ends well, and so does the work with what was read.
TEST(ChannelRecord, WithAnyByteDamagedIsReadOrRefused) {
    const ByteWriter whole = ChannelRecordBytes{.Params = {{35, 2}, {58, 1}},
                                                .DgsBlock = true,
                                                .Samples = 8,
                                                .Gps = true,
                                                .GateBView = true}
                                 .Written();
    const qsizetype spectrum = whole.Marks.at("spectrum");
    int refused = 0;
    for (qsizetype i = 0;
         i<whole.Bytes.size(); i += i> spectrum && i < spectrum + 8000 ? 997 : 61) {
        SCOPED_TRACE(i);
        QByteArray bytes = whole.Bytes;
        bytes[i] = char(~bytes[i]);
        Recording channel;
        const ResultCode result = GuardFileOperation([&] {
            FileReader file(bytes);
            return channel.ReadRecord(file, {});
        });
        refused += result == ResultCode::Damaged;
        EXPECT_NE(result, ResultCode::SystemError);
        channel.EvaluateGates(channel.CurrentAScan());
        channel.ReadoutTexts();
        channel.RecomputeSpectrum();
        Record(channel);
    }
    EXPECT_GT(refused, 0);
}

TEST(ChannelRecord, KeepsTheOffsetOfTheCurve) {
    Recording first, second;
    ASSERT_EQ(Read(first, ChannelRecordBytes{.Params = {{35, 2}}}.Written().Bytes), ResultCode::Ok);
    EXPECT_EQ(first.Curves.DacOffset, 1.2f);
    ASSERT_EQ(Read(second, Record(first)), ResultCode::Ok);
    EXPECT_EQ(second.Curves.DacOffset, 1.2f);

    CPulrec slope; // where the operator steps it
    slope.StepParamDown(Param::DACMode);
    slope.ChangeParamValue(Param::DBMM, 0.1f);
    slope.StepDacOffsetUp();
    ASSERT_EQ(Read(second, Record(slope)), ResultCode::Ok);
    EXPECT_EQ(second.Curves.DacOffset, 0.2f);
    EXPECT_EQ(second.Curves.DacTable[0], slope.Curves.DacTable[0]);
}

/// The gain has no threshold to store, and an offset can be the logarithm of 0.
TEST(ChannelRecord, IsReadWithWhatIsNoNumberWhereItTellsNothing) {
    ChannelRecordBytes record{.Params = {{35, 2}, {36, 1}}, .CurveOffset = 0};
    Recording sound, other;
    ASSERT_EQ(Read(sound, record.Written().Bytes), ResultCode::Ok);
    record.GainThreshold = NAN;
    record.CurveOffset = -INFINITY;
    ASSERT_EQ(Read(other, record.Written().Bytes), ResultCode::Ok);
    EXPECT_EQ(other.Curves.DacTable[0], sound.Curves.DacTable[0]);
    EXPECT_EQ(other.At(Param::Gain).GetValueText(), sound.At(Param::Gain).GetValueText());
}

bool HasFiniteCurves(const CPulrec& channel) {
    const auto finite = [](float value) { return std::isfinite(value); };
    return std::ranges::all_of(channel.Curves.DacTable[0], finite) &&
           std::ranges::all_of(channel.Curves.TcgTable, finite);
}

TEST(ChannelRecord, OfTheSteepestCurveIsReadAgain) {
    using enum Param;
    CPulrec channel, other;
    Set(channel, {DacMode::Recording,
                  {DACPoints, 2},
                  {DBMM, 2},
                  {USVelocity, 5920},
                  {ProbeDelay, 70},
                  {DisplayDelay, 0}});
    for (const float range : {100.0f, 20000.0f}) {
        channel.ChangeParamValue(Range, range);
        EXPECT_TRUE(HasFiniteCurves(channel));
        EXPECT_EQ(Read(other, Record(channel)), ResultCode::Ok);
    }
}

/// Refused, or else fit for work and for being saved. The sanitizers see the overflows.
void ExpectRefusedOrSound(const QByteArray& bytes) {
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    for (const bool recorded : {true, false}) {
        CPulrec channel;
        channel.Recorded = recorded;
        FileReader file(bytes);
        if (!IsRead(GuardFileOperation([&] { return channel.ReadRecord(file, {}); })))
            return;
        for (const Param param : {Param::Gain, Param::Range, Param::IEStart, Param::MatAtten})
            channel.StepParamUp(param);
        channel.SetCurrentAScan(channel.CurrentAScan());
        for (int kind = 0; kind < int(ReadoutKind::Aws); ++kind)
            channel.FormatReadout(channel.CurrentAScan(), ReadoutKind(kind));
        const AScanLayout expected = channel.ExpectedAScan();
        EXPECT_GE(std::min({expected.Samples, expected.Shown, expected.Requested}), 0);
        EXPECT_TRUE(HasFiniteCurves(channel));
        Recording again;
        EXPECT_TRUE(IsRead(Read(again, Record(channel))));
    }
}

TEST(ChannelRecord, WithAnyNumberAbsurdIsRefusedOrSound) {
    const ChannelRecordBytes usual{.Params = {{35, 2}, {36, 2}, {43, 1}, {44, 1}, {58, 1}},
                                   .DgsBlock = true,
                                   .Samples = 8,
                                   .GateBView = true};
    for (const auto& [param, value] : {std::pair(Param::Range, 1e30f), {Param::IEStart, -3e9f}}) {
        Recording channel;
        const ChannelRecordBytes record{.Params = {{int(param), value}}};
        EXPECT_EQ(Read(channel, record.Written().Bytes), ResultCode::Damaged);
    }
    for (const int version : {1, 2})
        for (int param = 0; param < ParamCount; ++param) {
            const auto [least, most] = BelievableLimits(Param(param));
            for (const float value : {least, most, 0.0f, -3e38f, 3e38f}) {
                SCOPED_TRACE(testing::Message()
                             << "version " << version << ", parameter " << param << " = " << value);
                ChannelRecordBytes record = usual;
                record.ParamVersion = version;
                record.Params[param] = Param(param) == Param::DACPoints ? 0 : value;
                ExpectRefusedOrSound(record.Written().Bytes);
            }
        }
    const ByteWriter whole = usual.Written();
    for (size_t i = 1; i < whole.FieldEnds.size(); ++i) {
        const qsizetype field = whole.FieldEnds[i - 1];
        if (field < whole.Marks.at("samples") - 130 || whole.FieldEnds[i] != field + 4)
            continue;
        for (const float value : {3e38f, -3e38f, 1e-38f}) {
            SCOPED_TRACE(testing::Message() << "at " << field << " = " << value);
            QByteArray bytes = whole.Bytes;
            ByteWriter::Patch(bytes, field, value);
            ExpectRefusedOrSound(bytes);
        }
    }
}

/// A block inside the record that is of another class, or of a newer layout, is left out; what
/// follows it is read.
TEST(ChannelRecord, SkipsBlocksThatItDoesNotKnow) {
    ByteWriter templates;
    templates.Frame([&] { templates.Header(QStringLiteral("Templates"), 3).Put(int32_t(9)); });
    const ByteWriter whole =
        ChannelRecordBytes{.DgsBlock = true, .Samples = 8, .Templates = templates.Bytes}.Written();
    const auto rename = [&](const char* from, const char* to) {
        const auto utf16 = [](const char* text) {
            const QString wide = QString::fromLatin1(text);
            return QByteArray(reinterpret_cast<const char*>(wide.utf16()), wide.size() * 2);
        };
        QByteArray bytes = whole.Bytes;
        const qsizetype place = bytes.indexOf(utf16(from));
        EXPECT_GT(place, 0);
        return bytes.replace(place, utf16(from).size(), utf16(to));
    };
    const float tuning = ChannelRecordBytes{}.Value(1);
    struct Case {
        QByteArray bytes;
        float damping, attenuation;
    };
    for (const Case& c :
         {Case{whole.Bytes, tuning, 51}, Case{rename("CDGSData", "CDGSDatb"), tuning, 41},
          Case{rename("Templates", "Tamplates"), tuning, 51}}) {
        Recording channel;
        ASSERT_EQ(Read(channel, c.bytes), ResultCode::Ok);
        EXPECT_EQ(channel.GetParamFloat(Param::Damping), c.damping);
        EXPECT_EQ(channel.GetParamFloat(Param::MatAtten), c.attenuation);
        EXPECT_EQ(channel.Curves.DacThreshold, -6) << "the last fields";
    }
    Recording channel; // without a parameter, its default would be taken for the recorded value
    EXPECT_EQ(Read(channel, rename("CPulrecParam", "CPulrecParan")), ResultCode::Damaged);
}

/// Those of another instrument hold only for what was recorded with it.
TEST(ChannelRecord, OfSettingsBringsNoLimits) {
    CPulrec other;
    other.At(Param::PRF).SetLimits(100, 600);
    for (const bool recorded : {false, true}) {
        CPulrec channel(recorded ? ChannelKind::Offline : ChannelKind::Live);
        channel.Recorded = recorded;
        ASSERT_EQ(Read(channel, Record(other)), ResultCode::Ok);
        EXPECT_EQ(channel.At(Param::PRF).Max(), recorded ? 600 : 5000);
        EXPECT_EQ(channel.At(Param::PRF).Min(), recorded ? 100 : 20);
    }
}

/// A live channel is where its own receiver says, and only the A-scan of the file was taken there.
TEST(ChannelRecord, OfSettingsBringsItsPlaceUntilItsAScanThaws) {
    FileReader file(ChannelRecordBytes{.Gps = true}.Written().Bytes);
    CPulrec live(ChannelKind::Live);
    ASSERT_EQ(live.ReadRecord(file, {.ApplyFreeze = false}), ResultCode::Ok);
    EXPECT_FALSE(live.Gps.has_value());
    ASSERT_EQ(Read(live, ChannelRecordBytes{.Gps = true}.Written().Bytes), ResultCode::Ok);
    EXPECT_TRUE(live.Gps.has_value());
    EXPECT_EQ(live.Gps->Satellites, 7);
    live.LeaveFreeze();
    EXPECT_FALSE(live.Gps.has_value());
}

TEST(ChannelRecord, OfARecordingStaysAwayFromTheInstrument) {
    RecordingInstrument instrument;
    CPulrec channel(ChannelKind::Live);
    channel.Recorded = true;
    instrument.Take();
    const QByteArray bytes =
        ChannelRecordBytes{.Params = {{6, 1}, {36, 2}, {58, 1}}}.Written().Bytes;
    ASSERT_EQ(Read(channel, bytes), ResultCode::Ok);
    channel.At(Param::Gain).SetValue(50);
    EXPECT_THAT(instrument.Log, IsEmpty());
    EXPECT_FALSE(channel.At(Param::Range).IsEnabled());
    EXPECT_TRUE(channel.At(Param::Gain).IsEnabled());

    channel.Recorded = false;
    ASSERT_EQ(Read(channel, bytes), ResultCode::Ok);
    EXPECT_THAT(instrument.Log, testing::Contains("100=1")); // frozen
    EXPECT_EQ(channel.Freeze, FreezeMode::Frozen);
    EXPECT_TRUE(channel.At(Param::Range).IsEnabled());
}

/// Whether motor positions are there follows from the bytes that are left, in any combination of
/// the fields behind them.
TEST(ChannelRecord, TellsMotorPositions) {
    for (const bool motor : {false, true})
        for (const float echo : {0.0f, 1.0f})
            for (const bool viewA : {false, true})
                for (const bool viewB : {false, true})
                    for (const int groups : {3, 5}) {
                        SCOPED_TRACE(testing::Message()
                                     << motor << echo << viewA << viewB << groups);
                        ChannelRecordBytes record{.Params = {{58, echo}},
                                                  .GateAView = viewA,
                                                  .GateBView = viewB,
                                                  .LastGroups = groups};
                        if (motor)
                            record.Motor = {0, 120.5, 130.25};
                        Recording channel;
                        ASSERT_EQ(Read(channel, record.Written().Bytes), ResultCode::Ok);
                        EXPECT_EQ(channel.MotorPositionsInRecord, motor);
                        EXPECT_EQ(channel.MotorY, motor ? 130.25 : 0);
                        EXPECT_EQ(channel.Curves.DacThreshold, groups == 5 ? -6 : -1);
                        EXPECT_EQ(channel.GateView.ShowsB(), groups == 5 && viewB);
                        EXPECT_EQ(channel.At(Param::Range).OwnValue(),
                                  groups == 5 && viewB ? 90
                                  : viewA              ? 80
                                                       : record.Value(int(Param::Range)));
                    }
}

TEST(ChannelRecord, HandsOutItsCameraFramesOrSkipsThem) {
    const QByteArray bytes = ChannelRecordBytes{.CameraFrames = 2}.Written().Bytes;
    Recording channel;
    CameraFrameSet frames;
    ASSERT_EQ(Read(channel, bytes, {.CameraFrames = &frames}), ResultCode::Ok);
    EXPECT_THAT(frames.Frames, ElementsAre(QByteArray(16, 'a'), QByteArray(16, 'b')));
    EXPECT_EQ(frames.Width, 4);

    Recording other;
    ASSERT_EQ(Read(other, bytes), ResultCode::Ok);
    EXPECT_EQ(other.Curves.DacThreshold, -6);
}

TEST(ChannelRecord, ShowsTheFilterOfARecordingAsItWas) {
    for (const auto& [cut, shown] : {std::pair(0.05F, "0.05"), {0.0F, "0"}}) {
        QByteArray bytes;
        {
            InstrumentInfo info;
            info.HardwareType = 9; // its filters are finer
            const Provide<InstrumentInfo> provide(info);
            CPulrec channel;
            channel.SetParamValue(Param::Filter, 1);
            channel.SetParamValue(Param::LowCut, cut);
            bytes = Record(channel);
        }
        Recording channel;
        ASSERT_EQ(Read(channel, bytes), ResultCode::Ok);
        EXPECT_EQ(channel.At(Param::LowCut).FormatValue(), QLatin1String(shown));
    }
}

TEST(ChannelRecord, KeepsTheBandOfARecordingWhateverInstrumentIsConnected) {
    CPulrec channel;
    channel.ChangeParamValue(Param::Range, 20); // so short that its samples reach 20 MHz
    channel.ChangeParamValue(Param::HighFFT, 16);
    channel.ChangeParamValue(Param::LowFFT, 12);
    ASSERT_EQ(channel.GetParamFloat(Param::LowFFT), 12);
    const QByteArray bytes = Record(channel);
    InstrumentInfo info;
    info.HardwareType = 9; // its own spectra end at 10 MHz
    const Provide<InstrumentInfo> provide(info);
    Recording recording;
    ASSERT_EQ(Read(recording, bytes), ResultCode::Ok);
    EXPECT_EQ(recording.GetParamFloat(Param::LowFFT), 12);
}

TEST(ChannelRecord, OfACurveLocksThePulser) {
    CPulrec saved, loaded;
    saved.SetChoice(DacMode::Curve);
    ASSERT_EQ(Read(loaded, Record(saved)), ResultCode::Ok);
    for (const Param param : {Param::Damping, Param::PRF})
        EXPECT_FALSE(loaded.At(param).IsEnabled()) << int(param);
}

TEST(ChannelRecord, KeepsThePulseShapeOfOldInstruments) {
    struct Case {
        int hardware, version;
        float shape, expected;
    };
    for (const Case& c :
         {Case{9, 8, 1, 1}, Case{10, 8, 1, 2}, Case{10, 9, 1, 1}, Case{10, 8, 0, 0}}) {
        SCOPED_TRACE(testing::Message() << c.hardware << ' ' << c.version << ' ' << c.shape);
        InstrumentInfo info;
        info.HardwareType = c.hardware;
        const Provide<InstrumentInfo> provide(info);
        CPulrec channel;
        ASSERT_EQ(Read(channel, ChannelRecordBytes{.Version = c.version, .Params = {{60, c.shape}}}
                                    .Written()
                                    .Bytes),
                  ResultCode::Ok);
        EXPECT_EQ(channel.GetParamFloat(Param::PulseShape), c.expected);
    }
}

TEST(ChannelRecord, TellsTheLongPulsesOfOldInstruments) {
    // Items count from 50 ns at 2 in steps of 5; the oldest parameters have no texts of them.
    const ChannelRecordBytes old = {.Version = 7, .ParamVersion = 1, .Params = {{2, 1500}}};
    QByteArray bytes = old.Written().Bytes;
    for (const char* file : {"old", "saved again"}) {
        SCOPED_TRACE(file);
        Recording channel;
        ASSERT_EQ(Read(channel, bytes), ResultCode::Ok);
        EXPECT_EQ(channel.At(Param::PulseWidth).GetValueText().trimmed(), "7540");
        bytes = Record(channel);
    }
}

// ---- Settings files

class SettingsFile : public testing::Test {
protected:
    QString Path(const char* name) const { return m_folder.filePath(QLatin1String(name)); }
    void Save(const char* name, const QByteArray& bytes) const {
        QFile file(Path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    QTemporaryDir m_folder;
};

TEST_F(SettingsFile, CarriesMotorPositionsByItsName) {
    InstrumentInfo info;
    info.MotorZ = 7.5;
    const Provide<InstrumentInfo> provide(info);
    CPulrec channel;
    channel.MotorX = 100;
    channel.At(Param::Gain).SetValue(33);
    ASSERT_EQ(channel.SaveSettingsFile(Path("one.prms"), {}), ResultCode::Ok);
    ASSERT_EQ(channel.SaveSettingsFile(Path("many.PRMM"), {}), ResultCode::Ok);
    EXPECT_EQ(QFileInfo(Path("many.PRMM")).size(), QFileInfo(Path("one.prms")).size() + 24);

    info.MotorZ = 0;
    CPulrec other;
    ASSERT_EQ(other.LoadSettingsFile(Path("one.prms")), ResultCode::Ok);
    EXPECT_EQ(other.GetParamFloat(Param::Gain), 33);
    EXPECT_EQ(info.MotorZ, 0);
    ASSERT_EQ(other.LoadSettingsFile(Path("many.PRMM")), ResultCode::Ok);
    EXPECT_EQ(info.MotorZ, 7.5);
    EXPECT_EQ(other.MotorX, 100);
}

TEST_F(SettingsFile, ThatIsMissingOrDamagedLeavesTheTemplateMode) {
    CPulrec channel;
    channel.SetTemplateMode(true);
    Save("cut.prms", ChannelRecordBytes{}.Written().Bytes.left(3000));
    EXPECT_EQ(channel.LoadSettingsFile(Path("cut.prms")), ResultCode::Damaged);
    EXPECT_EQ(channel.LoadSettingsFile(Path("none.prms")), ResultCode::Damaged);
    EXPECT_TRUE(channel.TemplateMode);
    Save("good.prms", ChannelRecordBytes{}.Written().Bytes);
    channel.GateView.Gate = ViewedGate::A;
    EXPECT_EQ(channel.LoadSettingsFile(Path("good.prms")), ResultCode::Ok);
    EXPECT_FALSE(channel.TemplateMode);
    EXPECT_FALSE(channel.GateView.ShowsA());

    EXPECT_EQ(channel.SaveSettingsFile(Path("no/such/folder.prms"), {}), ResultCode::SystemError);
}

} // namespace
