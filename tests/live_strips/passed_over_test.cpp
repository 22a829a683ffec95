// A coarse Increment loses no flaw that a probe has passed over, whichever way it went.

#include "support/plate_views.h"
#include "support/strips_desk.h"
#include "views/strips/multi/live_multi_ascan.h"

#include <gmock/gmock.h>

namespace {

constexpr double FlawWidth = 3;
/// The middles of the flaws, in millimetres. They fall differently into their columns.
constexpr double Flaws[] = {24.6,  46.4,  67.7,  89.5,  112,   133.4,
                            155.2, 177.1, 198.9, 220.6, 242.3, 264};

CSpecimen::Shape PlateWithFlaws() {
    CSpecimen::Shape plate;
    plate.PocketDepth = 0;
    plate.Inclusions.clear();
    for (const double middle : Flaws)
        plate.Inclusions.push_back({.Position = middle,
                                    .Depth = 5,
                                    .HalfWidth = FlawWidth / 2,
                                    .Strength = 0.5,
                                    .Flat = true});
    return plate;
}

/// The places of the A-scans.
using Way = std::vector<double>;
void Go(Way& way, double to) {
    const double from = way.back(), stride = to > from ? 1 : -1;
    for (int i = 1; i <= std::abs(to - from); ++i)
        way.push_back(from + i * stride);
}
constexpr double Start = 0.25, End = 270.25;
/// From one to the next.
Way Through(const std::vector<double>& places) {
    Way way = {Start};
    for (const double place : places)
        Go(way, place);
    return way;
}
Way Backward() {
    Way way = {Start, End}; // lifted in between
    Go(way, Start);
    return way;
}
/// As a hand goes that is not sure.
Way Trembling() {
    Way way = {Start};
    while (way.back() < End) {
        Go(way, way.back() + 5);
        Go(way, way.back() - 2);
    }
    return way;
}
/// Comes back for a look at each flaw, and is lifted before it gets there.
Way Looking() {
    Way way = Through({End});
    for (const double flaw : Flaws) {
        way.push_back(flaw + 20);
        Go(way, flaw + FlawWidth);
    }
    return way;
}

struct Kind {
    const char* Name;
    int Strip; ///< whose gate looks for flaws
    void (*Open)(StripsDesk& desk);
};
const Kind Kinds[] = {
    {"Map", 0, [](StripsDesk& desk) { desk.Open(); }},
    {"Pe", 1, [](StripsDesk& desk) { desk.Open(); }},
    {"Fdb", 0,
     [](StripsDesk& desk) {
         desk.SetUpForSpectra();
         desk.Open<CDLG_FDBScan>();
     }},
    {"MultiAScan", 0,
     [](StripsDesk& desk) {
         StorePlateViews();
         desk.Choices("MultiAScan").WriteInt("IsTimeMode", 0);
         desk.Open<CDLG_MAInsp>();
     }},
};
using PassedOver = testing::TestWithParam<std::tuple<Kind, int, int>>;

TEST_P(PassedOver, EveryFlawIsInItsColumn) {
    const auto& [kind, generation, increment] = GetParam();
    StripsDesk desk({.Generation = int16_t(generation)}, PlateWithFlaws());
    GetAppPreferences().Increment = uint32_t(increment);
    for (const char* screen : {"MultiStrip", "FDBScan", "MultiAScan"})
        desk.Choices(screen).WriteFloat("ScanLength", 300);
    for (const auto& [name, way] : {std::pair("forward", Through({End})),
                                    {"backward", Backward()},
                                    {"there and back", Through({End, Start})},
                                    {"to and fro", Trembling()},
                                    {"for another look", Looking()}}) {
        SCOPED_TRACE(name);
        kind.Open(desk);
        desk.BeginScan();
        constexpr size_t InOneRecord = 20;
        for (size_t first = 0; first < way.size(); first += InOneRecord) {
            QString order = "record";
            for (size_t i = first; i < std::min(first + InOneRecord, way.size()); ++i)
                order += QString(" %1").arg(way[i]);
            desk.Order(order);
        }
        const int last = int(290 / desk.Screen->Inspection().Step);
        desk.Sweep(last, last); // far behind the flaws: then all is there
        desk.Press(InstrumentKey::F8);

        const Strip& strip = desk.StripAt(kind.Strip);
        const double reach = (FlawWidth + desk.Screen->Inspection().Step) / 2;
        const std::vector<ColumnResult> results = strip.EvaluateAllSamples();
        std::vector<double> found;
        std::ranges::copy_if(Flaws, std::back_inserter(found), [&](double flaw) {
            for (int column = 0; column < strip.Count(); ++column)
                if (results[size_t(column)].Echo &&
                    std::abs(strip.MiddleOf(column) - flaw) <= reach)
                    return true;
            return false;
        });
        EXPECT_THAT(found, testing::ElementsAreArray(Flaws));
    }
}

std::string NameOf(const testing::TestParamInfo<PassedOver::ParamType>& info) {
    const auto& [kind, generation, increment] = info.param;
    return QString("%1_%2_%3").arg(kind.Name).arg(generation).arg(increment).toStdString();
}
INSTANTIATE_TEST_SUITE_P(, PassedOver,
                         testing::Combine(testing::ValuesIn(Kinds), testing::Values(1, 2),
                                          testing::Values(1, 3, 5)), // 0.5, 2 and 8 mm
                         NameOf);

} // namespace
