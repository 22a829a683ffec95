#include "defects_test_support.h"
#include "report/texts.h"
#include "support/byte_writer.h"
#include "support/libre_office.h"
#include "views/bscan/bscan_defect_list.h"
#include "views/scan/defects/defect_export.h"
#include "views/scan/scan_overlay.h"
#include "views/scan/search_texts.h"

#include <QPainter>

#include <gmock/gmock.h>

namespace {

TEST(DefectSearch, FindsWhatThePlateHas) {
    for (const auto& [number, flipped] : {std::pair(0U, false), {0U, true}, {2U, false}}) {
        SCOPED_TRACE(testing::Message() << "sample " << number << ", flipped " << flipped);
        const SampleInspection& sample = SampleInspections()[number];
        const auto scan = RecordedSample(number);
        if (flipped)
            scan->ToggleFlip();
        const double unit = scan->Imperial ? 25.4 : 1;
        scan->AutoDetectDefects(float(11 / unit));

        const CSpecimen plate(sample.Plate, 1);
        const double places[] = {50, 95, 180, 255};
        const double oneSample = sample.Range / (scan->BaseSettings().ShownSamples() - 1);
        ASSERT_EQ(scan->Defects.size(), std::size(places));
        for (const auto& [id, defect] : scan->Defects) {
            EXPECT_LT(defect.Start * unit, places[id - 1] - 2);
            EXPECT_GT(defect.End * unit, places[id - 1] + 2);
            double thinnest = sample.Plate.Thickness;
            for (double x = defect.Start * unit; x < defect.End * unit; x += 0.05) {
                const double depth = plate.InclusionDepth(x).value_or(plate.Thickness(x));
                thinnest = std::min(thinnest, depth);
            }
            EXPECT_NEAR(defect.Depth * unit, thinnest, oneSample) << "defect " << id;
            // What is listed and exported is as fine in inches: it decides about the wall.
            constexpr double Rounding = 0.02;
            const DefectColumn listed = ColumnsOf(DefectTableKind::Thickness, scan->Imperial)[3];
            EXPECT_NEAR(listed.Value(defect).toDouble() * unit, defect.Depth * unit, Rounding);
            const int column = scan->PositionToIndex(defect.Start);
            const QStringList exported = scan->ExportText({}).section(u'\n', -1).split(u',');
            EXPECT_NEAR(exported[column + 1].toDouble() * unit, scan->GetDepth(column) * unit,
                        Rounding);
        }
    }
}

TEST(DefectSearch, EachColumnIsSearchedWithItsOwnSettings) {
    const auto scan = RecordedSample(0);
    scan->PendingSegment = {.Start = 30, .End = 70, .Settings = {}};
    scan->CreatePendingSegmentSettings().SetGateA(8, 5, 15); // behind the first inclusion
    scan->CommitPendingSegment();
    scan->ReevaluateColumns();
    for (const float selected : {50.0F, 200.0F}) {
        scan->SelectSettingsAt(scan->PositionToIndex(selected));
        const DefectMap found = scan->DetectDefects(11);
        ASSERT_FALSE(found.empty());
        EXPECT_GT(found.rbegin()->second.Start, 240) << "the last inclusion, at 3.5 mm";
    }
}

TEST(DefectSearch, AGateBehindTheLimitHasNoDefects) {
    const auto scan = RecordedSample(0);
    scan->PendingSegment = {.Start = 10, .End = 30, .Settings = {}};
    scan->CreatePendingSegmentSettings().SetGateA(11.2F, 2, 15); // around the sound back wall
    scan->CommitPendingSegment();
    scan->ReevaluateColumns();
    ASSERT_NEAR(scan->GetDepth(scan->PositionToIndex(20)), 12, 0.3);
    EXPECT_EQ(scan->DetectDefects(11).size(), 4U);
}

TEST(DefectSearch, AnEchoWeakerThanTheBackWallGivesTheDepthAllTheSame) {
    const auto scan = RecordedSample(0);
    scan->BaseSettings().SetChoice(MeasuringMode::Peak);
    scan->ReevaluateColumns();
    ASSERT_NEAR(scan->GetDepth(scan->PositionToIndex(95)), 12, 0.1);
    scan->AutoDetectDefects(11);
    EXPECT_NEAR(scan->Defects.at(2).Depth, 7.5, 0.1);
}

TEST(DefectSearch, ADefectShorterThanAColumnHasThatColumnsDepth) {
    const auto scan = RecordedSample(3);
    const float inclusion = scan->IndexToPosition(float(scan->PositionToIndex(300)));
    CDefectRecord defect{.Start = inclusion - 0.5F, .End = inclusion + 0.5F};
    scan->EvaluateDefect(defect);
    EXPECT_NEAR(defect.Depth, 3, 0.1);
}

TEST(DefectSearch, ABandLiesOverTheColumnsOfItsDefect) {
    constexpr int Zoom = 10;
    const Texts texts;
    const auto scan = RecordedSample(0);
    const int count = scan->GetAScanCount();
    AddDefect(scan->Defects, {.Start = scan->IndexToPosition(7), .End = scan->IndexToPosition(8)});
    for (const int column : {7, count - 1 - 7}) {
        QImage picture(count * Zoom, 20, QImage::Format_ARGB32);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        DrawDefects(painter, *scan, {picture.rect(), 0, double(count)}, false);
        for (const int beside : {-1, 0, 1})
            EXPECT_EQ(qAlpha(picture.pixel((column + beside) * Zoom + Zoom / 2, 5)) > 0,
                      beside == 0);
        scan->ToggleFlip();
    }
}

class DefectFiles : public testing::Test {
protected:
    struct Stored {
        int Version = 1;
        uint16_t Kind = 1;
        int32_t Status = 2;
        QString Class = "LinescanDefectList";
    };
    QByteArray ListBytes(const Stored& stored) {
        FileWriter body;
        WriteInspection(body, *scan, context);
        ByteWriter file;
        file.Frame([&] {
            file.Header(stored.Class, stored.Version).PutBytes(body.Bytes()).Put(stored.Kind);
            if (stored.Kind == 1)
                file.Put(11.0F);
            file.Frame(
                [&] { file.Put(1).Put(7).Put(1U).Put(40.0F).Put(60.0F).Put(stored.Status); });
        });
        return file.Bytes;
    }
    DefectList Load(const QByteArray& bytes) {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        file.close();
        return LoadDefectList(path, BScanDefectListKind(), context);
    }

    Texts texts;
    QTemporaryDir folder;
    QString path = folder.filePath("list.lbdf");
    JobContext context;
    std::unique_ptr<BScanData> scan = RecordedSample(0);
    DefectMap defects = {
        {3, {.Id = 3, .Start = 12.5F, .End = 20, .Depth = 4.256F, .PeakDeltaVC = -3.04F}},
        {9, {.Id = 9, .Start = 100, .End = 1234.5F, .Status = DefectStatus::Reject, .Depth = 7}}};
};

TEST_F(DefectFiles, AListIsReadAndWrittenAsItsLayoutSays) {
    for (const Stored& stored : {Stored{}, Stored{.Version = 2}, Stored{.Kind = 0}}) {
        const DefectList list = Load(ListBytes(stored));
        ASSERT_EQ(list.Code, ResultCode::Ok);
        EXPECT_EQ(list.Scan->DefectLimit, stored.Kind == 1 ? std::optional(11.0F) : std::nullopt);
        ASSERT_EQ(list.Scan->Defects.size(), 1U);
        const CDefectRecord& defect = list.Scan->Defects.at(7);
        EXPECT_TRUE(DefectEntriesEqual(defect, {7, 40, 60, DefectStatus::Reject}));
        EXPECT_NEAR(defect.Depth, 5, 0.1);
    }

    scan->DefectLimit = 11;
    scan->Defects[7] = {7, 40, 60, DefectStatus::Reject};
    ASSERT_EQ(SaveDefectList(path, BScanDefectListKind(), *scan, context).Code, ResultCode::Ok);
    const QByteArray saved = ReadFile(path), expected = ListBytes({});
    EXPECT_EQ(saved.size(), expected.size());
    EXPECT_EQ(saved.left(200), expected.left(200)); // the archive between them has a date
    EXPECT_EQ(saved.right(46), expected.right(46));
}

TEST_F(DefectFiles, TheEndsOnAFlippedScanMayBeStoredFromLeftToRight) {
    scan->ToggleFlip();
    scan->AutoDetectDefects(11);
    const DefectMap found = scan->Defects;
    for (const bool fromLeft : {false, true}) {
        if (fromLeft)
            for (auto& [id, defect] : scan->Defects) { // its first column, and the one behind it
                const int left = scan->PositionToIndex(defect.End) + 1;
                defect.End = scan->IndexToPosition(float(scan->PositionToIndex(defect.Start) + 1));
                defect.Start = scan->IndexToPosition(float(left));
            }
        SaveDefectList(path, BScanDefectListKind(), *scan, context);
        const DefectList list = LoadDefectList(path, BScanDefectListKind(), context);
        ASSERT_TRUE(list.Scan);
        for (const auto& [id, defect] : found) {
            EXPECT_TRUE(DefectEntriesEqual(list.Scan->Defects.at(id), defect));
            EXPECT_EQ(list.Scan->Defects.at(id).Depth, defect.Depth);
        }
    }
}

TEST_F(DefectFiles, ADamagedListGivesNoScan) {
    QByteArray tooMany = ListBytes({});
    ByteWriter::Patch(tooMany, tooMany.size() - 24, 2);
    for (const QByteArray& bytes :
         {ListBytes({.Status = 3}), ListBytes({.Status = -1}), ListBytes({.Class = "CBScanCtrl"}),
          ListBytes({}).chopped(1), tooMany, QByteArray()}) {
        const DefectList list = Load(bytes);
        EXPECT_EQ(list.Code, ResultCode::Damaged);
        EXPECT_FALSE(list.Scan);
    }
}

TEST_F(DefectFiles, TheTextHasColumnsOfFixedWidth) {
    const DefectColumns columns = ColumnsOf(DefectTableKind::Thickness, true);
    ASSERT_EQ(ExportDefectsToText(path, defects, columns), ResultCode::Ok);
    const char* const row = "\r\n%-15s%-30s%-30s%-30s%-30s";
    EXPECT_EQ(QString::fromUtf8(ReadFile(path)),
              QString::asprintf("%-15s%-30s%-30s%-30s%-30s\r\n", "ID", "Start (in)", "End (in)",
                                "Min. Thickness (in)", "Status") +
                  QString::asprintf(row, "3", "12.50", "20.00", "4.256", "Note") +
                  QString::asprintf(row, "9", "100.00", "1234.50", "7.000", "Reject"));

    ExportDefectsToText(path, defects, columns, {"File: a.lbsi", "Gain = 40.0 dB"});
    const QList<QByteArray> lines = ReadFile(path).split('\n');
    EXPECT_EQ(lines[1], "File: a.lbsi; Gain = 40.0 dB\r");
    EXPECT_TRUE(lines[2].startsWith("3 "));

    defects.erase(9);
    defects[3].SurfaceStart = 1;
    ExportDefectsToText(path, defects, ColumnsOf(DefectTableKind::AngledEchoOverDac, false));
    EXPECT_EQ(ReadFile(path).simplified(),
              "ID Start (mm) End (mm) Peak Amplitude (%) Average Amplitude (%) Delta VC (dB) "
              "Average Delta VC (dB) Depth (mm) Factor Status "
              "3 1.00 0.00 0.00 0.00 -3.0 0.0 4.26 0.5 Note");
    EXPECT_NE(ExportDefectsToText(folder.filePath("no/such.txt"), defects, columns),
              ResultCode::Ok);
}

TEST_F(DefectFiles, TheirHeadingNamesWhatTheyWereFoundWith) {
    const auto heading = [&] {
        return TableHeading(scan->LastSearch, "a").join(u'|').toStdString();
    };
    EXPECT_EQ(heading(), "File: a") << "drawn by hand";
    scan->AutoDetectDefects(11);
    SaveDefectList(path, BScanDefectListKind(), *scan, context);
    const DefectList opened = LoadDefectList(path, BScanDefectListKind(), context);
    EXPECT_EQ(TableHeading(opened.Scan->LastSearch, "a").join(u'|').toStdString(), heading());
    EXPECT_THAT(heading(),
                testing::MatchesRegex("File: a.Thickness Limit: 11.0 mm.Display = Half Wave \\+, "
                                      "Gain = 30 dB, A Start = 2 mm, .*, Measure At = 1st Peak"));
    CPulrec& settings = scan->BaseSettings();
    settings.AGainOn = true;
    settings.SetParamValue(Param::AGain, 42);
    settings.SetParamValue(Param::Reject, 20);
    settings.SetChoice(DisplayMode::Negative);
    settings.SetParamValue(Param::MeasMode, ValueOf(MeasuringMode::Peak));
    settings.Settle();
    EXPECT_THAT(heading(), testing::HasSubstr("Half Wave +, Gain = 30 dB, A Start"));
    scan->AutoDetectDefects();
    EXPECT_THAT(heading(),
                testing::MatchesRegex("File: a.Display = Half Wave -, .*, A Gain = 42 dB, "
                                      "Reject = 20%, A Start = .*, Measure At = Peak"));
}

TEST_F(DefectFiles, LibreOfficeReadsTheSheet) {
    ASSERT_TRUE(Provide<CLDBReader>::Current()->SelectLanguage("Deutsch"));
    ASSERT_EQ(ExportDefectsToExcel(folder.filePath("d.xls"), defects,
                                   ColumnsOf(DefectTableKind::Thickness, false),
                                   {"Datei: a.lbsi", "Grenzdicke: 11.0 mm"}),
              ResultCode::Ok);
    const auto csv =
        Converted(folder, "d.xls", "csv:Text - txt - csv (StarCalc):44,34,76,1,,0,true", "d.csv");
    if (!csv)
        GTEST_SKIP() << "needs LibreOffice Calc";
    EXPECT_EQ(*csv, "\"Pelvista\",\"Fehlerliste\",\"Datei: a.lbsi; Grenzdicke: 11.0 mm\",,\n"
                    "\"ID\",\"Start (mm)\",\"Ende (mm)\",\"Min. Dicke (mm)\",\"Status\"\n"
                    "3,12.50,20.00,4.26,\"Notiz\"\n"
                    "9,100.00,1234.50,7.00,\"Unzulässig\"\n");
}

} // namespace
