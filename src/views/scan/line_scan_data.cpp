#include "views/scan/line_scan_data.h"

#include "foundation/persistence.h"
#include "foundation/round.h"
#include "model/two_traces.h"

#include <algorithm>
#include <cmath>
#include <numeric>

LineScanData::~LineScanData() = default;

bool LineScanData::ClampIndexRange(int& first, int& last) const {
    if (!IsValidIndex(first) && !IsValidIndex(last))
        return false;
    first = std::clamp(first, 0, GetAScanCount() - 1);
    last = std::clamp(last, 0, GetAScanCount() - 1);
    return true;
}

QString LineScanData::NameIn(const QString& file) const {
    return Spacing && !ScanName.isEmpty() ? file + QStringLiteral(" - ") + ScanName : file;
}

float LineScanData::IndexToPosition(float column) const {
    const auto last = float(GetAScanCount() - 1);
    return last > 0 ? float(double(m_flipped ? last - column : column) * ScanLength / last) : 0;
}

int LineScanData::PositionToColumn(float position) const {
    if (!(ScanLength > 0))
        return 0;
    // Far outside is as good as just outside, and leaves room to calculate with columns.
    const int count = GetAScanCount();
    return std::clamp(RoundToInt(double(count - 1) * position / ScanLength), -count, 2 * count);
}

float LineScanData::GetStep() const {
    return ScanLength / float(std::max(GetAScanCount(), 1));
}

// --- Settings

void LineScanData::SetRecordedSettings(std::unique_ptr<CPulrec> own) {
    auto base = std::make_unique<CPulrec>();
    base->CopyFrom(*own);
    m_base = base.get();
    SetCurrentSettings(*m_base); // before the former ones are freed
    m_segments.Clear();
    m_own = std::move(own);
    m_ownedBase = std::move(base);
}

void LineScanData::SetLiveSettings(CPulrec& channel) {
    m_base = &channel;
    SetCurrentSettings(channel);
    m_segments.Clear();
    m_own.reset();
    m_ownedBase.reset();
}

void LineScanData::SetCurrentSettings(CPulrec& settings) {
    if (m_current == &settings)
        return;
    m_current = &settings;
    if (OnCurrentSettings)
        OnCurrentSettings(settings);
}

CPulrec& LineScanData::GetSettingsAt(int column) const {
    if (!IsValidIndex(column))
        return *m_base;
    // Half-way to the next one. Behind the last one lies nothing that it could belong to.
    const int place = std::min(Mirror(column), GetAScanCount() - 2);
    const float middle = std::midpoint(IndexToPosition(float(Mirror(place))),
                                       IndexToPosition(float(Mirror(place + 1))));
    const Segment* segment = m_segments.FindSegmentAt(middle);
    return segment && segment->Settings ? *segment->Settings : *m_base;
}

void LineScanData::RestoreRecordedSettings() {
    if (!MapSettingsChanged)
        return;
    MapSettingsChanged = false;
    ClearSegments();
    if (m_own)
        m_base->CopyFrom(*m_own);
    AllowDacTcgSwitch();
}

void LineScanData::SetLogic(int16_t logic) {
    for (CPulrec* settings : {m_own.get(), m_base})
        settings->AScanLogic = logic;
    m_segments.SetLogic(logic);
}

bool LineScanData::HasTwoTraces() const {
    for (int column = 0; column < GetAScanCount(); ++column)
        if (const CAScan* scan = GetAScan(column); scan && ::HasTwoTraces(scan->Traces()))
            return true;
    return false;
}

void LineScanData::AllowDacTcgSwitch() {
    m_base->AllowDacTcgSwitch();
    m_segments.Visit([](const Segment& segment) {
        if (segment.Settings)
            segment.Settings->AllowDacTcgSwitch();
    });
}

bool LineScanData::CanUseStandardLevel() const {
    return m_current->CanUseStandardLevel() && !m_segments.HasUserSegments() &&
           (!IsRecorded() || MapSettingsChanged);
}

// --- Segments

void LineScanData::MakeBaseSegment() {
    if (m_segments.IsEmpty())
        m_segments.AddSegment(0, ScanLength, nullptr);
}

CPulrec& LineScanData::CreatePendingSegmentSettings() {
    const Segment* around = m_segments.FindSegmentAt(std::abs(PendingSegment->Start));
    PendingSegment->Settings = std::make_unique<CPulrec>();
    PendingSegment->Settings->CopyFrom(around && around->Settings ? *around->Settings : *m_base);
    return *PendingSegment->Settings;
}

void LineScanData::OrderPendingSegment() {
    if (PendingSegment->Start > PendingSegment->End)
        std::swap(PendingSegment->Start, PendingSegment->End);
}

void LineScanData::CommitPendingSegment() {
    if (!PendingSegment)
        return;
    OrderPendingSegment();
    if (!PendingSegment->Settings)
        CreatePendingSegmentSettings();
    m_segments.AddSegment(PendingSegment->Start, PendingSegment->End,
                          std::move(PendingSegment->Settings));
    PendingSegment.reset();
}

void LineScanData::DeleteSelectedSegment() {
    if (SelectedSegment <= 0)
        return;
    SetCurrentSettings(*m_base);
    m_segments.EraseSegment(std::exchange(SelectedSegment, 0));
}

void LineScanData::ClearSegments() {
    SetCurrentSettings(*m_base);
    m_segments.RemoveAllButBase();
    SelectedSegment = -1;
}

void LineScanData::SaveSegments(FileWriter& file) const {
    const ObjectSizeFrame frame(file);
    m_segments.Write(file);
    file.Write(int32_t(ShowSegments));
}

ResultCode LineScanData::LoadSegments(FileReader& file) {
    const ObjectSizeFrame frame(file);
    SetCurrentSettings(*m_base);
    const ResultCode result = m_segments.Read(file);
    if (!IsRead(result))
        return result;
    ShowSegments = file.Read<int32_t>() != 0;
    return result;
}
