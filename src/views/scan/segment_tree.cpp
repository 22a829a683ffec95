#include "views/scan/segment_tree.h"

#include "model/channel/channel_fields.h"

#include <algorithm>
#include <numeric>

int Segment::Level() const {
    return Parent ? Parent->Level() + 1 : 0;
}

// --- Growing

int32_t CSegmentTree::AddSegment(float start, float end, std::unique_ptr<CPulrec> settings) {
    return InsertSegment(IsEmpty() ? 0 : m_lastId + 1, start, end, std::move(settings));
}

int32_t CSegmentTree::InsertSegment(int32_t id, float start, float end,
                                    std::unique_ptr<CPulrec> settings) {
    auto segment = std::make_unique<Segment>(id, start, end, std::move(settings));
    if (IsEmpty()) {
        m_lastId = id;
        m_base = std::move(segment);
        return id;
    }
    m_lastId = std::max(m_lastId, id);
    // In files, ends may lie a rounding outside the segment that it was picked in.
    const float middle = std::midpoint(start, end);
    Segment* parent = Find([=](const Segment& s) { return s.Start <= middle && middle <= s.End; });
    segment->Parent = parent ? parent : m_base.get();
    auto& siblings = segment->Parent->Children;
    siblings.push_back(std::move(segment));
    std::ranges::stable_sort(siblings, {}, [](const auto& s) { return s->Start; });
    return id;
}

void CSegmentTree::SetBase(float start, float end) {
    if (IsEmpty())
        AddSegment(start, end, nullptr);
    m_base->Start = start;
    m_base->End = end;
}

// --- Finding

/// Those inside a segment come before it, so that the innermost is found.
static Segment* FindInside(Segment& segment, const std::function<bool(const Segment&)>& matches) {
    for (const auto& child : segment.Children)
        if (Segment* found = FindInside(*child, matches))
            return found;
    return matches(segment) ? &segment : nullptr;
}

Segment* CSegmentTree::Find(const std::function<bool(const Segment&)>& matches) const {
    return m_base ? FindInside(*m_base, matches) : nullptr;
}

const Segment* CSegmentTree::FindSegmentAt(float position) const {
    return Find([position](const Segment& s) { return s.Start <= position && position <= s.End; });
}

const Segment* CSegmentTree::FindSegmentById(int32_t id) const {
    return Find([id](const Segment& s) { return s.Id == id; });
}

int32_t CSegmentTree::FindIdAt(float position) const {
    const Segment* segment = FindSegmentAt(position);
    return segment ? segment->Id : -1;
}

float CSegmentTree::GetLowerBound(float position) const {
    const Segment* around = FindSegmentAt(position);
    if (!around)
        return position;
    float bound = around->Start;
    for (const auto& child : around->Children)
        if (child->End < position)
            bound = child->End;
    return bound;
}

float CSegmentTree::GetUpperBound(float position) const {
    const Segment* around = FindSegmentAt(position);
    if (!around)
        return position;
    const auto next = std::ranges::find_if(
        around->Children, [position](const auto& child) { return child->Start > position; });
    return next == around->Children.end() ? around->End : (*next)->Start;
}

int CSegmentTree::GetDepthAt(float position) const {
    const Segment* segment = FindSegmentAt(position);
    return segment ? 1 + segment->Level() : 1;
}

static void VisitAll(const Segment& segment, const std::function<void(const Segment&)>& visit) {
    visit(segment);
    for (const auto& child : segment.Children)
        VisitAll(*child, visit);
}

void CSegmentTree::Visit(const std::function<void(const Segment&)>& visit) const {
    if (m_base)
        VisitAll(*m_base, visit);
}

void CSegmentTree::SetLogic(int16_t logic) const {
    Visit([logic](const Segment& segment) {
        if (segment.Settings)
            segment.Settings->AScanLogic = logic;
    });
}

int CSegmentTree::GetCount() const {
    int count = 0;
    Visit([&count](const Segment&) { ++count; });
    return count;
}

// --- Shrinking

void CSegmentTree::EraseSegment(int32_t id) {
    const Segment* segment = FindSegmentById(id);
    if (!segment || !segment->Parent)
        return;
    std::erase_if(segment->Parent->Children, [&](const auto& s) { return s.get() == segment; });
    if (m_base->Children.empty())
        m_lastId = 0;
}

void CSegmentTree::RemoveAllButBase() {
    if (!m_base)
        return;
    m_base->Children.clear();
    m_lastId = 0;
}

void CSegmentTree::Clear() {
    m_base.reset();
    m_lastId = -1;
}

// --- In files

void CSegmentTree::Write(FileWriter& file) const {
    file.Write(int32_t(GetCount()));
    Visit([&file](const Segment& segment) {
        file.Write(segment.Id);
        file.Write(segment.Start);
        file.Write(segment.End);
        if (segment.Settings)
            segment.Settings->WriteRecord(file, {});
    });
}

ResultCode CSegmentTree::Read(FileReader& file) {
    const auto count = file.Read<int32_t>();
    constexpr int mostSegments = 1000; // each is picked by hand
    file.CheckCount(count, 12);
    if (count > mostSegments)
        throw FormatSizeManagerException("More segments than anybody picks");
    ResultCode result = ResultCode::Ok;
    Clear();
    for (int i = 0; i < count; ++i) {
        const auto id = file.Read<int32_t>();
        const auto start = ReadNumber(file), end = ReadNumber(file);
        if (id < 0 || id == INT32_MAX || (id == 0) != (i == 0))
            throw FormatSizeManagerException("A segment without a place");
        std::unique_ptr<CPulrec> settings;
        if (i > 0) {
            settings = std::make_unique<CPulrec>();
            settings->Recorded = true;
            const ResultCode read = settings->ReadRecord(file, {});
            if (read == ResultCode::NewerVersion)
                result = read;
            else if (read != ResultCode::Ok)
                return read;
            settings->LeaveFreeze();
        }
        InsertSegment(id, start, end, std::move(settings));
    }
    return result;
}
