#pragma once

#include "model/camera_frames.h"
#include "views/scan/defect_record.h"
#include "views/scan/segment_tree.h"

#include <QPoint>

#include <functional>
#include <optional>

/// A-scans side by side along one line, as data: the settings with which they are evaluated, the
/// segments that have settings of their own, defects, pictures, names. It knows no widget; a view
/// (CCTLT_BaseScan) shows it, a reader makes it. Each kind of scan keeps its A-scans itself.
///
/// Positions are lengths along the scan in its unit; a column is a place in the picture, from 0.
/// The first and last one lie at its ends. A flipped scan shows its positions from right to left.
class LineScanData {
public:
    LineScanData() = default;
    virtual ~LineScanData();
    LineScanData(const LineScanData&) = delete;
    LineScanData& operator=(const LineScanData&) = delete;

    // --- The A-scans
    virtual int GetAScanCount() const = 0;
    /// Null outside the scan.
    virtual const CAScan* GetAScan(int column) const = 0;
    float ScanLength = 0;
    int16_t ScanTime = 0;   ///< seconds of a time-based scan; 0 for one by encoder
    int16_t StartDelay = 0; ///< seconds that the operator had before it
    float IndexToPosition(float column) const;
    /// The nearest column; it may lie outside.
    int PositionToIndex(float position) const { return Mirror(PositionToColumn(position)); }
    /// PositionToIndex of a scan that is never flipped.
    int PositionToColumn(float position) const;
    bool IsFlipped() const { return m_flipped; }
    bool IsValidIndex(int column) const { return column >= 0 && column < GetAScanCount(); }
    /// Takes both to existing columns; false when neither is one.
    bool ClampIndexRange(int& first, int& last) const;
    /// The length that one column covers.
    float GetStep() const;
    /// The distance between two A-scans as they were recorded.
    virtual float GetScale() const { return GetStep(); }
    /// That distance where another view has handed the A-scans over.
    std::optional<float> Spacing;
    /// Positions run from 0 towards negative values.
    virtual bool UsesDepthMerge() const { return false; }

    /// The first column and row that are in sight, kept here by the view.
    QPoint InSight;

    /// The date of the scan. Where another view has handed the A-scans over, also which strip they
    /// are, and from where on it positions count.
    QString ScanName;
    /// What tables, paper and windows call the scan that this file has: with its name, where
    /// another view has handed it over.
    QString NameIn(const QString& file) const;

    // --- Settings
    /// A recorded scan keeps the settings as recorded and never changes them. It is evaluated with
    /// a copy, the base settings, that the operator may edit.
    void SetRecordedSettings(std::unique_ptr<CPulrec> own);
    bool IsRecorded() const { return m_own != nullptr; }
    /// A scan that is being recorded uses the live channel, which outlives it.
    void SetLiveSettings(CPulrec& channel);
    /// As recorded; for a live scan the live channel.
    const CPulrec& OwnSettings() const { return m_own ? *m_own : *m_base; }
    CPulrec& BaseSettings() const { return *m_base; }
    /// Settings of the live channel that may change behind a scan, as they were when it began. Its
    /// file holds them.
    std::vector<CPulrecParam> SettingsAtStart;
    /// Those of the column that was selected last; the base settings at first.
    CPulrec& CurrentSettings() const { return *m_current; }
    /// Those of the innermost segment in which the column lies.
    CPulrec& GetSettingsAt(int column) const;
    void SelectSettingsAt(int column) { SetCurrentSettings(GetSettingsAt(column)); }
    void SetCurrentSettings(CPulrec& settings);
    /// Called with every new current settings, always before the former ones are freed: whoever
    /// shows them (the A-scan views) takes the new ones here.
    std::function<void(CPulrec&)> OnCurrentSettings;
    /// Back to the settings as recorded, without segments.
    virtual void RestoreRecordedSettings();
    /// How the A-scans are formed, in place of what the file says of it; that is saved as it was.
    /// The columns have to be evaluated again.
    void SetLogic(int16_t logic);
    /// In any column.
    bool HasTwoTraces() const;
    /// What was recorded with DAC or TCG may be evaluated with the other one, too.
    void AllowDacTcgSwitch();
    /// The operator changed the settings of the whole scan.
    bool MapSettingsChanged = false;
    /// The standard level needs the same changed settings for the whole scan.
    virtual bool CanUseStandardLevel() const;

    // --- Segments
    const CSegmentTree& Segments() const { return m_segments; }
    int32_t SelectedSegment = -1;
    bool ShowSegments = true;

    /// The segment that the operator is picking.
    struct NewSegment {
        float Start = 0, End = 0;
        std::unique_ptr<CPulrec> Settings;
    };
    std::optional<NewSegment> PendingSegment;
    /// Gives the pending segment a copy of the settings at its start, to be edited.
    CPulrec& CreatePendingSegmentSettings();
    void OrderPendingSegment();
    /// The columns have to be evaluated again.
    void CommitPendingSegment();
    void CancelPendingSegment() { PendingSegment.reset(); }
    void DeleteSelectedSegment();
    void ClearSegments();
    /// For a new scan, once it has its length, and before anything is done with its segments.
    void MakeBaseSegment();

    void SaveSegments(FileWriter& file) const;
    ResultCode LoadSegments(FileReader& file);

    // --- Defects
    DefectMap Defects;
    int32_t SelectedDefect = -1;
    bool ShowDefects = true;
    std::optional<CDefectRecord> PendingDefect; ///< that the operator is drawing
    std::optional<float> DefectLimit;           ///< the depth down to which they were searched
    FoundDefects LastSearch;

    /// A defect for each run of columns with an echo that is no deeper than the limit.
    DefectMap DetectDefects(std::optional<float> limit = {}) const;
    /// In place of all that are listed.
    void AutoDetectDefects(std::optional<float> limit = {});
    /// A defect and those that it overlaps, directly or through others, in the order of places.
    std::vector<int32_t> DefectsThatOverlap(int32_t id) const;
    /// They become one, with the severest status and all channels.
    void MergeDefects(int32_t id);
    void CreatePendingDefect();
    /// Measures the pending defect and adds it; gives its number.
    int32_t CommitPendingDefect();
    void ClearDefects();
    /// The first one there, -1 for none.
    int32_t FindDefectAtColumn(int column) const;
    /// Measures over the defect what this kind of scan shows of it.
    virtual void EvaluateDefect(CDefectRecord&) const {}

    // --- Names and pictures
    bool Imperial = false;  ///< lengths are inches
    QString InspectionName; ///< the name of the encoder
    CameraImages Pictures;
    CameraFrameSet Frames; ///< of the camera, in the channel record

protected:
    /// Takes what every kind has of a hand-over. Its settings are taken for good, changed by
    /// `adapt` as this kind needs them: what changes later is only evaluated.
    void TakeInput(const struct CScanPPInput& input, void (*adapt)(CPulrec& settings));
    /// The hand-over's segments, once the scan has its length.
    void TakeSegments(const CScanPPInput& input, void (*adapt)(CPulrec& settings));

    /// The depth that a search compares with its limit, and that a defect is listed with; negative
    /// without an echo. Only some kinds of scan are searched.
    virtual float DefectDepthAt(int /*column*/, std::optional<float> /*limit*/) const { return -1; }
    /// New defects are split where the reflector crosses this depth.
    virtual std::optional<float> GetDefectThreshold() const { return {}; }

    /// From the place in the order of recording to the column, and back.
    int Mirror(int index) const { return m_flipped ? GetAScanCount() - 1 - index : index; }
    bool m_flipped = false;

private:
    void SplitLastDefect(DefectMap& defects, float threshold) const;

    std::unique_ptr<CPulrec> m_own, m_ownedBase;
    CPulrec* m_base = nullptr;
    CPulrec* m_current = nullptr;
    CSegmentTree m_segments;
};
