#include "views/bscan/bscan_data.h"

#include "foundation/date_text.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "model/ascan_evaluator.h"
#include "model/echo_path.h"
#include "model/missing_surface.h"

#include <QDate>

#include <algorithm>
#include <limits>

// --- The set-up

BScanScale GetBScanScale(float length, bool imperial) {
    struct Row {
        int UpTo;
        int AxisSpan, TickStep;
        double ColumnsPerUnit;
    };
    constexpr int AnyLength = std::numeric_limits<int>::max();
    static constexpr Row Inches[] = {
        {200, 40, 4, 15}, {400, 80, 8, 7.5}, {AnyLength, 160, 16, 3.75}};
    static constexpr Row Millimetres[] = {
        {5000, 1000, 100, 0.6}, {10000, 2000, 200, 0.3}, {AnyLength, 4000, 400, 0.15}};

    const int rounded = RoundToInt(length);
    if (rounded <= (imperial ? 40 : 1000)) {
        const int tick = imperial ? (rounded < 21 ? 2 : 4) : (rounded < 501 ? 25 : 100);
        return {rounded, tick, BScanData::ImageWidth};
    }
    const Row& row = *std::ranges::find_if(imperial ? Inches : Millimetres,
                                           [rounded](const Row& r) { return rounded <= r.UpTo; });
    return {row.AxisSpan, row.TickStep,
            std::max(RoundToInt(rounded * row.ColumnsPerUnit), BScanData::ImageWidth)};
}

BScanData::BScanData() {
    ScanName = DateText(QDate::currentDate());
    ResetCursors();
}

BScanData::~BScanData() = default;

bool BScanData::IsAllowed(const ScanSetup& setup) {
    const int longest =
        setup.ScanTime > 0 ? (setup.Imperial ? 40 : 1000) : MaxLength(setup.Imperial);
    return setup.Length > 0 && setup.ScanTime >= 0 && RoundToInt(setup.Length) <= longest;
}

bool BScanData::BeginScan(const ScanSetup& setup, CPulrec& liveChannel) {
    if (!IsAllowed(setup))
        return false;
    SetLiveSettings(liveChannel);
    ScanName = DateText(QDate::currentDate());
    Imperial = setup.Imperial;
    ScanLength = setup.Length;
    ScanTime = setup.ScanTime;
    Spacing.reset();
    Scale = GetBScanScale(ScanLength, Imperial);
    m_columns.clear();
    SetColumnCount(Scale.ColumnCount);
    std::ranges::fill(m_depths, NeverFilled);
    m_states.assign(m_depths.size(), ColumnState::Empty);
    m_flipped = false;
    ResetCursors();
    ClearDefects();
    MakeBaseSegment();
    return true;
}

QString BScanData::GetScanTypeName() const {
    return ScanTime != 0 ? LangText(Text::BScanByTime) : LangText(Text::BScanByEncoder);
}

void BScanData::SetColumnCount(int count) {
    m_columns.resize(size_t(count));
    for (ObjectPool::Handle& column : m_columns)
        if (!column)
            column = AScanPool().Take();
    m_depths.assign(size_t(count), 0);
}

// --- Columns

const CAScan* BScanData::GetAScan(int column) const {
    return IsValidIndex(column) ? m_columns[size_t(column)].get() : nullptr;
}

void BScanData::ToggleFlip() {
    std::ranges::reverse(m_columns);
    std::ranges::reverse(m_depths);
    m_flipped = !m_flipped;
    for (const Cursor column : {LengthFirst, LengthSecond, SelectedColumn})
        if (int32_t& cursor = Cursors[column]; cursor >= 0)
            cursor = GetAScanCount() - 1 - cursor;
}

int BScanData::RecordedCount() const {
    const int handedOver = Spacing ? RoundToInt(ScanLength / *Spacing + 1) : 0;
    return std::max(handedOver, GetAScanCount());
}

void BScanData::LeaveOutMissingSurfaces() {
    const std::vector<bool> missing =
        FindMissingSurfaces(OwnSettings(), m_columns.size(),
                            [this](size_t column) { return m_columns[column]->Traces(); });
    for (size_t column = 0; column < missing.size(); ++column)
        if (missing[column]) {
            m_columns[column]->SurfaceMissing = true;
            m_depths[column] = NeverFilled;
        }
}

void BScanData::ReevaluateColumns() {
    std::vector<CAScan*> scans(m_columns.size());
    std::ranges::transform(m_columns, scans.begin(), &ObjectPool::Handle::get);
    for (CAScan* scan : scans)
        scan->Invalidate();
    // Neighbours mostly share their settings, which are collected once for all of them.
    for (size_t first = 0; first < scans.size();) {
        const CPulrec& settings = GetSettingsAt(int(first));
        size_t end = first + 1;
        while (end < scans.size() && &GetSettingsAt(int(end)) == &settings)
            ++end;
        CAScanEvaluator(settings).EvaluateAll(std::span(scans).subspan(first, end - first));
        const EchoPath path(settings);
        for (; first < end; ++first)
            if (m_depths[first] != NeverFilled)
                m_depths[first] = path(*scans[first]);
    }
    // The same row of another gate's picture is another depth.
    const std::pair gate(GateStart(), GateWidth());
    if (std::exchange(m_shownGate, gate).value_or(gate) != gate)
        Cursors[DepthFirst] = Cursors[DepthSecond] = -1;
}

float BScanData::DefectDepthAt(int column, std::optional<float> limit) const {
    const float depth = GetDepth(column);
    if (!limit || depth <= *limit)
        return depth;
    // The highest echo is often the back wall, behind the one that makes this a defect.
    const float first = EchoPath(GetSettingsAt(column)).To(EchoPoint::FirstPeak, *GetAScan(column));
    return first >= 0 && first <= *limit ? first : depth;
}

void BScanData::EvaluateDefect(CDefectRecord& defect) const {
    const int start = Mirror(PositionToIndex(defect.Start));
    int end = Mirror(PositionToIndex(defect.End));
    if (end == GetAScanCount() - 1) // no column begins behind it
        ++end;
    end = std::max(end, start + 1); // both ends can lie in one column
    defect.Depth = CDefectRecord::Unmeasured;
    for (int i = std::max(start, 0); i < std::min(end, GetAScanCount()); ++i) {
        const float depth = DefectDepthAt(Mirror(i), DefectLimit);
        if (depth >= 0 && (defect.Depth < 0 || depth < defect.Depth))
            defect.Depth = depth;
    }
}
