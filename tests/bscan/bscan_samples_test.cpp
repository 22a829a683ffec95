#include "devtools/samples/sample_inspections.h"
#include "model/preferences.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

/// The depths that the plate has within one column: of the back wall and of inclusions.
struct TrueDepths {
    TrueDepths(const CSpecimen& plate, double position, double columnWidth) {
        for (double part = -1; part <= 1; part += 0.125) {
            const double x = position + part * columnWidth;
            Add(plate.Thickness(x));
            if (const auto inclusion = plate.InclusionDepth(x))
                Add(*inclusion);
        }
    }
    void Add(double depth) {
        Least = std::min(Least, depth);
        Greatest = std::max(Greatest, depth);
    }
    double Least = 1e9, Greatest = 0;
};

TEST(SampleInspections, ShowThePlateAsItIs) {
    for (const SampleInspection& sample : SampleInspections()) {
        SCOPED_TRACE(sample.FileName.toStdString());
        GetAppPreferences().MeasUnit =
            sample.Setup.Imperial ? LengthUnit::Inches : LengthUnit::Millimetres;
        CPulrec channel;
        const auto scan = Record(sample, channel);
        GetAppPreferences().MeasUnit = LengthUnit::Millimetres;
        ASSERT_TRUE(scan);

        const CSpecimen plate(sample.Plate, 1);
        const double unit = sample.Setup.Imperial ? 25.4 : 1;
        EXPECT_LE(sample.Setup.Length * unit, sample.Plate.Length);
        EXPECT_EQ(scan->InspectionName.isEmpty(), sample.Setup.ScanTime != 0);
        const double rounding = 1e-4;
        const double oneSample = sample.Range / (channel.ShownSamples() - 1) + rounding,
                     column = scan->GetStep() * unit;
        int inclusionColumns = 0;
        for (int i = 0; i < scan->GetAScanCount(); ++i) {
            const double position = scan->IndexToPosition(float(i)) * unit;
            const double depth = scan->GetDepth(i) * unit;
            if (position > sample.Plate.Length - column)
                continue;
            const TrueDepths truth(plate, position, column);
            ASSERT_GE(depth, truth.Least - oneSample) << "at " << position;
            ASSERT_LE(depth, truth.Greatest + oneSample) << "at " << position;
            inclusionColumns += depth < plate.Thickness(position) - 0.5;
        }
        // Most of each inclusion's width is seen; its edges reflect too little.
        double width = 0;
        for (const auto& inclusion : sample.Plate.Inclusions)
            width += 2 * inclusion.HalfWidth;
        EXPECT_GT(inclusionColumns * column, width * 0.7);
        EXPECT_LT(inclusionColumns * column, width * 1.02 + column);
    }
}

} // namespace
