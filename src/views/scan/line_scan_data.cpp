#include "views/scan/line_scan_data.h"

#include "foundation/persistence.h"
#include "model/two_traces.h"

#include <algorithm>
#include <cmath>

LineScanData::~LineScanData() = default;

bool LineScanData::ClampIndexRange(int& first, int& last) const {
    if (!IsValidIndex(first) && !IsValidIndex(last))
        return false;
    first = std::clamp(first, 0, GetAScanCount() - 1);
    last = std::clamp(last, 0, GetAScanCount() - 1);
    return true;
}

float LineScanData::GetStep() const {
    return GetScanLength() / float(std::max(GetAScanCount(), 1));
}

// --- Settings

void LineScanData::SetRecordedSettings(std::unique_ptr<CPulrec> own) {
    auto base = std::make_unique<CPulrec>();
    base->CopyFrom(*own);
    m_base = base.get();
    SetCurrentSettings(*m_base); // before the former ones are freed
    m_segments.Clear();
    m_columnSettings.clear();
    m_own = std::move(own);
    m_ownedBase = std::move(base);
}

void LineScanData::SetLiveSettings(CPulrec& channel) {
    m_base = &channel;
    SetCurrentSettings(channel);
    m_segments.Clear();
    m_columnSettings.clear();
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
    const bool hasOwn =
        column >= 0 && size_t(column) < m_columnSettings.size() && m_columnSettings[size_t(column)];
    return hasOwn ? *m_columnSettings[size_t(column)] : *m_base;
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

void LineScanData::UpdateBaseSegment() {
    if (m_segments.IsEmpty())
        m_segments.AddSegment(0, GetScanLength(), nullptr);
}

void LineScanData::RebuildSegmentIndex() {
    UpdateBaseSegment();
    const int count = GetAScanCount();
    m_columnSettings.assign(size_t(count), nullptr);
    const auto indexOf = [&](float position) {
        return std::clamp(Mirror(PositionToIndex(position)), 0, count - 1);
    };
    m_segments.Visit([&](const Segment& segment) {
        if (!segment.Settings || count == 0)
            return;
        const int first = indexOf(segment.Start);
        int end = indexOf(segment.End);
        if (end == count - 1)
            end = count; // nothing follows that the last column could belong to
        for (int i = first; i < end; ++i)
            m_columnSettings[size_t(Mirror(i))] = segment.Settings.get();
    });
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
    UpdateBaseSegment();
    if (!PendingSegment->Settings)
        CreatePendingSegmentSettings();
    m_segments.AddSegment(PendingSegment->Start, PendingSegment->End,
                          std::move(PendingSegment->Settings));
    PendingSegment.reset();
    RebuildSegmentIndex();
}

void LineScanData::DeleteSelectedSegment() {
    if (SelectedSegment <= 0)
        return;
    SetCurrentSettings(*m_base);
    m_segments.EraseSegment(std::exchange(SelectedSegment, 0));
    RebuildSegmentIndex();
}

void LineScanData::ClearSegments() {
    SetCurrentSettings(*m_base);
    m_segments.RemoveAllButBase();
    SelectedSegment = -1;
    RebuildSegmentIndex();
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
    RebuildSegmentIndex();
    return result;
}
