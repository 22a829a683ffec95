#include "foundation/zip.h"
#include "made_scans.h"
#include "model/preferences.h"
#include "report/texts.h"
#include "support/channel_record_bytes.h"
#include "support/full_disk.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/cscan_file.h"
#include "views/cscan/cscan_file_pixels.h"
#include "views/cscan/cscan_virtual_ascan.h"

#include <QScopedValueRollback>
#include <QTemporaryDir>

#include <gmock/gmock.h>

namespace {

/// A file made from the layout tables: 100 x 60 mm, gate 2 to 13 mm, echoes at 5 and 10 mm.
struct CScanBytes {
    bool Floor = false;
    int Version = 2, ChannelVersion = 11;
    std::vector<CScanRecord> Records = {{3, 7}, {60, 100}};
    int SpareBytes = 0;
    bool WithView = true;
    ByteWriter Out = {};

    QByteArray Member() const {
        ByteWriter member;
        const MadeTrace trace{{50, 200}, {100, 400}};
        for (const CScanRecord& record : Records) {
            const int64_t cell = record.Column * int64_t(100) + record.Row;
            member.Put(int32_t(Floor ? record.Angle + 60 * cell + 30 : cell)).Put(400);
            member.PutAll(trace.Samples).PutAll(trace.Samples).Put(record.Column).Put(record.Row);
            if (Floor)
                member.Put(record.Angle);
        }
        return member.Bytes + QByteArray(SpareBytes, 0);
    }
    void WriteSetup() {
        if (Floor) {
            Out.Mark("setup")
                .Put(int16_t(1))
                .Mark("base")
                .Put(100.F)
                .Put(0)
                .Put(30)
                .Put(0)
                .Put(1)
                .Put(60.0)
                .Put(40.F)
                .Put(0);
            return;
        }
        Out.Frame([&] {
            Out.Mark("setup")
                .Put(int16_t(1))
                .Mark("index")
                .Put(1.F)
                .Mark("base")
                .Put(100.F)
                .Put(60.0)
                .Put(200.0)
                .Put(0.0);
            Out.Put(0).Put(0).Put(343.0).Put(0);
        });
    }
    void WriteXYView() {
        Out.Put(1.F)
            .Put(12.F)
            .Put(int16_t(25))
            .Mark("gain")
            .Put(30.F)
            .Put(1)
            .Mark("mark")
            .Put(39)
            .Put(19 + 18);
        Out.Put(1).Mark("cursor").Put(12.5F).Put(1).Put(40.F);
        Out.Put(0).Put(0.F).Put(0).Put(0.F).Put(1).Put(6.F).Put(0).Put(0.F);
        Out.Mark("mode")
            .Put(int16_t(0))
            .Put(int16_t(0))
            .Put(7.5F)
            .Put(3.5F)
            .Put(0.F)
            .Put(77.F)
            .Put(7)
            .Put(3)
            .Put(0);
        Out.Put(8.F).Put(13.F).Mark("cut").Put(int16_t(200)).Put(int16_t(253));
    }
    void WriteFloorView() {
        Out.Put(1).Put(12.5F).Put(0).Put(0.F).Put(0).Put(0.F).Put(1).Put(30.F).Put(0.F).Put(0.F);
        Out.Put(int16_t(200)).Put(int16_t(120)).Put(int16_t(120)).Put(int16_t(0));
        Out.Put(41.F).Put(7).Put(3.F).Put(int16_t(2)).Put(int16_t(0)).Put(1).Put(0.F).Put(0);
    }
    CScanBytes& Write() {
        Out.Frame([&] {
            Out.Header(Floor ? "FMAPSCAN" : "XYSCAN", Version);
            Out.Mark("date").Put(int16_t(17)).PutBytes(QByteArray("5-M\xE4r-2019 \x96 8:0\0", 17));
            WriteSetup();
            Out.Frame([&] {
                Out.Header("CColorRepresentation", 1)
                    .Put(255)
                    .Put(1)
                    .Put(1)
                    .Mark("minDb")
                    .Put(0.01F)
                    .Put(1.3F);
                Out.Put(255).Put(1).Put(1).Put(-40.F).Put(42.F).Put(3);
            });
            Out.Mark("channel");
            ChannelRecordBytes{
                .Version = ChannelVersion,
                .Params = {{4, 30}, {11, 39.9F}, {12, 0}, {17, 0}, {18, 2}, {20, 11}, {61, 30}},
                .Samples = 400}
                .Write(Out);
            Out.Mark("display").Frame([&] {
                Out.Mark("displayVersion").Put(int16_t(1)).Put(1);
                if (!Floor)
                    Out.Put(1).Put(0).Put(1);
            });
            Out.Put(1).Put(int16_t(2));
            Out.Mark("records").Frame([&] {
                const ZipContent member{"ASCANS", Member()};
                const QByteArray zip = ZipFiles({&member, 1});
                Out.Mark("count").Put(int32_t(Records.size())).Mark("samples").Put(400);
                Out.Mark("zipSize")
                    .Put(int32_t(zip.size()))
                    .PutBytes(zip.left(50))
                    .Mark("zip")
                    .PutBytes(zip.mid(50));
            });
            Out.Mark("tail").Put(0).Put(int32_t(WithView));
            if (WithView)
                Out.Frame([&] {
                    Out.Mark("viewVersion").Put(int16_t(1));
                    Floor ? WriteFloorView() : WriteXYView();
                });
        });
        return *this;
    }
};

class CScanFile : public testing::Test {
protected:
    CScanOpened Open(const QByteArray& bytes, CScanKind kind = CScanKind::XY) {
        QFile file(path);
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        file.close();
        return OpenCScan(kind, path, context);
    }
    CScanOpened Open(CScanBytes file) {
        return Open(file.Write().Out.Bytes, file.Floor ? CScanKind::FloorMap : CScanKind::XY);
    }
    QByteArray Saved(const CScanData& scan) {
        EXPECT_EQ(PrepareSave(scan, path)(context).Code, ResultCode::Ok);
        return FileReader::LoadBytes(path);
    }

    QTemporaryDir folder;
    QString path = folder.filePath("scan");
    JobContext context;
};

/// The first trace has its echo at 5 mm, the second at 10. The file was saved again by a program
/// that wrote the preference of that day into the channel's record.
TEST_F(CScanFile, IsReadAsItWasRecordedWhateverIsSetToday) {
    int16_t& today = GetAppPreferences().AScanLogic;
    const QScopedValueRollback keep(today);
    for (const auto& [logic, distance] :
         {std::pair(TraceLogic::Maximum, 5), {TraceLogic::Minimum, 10}}) {
        today = logic;
        const auto scan = EmptyScan(CXYScanSettings{});
        scan->AddRecord({3, 7}, {MadeTrace{{50, 300}}.Samples, MadeTrace{{100, 300}}.Samples});
        scan->Channel().AScanLogic = TraceLogic::Average;
        Saved(*scan);
        today = TraceLogic::Off;
        const auto read = OpenCScan(CScanKind::XY, path, context).Data;
        EXPECT_NEAR(read->Distance({7, 3}).value_or(0), distance, 1e-3);
        EXPECT_NEAR(read->AScanAt({7, 3})->GateA.PeakPos, distance / 39.9, 1e-3);
    }
}

TEST_F(CScanFile, IsReadByItsLayout) {
    const auto [code, scan] = Open(CScanBytes{});
    ASSERT_EQ(code, ResultCode::Ok);
    EXPECT_EQ(scan->Date, QStringLiteral("5-Mär-2019 – 8:0"));
    EXPECT_EQ(scan->Colors.ColorPaletteNum, 3);
    EXPECT_EQ(scan->RecordedGate, (CScanGate{1, 12, 25}));
    const CScanView& view = scan->View;
    EXPECT_TRUE(view.Flipped && view.DistanceMap && !view.ThicknessMask);
    EXPECT_EQ(scan->Grid().CellAt(view.Mark.value()), (CScanCell{7, 3}));
    EXPECT_EQ(view.Cursor(CScanMeasure::Depth, 0), (CScanMeasureItem{true, 6}));
    EXPECT_EQ(scan->ChosenCut(), 200);
    // The depth window, which stands behind the records, leaves only the second echo.
    EXPECT_NEAR(scan->Distance({7, 3}).value_or(0), 10, 1e-3);
    // One past the grid is the last cell.
    EXPECT_TRUE(scan->Distance({99, 59}) && scan->AScanAt({99, 59}));

    const auto live = Open(CScanBytes{.WithView = false}).Data;
    EXPECT_NEAR(live->Distance({7, 3}).value_or(0), 5, 1e-3);
    EXPECT_EQ(live->View, (CScanView{.Flipped = true, .DistanceMap = true, .CurvedSection = true}));
    EXPECT_EQ(live->RecordedGate, (CScanGate{2, 11, 25}));
}

TEST_F(CScanFile, IsWrittenByItsLayout) {
    for (CScanBytes made : {CScanBytes{}, CScanBytes{.Floor = true,
                                          .Records = {{-8, 2, 30}, {-8, 3, -30}, {0, 7, -12}}}}) {
        CScanBytes shuffled = made;
        std::swap(shuffled.Records.front(), shuffled.Records.back());
        if (made.Floor) // of the same key
            std::swap(shuffled.Records[1], shuffled.Records[2]);
        const QByteArray written = Saved(*Open(shuffled).Data);
        const QByteArray& expected = made.Write().Out.Bytes;
        auto& marks = made.Out.Marks;
        const auto between = [&](const char* from, const char* to) {
            return expected.mid(marks[from], marks[to] - marks[from]);
        };
        EXPECT_EQ(written.left(marks["channel"]).mid(16), expected.left(marks["channel"]).mid(16));
        EXPECT_TRUE(written.endsWith(expected.mid(marks["tail"])));

        const QByteArray display = between("display", "records");
        ASSERT_TRUE(written.contains(display));
        FileReader records(written.mid(written.indexOf(display) + display.size()));
        const auto frameSize = records.Read<int64_t>();
        records.Skip(8);
        EXPECT_EQ(records.Read<int32_t>(), std::ssize(made.Records));
        EXPECT_EQ(records.Read<int32_t>(), 400);
        EXPECT_EQ(records.Read<uint32_t>(), frameSize - 12);
        const ZipArchive zip(records.TakeSection(frameSize - 12));
        EXPECT_TRUE(zip.Open("ASCANS").ReadAll() == made.Member());
    }
}

TEST_F(CScanFile, VersionsAndUnitsAreTold) {
    EXPECT_EQ(Open(CScanBytes{.Version = 1, .SpareBytes = 3200}).Code, ResultCode::Ok);
    EXPECT_EQ(Open(CScanBytes{.Records = {}}).Code, ResultCode::Ok);
    const CScanOpened newer = Open(CScanBytes{.ChannelVersion = 99});
    EXPECT_EQ(newer.Code, ResultCode::NewerVersion);
    EXPECT_TRUE(newer.Data);
    EXPECT_EQ(Open(CScanBytes{.Floor = true}.Write().Out.Bytes).Code, ResultCode::Damaged);
    const QScopedValueRollback inches(GetAppPreferences().MeasUnit, LengthUnit::Inches);
    EXPECT_EQ(Open(CScanBytes{}).Code, ResultCode::FileIsMetric);
}

TEST_F(CScanFile, DamageIsRefused) {
    CScanBytes made;
    const QByteArray whole = made.Write().Out.Bytes;
    const auto with = [&](const char* field, auto value) {
        QByteArray bytes = whole;
        ByteWriter::Patch(bytes, made.Out.Marks.at(field), value);
        return std::pair(field, bytes);
    };
    for (const auto& [field, bytes] : {with("date", int16_t(-1)),
                                       with("setup", int16_t(2)),
                                       with("index", 0.F),
                                       with("index", NAN),
                                       with("index", -1.F),
                                       with("base", 1e9F),
                                       with("minDb", INFINITY),
                                       with("displayVersion", int16_t(2)),
                                       with("count", 1),
                                       with("count", 3),
                                       with("count", -1),
                                       with("count", INT32_MAX),
                                       with("samples", 0),
                                       with("samples", 399),
                                       with("samples", INT32_MAX),
                                       with("zipSize", -1),
                                       with("zip", 0),
                                       with("viewVersion", int16_t(0)),
                                       with("gain", INFINITY),
                                       with("cursor", NAN),
                                       with("mode", int16_t(3)),
                                       with("cut", int16_t(-1)),
                                       with("cut", int16_t(254))})
        EXPECT_EQ(Open(bytes).Code, ResultCode::Damaged) << field;
    for (const CScanRecord outside : {CScanRecord{-1, 0}, {0, 101}, {61, 0}})
        EXPECT_EQ(Open(CScanBytes{.Records = {outside}}).Code, ResultCode::Damaged);
    EXPECT_EQ(Open(with("index", 0.004F).second).Code, ResultCode::OutOfMemory);

    // What only lies beside the scan is moved into it.
    EXPECT_EQ(Open(with("cursor", 1e30F).second).Data->View.Cursors[0].Value, 100);
    EXPECT_LT(Open(with("mark", INT32_MAX).second).Data->View.Mark->Length, 100);
    EXPECT_EQ(
        Open(CScanBytes{.Floor = true, .Records = {{INT32_MIN, 0}, {INT32_MAX, 100, 180}}}).Code,
        ResultCode::Ok);

    for (const auto& [field, position] : made.Out.Marks) {
        QByteArray cut = whole.left(position);
        ByteWriter::PatchFrame(cut, 0, cut.size() - 16);
        EXPECT_EQ(Open(cut).Code, ResultCode::Damaged) << field;
    }
}

TEST_F(CScanFile, WhateverOpensCanBeDrawn) {
    for (CScanBytes made : {CScanBytes{}, CScanBytes{.Floor = true}}) {
        const QByteArray whole = made.Write().Out.Bytes;
        const auto& marks = made.Out.Marks;
        for (qsizetype position = marks.at("tail"); position < whole.size(); ++position) {
            QByteArray bytes = whole;
            bytes[position] = char(position % 2 ? 0x7E : 0xC9);
            const auto scan = Open(bytes, made.Floor ? CScanKind::FloorMap : CScanKind::XY).Data;
            if (!scan)
                continue;
            CCTLT_CScan plan;
            plan.resize(200, 240);
            plan.SetData(scan.get());
            EXPECT_FALSE(plan.CreateSnapshotBitmap().isNull());
            EXPECT_LE(BuildVirtualAScan(*scan).size(), 709u); // the diagonal
        }
    }
}

TEST_F(CScanFile, ReopeningGivesTheSamePictureAndReadings) {
    const CScanSample motorised{
        .Setup = CMotorXYScanSettings{.ScanIdx = 0.5F, .RegionWidth = 1.5, .RegionLength = 300},
        .Plate = {}};
    // Cells of half a millimetre, whose keys are not their own.
    const CScanSample pipe{.Setup =
                               CXYScanSettings{.RegionWidth = 4, .IsCurvatureDiameterOn = true},
                           .Origin = {30, 30}};
    CScanSample floor = CScanSampleOf(CScanSampleId::FloorMap);
    std::get<CFloorMapSettings>(floor.Setup).base = 50;
    for (const CScanSample& sample : {motorised, pipe, floor}) {
        const auto scan = Record(sample);
        scan->SetGain(33.5);
        scan->View.Flipped = true;
        scan->View.Cursors[3] = {true, 1.25};
        if (scan->IsFloorMap()) {
            scan->Normalized = false;
            scan->ChooseCut(180);
            scan->View.Line = VirtualLineThrough(*scan, 20, {40, 65});
        } else {
            ASSERT_EQ(scan->SetGate({3, 12, 20}), ResultCode::Ok);
            scan->SetDepthWindow({4, 11});
            scan->View.Section = {CScanSectionState::Kind::Slice, 0, 0, 7.5};
        }
        Rebuild(*scan);
        if (!scan->IsFloorMap())
            scan->View.Mark = CScanFilePixels(*scan).Snap({43.3, 1.2});

        const auto again = Open(Saved(*scan), scan->Kind()).Data;
        ASSERT_TRUE(again);
        EXPECT_EQ(again->View, scan->View);
        EXPECT_EQ(again->Normalized, scan->Normalized);
        EXPECT_EQ(again->GainChange(), 33.5);
        EXPECT_EQ(again->CameraFrames.Frames, scan->CameraFrames.Frames);
        EXPECT_EQ(again->Layers().Amplitudes, scan->Layers().Amplitudes);
        EXPECT_EQ(BuildVirtualAScan(*again), BuildVirtualAScan(*scan));
        ASSERT_EQ(again->Grid(), scan->Grid());
        for (int column = 0; column < scan->Grid().Columns; ++column)
            for (int row = 0; row < scan->Grid().Rows; ++row) {
                ASSERT_TRUE(std::ranges::equal(again->Volume().Levels({row, column}),
                                               scan->Volume().Levels({row, column})));
                ASSERT_EQ(again->Distance({row, column}), scan->Distance({row, column}));
            }
    }
}

/// Also what the scale and the gate that it is saved with can't show.
TEST_F(CScanFile, HoldsFiltersAndDepthsAsTheyWereSet) {
    for (const auto& [gain, knowsRecordedGain] :
         {std::pair(30.0F, true), {36.0F, true}, {36.0F, false}}) { // that of other programs
        const auto scan = EmptyScan(CXYScanSettings{.NormalizeToDAC = true});
        scan->SetGain(gain);
        if (!knowsRecordedGain)
            scan->RecordedGain.reset();
        scan->Normalized = true;
        scan->ChooseCut(150); // 42 - 82 * 150 / 253 = -6.6 dB over the curve
        scan->Normalized = false;
        scan->ChooseCut(200); // 1.3 - 1.29 * 200 / 253 = 28 % of the screen's height
        scan->SetDepthWindow({4, 11});
        scan->View.Section = {CScanSectionState::Kind::Slice, 0, 0, 11.5};
        scan->View.Cursor(CScanMeasure::Depth, 0) = {true, 12};
        scan->Colors.MinDB = 0.5F;
        ASSERT_EQ(scan->SetGate({5, 5, 20}), ResultCode::Ok);
        Rebuild(*scan);
        EXPECT_EQ(scan->ChosenCut(), NoFilterCut) << "there is nothing weaker";
        EXPECT_NEAR(scan->SliceDepth(), 10, 0.1);

        const auto again = Open(Saved(*scan)).Data;
        ASSERT_TRUE(again);
        EXPECT_FALSE(again->Normalized) << "it opens with the picture that was shown";
        again->Normalized = true;
        EXPECT_EQ(again->ChosenCut(), 150);
        again->Normalized = false;
        again->Colors.MinDB = 0.01F;
        EXPECT_EQ(again->ChosenCut(), 200);
        ASSERT_EQ(again->SetGate({1, 12, 20}), ResultCode::Ok);
        Rebuild(*again);
        EXPECT_EQ(again->DepthWindow(), (CScanDepthWindow{4, 11}));
        EXPECT_EQ(again->SliceDepth(), 11.5);
        EXPECT_EQ(again->View.Cursor(CScanMeasure::Depth, 0), (CScanMeasureItem{true, 12}));
        EXPECT_EQ(again->GainChange(), scan->GainChange());
        EXPECT_EQ(again->RecordedGain, scan->RecordedGain);
    }
}

TEST_F(CScanFile, AFailedSaveLeavesTheOldFile) {
    const auto scan = Open(CScanBytes{}).Data;
    const QByteArray before = FileReader::LoadBytes(path);
    {
        const FullDisk full(1000);
        EXPECT_EQ(PrepareSave(*scan, path)(context).Code, ResultCode::SystemError);
    }
    EXPECT_EQ(FileReader::LoadBytes(path), before);
    EXPECT_EQ(ExportText(*scan, path + "/table.csv", context), ResultCode::SystemError);
}

TEST_F(CScanFile, TheTableIsInTheScansUnit) {
    const Texts texts;
    const CXYScanSettings setup{.ScanIdx = 0.5F, .BaseWidth = 1.5F, .RegionWidth = 1};
    CScanData scan(setup, *MakeChannelFor({.Setup = setup,
                                           .Imperial = true,
                                           .Range = 50.673F,
                                           .GateStart = 2.54F,
                                           .GateEnd = 12.7F}));
    scan.AddRecord({1, 2}, MadeTrace{{51, 300}});
    scan.FilePath = "/scans/plate 4, \"A\".lxyc";
    const QString table = folder.filePath("new/table.csv");
    ASSERT_EQ(ExportText(scan, table, context), ResultCode::Ok);
    EXPECT_EQ(FileReader::LoadBytes(table).toStdString(),
              "Columns: 3\nRows: 2\nScan Width: 1.000in\nScan Length: 1.500in\n"
              "Column Size: 0.500in\nRow Size: 0.500in\nGate A Start: 0.100in\nGate A End: "
              "0.500in\nFlip: Off\n"
              "\"File: /scans/plate 4, \"\"A\"\".lxyc\"\n\n"
              ",0.000,0.500,1.000\n\n0.000,#,#,#,\n0.500,#,#,0.255,");

    // Whatever hides an echo or finds another one stands above the numbers.
    scan.SetGain(scan.Channel().GetParamFloat(Param::Gain) + 6);
    CScanGate gate = CScanGate::Of(scan.Channel());
    gate.Threshold += 5;
    ASSERT_EQ(scan.SetGate(gate), ResultCode::Ok);
    scan.SetDepthWindow({7.62F, 12.7F});
    scan.ChooseCut(100); // greys the picture, and leaves the depths as they are
    scan.RebuildFromRecords(context);
    ASSERT_EQ(ExportText(scan, table, context), ResultCode::Ok);
    const QString filtered = QString::fromUtf8(FileReader::LoadBytes(table));
    EXPECT_TRUE(filtered.endsWith("0.500,#,#,#,"));
    const QStringList lines = filtered.split(u'\n');
    EXPECT_THAT(
        lines[10].toStdString(),
        testing::MatchesRegex("\"Region of Interest: A Start = 0.100 in, A Width = 0.400 in, "
                              "A Threshold = [0-9]+%; Filtering: 0.3:0.5in; "
                              "Gain Change: Gain = [0-9.]+ dB\""));
    EXPECT_EQ(lines[11], ",0.000,0.500,1.000");
}

} // namespace
