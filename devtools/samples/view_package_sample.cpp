#include "devtools/samples/view_package_sample.h"

#include "devtools/samples/sample_inspections.h"
#include "foundation/inch.h"
#include "model/multi_ascan.h"

#include <cmath>

ViewPackage PlateViews() {
    CPulrec wide;
    wide.SetParamValue(Param::TofdMode, 1);
    SetUpOnPlate(
        wide, {.FileName = {}, .Setup = {.Imperial = wide.InInches()}, .Plate = {}, .Range = 50});
    const RawTraces raw = CSpecimen(12).Measure(50, PulseOf(wide), 0);
    wide.SetCurrentAScanFromArrays(PackSamples(raw.Maximum), PackSamples(raw.Minimum));

    const auto length = [&](double mm) { return float(mm / MillimetresPerUnit(wide.InInches())); };
    constexpr struct {
        float From, To, Gain; ///< millimetres, dB
        PaneChoices Choices;
    } views[] = {{2, 11, 34, {}}, {6, 14, 29, {.ScanType = 2}}, {13, 26, 34, {true, 2}}};
    ViewPackage package{RecordOfWide(wide), {}, wide.AScanLogic};
    for (const auto& [from, to, gain, choices] : views) {
        CPulrec view;
        view.CopyFrom(wide);
        view.ChangeParamValue(Param::Range, length(to - from));
        const double delay = wide.GetDisplayWindow().TimeOfPath(length(from));
        view.ChangeParamValue(Param::DisplayDelay, float(std::round(delay * 100) / 100));
        view.ChangeParamValue(Param::Gain, gain);
        view.ChangeParamValue(Param::aStart, length(from + 1));
        view.ChangeParamValue(Param::aWidth, length(to - from - 2));
        KeepWindowInside(view, wide);
        CutAnew(wide, view, wide.CurrentAScan().Traces());
        package.Panes.push_back({RecordOf(view), choices});
    }
    return package;
}

QString WriteViewPackageSample(const QString& folder) {
    const QString path = folder + QLatin1String("/Tank 12 - shell, three views.lmlt");
    return SaveViewPackage(path, PlateViews()) == ResultCode::Ok ? path : QString();
}
