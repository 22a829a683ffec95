#include "views/scan/scan_data.h"

#include "foundation/persistence.h"
#include "model/channel/channel_fields.h"

#include <algorithm>
#include <cmath>

ScanData::~ScanData() = default;

bool ScanData::ClampIndexRange(int& first, int& last) const {
    if (!IsValidIndex(first) && !IsValidIndex(last))
        return false;
    first = std::clamp(first, 0, GetAScanCount() - 1);
    last = std::clamp(last, 0, GetAScanCount() - 1);
    return true;
}

float ScanData::GetStep() const {
    return GetScanLength() / float(std::max(GetAScanCount(), 1));
}

// --- Settings

void ScanData::SetRecordedSettings(std::unique_ptr<CPulrec> own) {
    auto base = std::make_unique<CPulrec>();
    base->CopyFrom(*own);
    m_base = base.get();
    SetCurrentSettings(*m_base); // before the former ones are freed
    m_segments.Clear();
    m_columnSettings.clear();
    m_own = std::move(own);
    m_ownedBase = std::move(base);
}

void ScanData::SetLiveSettings(CPulrec& channel) {
    m_base = &channel;
    SetCurrentSettings(channel);
    m_segments.Clear();
    m_columnSettings.clear();
    m_own.reset();
    m_ownedBase.reset();
}

void ScanData::SetCurrentSettings(CPulrec& settings) {
    if (m_current == &settings)
        return;
    m_current = &settings;
    if (OnCurrentSettings)
        OnCurrentSettings(settings);
}

CPulrec& ScanData::GetSettingsAt(int column) const {
    const bool hasOwn =
        column >= 0 && size_t(column) < m_columnSettings.size() && m_columnSettings[size_t(column)];
    return hasOwn ? *m_columnSettings[size_t(column)] : *m_base;
}

void ScanData::RestoreRecordedSettings() {
    if (!MapSettingsChanged)
        return;
    MapSettingsChanged = false;
    ClearSegments();
    if (m_own)
        m_base->CopyFrom(*m_own);
    AllowDacTcgSwitch();
}

void ScanData::AllowDacTcgSwitch() {
    m_base->AllowDacTcgSwitch();
    m_segments.Visit([](const Segment& segment) {
        if (segment.Settings)
            segment.Settings->AllowDacTcgSwitch();
    });
}

bool ScanData::CanUseStandardLevel() const {
    return m_current->CanUseStandardLevel() && !m_segments.HasUserSegments() &&
           (!IsRecorded() || MapSettingsChanged);
}

// --- Segments

void ScanData::UpdateBaseSegment() {
    if (m_segments.IsEmpty())
        m_segments.AddSegment(0, GetScanLength(), nullptr);
}

void ScanData::RebuildSegmentIndex() {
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

CPulrec& ScanData::CreatePendingSegmentSettings() {
    const Segment* around = m_segments.FindSegmentAt(std::abs(PendingSegment->Start));
    PendingSegment->Settings = std::make_unique<CPulrec>();
    PendingSegment->Settings->CopyFrom(around && around->Settings ? *around->Settings : *m_base);
    return *PendingSegment->Settings;
}

void ScanData::OrderPendingSegment() {
    if (PendingSegment->Start > PendingSegment->End)
        std::swap(PendingSegment->Start, PendingSegment->End);
}

void ScanData::CommitPendingSegment() {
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

void ScanData::DeleteSelectedSegment() {
    if (SelectedSegment <= 0)
        return;
    SetCurrentSettings(*m_base);
    m_segments.EraseSegment(std::exchange(SelectedSegment, 0));
    RebuildSegmentIndex();
}

void ScanData::ClearSegments() {
    SetCurrentSettings(*m_base);
    m_segments.RemoveAllButBase();
    SelectedSegment = -1;
    RebuildSegmentIndex();
}

void ScanData::SaveSegments(FileWriter& file) const {
    const ObjectSizeFrame frame(file);
    file.Write(int32_t(m_segments.GetCount()));
    m_segments.Visit([&file](const Segment& segment) {
        file.Write(segment.Id);
        file.Write(segment.Start);
        file.Write(segment.End);
        if (segment.Settings)
            segment.Settings->WriteRecord(file, {});
    });
    file.Write(int32_t(ShowSegments));
}

ResultCode ScanData::LoadSegments(FileReader& file) {
    const ObjectSizeFrame frame(file);
    const auto count = file.Read<int32_t>();
    constexpr int mostSegments = 1000; // each is picked by hand
    file.CheckCount(count, 12);
    if (count > mostSegments)
        throw FormatSizeManagerException("More segments than anybody picks");
    ResultCode result = ResultCode::Ok;
    SetCurrentSettings(*m_base);
    m_segments.Clear();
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
        m_segments.InsertSegment(id, start, end, std::move(settings));
    }
    ShowSegments = file.Read<int32_t>() != 0;
    RebuildSegmentIndex();
    return result;
}
