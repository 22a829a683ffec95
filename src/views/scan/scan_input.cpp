#include "views/scan/scan_input.h"

void ScanData::TakeInput(const CScanPPInput& input, void (*adapt)(CPulrec&)) {
    const auto take = [adapt](CPulrec& settings, const CPulrec& channel) {
        settings.CopyFrom(channel);
        settings.ExtraTOFAccuracy = channel.GetTOFAccuracy();
        settings.Recorded = true;
        adapt(settings);
        settings.LeaveFreeze();
        settings.ApplyParamChanges();
    };
    auto own = std::make_unique<CPulrec>();
    take(*own, *input.Channel);
    SetRecordedSettings(std::move(own));
    if (input.BaseSettings)
        take(BaseSettings(), *input.BaseSettings);
    MapSettingsChanged = !BaseSettings().HasSameSettings(OwnSettings());

    Imperial = input.Imperial;
    Spacing = input.Spacing;
    InspectionName = input.InspectionName;
    Pictures = input.Pictures;
}
