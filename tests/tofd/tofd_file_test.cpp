#include "foundation/zip.h"
#include "support/channel_record_bytes.h"
#include "support/full_disk.h"
#include "support/readable_tofd.h"
#include "views/tofd/tofd_file.h"

#include <QFile>
#include <QTemporaryDir>

#include <gmock/gmock.h>

namespace {

/// Writes a TOFD file of any version as its layout tables say. Every third line is empty.
struct TofdBytes {
    int Version = 16;
    QString ClassName = QStringLiteral("CTOFDCtrl");
    int Unit = 0;
    float Length = 300;
    int Columns = 40, Samples = 601; // marks and lines lie across all pieces
    bool Flipped = false, Times = false;
    int Surplus = 0; ///< bytes in the archives beyond their lines
    int Every = 1;   ///< only each of so many lines can be filled
    ChannelRecordBytes Channel = {.Params = {{14, 3}}, .Samples = 400, .CameraFrames = 1};

    bool IsFilled(int column) const { return column % Every == 0 && column % 3 != 2; }
    /// No two columns are alike, but all are near enough to be straightened.
    template <class T = int16_t>
    std::vector<T> Line(int column, int array) const {
        std::vector<T> line(static_cast<size_t>(Samples), T(array));
        for (int i = 0; i < 3; ++i)
            line[size_t(100 + column % 2 + i) % line.size()] = T(5000 + column % 100 + 10 * i);
        return line;
    }

    ByteWriter Written() const {
        ByteWriter out;
        out.Frame([&] {
            out.Header(ClassName, Version);
            Channel.Write(out);
            WriteSetup(out);
            out.Mark("flags");
            for (int column = 0; Version >= 9 && column < Columns; ++column)
                out.Put(int32_t(IsFilled(column)));
            for (const int array : {0, 1})
                out.Frame([&] { out.PutBytes(Archive<int16_t>(array)); });
            if (Version >= 15) {
                out.Frame([&] { out.Put(int32_t(Times)).PutBytes(Times ? Archive<int>(2) : ""); });
                out.Frame([&] { out.PutBytes(Times ? Archive<int>(3) : ""); });
            }
            if (Version >= 3)
                out.Frame([&] { WriteState(out); });
            WriteEnd(out);
        });
        return out;
    }

private:
    void WriteSetup(ByteWriter& out) const {
        out.Text("2-Mar-2015").Mark("unit").Put(int16_t(Unit)).Put(int16_t(1)).Mark("length");
        Version >= 11 ? out.Put(Length) : out.Put(int16_t(Length));
        out.Mark("separation").Put(50.0f).Put(int64_t(0)).Mark("line length").Put(int32_t(Samples));
        out.Put(int64_t(0)).Put(int16_t(1)).Put(int16_t(8)).Put(int64_t(0)).Put(int16_t(1));
        out.PutAll(std::vector<float>(400, 1.5f)).Put(int32_t(0));
        if (Version >= 12)
            out.Put(0.5f);
        if (Version >= 13)
            out.Put(int32_t(Flipped)).Put(int32_t(1));
        Version % 2 ? out.Put(int16_t(30)).Put(int16_t(5)) : out.Put(int16_t(0)).Text("Wheel");
        if (Version >= 2)
            out.Mark("columns").Put(int32_t(Columns));
    }

    template <class T>
    QByteArray Archive(int array) const {
        ByteWriter content;
        for (int column = 0; column < Columns; ++column) {
            if (Version == 7 || Version == 8)
                content.Put(int32_t(IsFilled(column)));
            if (IsFilled(column))
                content.PutAll(Line<T>(column, array));
            else if (Version < 7)
                content.Put(int16_t(-1));
        }
        content.Bytes.resize(content.Bytes.size() + Surplus, 'x');
        return ZipFiles({{{QStringLiteral("ASCANS"), content.Bytes}}});
    }

    void WriteState(ByteWriter& out) const {
        out.Put(int32_t(1)).Mark("measurements").Put(int16_t(2));
        out.Put(int16_t(7)).Put(int16_t(0)).PutAll<int32_t>({7, 100, 7, 300, 0, 0, 0, 0});
        out.Put(int16_t(-1)).Put(int16_t(0)).Mark("item column");
        out.PutAll<int32_t>({3, 200, 30, 210, 0, 0, 0, 0});
        for (int i = 2; i < 10; ++i)
            out.Put(int16_t(-1)).Put(int16_t(0)).PutAll<int32_t>({-1, -1, -1, -1, 0, 0, 0, 0});
        out.Mark("first column").Put(int32_t(4)).Mark("cursor").Put(int32_t(9));
        out.Mark("linearized").PutAll<int32_t>({0, 0, 1, 1});
        out.PutAll<int32_t>({4, 90, 4, 115, 3}).PutAll<int32_t>({4, 90, 4});
        out.Mark("window bottom").Put(int32_t(115)).Mark("reference").Put(int32_t(3));
        out.Put(60.0f).Put(int16_t(82)).Put(int16_t(2)).Mark("zoom").Put(int16_t(1));
        out.Mark("first row").Put(int16_t(20)).Put(FirstRowTime).Put(int32_t(1)).Put(int32_t(1));
        if (Version < 6)
            return;
        ChannelRecordBytes recorded = Channel; // before the operator raised the gain
        recorded.Params[4] = 36;
        recorded.Write(out);
        if (Version == 8 || Version == 9)
            out.Put(int32_t(0)); // standard level
    }

    void WriteEnd(ByteWriter& out) const {
        if (Version >= 4)
            out.Mark("contrast").Put(int16_t(2)).Put(int16_t(0));
        if (Version >= 16)
            out.Frame([&] { out.Put(int16_t(1)).Put(int32_t(0)); });
        else if (Version >= 5)
            out.Put(int32_t(0));
        if (Version >= 6)
            out.Put(int32_t(1));
        if (Version >= 14)
            out.Frame([&] { out.Put(1).Put(0).Put(0.0f).Put(Length).Put(1); });
    }

    static constexpr auto FirstRowTime = float(1 + 20 * (2000.0 * 200 / 5920) / 600);
};

class TofdFile : public testing::Test {
protected:
    TofdOpened Open(const QByteArray& bytes) {
        QFile file(m_path);
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        file.close();
        return OpenTofd(m_path, m_context, {.Logic = TofdLogic::Positive});
    }
    TofdOpened Open(const TofdBytes& file) { return Open(file.Written().Bytes); }
    template <class T>
    TofdOpened OpenWith(const std::string& field, T value) {
        ByteWriter out = TofdBytes().Written();
        ByteWriter::Patch(out.Bytes, out.Marks.at(field), value);
        return Open(out.Bytes);
    }
    static void ExpectLines(const TofdData& scan, const TofdBytes& file) {
        ASSERT_EQ(scan.GetAScanCount(), file.Columns);
        for (int column = 0; column < file.Columns; ++column) {
            const TraceRecord line = scan.Traces(column);
            ASSERT_EQ(line.HasSamples(), file.IsFilled(column)) << column;
            ASSERT_EQ(scan.Picture().pixelIndex(column, 0) == 255, !line.HasSamples());
            if (!line.HasSamples())
                continue;
            ASSERT_TRUE(std::ranges::equal(line.First, file.Line(column, 0)));
            ASSERT_TRUE(std::ranges::equal(line.Second, file.Line(column, 1)));
            ASSERT_EQ(line.HasTimes(), file.Times);
            ASSERT_TRUE(!file.Times || std::ranges::equal(line.SecondTimes, file.Line(column, 3)));
        }
    }

    QTemporaryDir m_folder;
    QString m_path = m_folder.filePath("weld.ltfd");
    JobContext m_context;
};

} // namespace

TEST_F(TofdFile, EveryVersionIsRead) {
    for (int v = 0; v <= 17; ++v) {
        SCOPED_TRACE(v);
        const TofdBytes file{.Version = v,
                             .Columns = v < 2              ? 551
                                        : v == 6 || v == 8 ? 400
                                                           : 40,
                             .Flipped = v >= 13,
                             .Times = v == 15,
                             .Surplus = v % 4};
        const auto [code, scan] = Open(file);
        ASSERT_EQ(code, v > 16 ? ResultCode::NewerVersion : ResultCode::Ok);
        ExpectLines(*scan, file);
        EXPECT_EQ(scan->ScanName, "2-Mar-2015");
        EXPECT_EQ(scan->ScanLength, 300);
        EXPECT_EQ(scan->IsFlipped(), v >= 13);
        EXPECT_EQ(scan->Spacing, v >= 13 ? std::optional(0.5f) : std::nullopt);
        EXPECT_EQ(scan->StartDelay, v % 2 ? 5 : 0);
        EXPECT_EQ(scan->InspectionName, v % 2 ? "" : "Wheel");
        EXPECT_EQ(scan->Averaging, 8);
        EXPECT_EQ(scan->Frames.Frames.size(), 1U);
        EXPECT_EQ(scan->ProbeSeparation, v >= 3 ? 60 : 50);
        EXPECT_EQ(scan->Measurements.size(), v >= 3 ? 2U : 0U);
        EXPECT_EQ(scan->InSight, v >= 3 ? QPoint(4, 20) : QPoint());
        EXPECT_EQ(scan->View, (v >= 3 ? TofdViewState{9, true, true} : TofdViewState()));
        EXPECT_EQ(scan->ImageRows(), v >= 3 ? 601 : 484);
        EXPECT_EQ(scan->IsLateralWaveRemoved(), v >= 3);
        EXPECT_EQ(scan->ShiftAt(4), v >= 3 ? -1 : 0);
        EXPECT_EQ(scan->Display(),
                  (v >= 4
                       ? TofdDisplay{TofdPalette::Thermal, TofdLogic::Negative, TofdContrast::Sharp}
                       : TofdDisplay{TofdPalette::Thermal, TofdLogic::Positive}));
        EXPECT_EQ(scan->BaseSettings().GetParamFloat(Param::Gain), 42.5);
        EXPECT_EQ(scan->OwnSettings().GetParamFloat(Param::Gain), v >= 6 ? 36 : 42.5);
        EXPECT_EQ(scan->BaseSettings().StandardLevelOn, v != 8 && v != 9);
        EXPECT_EQ(scan->MapSettingsChanged, v >= 6);
    }
}

TEST_F(TofdFile, TheOldestFilesHaveTheColumnsOfTheirLength) {
    const std::tuple<int, float, int> cases[] = {{0, 552, 552},  {0, 7000, 3500}, {0, 12000, 3000},
                                                 {1, 22, 551},   {1, 100, 2505},  {1, 275, 6888},
                                                 {1, 276, 3537}, {1, 600, 3800}};
    for (const auto& [unit, length, columns] : cases) {
        const TofdBytes file{.Version = 1,
                             .Unit = unit,
                             .Length = length,
                             .Columns = columns,
                             .Samples = 4,
                             .Every = 500};
        const auto [code, scan] = Open(file);
        ASSERT_EQ(code, ResultCode::Ok) << length;
        ExpectLines(*scan, file);
    }
}

TEST_F(TofdFile, WhatIsWrittenHasTheFieldsOfWhatWasRead) {
    const TofdBytes file{.Flipped = true, .Times = true};
    ByteWriter original = file.Written();
    ByteWriter::Patch(original.Bytes, original.Marks.at("separation"), 60.0f); // as corrected
    auto scan = Open(original.Bytes).Data;
    const auto save = PrepareSave(*scan, m_path);
    scan.reset(); // the save has all it needs
    ASSERT_EQ(save(m_context).Code, ResultCode::Ok);

    const QByteArray written = FileReader::LoadBytes(m_path);
    const auto between = [&](const char* from, qsizetype to) {
        return original.Bytes.sliced(original.Marks.at(from), to - original.Marks.at(from));
    };
    EXPECT_TRUE(written.contains(between("unit", original.Marks.at("columns") + 4 + 40 * 4)));
    EXPECT_TRUE(written.contains(between("measurements", original.Marks.at("first row") + 14)));
    EXPECT_TRUE(written.endsWith(between("contrast", original.Bytes.size())));
    const auto [code, again] = OpenTofd(m_path, m_context);
    ASSERT_EQ(code, ResultCode::Ok);
    ExpectLines(*again, file);
    EXPECT_EQ(again->BaseSettings().GetParamFloat(Param::Gain), 42.5);
    EXPECT_EQ(again->OwnSettings().GetParamFloat(Param::Gain), 36);
}

TEST_F(TofdFile, WhatCannotBeIsDamage) {
    const auto expectDamage = [](const TofdOpened& opened, const char* what) {
        EXPECT_EQ(opened.Code, ResultCode::Damaged) << what;
        EXPECT_FALSE(opened.Data) << what;
    };
    for (const int32_t count : {0, -1, 1 << 30}) {
        expectDamage(OpenWith("columns", count), "columns");
        expectDamage(OpenWith("line length", count), "line length");
    }
    for (const float number : {-1.0f, NAN, INFINITY}) {
        expectDamage(OpenWith("length", number), "length");
        expectDamage(OpenWith("separation", number), "separation");
    }
    expectDamage(OpenWith("unit", int16_t(2)), "unit");
    expectDamage(Open({.ClassName = "CBScanCtrl"}), "class");
    expectDamage(Open({.Channel = {.Params = {{10, 0}}}}), "velocity");
    for (const int version : {6, 8, 16})
        expectDamage(Open({.Version = version, .Surplus = -1}), "short archive");
    for (const int version : {1, 6, 8, 16})
        expectDamage(
            Open({.Version = version, .Columns = version == 1 ? 551 : 40, .Surplus = 1202}),
            "one more line");
    // Else all later columns would show the traces of others.
    expectDamage(OpenWith("flags", int32_t(0)), "a filled column that says it is empty");
    expectDamage(OpenWith("line length", 600), "shorter lines");
    ByteWriter single = TofdBytes{.Columns = 1}.Written();
    ByteWriter::Patch(single.Bytes, single.Marks.at("flags"), int32_t(0));
    expectDamage(Open(single.Bytes), "the only filled column");

    const ByteWriter whole = TofdBytes().Written();
    QByteArray bytes = whole.Bytes;
    bytes[bytes.indexOf("PK\x03\x04") + 80] ^= 0x10;
    expectDamage(Open(bytes), "a turned bit");
    for (const auto& [name, place] : whole.Marks) {
        bytes = whole.Bytes.left(place);
        ByteWriter::PatchFrame(bytes, 0, place - 16);
        expectDamage(Open(bytes), name.c_str());
    }
    EXPECT_EQ(Open({.Channel = {.Unit = 1}}).Code, ResultCode::FileIsImperial);
    EXPECT_EQ(OpenTofd(m_folder.filePath("none"), m_context).Code, ResultCode::FileMissing);
}

TEST_F(TofdFile, AStateThatLeavesTheScanIsBroughtBack) {
    EXPECT_EQ(OpenWith("measurements", int16_t(500)).Data->Measurements.size(), 2U);
    EXPECT_EQ(OpenWith("item column", 40).Data->Measurements.size(), 1U);
    EXPECT_EQ(OpenWith("first column", INT_MIN).Data->InSight.x(), 0);
    EXPECT_EQ(OpenWith("cursor", 40).Data->View.CursorColumn, -1);
    EXPECT_EQ(OpenWith("zoom", int16_t(9)).Data->ZoomLevel(), 1);
    EXPECT_EQ(OpenWith("first row", int16_t(9000)).Data->InSight.y(), 601 - 484);
    EXPECT_EQ(OpenWith("contrast", int16_t(3)).Data->Display().Contrast, TofdContrast::Natural);
    for (const int32_t outside : {-1, 601, INT_MAX}) {
        EXPECT_FALSE(OpenWith("window bottom", outside).Data->IsStraightened());
        EXPECT_FALSE(OpenWith("reference", outside).Data->IsLateralWaveRemoved());
    }
}

TEST_F(TofdFile, OneColumnOfOneSampleCanBeWorkedOn) {
    const auto scan = Open({.Columns = 1, .Samples = 1}).Data;
    ASSERT_TRUE(scan);
    EXPECT_EQ(scan->IndexToPosition(0), 0);
    ASSERT_TRUE(scan->SetProbeSettings({5920, 0, 1}));
    EXPECT_FALSE(scan->StraightenColumns({}));
    scan->SetSaft(true);
    scan->ReverseDirection();
    EXPECT_EQ(scan->ShownPicture().size(), QSize(1, 484));
    EXPECT_TRUE(std::isfinite(*scan->RowToDepth(100)));
}

TEST_F(TofdFile, AFailedSaveLeavesTheOldFile) {
    const auto scan = Open(TofdBytes()).Data;
    const QByteArray before = FileReader::LoadBytes(m_path);
    const FullDisk disk(1000);
    EXPECT_EQ(PrepareSave(*scan, m_path)(m_context).Code, ResultCode::SystemError);
    EXPECT_EQ(FileReader::LoadBytes(m_path), before);
}
