#pragma once

#include "model/camera_frames.h"
#include "tools/color_representation.h"
#include "views/scan/defect_record.h"
#include "views/strips/strip.h"
#include "views/strips/strip_geometry.h"

/// The colours of all strips of a chart.
struct StripColoring {
    CColorRepresentation Colors = {}; ///< of the map strips, with the number of their palette
    bool TofdThermal = false;         ///< what TOFD strips get when their settings are applied
    bool NormalizeToDac = false;

    /// Whether the strip shows its echoes relative to the DAC curve.
    bool IsOverDac(const Strip& strip) const;
};

/// A defect or a segment of a strip, or neither.
struct StripMark {
    int32_t Defect = -1, Segment = -1;
    bool operator==(const StripMark&) const = default;
};

/// What could not be read of a damaged file.
struct StripsDamage {
    /// For each strip, the first column that is not whole.
    std::vector<std::optional<int>> BrokenAt;
    bool Pictures = false;               ///< there are none left
    bool Evaluation = false;             ///< markers, defects or segments are missing
    std::set<size_t> SettingsAsRecorded; ///< the strips that have lost their own settings
    bool RecordedSettings = false;       ///< are lost: the later ones stand in for them

    /// Nothing that was recorded could be read.
    bool IsTotal() const;
};

/// Several strips along one scan, with all that a file holds of them. It knows no widget.
struct StripInspection {
    static constexpr int MaxLength(bool imperial) { return imperial ? 800 : 20000; }
    /// For the length of a column that comes from a file.
    static constexpr bool IsPossibleStep(float step) { return step >= 0.01F && step <= 100; }

    // --- The scan. Whoever makes one sets the first three, then calls the two functions.
    bool Imperial = false;
    float Step = 1; ///< the length of a column
    ChannelsSettingsManager Channels;
    /// Of a multi-A-scan: the only channel that records. The others are views of its A-scans.
    std::unique_ptr<CPulrec> Wide;
    /// The three parameters anew, at their defaults, for the step and the channels' offsets.
    void DefineScanParams();
    /// That a length needs: the last one may reach beyond its end.
    int ColumnsOf(float length) const;
    /// An empty strip for each active channel. Views have their columns in common.
    void CreateStrips();
    /// For views: they become windows on these columns.
    void SetWideColumns(const std::shared_ptr<StripColumns>& columns);

    CPulrecParam ScanLength, ScanTime, TimeOut;
    std::vector<Strip> Strips;
    bool TimeBased = true;
    QString EncoderName;
    float DistancePerCount = 0;
    int64_t InspectionTime = 0; ///< seconds since 1970
    QString InspectionDate;
    void SetInspectionDateNow();
    CameraImages Pictures;
    StripsDamage Damage;

    /// Of a horizontal view of this length, at the start of the scan and not flipped. It has a slot
    /// for every column of every strip.
    StripGeometry Geometry(int viewLength) const;

    // --- How it is shown
    StripColoring Coloring;
    std::optional<bool> Vertical; ///< a multi-A-scan's own; the others follow the preference
    bool Flip = false;            ///< while it is horizontal
    /// All strips have the same cursor, and are measured together. The choice waits while only one
    /// is in sight.
    bool AlignMarkers = false;
    bool AlignsMarkers() const;
    int ActiveStrip = 0;
    int FirstSlot = 0; ///< in sight
    /// The numbers of the strips that are not hidden.
    std::vector<int> VisibleStrips() const;
    /// Not those of an FDB scan: they are one probe's echoes and their spectra.
    bool NamesItsStrips() const;
    void SetTofdThermal(bool on);
    /// If markers are aligned, all strips take the cursor of the first visible one, and those that
    /// have no measurement also that.
    void SyncStripCursors();
    /// What a live screen remembers from one scan to the next.
    void LoadViewSettings(const CRegistry& key);
    void SaveViewSettings(CRegistry& key) const;

    // --- The settings as they were recorded
    ChannelsSettingsManager AsLoaded;
    /// Copies the channels, unless there are such settings already.
    void KeepAsLoadedSettings();
    /// Null where there are none.
    const CPulrec* AsLoadedSettings(const Strip& strip) const;
    /// How the A-scans are formed, in place of what the file says of it; that is saved as it was.
    void SetLogic(int16_t logic);
    /// In any column of any strip.
    bool HasTwoTraces() const;

    // --- Defects
    DefectMap Defects;
    bool ShowDefects = true;
    int32_t SelectedDefect = -1;
    /// A defect for each run of columns with an echo in gate A, on the map and PE strips that are
    /// not hidden. Runs of several strips at the same place are one.
    DefectMap DetectDefects() const;
    FoundDefects LastSearch;
    /// Those that decide now what is found.
    QStringList SearchSettings() const;
    /// In place of all that are listed.
    void AutoDetectDefects();
    DefectMap DefectsInFile; ///< as it was read or written last
    /// What the window's end would lose: not what a search has found.
    const DefectMap& DefectsToKeep() const {
        return LastSearch.Are(Defects) ? DefectsInFile : Defects;
    }
    /// Of the defects and segments that the strip shows over a column, the innermost; of two that
    /// overlap, the one that begins later.
    StripMark FindMarkAt(const Strip& strip, int column) const;
};

/// What the operator has to know of an inspection from a damaged file; empty when it is whole.
QString DescribeDamage(const StripInspection& inspection);
