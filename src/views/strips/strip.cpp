#include "views/strips/strip.h"

#include "foundation/language.h"
#include "foundation/parallel.h"
#include "foundation/round.h"
#include "model/multi_ascan.h"

#include <algorithm>

void TofdStripLook::SetContrast(Contrast contrast) {
    DisplayChoice = contrast;
    Upper = contrast == Soft ? 1022 : contrast == Sharp ? 638 : 766;
    Lower = contrast == Soft ? 0 : contrast == Sharp ? 383 : 256;
}

Strip::Strip(CChannelSettingsEntry& entry, float step, const CPulrec* wide)
    : Columns(std::make_shared<StripColumns>(entry.Settings->GetTOFAccuracy() != 0)),
      m_entry(&entry), m_wide(wide), m_step(step), m_origin(entry.Offset) {}

QString StripName(const Strip& strip) {
    return QStringLiteral("%1 %2").arg(LangText(Text::ChannelLabel)).arg(strip.Entry().Channel);
}

// --- Columns

SampleWindow Strip::Window() const {
    const int all = Columns->SampleCount();
    return m_wide ? CutWindow(m_wide->GetDisplayWindow(), all, Settings().GetDisplayWindow())
                  : SampleWindow{0, all};
}

TraceRecord Strip::Traces(int column) const {
    thread_local WindowCutter cutter;
    return m_wide ? cutter.Cut(Columns->Traces(column), Window()) : Columns->Traces(column);
}

CAScan Strip::GetAScan(int column) const {
    const TraceRecord traces = Traces(column);
    CAScan scan(traces.SampleCount());
    if (traces.HasSamples())
        scan.SetData(traces.First, traces.Second, traces.FirstTimes, traces.SecondTimes);
    return scan;
}

float Strip::PositionOf(int column) const {
    return float(double(m_origin) + (double(m_lead) + column) * m_step);
}

int Strip::ColumnAt(float position) const {
    constexpr double Far = 1e8; // beyond every scan, and no trouble to add to
    return RoundToInt(std::clamp((double(position) - m_origin) / m_step, -Far, Far)) - m_lead;
}

void Strip::SetOrigin(float origin) {
    m_origin = origin;
    m_lead = RoundToInt((double(m_entry->Offset) - origin) / m_step);
}

// --- Evaluation

CPulrec& Strip::GetSampleSettings(int column) const {
    const Segment* segment = Segments.FindSegmentAt(MiddleOf(column));
    return segment && segment->Settings ? *segment->Settings : Settings();
}

void Strip::ForEachRun(ColumnRange range,
                       const std::function<void(ColumnRange, const CPulrec&)>& take) const {
    const int last = std::min(range.End, Count());
    const bool hasSegments = Segments.HasUserSegments();
    for (int first = std::max(range.First, 0), end = first; first < last; first = end) {
        const CPulrec& settings = GetSampleSettings(first);
        end = hasSegments ? first + 1 : last;
        while (end < last && &GetSampleSettings(end) == &settings)
            ++end;
        take({first, end}, settings);
    }
}

std::vector<ColumnResult> Strip::Evaluate(ColumnRange range) const {
    std::vector<ColumnResult> results(size_t(std::max(range.Count(), 0)));
    ForEachRun(range, [&](ColumnRange run, const CPulrec& settings) {
        const ColumnGate gate(settings);
        ParallelFor(size_t(run.Count()), [&](size_t i) {
            const int column = run.First + int(i);
            results[size_t(column - range.First)] = gate.Measure(Traces(column));
        });
    });
    return results;
}

void Strip::FitWindow() {
    if (!m_wide)
        return;
    CPulrec& settings = Settings();
    KeepWindowInside(settings, *m_wide);
    for (const Param param : {Param::DisplayDelay, Param::Range}) // a segment cannot move it
        settings.At(param).Enable(false);
    if (const int own = SampleCount(); own > 0 && settings.ShownSamples() != own)
        settings.CurrentAScan().Resize(own);
    settings.RebuildDacTable();
}

// --- Segments

void Strip::UpdateBaseSegment() {
    Segments.SetBase(PositionOf(0), PositionOf(Count()));
}

int32_t Strip::AddSegment(float start, float end, std::unique_ptr<CPulrec> settings) {
    UpdateBaseSegment();
    return Segments.AddSegment(std::min(start, end), std::max(start, end), std::move(settings));
}

void Strip::RemoveSegment(int32_t id) {
    Segments.EraseSegment(id);
    SelectedSegment = -1;
}

void Strip::ClearSegments() {
    Segments.RemoveAllButBase();
    SelectedSegment = -1;
}
