#include "model/channel/pulrec.h"
#include "model/preferences.h"
#include "model/template_data.h"
#include "support/channel_record_bytes.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using testing::Each;

namespace {

struct Curve {
    int Version = 4;
    int Color = 9; ///< as the program counts
};

/// The block of curves as programs of different age wrote it.
ByteWriter CurveBytes(int blockVersion, int samples, const std::vector<Curve>& curves,
                      bool spectrum = false) {
    ByteWriter out;
    out.Frame([&] {
        out.Header(QStringLiteral("Templates"), blockVersion);
        if (blockVersion > 1)
            out.Put(int32_t(samples));
        else
            out.Put(int16_t(samples));
        out.Put(int16_t(curves.size())).Put(int32_t(77));
        for (const Curve& curve : curves)
            out.Frame([&] {
                out.Header(QStringLiteral("CSingleTemplateData"), curve.Version);
                std::vector<int16_t> trace(static_cast<size_t>(samples));
                for (int i = 0; i < samples; ++i)
                    trace[size_t(i)] = int16_t(i);
                out.PutAll(trace);
                if (!spectrum || curve.Version > 2)
                    out.PutAll(trace);
                out.Put(int32_t(std::clamp(curve.Color - 1, 5, 10))).Put(int32_t(2));
                out.Put(int32_t(1));
                if (curve.Version > 1)
                    out.Put(int32_t(curve.Color - 6));
            });
    });
    return out;
}
QByteArray Curves(int blockVersion, int samples, const std::vector<Curve>& curves,
                  bool spectrum = false) {
    return CurveBytes(blockVersion, samples, curves, spectrum).Bytes;
}

QByteArray TemplateFile(const ChannelRecordBytes& record, const QByteArray& curves,
                        int scheme = 0) {
    ByteWriter out;
    out.Frame([&] {
        out.Header(QStringLiteral("CTemplateData"), 1);
        // The record's own absolute positions count from the file's beginning.
        record.Write(out);
        out.Put(int32_t(scheme)).PutBytes(curves);
    });
    return out.Bytes;
}

class Owner : public MessageTarget {
public:
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::TemplateMode)
            modes.push_back(message.code);
        return 0;
    }
    std::vector<int> modes;
};

class Template : public testing::Test {
protected:
    QString Path(const char* name = "set-up.prmt") const {
        return m_folder.filePath(QLatin1String(name));
    }
    void Save(const QByteArray& bytes) const {
        QFile file(Path());
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    QTemporaryDir m_folder;
    Owner owner;
    CPulrec channel;
};

TEST_F(Template, ACurveOfAColourThatNoSchemeHasGetsTheFirst) {
    for (const int32_t color : {2147483646, INT32_MIN, 15}) {
        QByteArray curves = Curves(2, 400, {{4, 9}});
        ByteWriter::Patch(curves, curves.size() - 4, color);
        Save(TemplateFile({}, curves));
        ASSERT_EQ(channel.OpenTemplate(Path()), ResultCode::Ok);
        EXPECT_EQ(channel.TemplateData->Entries.at(0).ColorIndex, 6) << color;
    }
}

TEST_F(Template, BringsSetUpAndCurves) {
    Save(TemplateFile({}, Curves(2, 400, {{4, 9}, {2, 6}, {1, 11}}), 2));
    channel.SetOwnerWindow(&owner);
    ASSERT_EQ(channel.OpenTemplate(Path()), ResultCode::Ok);
    EXPECT_THAT(owner.modes, testing::ElementsAre(1));
    EXPECT_TRUE(channel.TemplateMode);
    EXPECT_EQ(channel.GetParamFloat(Param::Gain), 42.5f);
    EXPECT_NE(channel.Freeze, FreezeMode::Frozen);
    const CTemplateData& data = *channel.TemplateData;
    EXPECT_EQ(data.ColorScheme, 2);
    EXPECT_EQ(data.Reserved, 77);
    ASSERT_EQ(data.Entries.size(), 3u);
    EXPECT_EQ(data.Entries[0].ColorIndex, 9);
    EXPECT_EQ(data.Entries[1].ColorIndex, 6);
    EXPECT_EQ(data.Entries[2].ColorIndex, 11);
    EXPECT_EQ(data.Entries[2].Trace2[399], 399);
    EXPECT_TRUE(data.MatchesSetup(channel));

    channel.At(Param::aStart).SetValue(12);
    EXPECT_TRUE(data.MatchesSetup(channel));
    CPulrec other;
    other.CopyFrom(channel);
    other.At(Param::Gain).SetValue(20);
    EXPECT_FALSE(data.MatchesSetup(other));

    // The channel's record carries the curves on.
    FileWriter file;
    channel.WriteRecord(file, {});
    FileReader record(file.Bytes());
    CPulrec recording;
    recording.Recorded = true;
    ASSERT_EQ(recording.ReadRecord(record, {}), ResultCode::Ok);
    ASSERT_TRUE(recording.TemplateData);
    EXPECT_EQ(recording.TemplateData->Channel, &recording);
    EXPECT_EQ(recording.TemplateData->Entries.size(), 3u);
    channel.SetTemplateMode(false);
    EXPECT_FALSE(channel.TemplateData);
}

/// As other programs save it. What gate A shows is a gain of its own then, and no change of the
/// gain.
TEST_F(Template, StaysOpenThoughPointsOfACurveWereBeingRecorded) {
    const QByteArray curves = Curves(2, 400, {{4, 9}});
    ChannelRecordBytes record{.Params = {{int(Param::DACMode), ValueOf(DacMode::Recording)},
                                         {int(Param::aSwitch), 1},
                                         {int(Param::DACPoints), 0},
                                         {int(Param::DBMM), 0}}};
    Save(TemplateFile(record, curves));
    ASSERT_EQ(channel.OpenTemplate(Path()), ResultCode::Ok);
    record.Templates = curves;
    Save(record.Written().Bytes);
    CPulrec settings;
    ASSERT_EQ(settings.LoadSettingsFile(Path()), ResultCode::Ok);
    for (const CPulrec* opened : {&channel, &settings}) {
        EXPECT_TRUE(opened->CanRecordDacPoint());
        ASSERT_TRUE(opened->TemplateMode && opened->TemplateData);
        EXPECT_EQ(opened->TemplateData->Entries.size(), 1U);
    }
}

/// Old templates hold spectra of 1024 values; they are spread over the channel's length, and saved
/// as they came.
TEST_F(Template, SpreadsOldSpectra) {
    Save(TemplateFile({.Params = {{14, 4}}}, Curves(1, 1024, {{2, 7}}, true)));
    ASSERT_EQ(channel.OpenTemplate(Path()), ResultCode::Ok);
    const std::vector<int16_t> curve = channel.TemplateData->Entries[0].Spectrum(channel);
    ASSERT_EQ(curve.size(), 4096u);
    EXPECT_EQ(curve[4 * 100 + 3], 100);
    FileWriter file;
    channel.TemplateData->WriteEntries(file);
    EXPECT_EQ(file.Bytes(), Curves(2, 1024, {{2, 7}}, true));
}

TEST_F(Template, ThatFailsToLoadLeavesEverything) {
    const QByteArray curves = Curves(2, 400, {{4, 9}});
    QByteArray otherClass = curves;
    otherClass[16 + 18 + 8] = 't';
    QByteArray manyCurves = curves;
    ByteWriter::Patch(manyCurves, 16 + 18 + 8 + 20 + 2 + 4, int16_t(32767));
    const QByteArray whole = TemplateFile({}, curves);
    struct Case {
        QByteArray bytes;
        ResultCode expected;
    };
    channel.At(Param::Gain).SetValue(17);
    channel.SetOwnerWindow(&owner);
    for (const bool inTemplateMode : {false, true}) {
        if (inTemplateMode) {
            Save(whole);
            ASSERT_EQ(channel.OpenTemplate(Path()), ResultCode::Ok);
        }
        const CTemplateData* const before = channel.TemplateData.get();
        const float gain = channel.GetParamFloat(Param::Gain);
        owner.modes.clear();
        for (const Case& c :
             {Case{whole.left(whole.size() - 10), ResultCode::Damaged},
              Case{TemplateFile({}, otherClass), ResultCode::Damaged},
              Case{TemplateFile({}, manyCurves), ResultCode::Damaged},
              Case{ChannelRecordBytes{}.Written().Bytes, ResultCode::Damaged},
              Case{TemplateFile({.Unit = 1}, curves), ResultCode::FileIsImperial},
              Case{TemplateFile({.Version = 12}, curves), ResultCode::NewerVersion}}) {
            Save(c.bytes);
            EXPECT_EQ(channel.OpenTemplate(Path()), c.expected);
        }
        EXPECT_EQ(channel.OpenTemplate(Path("none.prmt")), ResultCode::SystemError);
        EXPECT_EQ(channel.TemplateData.get(), before);
        EXPECT_EQ(channel.TemplateMode, inTemplateMode);
        EXPECT_EQ(channel.GetParamFloat(Param::Gain), gain);
        EXPECT_TRUE(owner.modes.empty());
    }
}

TEST_F(Template, CutAnywhereIsDamaged) {
    const auto file = [](const ByteWriter& curves) { return TemplateFile({}, curves.Bytes); };
    const ByteWriter curves = CurveBytes(2, 8, {{4, 9}, {1, 7}});
    const qsizetype start = file(curves).size() - curves.Bytes.size();
    channel.At(Param::Gain).SetValue(17);
    const auto expectDamaged = [&](QByteArray bytes) {
        Save(bytes);
        EXPECT_EQ(channel.OpenTemplate(Path()), ResultCode::Damaged);
        EXPECT_EQ(channel.GetParamFloat(Param::Gain), 17);
        EXPECT_FALSE(channel.TemplateMode);
    };
    for (const qsizetype cut : curves.FieldEnds) {
        SCOPED_TRACE(cut);
        if (cut == curves.Bytes.size())
            break;
        QByteArray bytes = file(curves).left(start + cut);
        expectDamaged(bytes);
        ByteWriter::PatchFrame(bytes, 0, bytes.size() - 16); // as a file that ends there
        expectDamaged(bytes);
        if (cut < 16)
            continue;
        ByteWriter::PatchFrame(bytes, start, cut - 16);
        expectDamaged(bytes);
    }
}

/// A curve of another class is left out, and what is saved afterwards can be read.
TEST_F(Template, LeavesOutWhatIsNoCurve) {
    QByteArray curves = Curves(2, 400, {{4, 9}, {4, 10}});
    const qsizetype firstName = 16 + 18 + 8 + 20 + 2 + 10 + 16 + 18 + 8;
    ASSERT_EQ(curves[firstName], 'C');
    curves[firstName] = 'c';
    Save(TemplateFile({}, curves));
    ASSERT_EQ(channel.OpenTemplate(Path()), ResultCode::Ok);
    ASSERT_EQ(channel.TemplateData->Entries.size(), 1u);
    EXPECT_EQ(channel.TemplateData->Entries[0].ColorIndex, 10);

    // All curves of a file have one length, and samples.
    CAScan empty(400), shorter(300), fitting(400);
    const std::vector<int16_t> trace(400, 5);
    shorter.SetData(trace, trace);
    fitting.SetData(trace, trace);
    for (const CAScan* scan : {&empty, &shorter, &fitting})
        channel.TemplateData->AddEntry(*scan, 6);
    EXPECT_EQ(channel.TemplateData->Entries.size(), 2u);
    ASSERT_EQ(channel.TemplateData->SaveFile(Path()), ResultCode::Ok);
    CPulrec other;
    ASSERT_EQ(other.OpenTemplate(Path()), ResultCode::Ok);
    EXPECT_EQ(other.TemplateData->Entries.size(), 2u);
}

TEST_F(Template, HoldsThreeCurvesAndSurvivesAFailedSave) {
    std::vector<int16_t> first(400, 5), second(400, 6);
    CAScan scan(400);
    scan.SetData(first, second);
    CTemplateData data(channel);
    for (const int color : {6, 7, 8, 9})
        data.AddEntry(scan, color);
    ASSERT_EQ(data.Entries.size(), 3u);
    ASSERT_EQ(data.SaveFile(Path()), ResultCode::Ok);
    EXPECT_TRUE(data.NewFile);
    ASSERT_EQ(data.SaveFile(Path()), ResultCode::Ok);
    EXPECT_FALSE(data.NewFile);
    EXPECT_EQ(data.SaveFile(Path("none/set-up.prmt")), ResultCode::SystemError);

    CPulrec other;
    ASSERT_EQ(other.OpenTemplate(Path()), ResultCode::Ok);
    EXPECT_EQ(other.TemplateData->Entries[2].ColorIndex, 8);
    EXPECT_THAT(other.TemplateData->Entries[2].Trace2, Each(6));
}

} // namespace
