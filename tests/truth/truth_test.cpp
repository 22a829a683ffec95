// One flaw of a virtual specimen has one place and one depth: in the live picture, the reopened
// file, the readouts, the export and the report.

#include "truth/sightings.h"

#include <QScopeGuard>

#include <algorithm>

namespace {

struct TruthCase {
    const char* Kind;
    Sightings (*Seen)(const LiveCase&);
    /// The middle of the flaw, from the beginning of the scan. TOFD has its upper tip.
    double Along;
    std::optional<double> Across, Depth;
    /// What the cells of the scan and the width of an echo leave open.
    double PlaceTolerance, DepthTolerance;
};
void PrintTo(const TruthCase& truth, std::ostream* out) {
    *out << truth.Kind;
}

const TruthCase TruthCases[] = {
    {"BScan", SeenInBScan, 50, {}, 5, 0.6, 0.3},
    {"Tofd", SeenInTofd, 130, {}, 12, 1, 0.55},
    {"Xy", SeenInXyScan, 18, 16, 5, 0.6, 0.3},
    {"XyOnPipe", SeenOnPipe, 10, 9, 6, 0.6, 0.3},
    // The motor's lines run where their cells begin, half a cell from the middle.
    {"Motorised", SeenInMotorScan, 14 + 1.25, 15, 5, 0.8, 0.3},
    {"FloorMap", SeenInFloorMap, 40, 35, {}, 0.8, 0},
    // A strip's readouts tell where a column begins.
    {"MapStrip", SeenInMapStrip, 50, {}, 5, 1.5, 0.3},
    {"PeStripOfTheSecondProbe", SeenInPeStrip, 50, {}, 5, 1.5, 0.3},
    {"Fdb", SeenInFdbScan, 50, {}, 5, 1.5, 0.4},
    {"MultiAScan", SeenInMultiAScan, 50, {}, 5, 1.5, 0.3},
};

Sighting SightingOf(const std::vector<Sighting>& sightings, const std::string& source) {
    const auto found = std::ranges::find(sightings, source, &Sighting::Source);
    return found == sightings.end() ? Sighting() : *found;
}

void ExpectSame(const Sighting& a, const Sighting& b) {
    for (const auto value : {&Sighting::Along, &Sighting::Across, &Sighting::Depth})
        EXPECT_NEAR((a.*value).value_or(0), (b.*value).value_or(0), 1e-6) << a.Source;
}

using OneTruth = testing::TestWithParam<std::tuple<TruthCase, bool>>;

void ExpectFlawInItsPlace(const TruthCase& truth, const LiveCase& live) {
    Sightings seen = truth.Seen(live);
    for (const bool flipped : {false, true}) {
        EXPECT_GE(seen.Of(flipped).size(), 4u);
        for (const Sighting& sighting : seen.Of(flipped)) {
            SCOPED_TRACE(sighting.Source + (flipped ? ", flipped" : ""));
            for (const auto& [shown, real, tolerance] :
                 {std::tuple(sighting.Along, std::optional(truth.Along), truth.PlaceTolerance),
                  {sighting.Across, truth.Across, truth.PlaceTolerance},
                  {sighting.Depth, truth.Depth, truth.DepthTolerance}}) {
                if (shown && real) {
                    EXPECT_NEAR(*shown, *real, tolerance);
                }
            }
        }
        // Numbers that tell of the same thing do not differ at all.
        ExpectSame(SightingOf(seen.Of(flipped), "readouts"),
                   SightingOf(seen.Of(flipped), "report's numbers"));
    }
    ExpectSame(SightingOf(seen.Unflipped, "exported table"),
               SightingOf(seen.Flipped, "exported table"));
}

TEST_P(OneTruth, TheFlawIsWhereTheSpecimenHasIt) {
    const auto& [truth, inches] = GetParam();
    ExpectFlawInItsPlace(truth, {.Imperial = inches});
}

std::string NameOfTruthCase(const testing::TestParamInfo<OneTruth::ParamType>& info) {
    return std::get<0>(info.param).Kind + std::string(std::get<1>(info.param) ? "_in" : "_mm");
}
INSTANTIATE_TEST_SUITE_P(, OneTruth,
                         testing::Combine(testing::ValuesIn(TruthCases), testing::Bool()),
                         NameOfTruthCase);

/// An instrument that does nothing that it wasn't told to.
using StrictInstrument = testing::TestWithParam<std::tuple<TruthCase, int, const char*>>;

TEST_P(StrictInstrument, TheFlawIsWhereTheSpecimenHasIt) {
    const auto& [truth, generation, habits] = GetParam();
    const auto restore = qScopeGuard([before = qgetenv("SIMULATOR_HABITS")] {
        before.isNull() ? qunsetenv("SIMULATOR_HABITS") : qputenv("SIMULATOR_HABITS", before);
    });
    qputenv("SIMULATOR_HABITS", habits);
    ExpectFlawInItsPlace(truth, {.Generation = int16_t(generation)});
}

INSTANTIATE_TEST_SUITE_P(
    , StrictInstrument,
    testing::Combine(testing::ValuesIn(TruthCases), testing::Values(1, 2),
                     testing::Values("parts 1", "chosen 1, anew 1, zero -1",
                                     "parts 1, gate 1, chosen 1, anew 1, zero -1")));

} // namespace
