#pragma once

#include "model/channel/pulrec.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

/// A stretch of the scan with channel settings of its own, and the segments inside it.
struct Segment {
    int32_t Id = 0;
    float Start = 0, End = 0;          ///< in the scan's unit
    std::unique_ptr<CPulrec> Settings; ///< null for the base segment, which has the scan's own
    Segment* Parent = nullptr;
    std::vector<std::unique_ptr<Segment>> Children = {}; ///< by their start

    /// How deep it lies in the base segment, which itself has level 0.
    int Level() const;
};

/// The segments of one scan. The first is the base segment, number 0: the whole scan; all others
/// lie inside it. Positions may be negative; scans that run towards negative ones use their
/// absolute values here.
class CSegmentTree {
public:
    /// Gives the new segment's number.
    int32_t AddSegment(float start, float end, std::unique_ptr<CPulrec> settings);
    /// Puts it into the innermost segment that holds it. The caller sees to it that it fits there.
    int32_t InsertSegment(int32_t id, float start, float end, std::unique_ptr<CPulrec> settings);

    /// The innermost one; null outside the scan.
    const Segment* FindSegmentAt(float position) const;
    const Segment* FindSegmentById(int32_t id) const;
    int32_t FindIdAt(float position) const; ///< -1 for none
    /// How far a new segment that holds this position can reach without touching another.
    float GetLowerBound(float position) const;
    float GetUpperBound(float position) const;
    /// 1 + the level of the innermost segment; 1 outside the scan.
    int GetDepthAt(float position) const;
    /// Segments lie three levels deep at most.
    bool MayNestAt(float position) const { return GetDepthAt(position) <= 3; }

    bool IsEmpty() const { return !m_base; }
    int GetCount() const; ///< with the base segment
    bool HasUserSegments() const { return GetCount() > 1; }
    const Segment* Base() const { return m_base.get(); }
    /// Each segment before those inside it.
    void Visit(const std::function<void(const Segment&)>& visit) const;

    /// With all inside it. The base segment stays.
    void EraseSegment(int32_t id);
    void RemoveAllButBase();
    void Clear();
    /// Tells all settings how the A-scans of the recording are formed.
    void SetLogic(int16_t logic) const;
    /// Makes the base segment, or gives it these ends.
    void SetBase(float start, float end);

    void Write(FileWriter& file) const;
    /// In place of those that there are. Gives the result of their settings; throws for damage.
    ResultCode Read(FileReader& file);

private:
    Segment* Find(const std::function<bool(const Segment&)>& matches) const;

    std::unique_ptr<Segment> m_base;
    int32_t m_lastId = -1;
};
