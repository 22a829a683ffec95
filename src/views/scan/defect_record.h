#pragma once

#include "foundation/file_writer.h"

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

enum class DefectStatus : int32_t { Note = 0, Ignore = 1, Reject = 2 };
inline constexpr DefectStatus DefectStatuses[] = {DefectStatus::Note, DefectStatus::Ignore,
                                                  DefectStatus::Reject};
/// In the operator's language.
QString StatusText(DefectStatus status);
/// What is ignored counts less than what was only noted.
DefectStatus SeverestOf(DefectStatus a, DefectStatus b);

/// A stretch of a scan that detection or the operator marked, and what was measured over it.
/// Lengths are in the scan's unit.
struct CDefectRecord {
    int32_t Id = 0;
    float Start = 0, End = 0; ///< along the scan; Start is never behind End
    DefectStatus Status = DefectStatus::Note;
    uint32_t ChannelMask = 1; ///< bit n-1 for channel n

    static constexpr float Unmeasured = -1;
    /// The smallest remaining thickness, or the depth of the reflector; Unmeasured without an echo.
    float Depth = 0;
    float PeakAmplitude = 0, MeanAmplitude = 0; ///< percent of screen height
    float PeakVA = 0, MeanVA = 0;               ///< dB relative to gate A's threshold
    float PeakDeltaVC = 0, MeanDeltaVC = 0;     ///< dB over the DAC curve
    float SurfaceStart = 0, SurfaceEnd = 0;     ///< projected along the probe angle
    float Factor = 0.5F;
};

/// Whether the operator would see no change; what was measured doesn't count.
bool DefectEntriesEqual(const CDefectRecord& a, const CDefectRecord& b);

/// In which a place along a scan is moved: from the finest, times ten and times five in turn, up to
/// one that crosses a screen of the scan.
std::vector<float> PositionSteps(float finest, bool imperial);

/// The defects of one scan by their numbers. A record stays in its place while it is in the map.
using DefectMap = std::map<int32_t, CDefectRecord>;
bool DefectEntriesEqual(const DefectMap& a, const DefectMap& b);

/// What the last search of a scan has found. What a list still has of it would be found again; the
/// rest is the operator's own, and so is all of a list from a file.
struct FoundDefects {
    std::optional<DefectMap> Defects; ///< none before the first search
    /// With which it was made; none where a file has its defects, but doesn't tell them.
    std::optional<QStringList> Settings = QStringList();

    /// What a table and a report say of them.
    QStringList SettingsTexts() const;

    /// Just these.
    bool Are(const DefectMap& list) const { return Defects && DefectEntriesEqual(*Defects, list); }
    bool Hold(const CDefectRecord& defect) const;
};

/// Null without a map, or without that number in it.
CDefectRecord* FindDefect(DefectMap* defects, int32_t id);
/// One more than the largest number in this map.
int32_t NextDefectId(const DefectMap& defects);
/// Numbers the record and adds it.
CDefectRecord& AddDefect(DefectMap& defects, CDefectRecord record);

/// The short form of a record in files: what was measured is measured again.
void WriteDefectRecord(FileWriter& file, const CDefectRecord& record);
CDefectRecord ReadDefectRecord(FileReader& file);
/// The count and the records. A number that is taken keeps its record.
void WriteDefects(FileWriter& file, const DefectMap& defects);
void ReadDefects(FileReader& file, DefectMap& defects);
/// The defects as a block of its own.
void SaveDefectMap(FileWriter& file, const DefectMap& defects);
void LoadDefectMap(FileReader& file, DefectMap& defects);
