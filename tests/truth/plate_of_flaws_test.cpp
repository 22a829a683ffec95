// No flaw is missing, whatever the Increment, and each keeps its place: in the list of defects, the
// saved file, the exported table and the report.

#include "foundation/language.h"
#include "report/printer.h"
#include "strips/operated_strips.h"
#include "support/plate_views.h"
#include "support/strips_desk.h"
#include "truth/sightings.h"
#include "views/scan/defects/defects_table_dialog.h"
#include "views/strips/fft/recorded_fdb.h"
#include "views/strips/multi/live_multi_ascan.h"
#include "views/strips/multi/recorded_multi_ascan.h"
#include "views/strips/output/strip_report.h"

#include <QRegularExpression>

#include <gmock/gmock.h>

namespace {

/// In millimetres, from the plate's edge. They lie differently in the columns of every scan, and
/// columns without a flaw are between them.
struct FlawExtent {
    double From, To;
    bool operator==(const FlawExtent&) const = default;
};
void PrintTo(const FlawExtent& extent, std::ostream* out) {
    *out << extent.From << "-" << extent.To;
}
constexpr FlawExtent Flaws[] = {{24.2, 26.2},   {46.9, 48.9},   {69.5, 72.5},   {93.1, 96.1},
                                {116.9, 120},   {142.3, 147.3}, {168.2, 170.2}, {193.8, 203.8},
                                {227.1, 229.1}, {250.1, 253.1}};

CSpecimen::Shape PlateWithFlaws() {
    CSpecimen::Shape plate;
    plate.PocketDepth = 0;
    plate.Inclusions.clear();
    for (const auto& [from, to] : Flaws)
        plate.Inclusions.push_back({.Position = (from + to) / 2,
                                    .Depth = 5,
                                    .HalfWidth = (to - from) / 2,
                                    .Strength = 0.5,
                                    .Flat = true});
    return plate;
}

/// What a table or a report says of them.
std::vector<FlawExtent> ExtentsIn(const QString& text, const char* pattern) {
    std::vector<FlawExtent> found;
    for (const auto& match : QRegularExpression(pattern).globalMatch(text))
        found.push_back({match.captured(1).toDouble(), match.captured(2).toDouble()});
    return found;
}

std::vector<FlawExtent> ExtentsOf(const DefectMap& defects) {
    std::vector<FlawExtent> found;
    for (const auto& [id, defect] : defects)
        found.push_back({defect.Start, defect.End});
    return found;
}

/// A defect begins and ends with a column.
void ExpectAllFlaws(const char* source, const std::vector<FlawExtent>& seen, double step) {
    SCOPED_TRACE(testing::Message() << source << " " << testing::PrintToString(seen));
    ASSERT_EQ(seen.size(), std::size(Flaws));
    for (size_t i = 0; i < seen.size(); ++i) {
        EXPECT_NEAR(seen[i].From, Flaws[i].From - step / 2, step / 2 + 0.6);
        EXPECT_NEAR(seen[i].To, Flaws[i].To + step / 2, step / 2 + 0.6);
    }
}

template <class Recorded>
void ExpectAllFlawsIn(const QString& path, int strip, StripsDesk& desk) {
    OperatedStripScreen<Recorded> screen, again;
    ASSERT_EQ(screen.Open(path), ResultCode::Ok);
    StripInspection& inspection = *screen.Inspection();
    for (int i = 0; i < std::ssize(inspection.Strips); ++i)
        inspection.Strips[size_t(i)].Hidden = i != strip;
    const double step = inspection.Step;
    screen.Choose(CmdAutoDetect);
    ExpectAllFlaws("list", ExtentsOf(inspection.Defects), step);

    const QString table = desk.Folder.filePath("flaws.txt");
    DialogScript script;
    script.In<CDLG_DefectsTable>([](CDLG_DefectsTable& defects) {
        constexpr int SaveAs = 1525;
        defects.Control<QAbstractButton>(SaveAs).click();
        defects.done(IDOK);
    });
    script.ChooseFile("flaws.txt");
    screen.Choose(CmdDefectsTable);
    ExpectAllFlaws("table",
                   ExtentsIn(QString::fromUtf8(FileReader::LoadBytes(table)),
                             "\\n\\d+ +([\\d.]+) +([\\d.]+) "),
                   step);
    QFile::remove(table);

    CPrinter report;
    WriteStripReport(inspection, {}, report);
    ExpectAllFlaws(
        "report", ExtentsIn(Printed(report).Text, "StartX = ([\\d.]+)[^=]*EndX = ([\\d.]+)"), step);

    const QString saved = desk.Folder.filePath("again");
    screen.Save(saved);
    ASSERT_EQ(again.Open(saved), ResultCode::Ok);
    ExpectAllFlaws("file", ExtentsOf(again.Inspection()->Defects), step);
}

template <class Live, class Recorded>
void ScanPlate(StripsDesk& desk, const char* choices, const char* name, int strips = 1) {
    StripsDesk::Choices(choices).WriteInt("IsTimeMode", 0);
    StripsDesk::Choices(choices).WriteFloat("ScanLength", 280);
    desk.Open<Live>();
    desk.BeginScan();
    for (const QString& order : RecordOrders(0.25, 262, 0.5))
        desk.Order(order);
    const int last = int(std::lround(262 / desk.Screen->Inspection().Step));
    EXPECT_TRUE(WaitUntil([&] { return desk.StripAt(0).Count() >= last; }, desk.Patience));
    desk.Press(InstrumentKey::F8);
    const QString path = desk.Save(name);
    for (int strip = 0; strip < strips; ++strip) {
        SCOPED_TRACE(testing::Message() << "strip " << strip);
        ExpectAllFlawsIn<Recorded>(path, strip, desk);
    }
}

struct PlateScan {
    const char* Name;
    void (*Scan)(StripsDesk& desk);
};
void PrintTo(const PlateScan& kind, std::ostream* out) {
    *out << kind.Name;
}
const PlateScan PlateScans[] = {
    {"Strips",
     [](StripsDesk& desk) {
         ScanPlate<CDLG_MultiStrip, CDLG_MultiStripPP>(desk, "MultiStrip", "MSS00001.lmss", 2);
     }},
    {"Fdb",
     [](StripsDesk& desk) {
         desk.SetUpForSpectra();
         ScanPlate<CDLG_FDBScan, CDLG_FDBScanPP>(desk, "FDBScan", "FDB00001.lfdb");
     }},
    {"MultiAScan",
     [](StripsDesk& desk) {
         StorePlateViews();
         ScanPlate<CDLG_MAInsp, CDLG_MultiAScanPP>(desk, "MultiAScan", "MA000001.lmai");
     }},
};

using PlateOfFlaws = testing::TestWithParam<std::tuple<PlateScan, int, int>>;

TEST_P(PlateOfFlaws, HasAllOfThemEverywhere) {
    const auto& [kind, generation, increment] = GetParam();
    StripsDesk desk({.Generation = int16_t(generation)}, PlateWithFlaws());
    GetAppPreferences().Increment = uint32_t(increment);
    kind.Scan(desk);
}

std::string NameOfPlateScan(const testing::TestParamInfo<PlateOfFlaws::ParamType>& info) {
    const auto& [scan, generation, increment] = info.param;
    return scan.Name + std::to_string(generation) + "_" + std::to_string(increment);
}
INSTANTIATE_TEST_SUITE_P(, PlateOfFlaws,
                         testing::Combine(testing::ValuesIn(PlateScans), testing::Values(1, 2),
                                          testing::Values(3, 5)), // 2 and 8 mm
                         NameOfPlateScan);

} // namespace
