#include "views/strips/strip_edit.h"

StripEditRecord MakeStripEditRecord(const StripInspection& inspection, int index) {
    const Strip& strip = inspection.Strips[size_t(index)];
    const bool levelPossible = strip.Settings().CanUseStandardLevel();
    return {.Hidden = strip.Hidden,
            .StandardLevel = strip.Settings().HasStandardLevel(),
            .Type = strip.Type(),
            .StripIndex = index,
            .Channel = strip.Entry().Channel,
            .ShowSegments = strip.ShowSegments,
            .HideLocked = inspection.VisibleStrips() == std::vector{index},
            .StandardLevelLocked = !levelPossible || strip.Segments.HasUserSegments()};
}

static void ChangeStripType(const StripInspection& inspection, Strip& strip, StripType type) {
    if (type == strip.Type() || type == StripType::Fft)
        return;
    strip.Entry().StripType = int(type);
    strip.Tofd = {.Thermal = inspection.Coloring.TofdThermal};
}

static void RestoreStripSettings(const StripInspection& inspection, Strip& strip) {
    strip.ClearSegments();
    strip.SettingsEdited = false;
    if (const CPulrec* recorded = inspection.AsLoadedSettings(strip))
        strip.Settings().CopyFrom(*recorded);
    ReprocessStrip(inspection, strip);
}

void ApplyStripEdit(StripInspection& inspection, const StripEditRecord& record) {
    Strip& strip = inspection.Strips[size_t(record.StripIndex)];
    switch (record.Changed) {
    case StripEditRecord::TypeChange:
        return ChangeStripType(inspection, strip, record.Type);
    case StripEditRecord::Visibility:
        strip.Hidden =
            record.Hidden && inspection.VisibleStrips() != std::vector{record.StripIndex};
        break;
    case StripEditRecord::Restore:
        return RestoreStripSettings(inspection, strip);
    case StripEditRecord::Level:
        strip.Settings().EnableStandardLevel(record.StandardLevel);
        return ReprocessStrip(inspection, strip);
    case StripEditRecord::SegmentMarks:
        strip.ShowSegments = record.ShowSegments;
        break;
    case StripEditRecord::NoChange:
        break;
    }
}

void SetStripSettings(StripInspection& inspection, Strip& strip, const CPulrec& settings) {
    strip.ClearSegments();
    strip.Settings().CopyFrom(settings);
    strip.SettingsEdited = true;
    ReprocessStrip(inspection, strip);
}

void ReprocessStrip(const StripInspection& inspection, Strip& strip) {
    strip.Settings().LeaveFreeze();
    strip.Settings().ApplyParamChanges();
    strip.ApplySettings();
    strip.Tofd.Thermal = inspection.Coloring.TofdThermal;
}
