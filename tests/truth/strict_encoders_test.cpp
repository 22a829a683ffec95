// An instrument may be strict about its encoders: a chosen one stands until it is told to begin at
// zero, and with each other rate all begin anew. The flaw keeps its place.

#include "truth/sightings.h"

namespace {

struct LineScan {
    const char* Kind;
    Sightings (*Seen)(const LiveCase&);
    double Flaw; ///< its middle, from the beginning of the scan
};
void PrintTo(const LineScan& scan, std::ostream* out) {
    *out << scan.Kind;
}

using StrictEncoders = testing::TestWithParam<std::tuple<LineScan, int>>;

TEST_P(StrictEncoders, CountFromStart) {
    const auto& [scan, generation] = GetParam();
    const Sightings seen = scan.Seen(
        {.Generation = int16_t(generation), .With = {.ChosenStands = 1, .CountsAnew = 1}});
    EXPECT_GE(seen.Unflipped.size(), 4u);
    for (const Sighting& sighting : seen.Unflipped)
        EXPECT_NEAR(sighting.Along.value_or(scan.Flaw), scan.Flaw, 1.5) << sighting.Source;
}

std::string NameOfStrictScan(const testing::TestParamInfo<StrictEncoders::ParamType>& info) {
    return std::get<0>(info.param).Kind + std::to_string(std::get<1>(info.param));
}
INSTANTIATE_TEST_SUITE_P(, StrictEncoders,
                         testing::Combine(testing::Values(LineScan{"BScan", SeenInBScan, 50},
                                                          LineScan{"Tofd", SeenInTofd, 130},
                                                          LineScan{"Strip", SeenInMapStrip, 50},
                                                          LineScan{"Fdb", SeenInFdbScan, 50},
                                                          LineScan{"MultiAScan", SeenInMultiAScan,
                                                                   50}),
                                          testing::Values(1, 2)),
                         NameOfStrictScan);

} // namespace
