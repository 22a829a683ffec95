#include "ascan/ascan_presenter.h"

#include "ascan/ascan_colors.h"
#include "foundation/round.h"
#include "model/ascan_evaluator.h"
#include "model/channel/echo_point.h"
#include "model/echo_curve.h"
#include "model/template_data.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>
#include <span>

static std::vector<float> Transformed(std::span<const float> points, auto function) {
    std::vector<float> result(points.size());
    std::ranges::transform(points, result.begin(), function);
    return result;
}

CAScanPresenter::CAScanPresenter(AScanDrawing& drawing, CPulrec* channel)
    : m_drawing(drawing), m_channel(channel) {}

DisplayMode CAScanPresenter::GetDisplayMode() const {
    return Overrides.Fixed & PP_FIX_DISPLAY ? Overrides.DisplayMode : m_channel->GetDisplayMode();
}

void CAScanPresenter::UpdateAll() {
    if (m_channel) {
        m_drawing.DisplayMode = GetDisplayMode();
        m_drawing.Extended = m_channel->IsExtendedView();
        UpdateGates();
        UpdateTemplates();
    }
    UpdateColors();
}

void CAScanPresenter::UpdateColors() {
    const int scheme = FixedScheme.value_or(CurrentAScanScheme());
    m_drawing.Background = AScanColor(scheme, AScanBackground);
    m_drawing.Grid = AScanColor(scheme, AScanGrid);
    m_drawing.TraceColor = AScanColor(scheme, AScanTrace);
    m_drawing.Fill = QColor();
    const bool rf = m_drawing.DisplayMode == DisplayMode::RF; // all curves are the DAC curve there
    Curve(AScanDrawing::DacCurve).Color = Qt::red;
    for (int i = 0; i < 3; ++i) {
        Curve(AScanDrawing::Curve1 + i).Color =
            rf ? QColor(Qt::red) : AScanColor(scheme, AScanCurve + i);
        m_drawing.Gates[size_t(i)].Color = AScanColor(scheme, AScanGate + i);
    }
    if (FewColors) {
        m_drawing.Grid = m_drawing.TraceColor;
        m_drawing.Gates[AScanDrawing::GateA].Color = m_drawing.TraceColor;
        m_drawing.Gates[AScanDrawing::GateB].Color = AScanColor(scheme, AScanCurve);
        m_drawing.Gates[AScanDrawing::GateIE].Color = AScanColor(scheme, AScanCurve + 2);
    }
    if (!m_channel || !m_channel->TemplateData)
        return;
    const std::vector<CSingleTemplateData>& entries = m_channel->TemplateData->Entries;
    for (size_t i = 0; i < std::min(entries.size(), CTemplateData::MaxEntries); ++i)
        Curve(AScanDrawing::Template1 + int(i)).Color = AScanColor(scheme, entries[i].ColorIndex);
}

// --- Curves

void CAScanPresenter::ShowOffsetCurves(bool first, bool second, bool third) {
    Curve(AScanDrawing::Curve1).Visible = first;
    Curve(AScanDrawing::Curve2).Visible = second;
    Curve(AScanDrawing::Curve3).Visible = third;
}

void CAScanPresenter::UpdateCurves() {
    if (!m_channel)
        return;
    const CPulrec& channel = *m_channel;
    const auto& tables = channel.Curves.DacTable;
    if (channel.DgsPanelOpen) {
        for (size_t i = 0; i < tables.size(); ++i)
            m_drawing.Curves[i].Points.assign(tables[i].begin(), tables[i].end());
        return ShowOffsetCurves(!channel.DgsApplied, !channel.DgsApplied, false);
    }

    const DisplayMode display = GetDisplayMode();
    const DacMode mode = channel.GetDacMode();
    const bool hasPoints = channel.GetParamInt(Param::DACPoints) > 1;
    ASCAN_CURVE& dac = Curve(AScanDrawing::DacCurve);
    dac.Visible = mode == DacMode::Curve       ? hasPoints || display == DisplayMode::RF
                  : mode == DacMode::Recording ? hasPoints
                                               : mode == DacMode::Dgs;
    const bool isShown = dac.Visible || channel.DgsApplied;
    // As the echoes, the curve is raised where a gate has a gain of its own, and by the standard
    // level. The logarithmic display shows the samples themselves, without any gain.
    const bool isLogarithmic = display == DisplayMode::Logarithmic;
    dac.Points = EchoCurve(channel).Heights(CurveWidth, isLogarithmic ? 0 : m_lift);
    switch (display) {
    case DisplayMode::RF:
        // Above the zero line and, as the second curve, mirrored below it.
        Curve(AScanDrawing::Curve2).Points =
            Transformed(dac.Points, [](float v) { return 0.5F - 0.5F * v; });
        dac.Points = Transformed(dac.Points, [](float v) { return 0.5F + 0.5F * v; });
        Curve(AScanDrawing::Curve1).Points = dac.Points;
        return ShowOffsetCurves(isShown, isShown, false);
    case DisplayMode::Logarithmic:
        dac.Points = Transformed(dac.Points, [gain = channel.GetParamFloat(Param::Gain)](float v) {
            return float(LogarithmicLevel(std::abs(v) * 100, gain) / 199);
        });
        return ShowOffsetCurves(false, false, false);
    case DisplayMode::Spectrum:
        dac.Visible = false;
        return ShowOffsetCurves(false, false, false);
    default:
        UpdateOffsetCurves();
        ShowOffsetCurves(isShown, isShown, isShown);
    }
}

void CAScanPresenter::UpdateOffsetCurves() {
    if (!m_channel || m_channel->DgsPanelOpen || GetDisplayMode() == DisplayMode::RF)
        return;
    const DacMode mode = m_channel->GetDacMode();
    const bool apart = RatesAgainstCurve(mode);
    const Param distances[] = {Param::Curve1, Param::Curve2, Param::Curve3};
    for (int i = 0; i < 3; ++i)
        PlaceOffsetCurve(AScanDrawing::Curve1 + i,
                         apart ? m_channel->GetParamInt(distances[i]) : 0);
}

void CAScanPresenter::PlaceOffsetCurve(int curve, int db) {
    const double factor = std::pow(10.0, db / 20.0);
    Curve(curve).Points = Transformed(Curve(AScanDrawing::DacCurve).Points,
                                      [factor](float v) { return float(v * factor); });
}

// --- Gates

void CAScanPresenter::UpdateGates(int gates) {
    if (!m_channel)
        return;
    const CPulrec& channel = *m_channel;
    const DisplayMode display = GetDisplayMode();
    const bool canShow = display != DisplayMode::Spectrum && display != DisplayMode::Logarithmic;
    const auto update = [&](int bit, AScanDrawing::GateId id, const GateRecord& record) {
        if (!(gates & bit) || m_drawing.HeldGate == id)
            return;
        ASCAN_GATE& gate = m_drawing.Gates[id];
        gate.Visible = canShow && record.On;
        gate.Start = record.Start;
        gate.Width = record.Width;
        gate.Level = GateLevelOf(record.Threshold, display);
    };
    update(CPulrec::BitGateA, AScanDrawing::GateA, channel.GateA());
    update(CPulrec::BitGateB, AScanDrawing::GateB, channel.GateB());
    GateRecord echoGate = channel.IEGate();
    echoGate.On |= channel.IEGateDisplayed;
    update(CPulrec::BitGateIE, AScanDrawing::GateIE, echoGate);
    UpdateCurves();
}

// --- Templates

void CAScanPresenter::UpdateTemplates() {
    const CTemplateData* templates = m_channel ? m_channel->TemplateData.get() : nullptr;
    for (size_t i = 0; i < CTemplateData::MaxEntries; ++i) {
        ASCAN_CURVE& curve = m_drawing.Curves[AScanDrawing::Template1 + i];
        const bool isThere = templates && i < templates->Entries.size();
        curve.Points = isThere ? TemplatePoints(templates->Entries[i]) : std::vector<float>();
        curve.Visible = isThere && templates->Entries[i].Visible;
    }
}

/// The part of a spectrum that the display shows; nothing when there is none.
static std::span<const int16_t> ShownPart(std::span<const int16_t> spectrum,
                                          const CPulrec& channel) {
    const std::optional<SpectrumBand> band = channel.GetFFTBandIndices();
    if (!band || band->First < 0 || band->First >= band->Last || band->Last > int(spectrum.size()))
        return {};
    return spectrum.subspan(size_t(band->First), size_t(band->Last - band->First));
}

/// Where the operator looks at another stretch for a moment, points that were taken in the display
/// that was set keep their places. Beyond them lies the zero line.
static std::vector<float> AtTheirPlaces(std::span<const float> points, const CPulrec& channel,
                                        float zeroLine) {
    const DisplayWindow shown = channel.GetDisplayWindow();
    const DisplayWindow own{.Delay = channel.At(Param::DisplayDelay).WithoutPeek(),
                            .Range = channel.At(Param::Range).WithoutPeek(),
                            .Velocity = shown.Velocity};
    const int last = int(points.size()) - 1;
    const auto indexAt = [&](int column) {
        return RoundToInt(own.FractionAt(shown.TimeAt(double(column) / last)) * last);
    };
    const auto height = [zeroLine](float point) { return std::abs(point - zeroLine); };
    std::vector<float> placed(points.size(), zeroLine);
    for (int column = 0; column <= last && last > 0; ++column) {
        const int from = indexAt(column), to = std::max(indexAt(column + 1), from + 1);
        if (from >= 0 && to <= last + 1)
            placed[size_t(column)] = *std::ranges::max_element(
                points.subspan(size_t(from), size_t(to - from)), {}, height);
    }
    return placed;
}

std::vector<float> CAScanPresenter::TemplatePoints(const CSingleTemplateData& entry) const {
    const float lift = entry.Style * 0.5F / 100; // half percents
    const DisplayMode display = GetDisplayMode();
    std::vector<float> points;
    if (display == DisplayMode::Spectrum) {
        const std::vector<int16_t> spectrum = entry.Spectrum(*m_channel);
        for (const int16_t amplitude : ShownPart(spectrum, *m_channel))
            points.push_back(amplitude / 199.0F + lift);
    } else {
        CAScan scan(int(entry.Trace1.size()));
        scan.SetData(entry.Trace1, entry.Trace2);
        CAScanEvaluator(*m_channel, m_channel->TemplateData->SampleScale())
            .Process(scan, Overrides);
        const bool rf = display == DisplayMode::RF;
        for (const float ordinate :
             AtTheirPlaces(scan.Display(), *m_channel, rf ? MiddleOrdinate : 0))
            points.push_back((rf ? (ordinate - 255.5F) / 512 : ordinate / 511.5F) + lift);
    }
    return points;
}

// --- The trace

void CAScanPresenter::ApplyOverrides(CAScan& scan) const {
    CAScanProcParams params = scan.GetProcParams();
    bool differs = false;
    const auto fix = [&](ProcFix bit, auto member) {
        if (!(Overrides.Fixed & bit) ||
            ((params.Fixed & bit) && params.*member == Overrides.*member))
            return;
        params.*member = Overrides.*member;
        params.Fixed |= bit;
        differs = true;
    };
    fix(PP_FIX_GAIN, &CAScanProcParams::Gain);
    fix(PP_FIX_DISPLAY, &CAScanProcParams::DisplayMode);
    fix(PP_FIX_REJECT, &CAScanProcParams::Reject);
    fix(PP_FIX_LOGIC, &CAScanProcParams::Logic);
    fix(PP_FIX_TCG, &CAScanProcParams::TcgOn);
    if ((params.Fixed ^ Overrides.Fixed) & PP_NO_STANDARD_LEVEL) {
        params.Fixed ^= PP_NO_STANDARD_LEVEL;
        differs = true;
    }
    if (differs)
        scan.SetProcParams(params);
}

bool CAScanPresenter::ShowAScan(CAScan& scan) {
    if (!m_channel || !scan.HasSamples())
        return false;
    ApplyOverrides(scan);
    if (!m_channel->EvaluateGates(scan))
        return false;
    if (const float lift = EchoCurve(*m_channel).LiftOf(scan); lift != std::exchange(m_lift, lift))
        UpdateCurves();
    m_drawing.DisplayMode = GetDisplayMode();
    if (!(Overrides.Fixed & PP_NO_STANDARD_LEVEL))
        m_drawing.GainText = QString::number(scan.GetProcParams().Gain, 'f', 1) + " dB";
    m_spectrum.clear();
    if (GetDisplayMode() == DisplayMode::Spectrum)
        ShowSpectrum(scan);
    else
        m_drawing.Trace.assign(scan.Display().begin(), scan.Display().end());
    PlacePeak(scan, scan.GateA, m_drawing.Peaks[0]);
    PlacePeak(scan, scan.GateB, m_drawing.Peaks[1]);
    return true;
}

void CAScanPresenter::ShowSpectrum(const CAScan& scan) {
    constexpr float Height = 190; // of the 199 that fill the screen
    m_spectrum = m_channel->ComputeSpectrum(scan, Height);
    const auto shown = ShownPart(m_spectrum, *m_channel);
    m_drawing.Trace.assign(shown.begin(), shown.end());
}

/// The top of the echo that is read. A flank is that of the first one, which others may exceed.
static EchoPointValues TopOfEcho(const CAScanGateResult& gate, MeasuringMode mode) {
    const bool readsFlank = gate.SelectedPos >= 0 && gate.SelectedPos == gate.FlankPos;
    return At(gate, readsFlank && gate.FirstPeakPos >= 0 ? EchoPoint::FirstPeak
                                                         : MeasuringPoint(mode, true));
}

void CAScanPresenter::PlacePeak(const CAScan& scan, const CAScanGateResult& gate,
                                ASCAN_MARKER& mark) const {
    const DisplayMode display = GetDisplayMode();
    const EchoPointValues echo = TopOfEcho(gate, m_channel->GetMeasMode());
    mark.Visible = PeakMarks && !FixedScheme && IsLinearTrace(display) && gate.Active &&
                   echo.Pos >= 0 && echo.Amp != 0;
    if (!mark.Visible)
        return;
    // A sample is drawn in the middle of its share of the width.
    const int samples = scan.SampleCount();
    mark.X = (echo.Pos * float(samples - 1) + 0.5F) / float(samples);
    mark.Y = display == DisplayMode::RF ? (1 - echo.Amp) / 2 : 1 - echo.Amp;
}

// --- The range

void CAScanPresenter::SetExtendedView(bool on) {
    // It takes another A-scan, and that would end the freeze for a mere look.
    if (m_channel && m_channel->Freeze == FreezeMode::Live)
        m_channel->SetExtendedView(on);
    UpdateAll();
}
