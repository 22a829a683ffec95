#include "views/scan/scan_input.h"

#include <algorithm>

static void TakeSettings(CPulrec& settings, const CPulrec& channel, void (*adapt)(CPulrec&)) {
    settings.CopyFrom(channel);
    settings.ExtraTOFAccuracy = channel.GetTOFAccuracy();
    settings.Recorded = true;
    adapt(settings);
    settings.LeaveFreeze();
    settings.Settle();
    settings.ApplyParamChanges();
}

void LineScanData::TakeInput(const CScanPPInput& input, void (*adapt)(CPulrec&)) {
    auto own = std::make_unique<CPulrec>();
    TakeSettings(*own, *input.Channel, adapt);
    SetRecordedSettings(std::move(own));
    if (input.BaseSettings)
        TakeSettings(BaseSettings(), *input.BaseSettings, adapt);
    MapSettingsChanged = !BaseSettings().HasSameSettings(OwnSettings());

    Imperial = input.Imperial;
    Spacing = input.Spacing;
    ScanName = input.ScanName;
    InspectionName = input.InspectionName;
    Pictures = input.Pictures;
}

void LineScanData::TakeSegments(const CScanPPInput& input, void (*adapt)(CPulrec&)) {
    MakeBaseSegment();
    if (!input.Segments)
        return;
    const auto place = [&](float position) {
        return std::clamp(position - input.Zero(), 0.0F, ScanLength);
    };
    input.Segments->Visit([&](const Segment& segment) {
        if (!segment.Settings || place(segment.Start) >= place(segment.End))
            return;
        auto settings = std::make_unique<CPulrec>();
        TakeSettings(*settings, *segment.Settings, adapt);
        m_segments.InsertSegment(segment.Id, place(segment.Start), place(segment.End),
                                 std::move(settings));
    });
}
