#include "views/scan/segment_tree.h"

#include <algorithm>
#include <cmath>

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
    const auto holds = [start](const Segment& s) { return s.Start <= start && start <= s.End; };
    Segment* parent = Find(holds);
    segment->Parent = parent ? parent : m_base.get();
    auto& siblings = segment->Parent->Children;
    siblings.push_back(std::move(segment));
    std::ranges::stable_sort(siblings, {}, [](const auto& s) { return std::abs(s->Start); });
    return id;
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
