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

/// All TOFD strips look alike, or their phases couldn't be compared.
static void ChangeStripType(const StripInspection& inspection, Strip& strip, StripType type) {
    if (type == strip.Type() || type == StripType::Fft)
        return;
    const auto like = std::ranges::find(inspection.Strips, type, &Strip::Type);
    if (type == StripType::Tofd && like != inspection.Strips.end())
        strip.Tofd = like->Tofd;
    strip.Entry().StripType = int(type);
}

static void RestoreStripSettings(const StripInspection& inspection, Strip& strip) {
    strip.ClearSegments();
    strip.SettingsEdited = false;
    if (const CPulrec* recorded = inspection.AsLoadedSettings(strip))
        strip.Settings().CopyFrom(*recorded);
    ReprocessStrip(strip);
}

void ApplyStripEdit(StripInspection& inspection, const StripEditRecord& record) {
    Strip& strip = inspection.Strips[size_t(record.StripIndex)];
    switch (record.Changed) {
    case StripEditRecord::TypeChange:
        return ChangeStripType(inspection, strip, record.Type);
    case StripEditRecord::Visibility:
        inspection.SyncStripCursors(); // this one may come back
        strip.Hidden =
            record.Hidden && inspection.VisibleStrips() != std::vector{record.StripIndex};
        break;
    case StripEditRecord::Restore:
        return RestoreStripSettings(inspection, strip);
    case StripEditRecord::Level:
        strip.Settings().EnableStandardLevel(record.StandardLevel);
        return ReprocessStrip(strip);
    case StripEditRecord::SegmentMarks:
        strip.ShowSegments = record.ShowSegments;
        break;
    case StripEditRecord::NoChange:
        break;
    }
}

void SetStripSettings(Strip& strip, const CPulrec& settings) {
    strip.ClearSegments();
    strip.Settings().CopyFrom(settings);
    strip.SettingsEdited = true;
    ReprocessStrip(strip);
}

void ReprocessStrip(Strip& strip) {
    strip.Settings().LeaveFreeze();
    strip.Settings().ApplyParamChanges();
    strip.FitWindow();
}
