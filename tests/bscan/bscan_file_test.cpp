#include "foundation/file_writer.h"
#include "foundation/zip.h"
#include "support/channel_record_bytes.h"
#include "support/synthetic_ascan.h"
#include "views/bscan/bscan_file.h"

#include <QFileInfo>
#include <QTemporaryDir>

#include <cmath>
#include <gmock/gmock.h>

using testing::Each;
using testing::ElementsAre;
using testing::Eq;

namespace {

constexpr int Samples = 400;

/// With which the echoes reach its threshold.
const std::map<int, float> GainOfGateA = {{61, 42.5F}};

/// Writes a B-scan file of any version as its layout tables say. Every third column has an A-scan,
/// with its echo deeper from column to column.
struct InspectionBytes {
    int Version = 11;
    QString ClassName = QStringLiteral("CBScanCtrl");
    int Unit = 0;
    float Length = 300;
    int ScanTime = 0;
    int Columns = 600;
    std::optional<float> Spacing = {};
    bool Flipped = false;
    std::vector<int> Cursors = {10, 20, 30, 40, 50, -1, -1}; ///< none: recorded, never looked at
    bool Times = false;
    bool OneFrame = false;      ///< around the A-scans
    bool DamagedAScans = false; ///< all of them, and the end of their stream
    int Surplus = 0;            ///< A-scans beyond the columns
    int Every = 3;              ///< so many columns, one has an A-scan
    ChannelRecordBytes Channel = {.Params = GainOfGateA, .Samples = Samples};

    bool HasAScan(int column) const { return column % Every == 0; }
    static double EchoAt(int column) { return 0.2 + 0.12 * column / 600; }
    static std::vector<int16_t> Trace(int column) {
        return SyntheticTrace(Samples, {{EchoAt(column), 0.8}}, 42.5);
    }

    ByteWriter Written() const {
        ByteWriter out;
        out.Frame([&] {
            out.Header(ClassName, Version);
            Channel.Write(out);
            Version <= 5 ? WriteLegacy(out) : WriteCurrent(out);
        });
        return out;
    }

private:
    void WriteCurrent(ByteWriter& out) const {
        out.Frame([&] {
            out.Text(QStringLiteral("02-Mar-2015")).Put(int32_t(Unit)).Mark("length").Put(Length);
            out.Put(int16_t(ScanTime)).Put(int16_t(7)).Mark("columns").Put(int32_t(Columns));
            if (Version >= 7)
                out.Put(int32_t(Spacing.has_value()));
            if (Version >= 7 && Spacing)
                out.Put(*Spacing);
            if (Version >= 8)
                out.Put(int32_t(Flipped));
            if (ScanTime == 0)
                out.Text(QStringLiteral("Boiler 3"));
        });
        out.Frame([&] {
            WriteCursors(out);
            out.Put(int32_t(1)); // changed settings
            if (Version >= 9)
                WriteSegments(out);
            if (Version >= 10)
                out.Put(int32_t(Times));
        });
        if (Version < 11)
            out.Put(int32_t(0));
        else
            out.Frame([&] { out.Put(int16_t(1)).Put(int32_t(0)); });
        const auto writeChunks = [&] {
            out.Frame([&] { out.PutBytes(ZipFiles({{{QStringLiteral("ASCANS"), Chunks()}}})); });
        };
        OneFrame ? writeChunks() : void(out.Frame(writeChunks));
    }

    void WriteCursors(ByteWriter& out) const {
        out.Put(int32_t(!Cursors.empty()));
        if (Cursors.empty())
            return;
        out.Mark("cursors").Put(int16_t(Cursors.size())).PutAll(Cursors);
        if (Version >= 4)
            Settings(40).Write(out);
    }

    /// The channel with another threshold of gate A.
    ChannelRecordBytes Settings(float threshold) const {
        ChannelRecordBytes settings = Channel;
        settings.Params[21] = threshold;
        return settings;
    }

    void WriteSegments(ByteWriter& out) const {
        out.Frame([&] {
            out.Put(int32_t(3)).Put(int32_t(0)).Put(0.0f).Put(Length);
            out.Put(int32_t(4)).Put(Length / 4).Put(Length / 2);
            ChannelRecordBytes newer = Settings(55);
            newer.Version = 12;
            newer.Write(out);
            out.Put(int32_t(5)).Put(Length * 0.75F).Put(Length);
            Settings(60).Write(out);
            out.Put(int32_t(1));
        });
    }

    QByteArray Chunks() const {
        ByteWriter chunks;
        for (int i = 0; i < Columns + Surplus; ++i) {
            const int times = Times ? 8 * Samples : 0;
            chunks.Put(uint32_t(HasAScan(i) ? 8 + 4 * Samples + times : 4));
            chunks.Put(int32_t(HasAScan(i)));
            if (!HasAScan(i))
                continue;
            chunks.Put(int32_t(DamagedAScans ? -1 : Samples)).PutAll(Trace(i)).PutAll(Trace(i));
            // 80 MHz samples from 2.5 microseconds before the pulse: all of them at 10
            // microseconds.
            for (int array = 0; Times && array < 2; ++array)
                chunks.PutAll(std::vector<int32_t>(Samples, 1000));
        }
        chunks.Bytes.chop(DamagedAScans);
        return chunks.Bytes;
    }

    void WriteLegacy(ByteWriter& out) const {
        out.Text(QStringLiteral("02-Mar-2015")).Put(int32_t(Unit)).Put(Length);
        out.Put(int16_t(ScanTime));
        if (ScanTime == 0)
            out.Text(QStringLiteral("Boiler 3"));
        out.Put(int16_t(7)).Put(int32_t(0)); // start delay, RF
        out.Put(1.5f).Put(200.0f).Put(int16_t(Samples)).Put(5920.0f).Put(0.5f);
        out.Put(33.0f).Put(44.0f).Put(int16_t(25)).Put(42.5f).Put(int16_t(0)).Put(int16_t(0));
        out.Put(int16_t(3)).PutAll(std::vector<float>(400)).Put(int32_t(0));
        for (int trace = 0; trace < 2; ++trace)
            out.Frame([&] { out.PutBytes(ZipFiles({{{QStringLiteral("T"), LegacyTraces()}}})); });
        if (Version > 1)
            out.Frame([&] {
                if (Version > 2)
                    WriteCursors(out);
                if (Version >= 4)
                    out.Put(int32_t(1));
            });
        if (Version > 2)
            out.Put(int32_t(0)); // no pictures
    }
    QByteArray LegacyTraces() const {
        ByteWriter traces;
        for (int i = 0; i < Columns + Surplus; ++i) {
            if (Version == 5)
                traces.Put(int32_t(HasAScan(i)));
            if (HasAScan(i))
                traces.PutAll(Trace(i));
            else if (Version < 5)
                traces.Put(uint16_t(0xFFFF));
        }
        return traces.Bytes;
    }
};

BScanOpened Open(const QByteArray& bytes) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("inspection.lbsi"));
    FileWriter file;
    file.WriteBytes(bytes);
    EXPECT_EQ(file.SaveTo(path), ResultCode::Ok);
    JobContext context;
    return OpenInspection(path, context);
}

/// Where the echo of a column lies on a display of 200 mm that begins 1 microsecond after the
/// probe.
double TrueDepth(int column) {
    return 2.96 + InspectionBytes::EchoAt(column) * 200;
}

std::vector<float> Depths(const BScanData& data) {
    return {data.Depths().begin(), data.Depths().end()};
}

// --- Reading

TEST(BScanFile, ReadsEveryVersion) {
    for (int version = 1; version <= 12; ++version) {
        SCOPED_TRACE(version);
        InspectionBytes file{.Version = version};
        if (version <= 5)
            file.Columns = version == 1 ? 766 : 760;
        const BScanOpened opened = Open(file.Written().Bytes);
        // A segment of a newer version makes the file one.
        ASSERT_EQ(opened.Code, version >= 9 ? ResultCode::NewerVersion : ResultCode::Ok);
        const BScanData& data = *opened.Data;
        EXPECT_EQ(data.InspectionName, QStringLiteral("Boiler 3"));
        EXPECT_EQ(data.ScanName, QStringLiteral("02-Mar-2015"));
        EXPECT_EQ(data.StartDelay, 7);
        EXPECT_EQ(data.ScanLength, 300);
        EXPECT_EQ(data.Scale.AxisSpan, 300 * 600 / file.Columns);
        ASSERT_EQ(data.GetAScanCount(), file.Columns);
        for (int i = 0; i < file.Columns; ++i) {
            if (file.HasAScan(i))
                ASSERT_NEAR(data.GetDepth(i), TrueDepth(i), 0.51) << i; // one sample
            else
                ASSERT_EQ(data.GetDepth(i), BScanData::NoEcho) << i;
        }
        const bool hasCursors = version >= 3;
        EXPECT_EQ(data.Cursors[BScanData::SelectedColumn], hasCursors ? 50 : -1);
        EXPECT_EQ(data.OwnSettings().GetParamInt(Param::aThreshold), 25);
        EXPECT_EQ(data.BaseSettings().GetParamInt(Param::aThreshold), version >= 4 ? 40 : 25);
        EXPECT_EQ(data.MapSettingsChanged, version >= 4);
        EXPECT_EQ(data.Segments().GetCount(), version >= 9 ? 3 : 1);
        EXPECT_EQ(data.GetSettingsAt(200).GetParamInt(Param::aThreshold), version >= 9   ? 55
                                                                          : version >= 4 ? 40
                                                                                         : 25);
        if (version >= 9) { // the scan's last column belongs to the segment that ends there
            EXPECT_EQ(data.GetSettingsAt(599).GetParamInt(Param::aThreshold), 60);
        }
    }
}

TEST(BScanFile, CursorsOutsideThePictureAreLeftOut) {
    const std::vector<int> stored = {600, 599, 174, 173, -7, -1, -1};
    const BScanOpened opened = Open(InspectionBytes{.Cursors = stored}.Written().Bytes);
    ASSERT_TRUE(opened.Data);
    EXPECT_THAT(opened.Data->Cursors, ElementsAre(-1, 599, -1, 173, -1, -1, -1));
}

TEST(BScanFile, MoreCursorsThanThereAreCostAnOldFileOnlyThese) {
    const BScanOpened opened =
        Open(InspectionBytes{.Version = 3, .Columns = 760, .Cursors = std::vector<int>(9, 1)}
                 .Written()
                 .Bytes);
    ASSERT_EQ(opened.Code, ResultCode::Ok);
    EXPECT_THAT(opened.Data->Cursors, testing::Each(-1));
    EXPECT_NEAR(opened.Data->GetDepth(300), TrueDepth(300), 0.51);
}

TEST(BScanFile, TheStoredSpacingDecidesTheColumns) {
    const auto count = [](InspectionBytes file) {
        const BScanOpened opened = Open(file.Written().Bytes);
        return opened.Data ? opened.Data->GetAScanCount() : -1;
    };
    EXPECT_EQ(
        count({.Version = 7, .Length = 30, .Columns = 700, .Spacing = 0.04F, .Surplus = -100}),
        600);
    EXPECT_EQ(count({.Version = 7, .Length = 30, .Columns = 700}), 700);
    EXPECT_EQ(count({.Length = 5000, .Columns = 3000, .Spacing = 1.0F}), 3000);
}

TEST(BScanFile, AChannelOfANewerProgramIsReadAsFarAsItIsKnown) {
    for (const int version : {4, 6}) {
        const BScanOpened opened = Open(
            InspectionBytes{.Version = version,
                            .Columns = 760,
                            .Channel = {.Version = 12, .Params = GainOfGateA, .Samples = Samples}}
                .Written()
                .Bytes);
        ASSERT_EQ(opened.Code, ResultCode::NewerVersion) << version;
        ASSERT_EQ(opened.Data->GetAScanCount(), 760) << version;
        EXPECT_NEAR(opened.Data->GetDepth(300), TrueDepth(300), 0.51) << version;
    }
}

TEST(BScanFile, ReadsAScansInOneFrameAndPreciseTimes) {
    const BScanOpened oneFrame =
        Open(InspectionBytes{.Version = 8, .OneFrame = true}.Written().Bytes);
    ASSERT_EQ(oneFrame.Code, ResultCode::Ok);
    EXPECT_NEAR(oneFrame.Data->GetDepth(300), TrueDepth(300), 0.51);

    const BScanOpened times = Open(InspectionBytes{.Times = true}.Written().Bytes);
    ASSERT_TRUE(times.Data);
    // 10 microseconds without the probe's half.
    EXPECT_NEAR(times.Data->GetDepth(300), 9.5 * 2.96, 0.01);
}

// --- Damage

TEST(BScanFile, DamagedFilesAreRefused) {
    const auto codeOf = [](const InspectionBytes& file) { return Open(file.Written().Bytes).Code; };
    const std::vector<int> eightCursors(8, 1);
    EXPECT_EQ(codeOf({.Cursors = eightCursors}), ResultCode::Damaged);
    EXPECT_EQ(codeOf({.Version = 4, .Columns = 760, .Cursors = eightCursors}), ResultCode::Damaged);
    EXPECT_EQ(codeOf({.ClassName = QStringLiteral("CABICtrl")}), ResultCode::Damaged);
    EXPECT_EQ(codeOf({.Unit = 2}), ResultCode::Damaged);
    EXPECT_EQ(codeOf({.Length = NAN}), ResultCode::Damaged);
    EXPECT_EQ(codeOf({.Length = 1e9F, .Spacing = 1.0F}), ResultCode::Damaged);
    EXPECT_EQ(codeOf({.DamagedAScans = true}), ResultCode::Damaged);
    EXPECT_EQ(codeOf({.Length = 1e30F}), ResultCode::Damaged); // an axis without end
    EXPECT_EQ(codeOf({.Version = 8, .Length = 20000, .Columns = 3000}), ResultCode::Ok);
    EXPECT_EQ(codeOf({.Version = 8, .Length = 20001, .Columns = 3000}), ResultCode::Damaged);
    EXPECT_EQ(codeOf({.Version = 8, .Length = 20000, .Columns = 3001}), ResultCode::Damaged);
    for (const int version : {4, 5, 8})
        for (const int surplus : {-1, 1})
            EXPECT_EQ(codeOf({.Version = version, .Columns = 760, .Surplus = surplus}),
                      ResultCode::Damaged)
                << version << ' ' << surplus;
    EXPECT_EQ(codeOf({.Version = 4, .Columns = 760, .Channel = {.Samples = 300}}),
              ResultCode::Damaged);
    EXPECT_EQ(codeOf({.Channel = {.Unit = 1}}), ResultCode::FileIsImperial);
    JobContext context;
    EXPECT_EQ(OpenInspection(QStringLiteral("/no/such/file.lbsi"), context).Code,
              ResultCode::FileMissing);

    ByteWriter manyColumns = InspectionBytes{.Version = 6}.Written();
    for (const int32_t count : {-1, 0, 601, INT32_MAX}) {
        ByteWriter::Patch(manyColumns.Bytes, manyColumns.Marks["columns"], count);
        EXPECT_EQ(Open(manyColumns.Bytes).Code, ResultCode::Damaged) << count;
    }
}

TEST(BScanFile, AFlippedBitNeverGivesOtherSamples) {
    for (const int version : {5, 8}) {
        // Without empty columns the A-scans are exactly as long as they can be.
        const QByteArray whole =
            InspectionBytes{.Version = version, .Columns = 760, .Every = 1}.Written().Bytes;
        const qsizetype start = whole.lastIndexOf("PK\3\4"), end = whole.lastIndexOf("PK\1\2");
        for (qsizetype at = start + 100; at < end; at += (end - start) / 20) {
            QByteArray flipped = whole;
            flipped[at] = char(flipped[at] ^ 4);
            const BScanOpened opened = Open(flipped);
            for (int i = 0; opened.Data && i < 760; ++i)
                ASSERT_TRUE(std::ranges::equal(opened.Data->GetAScan(i)->GetSamples2(),
                                               InspectionBytes::Trace(i)))
                    << version << " at " << at;
        }
    }
}

TEST(BScanFile, AFileCutAnywhereIsRefused) {
    for (const int version : {5, 11}) {
        const ByteWriter whole =
            InspectionBytes{.Version = version, .Columns = version == 5 ? 760 : 600}.Written();
        // All field ends of the scan itself, and a few of the many in the channel records.
        const size_t fields = whole.FieldEnds.size();
        for (size_t i = 0; i + 1 < fields; i += i < fields - 40 ? 97 : 1) {
            const BScanOpened opened = Open(whole.Bytes.first(whole.FieldEnds[i]));
            ASSERT_EQ(opened.Code, ResultCode::Damaged) << version << " at " << whole.FieldEnds[i];
            ASSERT_EQ(opened.Data, nullptr);
        }
        // The same with frames that fit what is left of the file.
        for (size_t i = fields - 40; i + 1 < fields; ++i) {
            QByteArray cut = whole.Bytes.first(whole.FieldEnds[i]);
            ByteWriter::PatchFrame(cut, 0, cut.size() - 16);
            ASSERT_EQ(Open(cut).Code, ResultCode::Damaged) << version << " at " << cut.size();
        }
    }
}

// --- Writing

TEST(BScanFile, ASavedInspectionOpensWithTheSamePictureAndReadings) {
    const QTemporaryDir folder;
    QFile picture(folder.filePath(QStringLiteral("camera 1.avi")));
    ASSERT_TRUE(picture.open(QIODevice::WriteOnly));
    picture.write("frames");
    picture.close();

    BScanOpened first = Open(InspectionBytes{.Times = true}.Written().Bytes);
    ASSERT_TRUE(first.Data);
    BScanData& data = *first.Data;
    data.ToggleFlip();
    data.Cursors = {1, 2, 3, 4, 5, -1, -1};
    data.Pictures = {.Paths = {picture.fileName(), folder.filePath(QStringLiteral("gone.avi"))}};
    const QImage before = data.DrawColumns(0, 600, 174);

    const QString path = folder.filePath(QStringLiteral("saved.lbsi"));
    const auto save = PrepareSave(data, path);
    data.ToggleFlip(); // the file holds what was there when the operator saved
    JobContext context;
    const ScanSaved saved = save(context);
    EXPECT_EQ(saved.Code, ResultCode::Ok);
    EXPECT_THAT(saved.UnreadablePictures, ElementsAre(folder.filePath(QStringLiteral("gone.avi"))));
    data.ToggleFlip();

    const BScanOpened second = OpenInspection(path, context);
    ASSERT_EQ(second.Code, ResultCode::Ok);
    EXPECT_EQ(Depths(*second.Data), Depths(data));
    EXPECT_EQ(second.Data->DrawColumns(0, 600, 174), before);
    EXPECT_THAT(second.Data->Cursors, ElementsAre(1, 2, 3, 4, 5, -1, -1));
    EXPECT_TRUE(second.Data->IsFlipped());
    EXPECT_EQ(second.Data->Segments().GetCount(), 3);
    EXPECT_EQ(second.Data->GetSettingsAt(599 - 200).GetParamInt(Param::aThreshold), 55);
    ASSERT_EQ(second.Data->Pictures.Paths.size(), 2);
    EXPECT_EQ(QFileInfo(second.Data->Pictures.Paths[0]).fileName(), QStringLiteral("camera 1.avi"));
    QFile unpacked(second.Data->Pictures.Paths[0]);
    ASSERT_TRUE(unpacked.open(QIODevice::ReadOnly));
    EXPECT_EQ(unpacked.readAll(), "frames");
}

/// It may be the only one that still has them.
TEST(BScanFile, IsReplacedOnlyWithALeaveWhenItsPicturesAreGone) {
    BScanOpened opened = Open(InspectionBytes().Written().Bytes);
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("kept.lbsi"));
    opened.Data->Pictures = {.Paths = {folder.filePath(QStringLiteral("gone.avi"))}};
    FileWriter old;
    old.Write(int32_t(42));
    ASSERT_EQ(old.SaveTo(path), ResultCode::Ok);

    JobContext context;
    ScanSaved saved = PrepareSave(*opened.Data, path)(context);
    EXPECT_EQ(saved.Code, ResultCode::Cancelled);
    EXPECT_EQ(FileReader::LoadBytes(path), old.Bytes());
    ASSERT_TRUE(saved.Waiting);
    EXPECT_EQ(CommitFile(saved.Waiting, context), ResultCode::Ok);
    saved = {};
    EXPECT_EQ(OpenInspection(path, context).Code, ResultCode::Ok);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 1);
}

TEST(BScanFile, AFailedOrStoppedSaveLeavesTheFileAsItWas) {
    const BScanOpened opened = Open(InspectionBytes().Written().Bytes);
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("kept.lbsi"));
    FileWriter old;
    old.Write(int32_t(42));
    ASSERT_EQ(old.SaveTo(path), ResultCode::Ok);

    JobContext stopped;
    stopped.RequestStop();
    EXPECT_EQ(PrepareSave(*opened.Data, path)(stopped).Code, ResultCode::Cancelled);
    EXPECT_EQ(FileReader::LoadBytes(path), old.Bytes());
    JobContext context;
    EXPECT_EQ(
        PrepareSave(*opened.Data, folder.filePath(QStringLiteral("no/folder.lbsi")))(context).Code,
        ResultCode::SystemError);
}

} // namespace
