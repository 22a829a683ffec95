#include "views/cscan/cscan_data.h"

#include "foundation/date_text.h"
#include "foundation/exceptions.h"
#include "foundation/value_texts.h"
#include "model/echo_curve.h"
#include "model/missing_surface.h"
#include "views/cscan/cscan_evaluator.h"

#include <QDateTime>

#include <algorithm>

namespace {

std::unique_ptr<CPulrec> OwnCopy(const CPulrec& channel) {
    auto copy = std::make_unique<CPulrec>();
    copy->CopyFrom(channel);
    return copy;
}

CScanGrid GridOrThrow(const CXYEncoderSettings& setup, const CPulrec& channel, int samples) {
    const auto grid = MakeCScanGrid(setup, channel, CScanGate::Of(channel), samples);
    if (!grid)
        throw ResultException(ResultCode::Damaged);
    return *grid;
}

} // namespace

CScanData::CScanData(const CXYEncoderSettings& setup, const CPulrec& channel,
                     const CColorRepresentation& colors)
    : CScanData(setup, OwnCopy(channel), channel.ShownSamples(), 0) {
    Colors = colors;
    Date = DateTimeText(QDateTime::currentDateTime());
    ClearVolume();
}

CScanData::CScanData(const CXYEncoderSettings& setup, std::unique_ptr<CPulrec> channel, int samples,
                     size_t records)
    : Normalized(NormalizesToDac(setup)), RecordedGate(CScanGate::Of(*channel)),
      RecordedGain(channel->GetParamFloat(Param::Gain)),
      ExtraTOFAccuracy(channel->ExtraTOFAccuracy), AScanLogic(channel->AScanLogic), m_setup(setup),
      m_channel(std::move(channel)), m_nextGrid(GridOrThrow(setup, *m_channel, samples)),
      m_samples(samples), m_volume(ReserveOrThrow(records)),
      m_records(std::make_shared<CScanRecordMap>(m_nextGrid, samples, records)) {
    const DisplayWindow window = m_channel->GetPieceWindow();
    m_sampleStep = window.Range * UnitFactor() / (samples - 1);
    m_firstDepth = UnitFactor() * window.PathOfTime(window.Delay);
}

CScanData::~CScanData() = default;

bool CScanData::Reserve(const CScanGrid& grid, size_t records) {
    const double recordBytes = 4.0 * m_samples + sizeof(CScanRecord);
    if (!m_memory.Reserve(
            {double(grid.CellCount()), double(grid.Slices), double(records) * recordBytes}))
        return false;
    m_reservedRecords = records;
    return true;
}

const CScanGrid& CScanData::ReserveOrThrow(size_t records) {
    if (!Reserve(m_nextGrid, records))
        throw ResultException(ResultCode::OutOfMemory);
    return m_nextGrid;
}

// --- Questions

QString CScanData::UnitText() const {
    return LengthUnitText(InInches());
}

bool CScanData::IsCurved() const {
    const auto* setup = std::get_if<CXYScanSettings>(&m_setup);
    return setup && setup->IsCurvatureDiameterOn;
}

int CScanData::ShownCut() const {
    ColorTable colors = ScanColorTable(Colors, ShownColorMode());
    return ApplyFilterCut(colors, ChosenCut());
}

bool CScanData::HasDepthWindow() const {
    const CScanDepthWindow whole = WholeDepth(), window = DepthWindow();
    return !IsFloorMap() &&
           (std::abs(window.Start - whole.Start) > 0.01 || std::abs(window.End - whole.End) > 0.01);
}

float CScanData::SliceDepth() const {
    const CScanDepthWindow whole = WholeDepth();
    return std::clamp(View.Section.Depth, whole.Start, whole.End);
}

float CScanData::GainChange() const {
    const float gain = m_channel->GetParamFloat(Param::Gain);
    return gain == RecordedGain ? 0 : gain;
}

std::optional<double> CScanData::Distance(CScanCell cell) const {
    const uint16_t sample = m_volume.FirstEcho(cell);
    return sample < CScanVolume::NoEcho ? std::optional(DepthOfSample(sample)) : std::nullopt;
}

std::optional<size_t> CScanData::RecordOf(CScanCell cell) const {
    if (IsFloorMap() || !Grid().Contains(cell))
        return {};
    // A last cell may have its record one past the grid.
    const int lastRow = cell.Row + (cell.Row == Grid().Rows - 1);
    const int lastColumn = cell.Column + (cell.Column == Grid().Columns - 1);
    for (int column = cell.Column; column <= lastColumn; ++column)
        for (int row = cell.Row; row <= lastRow; ++row)
            if (const auto number = m_records->Find({column, row}))
                return number;
    return {};
}

std::optional<CAScan> CScanData::AScanAt(CScanCell cell) const {
    const auto number = RecordOf(cell);
    if (!number)
        return {};
    const TraceRecord traces = m_records->Traces()[*number];
    CAScan scan(m_samples);
    scan.SetData(traces.First, traces.Second);
    scan.SurfaceMissing = IsLeftOut(*number);
    m_channel->EvaluateGates(scan);
    return scan;
}

std::optional<CAScan> CScanData::MarkedAScan() const {
    return View.Mark ? AScanAt(Grid().CellAt(*View.Mark)) : std::nullopt;
}

// --- Changes

void CScanData::SetGain(float gain) {
    m_channel->SetParamValue(Param::Gain, gain);
    m_channel->OnGainChanged();
}

ResultCode CScanData::SetGate(const CScanGate& gate) {
    const auto set = [this](const CScanGate& to) {
        m_channel->SetParamValue(Param::aStart, to.Start);
        m_channel->SetParamValue(Param::aWidth, to.Width);
        m_channel->SetParamValue(Param::aThreshold, float(to.Threshold));
        m_channel->UpdateGates(CPulrec::BitGateA);
    };
    if (!MakeCScanGrid(m_setup, *m_channel, gate, m_samples))
        return ResultCode::Damaged;
    const CScanGate before = CScanGate::Of(*m_channel);
    set(gate); // the channel has limits of its own
    const auto grid = MakeCScanGrid(m_setup, *m_channel, CScanGate::Of(*m_channel), m_samples);
    if (!grid || !Reserve(*grid, m_reservedRecords)) {
        set(before);
        return grid ? ResultCode::OutOfMemory : ResultCode::Damaged;
    }
    m_nextGrid = *grid;
    return ResultCode::Ok;
}

void CScanData::ClearVolume() {
    if (m_nextGrid != Grid())
        m_volume = CScanVolume(m_nextGrid);
    m_volume.Clear();
    if (IsFloorMap()) {
        m_layers.Highest.assign(Grid().CellCount(), 0);
        m_layers.Amplitudes.assign(HasDac() ? Grid().CellCount() : 0, LevelNotDrawn);
    }
    m_evaluator = std::make_unique<CScanEvaluator>(*this, m_volume, m_layers);
}

void CScanData::Project(size_t number) {
    const TraceRecord traces = m_records->Traces()[number];
    if (const CAScan* scan = m_evaluator->AScans().Evaluate(traces))
        m_evaluator->Put((*m_records)[number], traces, *scan);
}

void CScanData::RebuildFromRecords(JobContext& context) {
    constexpr size_t ProgressStep = 4096;
    ClearVolume();
    std::atomic<size_t> done = 0;
    const CScanRecordMap& records = *m_records;
    m_evaluator->AScans().EvaluateAll(records.Traces(), [&](size_t number, const CAScan& scan) {
        if (!IsLeftOut(number))
            m_evaluator->Put(records[number], records.Traces()[number], scan);
        if (number % ProgressStep == 0)
            context.SetProgress(double(done.fetch_add(ProgressStep)) / double(records.Count()));
    });
    context.SetProgress(1);
}

void CScanData::ReadRecords(const std::function<void(TraceStore&, const PutRecord&)>& fill) {
    ClearVolume();
    fill(m_records->Traces(), [this](size_t number, const CScanRecord& place) {
        m_records->SetPlace(number, place);
        Project(number);
    });
    m_records->IndexAll();
    LeaveOutMissingSurfaces();
}

void CScanData::LeaveOutMissingSurfaces() {
    if (!RecordedGain)
        return;
    const std::unique_ptr<CPulrec> recorded = OwnCopy(*m_channel);
    recorded->SetParamValue(Param::Gain, *RecordedGain);
    const TraceStore& traces = m_records->Traces();
    m_leftOut = FindMissingSurfaces(*recorded, m_records->Count(),
                                    [&](size_t number) { return traces[number]; });
    if (std::ranges::find(m_leftOut, true) == m_leftOut.end())
        return;
    JobContext context;
    RebuildFromRecords(context);
}

void CScanData::TakeSurface(const CPulrec& channel) {
    if (!m_records->Count() && ::TakeSurface(*m_channel, channel))
        m_evaluator = std::make_unique<CScanEvaluator>(*this, m_volume, m_layers);
}

CScanData::Added CScanData::AddRecord(const CScanRecord& place, const TraceRecord& traces) {
    constexpr size_t ReservedAtOnce = 1024;
    const CScanCell cell{place.Row, place.Column};
    if (traces.SampleCount() != m_samples || traces.Second.size() != traces.First.size() ||
        !Grid().Contains(IsFloorMap() ? CScanCell{place.Row, 0} : cell))
        return Added::Unfit;

    const auto known = m_records->Find(place);
    if (!known && m_records->Count() >= m_reservedRecords &&
        !Reserve(m_nextGrid, m_records->Count() + ReservedAtOnce))
        return Added::NoMemory;
    const size_t number = known ? *known : m_records->Add(place);
    const CAScan* merged = m_evaluator->AScans().MergePeak(m_records->Traces(), number, traces);
    const auto put = [&] { return m_evaluator->Put(place, m_records->Traces()[number], *merged); };
    const bool changes = known && !IsFloorMap() // its peaks may move; a floor map's only grow
                             ? m_volume.Replace(cell, std::cref(put))
                             : put();
    return changes || !known ? Added::Yes : Added::Unseen;
}
