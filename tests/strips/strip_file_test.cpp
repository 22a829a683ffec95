#include "foundation/result_info.h"
#include "foundation/zip.h"
#include "strips/strip_test_support.h"
#include "support/channel_record_bytes.h"
#include "support/full_disk.h"
#include "views/strips/strip_edit.h"
#include "views/strips/strip_file.h"
#include "views/strips/strip_view_section.h"

#include <QFile>
#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <random>

using testing::ElementsAre;

namespace {

/// Writes a file of two strips, a map and a TOFD strip 20 mm behind it, as the layout tables say.
/// The second column of each is empty, and every sample is its column's number.
struct StripFileBytes {
    static constexpr int Samples = 8, Columns = 5;

    QString Tag = QStringLiteral("CDLG_MultiStrip");
    int Version = 5;
    int Fields = Version; ///< the version whose fields it has
    int Section = 4;      ///< 0 for none
    int Block = 5;
    int ChannelUnit = 0;
    bool FramedOldPictures = false;
    int Surplus = 0; ///< chunks beyond the columns
    int OddColumnSamples = Samples, OddColumn = 3;
    std::map<int, float> ChannelParams = {};

    ByteWriter Written() const {
        ByteWriter out;
        out.Frame([&] {
            out.Header(Tag, Version);
            out.Frame([&] { WriteView(out); });
            WriteChannels(out, "");
            out.Frame([&] { WritePictures(out); });
            out.Frame([&] {
                if (Fields >= 3)
                    out.Put(int32_t(0)).Text(QStringLiteral("Wheel")).Put(0.25F);
                if (Section)
                    WriteSection(out);
            });
            for (const bool tofd : {false, true})
                out.Frame([&] { WriteBlock(out, tofd); });
        });
        return out;
    }

    static void Ints(ByteWriter& out, std::initializer_list<int32_t> values) {
        for (const int32_t value : values)
            out.Put(value);
    }

protected:
    static ByteWriter& ArchiveText(ByteWriter& out, const QByteArray& text) {
        return out.Put(uint8_t(text.size())).PutBytes(text);
    }

    void WritePictures(ByteWriter& out) const {
        const QString name = QStringLiteral("a.dat");
        const QByteArray packed = ZipFiles({{{name, "frames"}}});
        const auto theOldWay = [&] {
            out.Put(1).Put(int64_t(out.Bytes.size() + 16 + packed.size()));
            out.Put(int64_t(packed.size())).PutBytes(packed);
        };
        if (Fields >= 5)
            out.Frame([&] {
                out.Put(uint16_t(1)).Put(1).Text(name).Frame([&] { out.PutBytes(packed); });
            });
        else if (FramedOldPictures)
            out.Frame(theOldWay);
        else
            theOldWay();
    }

    void WriteView(ByteWriter& out) const {
        Ints(out, {0, 3, 1, 1, 0});
        out.Mark("step").Put(2.0F);
        WriteViewFromDate(out);
    }

    void WriteViewFromDate(ByteWriter& out) const {
        out.Put(int64_t(86400)).Text(QStringLiteral("2-Jan-1970 00:00"));
        for (const float value : {120.0F, 30.0F, 5.0F})
            out.Frame(
                [&] { out.Header(QStringLiteral("CPulrecParam"), 1).Put(value).Put(int16_t(0)); });
        if (Fields >= 2)
            out.Frame([&] {
                out.Header(QStringLiteral("CColorRepresentation"), 1);
                for (const float least : {0.2F, -20.0F})
                    out.Put(16).Put(1).Put(15).Put(least).Put(1.0F);
                out.Put(3);
            });
        if (Fields >= 4)
            out.Put(int32_t(1));
    }

    void WriteChannels(ByteWriter& out, const std::string& prefix) const {
        out.Frame([&] {
            out.Header(QStringLiteral("ChannelsSettingsManager"), 1).Put(int32_t(2));
            for (const int n : {1, 2}) {
                out.Put(int32_t(1)).Mark(prefix + "offset").Put(n == 1 ? 0.0F : 20.0F);
                out.Put(60.0F).Put(0.0F).Mark(prefix + "channel").Put(n);
                out.Mark(prefix + "type").Put(n == 1 ? 1 : 4).Text({});
                ChannelRecordBytes{.Unit = ChannelUnit, .Params = ChannelParams}.Write(
                    out); // it has exact times
            }
            out.Put(int32_t(1));
        });
    }

    void WriteSection(ByteWriter& out) const {
        // The chart has 70 columns of 2 mm.
        const auto pixel = [](int slot) { return slot * FileStripLength / 70 + 1; };
        out.Frame([&] {
            out.Header(QStringLiteral("CDLG_MultiStripPP"), Section).Mark("strips").Put(2);
            const int unfinishedPicks = int(1U << 31) | 1 | 8;
            for (const int state : {3 | 12, unfinishedPicks | 1 << 24}) {
                Ints(out, {1, pixel(3), state, 1, 3, pixel(10), pixel(25)});
                for (int label = 0; label < 2; ++label)
                    out.Put(1).Put(u'x').Put(u'\0');
            }
            Ints(out, {0, Columns, 0, 70});
        });
        out.Frame([&] {
            out.Mark("defects").Put(1).Put(7).Put(3).Put(4.0F).Put(8.0F).Put(2);
            if (Section >= 2)
                out.Put(0);
        });
        WriteChannels(out, "first ");
        if (Section >= 3)
            out.Frame([&] {
                out.Put(0).Put(1);
                out.Put(2).Put(0).Put(20.0F).Put(140.0F).Put(1).Put(24.0F).Put(28.0F);
                ChannelRecordBytes{.Params = {{int(Param::Gain), 11}}}.Write(out);
                out.Put(1);
            });
    }

    void WriteBlock(ByteWriter& out, bool tofd) const {
        out.Header(QStringLiteral("CCTL_AScanStrip"), Block).Put(0).Mark("last").Put(Columns);
        ArchiveText(out, "CCtlT_Base").Put(1);
        Ints(out, {0, 0, 0, 1, 0, 1});
        ArchiveText(out, "CCtlStrip");
        ArchiveText(out, "CCtlStrip").Put(Block < 3 ? 1 : 2);
        if (Block < 3)
            Ints(out, {99, 99});
        ArchiveText(out, "CCTL_AScanStrip").Put(Block).Put(int32_t(tofd)).Put(Columns);
        if (Block >= 3)
            out.Put(0);
        if (Block >= 4)
            ArchiveText(out, tofd ? "CCTL_TOFDStrip" : "CCTL_VolumetricStrip").Put(1);
        if (Block >= 4 && tofd)
            out.Put(0).Put(1).Put(int16_t(1022)).Put(int16_t(0)).Put(int16_t(0)).Put(1);
        out.Frame([&] { out.PutBytes(ZipFiles({{{QStringLiteral("ASCANS"), Chunks()}}})); });
    }

    QByteArray Chunks() const {
        ByteWriter out;
        for (int column = 0; column < Columns + Surplus; ++column) {
            const int samples = column == OddColumn ? OddColumnSamples : Samples;
            out.Put(8 + samples * (Block >= 5 ? 12 : 4)).Put(column == 1 ? 0 : 2).Put(samples);
            out.PutAll(std::vector(2 * size_t(samples), int16_t(column)));
            if (Block >= 5)
                out.PutAll(std::vector(2 * size_t(samples), 1000 + column));
        }
        return out.Bytes;
    }
};

/// Two strips that are views of a multi-A-scan: both show the third quarter of the wide A-scan,
/// whose samples are ten times their column's number plus their own.
struct MultiAScanBytes : StripFileBytes {
    explicit MultiAScanBytes(int version, int section = 0) {
        Version = version;
        Fields = std::max(version + 1, 3); // it has always had colours and the encoder
        Section = section;
        ChannelParams = {{int(Param::Range), 50}, {int(Param::DisplayDelay), 35.3F}};
    }
    int Unit = 0;
    QString WideClass = ChannelRecordBytes().ClassName;

    ByteWriter Written() const {
        ByteWriter out;
        out.Frame([&] {
            out.Header(QStringLiteral("MultiAScan"), Version);
            out.Frame([&] {
                Ints(out, {Unit, 2, 3, 1, 0, 0});
                WriteViewFromDate(out.Put(2.0F).Put(1));
            });
            WriteChannels(out, "");
            out.Frame([&] { WritePictures(out); });
            out.Frame([&] {
                out.Put(0).Text(QStringLiteral("Wheel")).Put(0.25F);
                out.Mark("count").Put(Columns).Mark("views").Put(int16_t(2)).Put(60);
                ChannelRecordBytes{.ClassName = WideClass}.Write(out);
                out.Mark("stream").Frame([&] {
                    out.Frame([&] { out.PutBytes(ZipFiles({{{"ASCANS", WideChunks()}}})); });
                });
                if (Section)
                    WriteSection(out);
            });
        });
        return out;
    }

    QByteArray WideChunks() const {
        ByteWriter out;
        for (int column = 0; column < Columns + Surplus; ++column) {
            const int samples = column == OddColumn ? OddColumnSamples : Samples;
            if (column == 1) {
                out.Put(4).Put(0);
                continue;
            }
            out.Put(12 + samples * (Version >= 2 ? 12 : 4));
            Ints(out, {1, column == 2 ? 1 : 2, samples});
            for (int i = 0; i < 2 * samples; ++i)
                out.Put(int16_t(10 * column + i % samples));
            for (int i = 0; Version >= 2 && i < 2 * samples; ++i)
                out.Put(1000 + i);
        }
        return out.Bytes;
    }
};

class StripFiles : public testing::Test {
protected:
    StripsOpened Open(const QByteArray& bytes, const StripFileFormat& format = MultiStripFormat) {
        QFile out(path);
        out.open(QIODevice::WriteOnly);
        out.write(bytes);
        out.close();
        return OpenStripFile(path, format, context);
    }

    static void ExpectContents(const StripFileBytes& file, const StripInspection& read) {
        ASSERT_EQ(read.Strips.size(), 2U);
        const Strip &map = read.Strips[0], &tofd = read.Strips[1];
        EXPECT_EQ(read.ScanLength.GetValue(), 120);
        EXPECT_EQ(read.TimeOut.GetValue(), 5);
        EXPECT_EQ(read.InspectionDate, QStringLiteral("2-Jan-1970 00:00"));
        EXPECT_TRUE(read.Flip && read.Coloring.TofdThermal && !read.TimeBased);
        EXPECT_EQ(read.Coloring.Colors.ColorPaletteNum, 3);
        EXPECT_EQ(read.Coloring.Colors.NumOfColors, file.Fields >= 2 ? 16 : 255);
        EXPECT_EQ(read.EncoderName, file.Fields >= 3 ? QStringLiteral("Wheel") : QString());
        EXPECT_EQ(read.AlignMarkers, file.Fields >= 4);
        EXPECT_EQ(read.ActiveStrip, file.Section ? 0 : 1); // the section hides the second

        ASSERT_EQ(read.Pictures.Paths.size(), 1);
        EXPECT_EQ(FileReader::LoadBytes(read.Pictures.Paths[0]), "frames");

        EXPECT_EQ(tofd.Count(), 5);
        EXPECT_EQ(tofd.PositionOf(4), 28);
        EXPECT_FALSE(map.HasSampleData(1));
        EXPECT_EQ(tofd.Traces(4).Second[7], 4);
        EXPECT_EQ(tofd.Traces(4).HasTimes(), file.Block >= 5);
        EXPECT_EQ(tofd.Settings().GetTOFAccuracy() != 0, file.Block >= 5);
        const TofdStripLook stored = {TofdStripLook::Soft, true, 1022, 0, false, true};
        const TofdStripLook applied = {TofdStripLook::Sharp, false, 638, 383, true, false};
        EXPECT_EQ(tofd.Tofd, file.Block >= 4 ? stored : applied);

        EXPECT_NE(read.AsLoadedSettings(tofd), nullptr);
        EXPECT_EQ(tofd.GetSampleSettings(2).GetParamFloat(Param::Gain) == 11, file.Section >= 3);
        EXPECT_EQ(&tofd.GetSampleSettings(4), &tofd.Settings());
        EXPECT_EQ(read.ShowDefects, file.Section < 2);
        if (!file.Section)
            return;
        EXPECT_THAT(DefectTexts(read.Defects), ElementsAre("7: 4-8 in 3"));
        EXPECT_EQ(map.Cursor, 6);
        EXPECT_EQ(map.Measurement, (StripMeasurement{20, 50}));
        EXPECT_TRUE(tofd.Hidden && !tofd.Cursor && !tofd.Measurement);
    }

    QTemporaryDir folder;
    QString path = folder.filePath(QStringLiteral("a.lmss"));
    JobContext context;
};

} // namespace

TEST_F(StripFiles, EveryLayoutIsReadAndComesBackFromOurOwn) {
    const QString fdb = QStringLiteral("FDBScan");
    for (const StripFileBytes& file :
         std::vector<StripFileBytes>{{},
                                     {.Version = 1, .Section = 0, .Block = 2},
                                     {.Version = 2, .Section = 1, .Block = 3},
                                     {.Version = 3, .Section = 2, .Block = 4},
                                     {.Version = 4, .Section = 3, .FramedOldPictures = true},
                                     {.Tag = fdb, .Version = 1, .Fields = 5, .Section = 0},
                                     {.Tag = fdb}}) {
        SCOPED_TRACE(testing::Message() << file.Version << ' ' << file.Tag.toStdString());
        const StripFileFormat& format = file.Tag == fdb ? FdbScanFormat : MultiStripFormat;
        const StripsOpened opened = Open(file.Written().Bytes, format);
        ASSERT_EQ(opened.Code, ResultCode::Ok);
        ExpectContents(file, *opened.Data);

        ASSERT_EQ(SaveStripFile(path, format, *opened.Data, context).Code, ResultCode::Ok);
        const StripsOpened again = OpenStripFile(path, format, context);
        ASSERT_EQ(again.Code, ResultCode::Ok);
        ExpectContents(file, *again.Data);
    }
}

TEST_F(StripFiles, WhatOurReaderPassesOverIsWrittenForOthers) {
    const StripsOpened opened = Open(StripFileBytes().Written().Bytes);
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *opened.Data, context).Code, ResultCode::Ok);
    const QByteArray saved = FileReader::LoadBytes(path);

    constexpr int LevelOn = 1 << 25, Hidden = 1 << 24;
    ByteWriter markers; // 70 columns in 560 pixels
    markers.Frame([&] {
        markers.Header(QStringLiteral("CDLG_MultiStripPP"), 4);
        StripFileBytes::Ints(markers, {2, 1, 24, 3 | 12 | LevelOn, 1, 3, 80, 200});
        for (const std::u16string label : {u"20.0mm", u"50.0mm"})
            markers.Put(6).PutAll(std::vector(label.begin(), label.end())).Put(u'\0');
        StripFileBytes::Ints(markers, {0, -1, Hidden | LevelOn, 0, 0, 0, 0});
        markers.Put(0).Put(u'\0').Put(0).Put(u'\0');
        StripFileBytes::Ints(markers, {0, 5, 0, 70});
    });
    EXPECT_TRUE(saved.contains(markers.Bytes));

    ByteWriter head;
    const auto name = [&](const std::u16string& text) -> ByteWriter& {
        head.PutBytes("\xFF\xFE\xFF").Put(uint8_t(text.size()));
        return head.PutAll(std::vector(text.begin(), text.end()));
    };
    name(u"CCtlStrip").Put(2);
    name(u"CCTL_AScanStrip").Put(5).Put(0).Put(5).Put(0);
    name(u"CCTL_TOFDStrip").Put(1);
    EXPECT_TRUE(saved.contains(head.Bytes));
}

TEST_F(StripFiles, AMeasurementLiesWhereItsLabelsSayHoweverLongTheStripWas) {
    const StripsOpened opened = Open(StripFileBytes().Written().Bytes);
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *opened.Data, context).Code, ResultCode::Ok);
    ByteWriter ours, longer;
    StripFileBytes::Ints(ours, {1, 3, 80, 200});
    StripFileBytes::Ints(longer, {1, 3, 85, 212});
    const StripsOpened other = Open(FileReader::LoadBytes(path).replace(ours.Bytes, longer.Bytes));
    EXPECT_EQ(other.Data->Strips[0].Measurement, (StripMeasurement{20, 50}));
}

TEST_F(StripFiles, AStandardLevelIsKeptAlsoWhileItIsOff) {
    const auto inspection = TestInspection({{}, {}});
    for (Strip& strip : inspection->Strips)
        strip.Settings().StandardLevel = 0.5F;
    inspection->Strips[1].Settings().StandardLevelOn = true;
    const StripFileFormat recorded = MultiStripFormat.AsRecorded();
    ASSERT_EQ(SaveStripFile(path, recorded, *inspection, context).Code, ResultCode::Ok);
    const StripsOpened opened = OpenStripFile(path, MultiStripFormat, context);
    for (const Strip& strip : opened.Data->Strips) {
        EXPECT_EQ(strip.Settings().StandardLevel, 0.5F);
        const bool on = strip.Settings().StandardLevelOn;
        EXPECT_EQ(opened.Data->AsLoadedSettings(strip)->StandardLevel, on ? 0.5F : 0);
    }
}

TEST_F(StripFiles, SegmentsFindTheSameDefectsAfterSaving) {
    const auto inspection = TestInspection({{StripType::Pe, -100, {{-90, -10}}}});
    Strip& strip = inspection->Strips[0];
    strip.AddSegment(-70, -20, AtGain(strip, TestGain - 20));
    strip.AddSegment(-50, -40, AtGain(strip, TestGain));
    auto atBackWall = AtGain(strip, TestGain);
    atBackWall->SetParamValue(Param::aStart, 55);
    strip.AddSegment(10, 30, std::move(atBackWall));
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *inspection, context).Code, ResultCode::Ok);
    EXPECT_THAT(
        DefectTexts(OpenStripFile(path, MultiStripFormat, context).Data->DetectDefects()),
        ElementsAre("1: -90--70 in 1", "2: -50--40 in 1", "3: -20--10 in 1", "4: 10-30 in 1"));
}

TEST_F(StripFiles, AListFromAFileCountsAsTheOperators) {
    const auto inspection = TestInspection({{StripType::Map, 0, {{50, 60}, {100, 120}}}});
    inspection->AutoDetectDefects();
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *inspection, context).Code, ResultCode::Ok);
    const StripsOpened opened = OpenStripFile(path, MultiStripFormat, context);
    EXPECT_EQ(DefectTexts(opened.Data->Defects), DefectTexts(inspection->Defects));
    EXPECT_FALSE(opened.Data->LastSearch.Are(opened.Data->Defects));
    EXPECT_FALSE(opened.Data->LastSearch.Settings) << "the file doesn't tell them";
}

TEST_F(StripFiles, WhatIsNewerOrForeignIsTold) {
    using enum ResultCode;
    for (const auto& [file, result] : std::vector<std::pair<StripFileBytes, ResultCode>>{
             {{.Version = 6}, NewerVersion},
             {{.Section = 5}, NewerVersion},
             {{.Tag = QStringLiteral("FDBScan")}, Damaged},
             {{.ChannelUnit = 1}, FileIsImperial},
             {{.OddColumnSamples = 4001}, Damaged}}) {
        const StripsOpened opened = Open(file.Written().Bytes);
        EXPECT_EQ(opened.Code, result);
        EXPECT_EQ(opened.Data != nullptr, result == NewerVersion);
    }
    EXPECT_EQ(OpenStripFile(folder.filePath("none"), MultiStripFormat, context).Code, FileMissing);

    const QByteArray newerControls =
        StripFileBytes().Written().Bytes.replace("CCtlStrip\x02", "CCtlStrip\x03");
    for (const QByteArray& strips : {StripFileBytes{.Block = 6}.Written().Bytes, newerControls}) {
        const StripsOpened newer = Open(strips);
        EXPECT_EQ(newer.Data, nullptr);
        EXPECT_FALSE(IsRead(newer.Code));
        EXPECT_EQ(GetResultText(newer.Code), GetResultText(NewerVersion));
    }
}

TEST_F(StripFiles, ImpossibleNumbersAreDamage) {
    const ByteWriter file = StripFileBytes().Written();
    const auto bits = [](float value) { return std::bit_cast<int32_t>(value); };
    for (const auto& [field, value] :
         std::vector<std::pair<std::string, int32_t>>{{"step", bits(0)},
                                                      {"step", bits(NAN)},
                                                      {"offset", bits(1e6F)},
                                                      {"channel", 0},
                                                      {"channel", 1},
                                                      {"channel", 33},
                                                      {"type", 3},
                                                      {"type", 16}}) {
        QByteArray bytes = file.Bytes;
        ByteWriter::Patch(bytes, file.Marks.at(field), value);
        EXPECT_EQ(Open(bytes).Code, ResultCode::Damaged) << field << ' ' << value;
    }
}

// --- Damage that leaves something to see

namespace {

constexpr int NoisyColumns = 400;

/// Three strips of noise, which packs badly: a wrong byte hits a sample.
std::unique_ptr<StripInspection> NoisyInspection() {
    auto inspection = TestInspection({{}, {}, {}}, NoisyColumns);
    std::minstd_rand noise;
    std::vector<int16_t> first(400), second(400);
    for (Strip& strip : inspection->Strips) {
        strip.Columns = std::make_shared<StripColumns>();
        for (int column = 0; column < NoisyColumns; ++column) {
            for (auto* trace : {&first, &second})
                std::ranges::generate(*trace, [&] { return int16_t(noise() % 3000); });
            strip.Columns->AppendAScan({first, second});
        }
    }
    AddDefect(inspection->Defects, {.Start = 10, .End = 20});
    return inspection;
}

/// How many columns the strip still has; all of them are true.
int TrueColumns(const Strip& read, const Strip& original) {
    int count = 0;
    for (; read.HasSampleData(count); ++count) {
        const TraceRecord a = read.Traces(count), b = original.Traces(count);
        if (!std::ranges::equal(a.First, b.First) || !std::ranges::equal(a.Second, b.Second)) {
            ADD_FAILURE() << "a false A-scan in column " << count;
            break;
        }
    }
    for (int column = count; column < read.Count(); ++column)
        EXPECT_FALSE(read.HasSampleData(column));
    return count;
}

std::vector<int> TrueColumns(const StripInspection& read, const StripInspection& original) {
    std::vector<int> counts;
    for (size_t i = 0; i < read.Strips.size(); ++i)
        counts.push_back(TrueColumns(read.Strips[i], original.Strips[i]));
    return counts;
}

} // namespace

TEST_F(StripFiles, AWrongByteHidesOnlyWhatComesBehindItInItsStrip) {
    const auto original = NoisyInspection();
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *original, context).Code, ResultCode::Ok);
    const QByteArray whole = FileReader::LoadBytes(path);
    const qsizetype first = whole.indexOf("PK\3\4"), start = whole.indexOf("PK\3\4", first + 9),
                    end = whole.indexOf("PK\3\4", start + 9) - 500; // the next strip's head
    ASSERT_GT(end, start);

    std::minstd_rand dice;
    int shown = 0, expected = 0;
    for (int turn = 0; turn < 50; ++turn) {
        QByteArray bytes = whole;
        const auto place = start + qsizetype(dice()) % (end - start);
        bytes[place] = char(bytes[place] ^ char(1 + dice() % 255));
        const StripsOpened opened = Open(bytes);
        ASSERT_EQ(opened.Code, ResultCode::Ok) << place - start;
        const std::vector<int> columns = TrueColumns(*opened.Data, *original);
        ASSERT_THAT(columns, ElementsAre(NoisyColumns, testing::_, NoisyColumns)) << place - start;
        EXPECT_EQ(opened.Data->Defects.size(), 1U);
        EXPECT_EQ(DescribeDamage(*opened.Data).isEmpty(), columns[1] == NoisyColumns);
        shown += columns[1];
        expected += int(NoisyColumns * (place - start) / (end - start));
    }
    // Every other time nothing but the checksum tells of it, and no sample is certain; nor are ever
    // the last 32 KB before a block that cannot be read.
    EXPECT_GT(shown, expected / 4) << "what comes before the wrong byte is true";
}

TEST_F(StripFiles, AFileWithoutItsEndShowsWhatItStillHas) {
    const auto original = NoisyInspection();
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *original, context).Code, ResultCode::Ok);
    const QByteArray whole = FileReader::LoadBytes(path);
    const qsizetype strips = whole.indexOf("PK\3\4"), strip = (whole.size() - strips) / 3;

    StripsOpened opened = Open(whole.first(strips + strip * 3 / 2));
    ASSERT_EQ(opened.Code, ResultCode::Ok);
    EXPECT_THAT(TrueColumns(*opened.Data, *original),
                ElementsAre(NoisyColumns, testing::AllOf(testing::Gt(190), testing::Le(200)), 0));
    const QStringList told = DescribeDamage(*opened.Data).split(u'\n');
    EXPECT_EQ(told.size(), 3) << "the file, and two of its strips";
    EXPECT_EQ(Open(whole.first(strips - 100)).Code, ResultCode::Damaged) << "nothing is left";

    // Neither of the two sizes in front of a strip is missed.
    for (const int place : {0, 8}) {
        QByteArray bytes = whole;
        FileReader file(bytes);
        file.Skip(16);
        int16_t version = 0;
        ReadVersionHeader(file, QStringLiteral("CDLG_MultiStrip"), version);
        for (int frames = 0; frames < 5; ++frames) // up to the second strip
            TakeFramed(file);
        ByteWriter::Patch(bytes, file.GetPosition() + place, 1234);
        opened = Open(bytes);
        ASSERT_EQ(opened.Code, ResultCode::Ok);
        EXPECT_THAT(TrueColumns(*opened.Data, *original), testing::Each(NoisyColumns));
    }
}

TEST_F(StripFiles, DamageBesideTheSamplesLeavesThem) {
    const ByteWriter file = StripFileBytes().Written();
    for (const auto& [field, value] : std::vector<std::pair<std::string, int32_t>>{
             {"strips", 3}, {"defects", 1 << 30}, {"last", -1}, {"last", 1 << 30}}) {
        QByteArray bytes = file.Bytes;
        ByteWriter::Patch(bytes, file.Marks.at(field), value);
        const StripsOpened opened = Open(bytes);
        ASSERT_EQ(opened.Code, ResultCode::Ok) << field << ' ' << value;
        EXPECT_FALSE(DescribeDamage(*opened.Data).isEmpty()) << field << ' ' << value;
        EXPECT_EQ(opened.Data->Strips[0].Traces(4).Second[7], 4);
    }
    for (const int surplus : {-1, 1}) { // columns
        const int count = std::min(StripFileBytes::Columns + surplus, StripFileBytes::Columns);
        const StripsOpened opened = Open(StripFileBytes{.Surplus = surplus}.Written().Bytes);
        ASSERT_EQ(opened.Code, ResultCode::Ok);
        const std::optional<int> brokenAt = opened.Data->Damage.BrokenAt[0];
        EXPECT_EQ(brokenAt.value_or(StripFileBytes::Columns), count);
        EXPECT_EQ(opened.Data->Strips[0].HasSampleData(4), count == 5);
    }
}

/// A damaged limit must not become the length that is saved.
TEST_F(StripFiles, OpenAgainWithTheSameScanWhateverItsLimitsSaid) {
    const StripsOpened sound = Open(StripFileBytes().Written().Bytes);
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *sound.Data, context).Code, ResultCode::Ok);
    const QByteArray saved = FileReader::LoadBytes(path);
    ByteWriter header;
    header.Header(QStringLiteral("CPulrecParam"), 2);
    constexpr int Least = 28, Most = 32; // behind the header
    qsizetype place = 0;
    for (const char* param : {"length", "time", "time out"}) {
        place = saved.indexOf(header.Bytes, place) + header.Bytes.size();
        for (const auto& [limit, value] :
             {std::pair(Most, 0.0F), {Most, -1}, {Most, -3e38F}, {Least, 3e38F}}) {
            SCOPED_TRACE(testing::Message() << param << ' ' << limit << ' ' << value);
            QByteArray bytes = saved;
            ByteWriter::Patch(bytes, place + limit, value);
            const StripsOpened damaged = Open(bytes);
            ASSERT_EQ(damaged.Code, ResultCode::Ok);
            ASSERT_EQ(SaveStripFile(path, MultiStripFormat, *damaged.Data, context).Code,
                      ResultCode::Ok);
            const StripsOpened again = OpenStripFile(path, MultiStripFormat, context);
            ASSERT_EQ(again.Code, ResultCode::Ok);
            EXPECT_EQ(again.Data->ScanLength.GetValue(), 120);
            EXPECT_EQ(again.Data->ScanTime.GetValue(), 30);
            EXPECT_EQ(again.Data->TimeOut.GetValue(), 5);
        }
    }
}

TEST_F(StripFiles, WithoutItsSettingsAStripHasThoseOfTheRecordingOrNothing) {
    const QString settings = ChannelRecordBytes().ClassName;
    const QByteArray name(reinterpret_cast<const char*>(settings.utf16()), 2 * settings.size());
    const auto damaged = [&](QByteArray bytes) { // in the second channel
        bytes[bytes.indexOf(name, bytes.indexOf(name) + 1)] = 'x';
        return bytes;
    };
    const StripsOpened recorded = Open(damaged(StripFileBytes{.Section = 0}.Written().Bytes));
    ASSERT_EQ(recorded.Code, ResultCode::Ok);
    EXPECT_EQ(recorded.Data->Damage.BrokenAt, (std::vector<std::optional<int>>{{}, 0}));
    EXPECT_EQ(recorded.Data->Strips[1].Count(), 0);

    const MultiAScanBytes views(4), evaluatedViews(4, 4);
    const std::tuple<QByteArray, const StripFileFormat&> files[] = {
        {StripFileBytes().Written().Bytes, MultiStripFormat},
        {views.Written().Bytes, MultiAScanFormat},
        {evaluatedViews.Written().Bytes, MultiAScanFormat}};
    for (const auto& [bytes, format] : files) {
        const StripsOpened opened = Open(damaged(bytes), format);
        ASSERT_EQ(opened.Code, ResultCode::Ok);
        EXPECT_EQ(opened.Data->Damage.SettingsAsRecorded, std::set<size_t>{1});
        EXPECT_EQ(DescribeDamage(*opened.Data).split(u'\n').size(), 2);
        EXPECT_TRUE(opened.Data->Strips[1].HasSampleData(4));
        EXPECT_EQ(opened.Data->Strips[1].Settings().GetParamFloat(Param::Gain), 42.5F);
    }
}

TEST_F(StripFiles, EveryColumnIsSavedHoweverFarTheProbesAreApart) {
    const auto inspection = TestInspection({{}, {StripType::Pe, 900}}, 1800, 8);
    ASSERT_EQ(SaveStripFile(path, MultiStripFormat.AsRecorded(), *inspection, context).Code,
              ResultCode::Ok);
    const StripsOpened opened = OpenStripFile(path, MultiStripFormat, context);
    ASSERT_TRUE(opened.Data);
    EXPECT_EQ(opened.Data->Strips[1].Count(), 225);
    EXPECT_EQ(opened.Data->Geometry(100).Slots, 113 + 225);
}

TEST_F(StripFiles, AFailedSaveKeepsTheOldFile) {
    const QByteArray old = StripFileBytes().Written().Bytes;
    const StripsOpened opened = Open(old);
    const FullDisk disk(1000);
    EXPECT_EQ(SaveStripFile(path, MultiStripFormat, *opened.Data, context).Code,
              ResultCode::SystemError);
    EXPECT_EQ(FileReader::LoadBytes(path), old);
}

// --- Multi-A-scans

TEST_F(StripFiles, EveryVersionOfAMultiAScanIsReadAndComesBackFromOurOwn) {
    for (const MultiAScanBytes& file :
         {MultiAScanBytes(1), MultiAScanBytes(2, 2), MultiAScanBytes(3), MultiAScanBytes(4, 4)}) {
        SCOPED_TRACE(file.Version);
        StripsOpened opened = Open(file.Written().Bytes, MultiAScanFormat);
        for (int turn = 0; turn < 2; ++turn) {
            ASSERT_EQ(opened.Code, ResultCode::Ok);
            const StripInspection& read = *opened.Data;
            const Strip &map = read.Strips.at(0), &tofd = read.Strips.at(1);
            EXPECT_EQ(read.Vertical, true);
            EXPECT_EQ(read.Coloring.Colors.NumOfColors, 16);
            EXPECT_EQ(read.EncoderName, QStringLiteral("Wheel"));
            EXPECT_EQ(read.AlignMarkers, file.Version >= 3);
            EXPECT_EQ(FileReader::LoadBytes(read.Pictures.Paths.value(0)), "frames");
            EXPECT_EQ(read.Defects.size(), file.Section ? 1U : 0U);

            EXPECT_EQ(map.Columns, tofd.Columns);
            EXPECT_FALSE(map.HasSampleData(1));
            EXPECT_EQ(map.Columns->State(2), ColumnState::GapCopy);
            const TraceRecord last = tofd.Traces(4);
            EXPECT_THAT(std::vector(last.Second.begin(), last.Second.end()),
                        ElementsAre(44, 45, 46));
            EXPECT_EQ(last.HasTimes() ? last.SecondTimes[0] : 0, file.Version >= 2 ? 1012 : 0);

            ASSERT_EQ(SaveStripFile(path, MultiAScanFormat, read, context).Code, ResultCode::Ok);
            opened = OpenStripFile(path, MultiAScanFormat, context);
        }
    }
}

/// As after a change of range that was not yet in force, or when an instrument sends one more.
TEST_F(StripFiles, AnAScanOfAnotherLengthShowsItsEchoesWhereTheyAre) {
    const auto sampleOf = [](const StripInspection& read, int column) {
        const TraceRecord traces = read.Strips[0].Columns->Traces(column);
        return std::vector(traces.Second.begin(), traces.Second.end());
    };
    for (const int odd : {0, 3, 4}) {
        SCOPED_TRACE(odd);
        const int first = 10 * odd;
        const auto open = [&](int samples) {
            MultiAScanBytes file(4);
            file.OddColumn = odd;
            file.OddColumnSamples = samples;
            return Open(file.Written().Bytes, MultiAScanFormat);
        };
        const StripsOpened longer = open(16), shorter = open(4);
        ASSERT_TRUE(longer.Data && shorter.Data);
        EXPECT_THAT(sampleOf(*longer.Data, odd), // the stronger one of each pair
                    ElementsAre(first + 1, first + 3, first + 5, first + 7, first + 9, first + 11,
                                first + 13, first + 15));
        EXPECT_THAT(sampleOf(*shorter.Data, odd),
                    ElementsAre(first, first, first + 1, first + 1, first + 2, first + 2, first + 3,
                                first + 3));
        EXPECT_EQ(longer.Data->Strips[0].Columns->Traces(odd).SecondTimes[7], 1000 + 31);
        EXPECT_THAT(sampleOf(*longer.Data, 2), ElementsAre(20, 21, 22, 23, 24, 25, 26, 27));
        EXPECT_TRUE(longer.Data->Damage.BrokenAt == shorter.Data->Damage.BrokenAt);
        EXPECT_FALSE(longer.Data->Damage.BrokenAt[0]);
    }
}

TEST_F(StripFiles, AnOddFirstAScanOfADamagedFileCoarsensNoOther) {
    const StripFileBytes file{.OddColumnSamples = 2, .OddColumn = 0};
    const StripsOpened opened = Open(file.Written().Bytes.chopped(10));
    ASSERT_TRUE(opened.Data);
    for (const Strip& strip : opened.Data->Strips) {
        EXPECT_EQ(strip.Columns->SampleCount(), StripFileBytes::Samples);
        EXPECT_TRUE(strip.HasSampleData(4));
    }
}

TEST_F(StripFiles, AMultiAScanIsWrittenAsOthersReadIt) {
    const MultiAScanBytes file(4);
    const StripsOpened opened = Open(file.Written().Bytes, MultiAScanFormat);
    SaveStripFile(path, MultiAScanFormat.AsRecorded(), *opened.Data, context);
    const QByteArray saved = FileReader::LoadBytes(path);

    ByteWriter header, view, block;
    header.Header(QStringLiteral("MultiAScan"), 4);
    EXPECT_TRUE(saved.sliced(16).startsWith(header.Bytes));
    StripFileBytes::Ints(view, {0, 2, 3, 1, 0, 0});
    view.Put(2.0F).Put(1).Put(int64_t(86400));
    EXPECT_TRUE(saved.sliced(32 + header.Bytes.size()).startsWith(view.Bytes));

    block.Put(0).Text(QStringLiteral("Wheel")).Put(0.25F).Put(5).Put(int16_t(2)).Put(60);
    ASSERT_TRUE(saved.contains(block.Bytes));
    FileReader rest(saved.sliced(saved.indexOf(block.Bytes) + block.Bytes.size()));
    TakeFramed(rest); // the wide channel
    FileReader outer(TakeFramed(rest));
    EXPECT_EQ(rest.BytesLeft(), 0);
    const ZipArchive stream(TakeFramed(outer));
    QByteArray chunks(1000, 0);
    chunks.resize(qsizetype(stream.OpenFirst().Read(std::as_writable_bytes(std::span(chunks)))));
    EXPECT_EQ(chunks, file.WideChunks());
}

TEST_F(StripFiles, AMultiAScanThatCannotBeUsedSaysWhy) {
    using enum ResultCode;
    using Change = void (*)(MultiAScanBytes&);
    for (int i = 0; const auto& [change, result] : std::vector<std::pair<Change, ResultCode>>{
                        {[](auto& file) { file.Version = 5; }, NewerVersion},
                        {[](auto& file) { file.Unit = 1; }, FileIsImperial},
                        {[](auto& file) { file.Unit = 7; }, Ok},
                        {[](auto& file) { file.WideClass = QStringLiteral("Other"); }, Damaged}}) {
        MultiAScanBytes file(4);
        change(file);
        EXPECT_EQ(Open(file.Written().Bytes, MultiAScanFormat).Code, result) << i++;
    }
    EXPECT_EQ(Open(StripFileBytes().Written().Bytes, MultiAScanFormat).Code, Damaged);

    const ByteWriter file = MultiAScanBytes(4).Written();
    for (const auto& [field, value] : std::vector<std::pair<std::string, int32_t>>{
             {"count", -1}, {"count", 1 << 30}, {"views", 1}, {"views", -1}}) {
        QByteArray bytes = file.Bytes;
        ByteWriter::Patch(bytes, file.Marks.at(field), value);
        EXPECT_EQ(Open(bytes, MultiAScanFormat).Code, Damaged) << field << ' ' << value;
    }
}

TEST_F(StripFiles, AMultiAScanWithoutItsEndShowsWhatItStillHas) {
    const ByteWriter file = MultiAScanBytes(4, 4).Written();
    const StripsOpened opened = Open(file.Bytes.chopped(100), MultiAScanFormat);
    ASSERT_EQ(opened.Code, ResultCode::Ok);
    EXPECT_TRUE(opened.Data->Strips[1].HasSampleData(4));
    EXPECT_EQ(opened.Data->Defects.size(), 1U);
    EXPECT_EQ(DescribeDamage(*opened.Data).split(u'\n').size(), 2) << "the last segment is missing";

    const qsizetype samples = file.Marks.at("stream");
    qsizetype size = 0;
    std::memcpy(&size, file.Bytes.constData() + samples, sizeof size);
    const StripsOpened half = Open(file.Bytes.first(samples + size * 2 / 3), MultiAScanFormat);
    ASSERT_EQ(half.Code, ResultCode::Ok);
    EXPECT_FALSE(half.Data->Strips[1].HasSampleData(4));
    EXPECT_EQ(DescribeDamage(*half.Data).split(u'\n').size(), 3) << "both views";
    EXPECT_EQ(Open(file.Bytes.first(samples), MultiAScanFormat).Code, ResultCode::Damaged);
}
