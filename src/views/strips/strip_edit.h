#pragma once

#include "views/strips/strip_inspection.h"

/// What the dialog of one strip shows, and what the operator changed there last.
struct StripEditRecord {
    enum Change {
        NoChange = 0,
        Visibility = 0x01,
        Level = 0x02,
        Restore = 0x08,
        TypeChange = 0x10,
        SegmentMarks = 0x80,
    };
    /// With which the dialog ends, beside IDOK.
    enum Result {
        ShowInstrument = 3,
        EditSettings = 5,
        AddSegment = 6,
        DeleteSegment = 7,
        ShowSegmentInstrument = 8,
    };

    bool Hidden = false;
    bool StandardLevel = false;
    StripType Type = StripType::Map;
    int StripIndex = 0;
    int Channel = 1;
    Change Changed = NoChange;
    bool ShowSegments = true;

    bool TypeChangeAllowed = true, SegmentsAllowed = true, HidingAllowed = true;
    bool HideLocked = false; ///< it is the only strip that is shown
    bool StandardLevelLocked = false;
};

/// With everything allowed.
StripEditRecord MakeStripEditRecord(const StripInspection& inspection, int strip);
/// Carries out the record's change. Restore takes the segments away: the caller asks first.
void ApplyStripEdit(StripInspection& inspection, const StripEditRecord& record);

/// The whole strip gets these settings, and loses its segments.
void SetStripSettings(Strip& strip, const CPulrec& settings);
/// After any change of a strip's settings or segments.
void ReprocessStrip(Strip& strip);
