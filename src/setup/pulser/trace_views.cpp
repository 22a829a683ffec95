#include "setup/pulser/trace_views.h"

#include "foundation/language.h"
#include "setup/pulser/pulser_layout.h"
#include "ui/zoom.h"
#include "ui/zoom_label.h"

namespace {

constexpr int PulserScaleHeight = 8; ///< below the plot, which has 200 rows in the design

/// A view paints at once after each change; while this lives, it paints once after all of them.
class PaintOnce {
public:
    explicit PaintOnce(QWidget& view) : m_view(view) { view.setUpdatesEnabled(false); }
    ~PaintOnce() { m_view.setUpdatesEnabled(true); }

private:
    QWidget& m_view;
};

/// Makes the view show the trace in another way than the channel does, with no curves and at most
/// gate A.
void ShowSecondTrace(CCTL_AScanZ8M1& view, ReferenceView kind) {
    const PaintOnce paint(view);
    const bool standard = kind == ReferenceView::StandardLevel;
    CAScanProcParams& overrides = view.Presenter.Overrides;
    overrides.Fixed = standard ? 0 : PP_FIX_DISPLAY | PP_NO_STANDARD_LEVEL;
    overrides.DisplayMode = kind == ReferenceView::RF ? DisplayMode::RF : DisplayMode::Logarithmic;
    view.GainShown = standard;
    view.UpdateAll();
    view.RefreshFromPulrec(); // another gain draws the curves anew
    for (ASCAN_CURVE& curve : view.Drawing.Curves)
        curve.Visible = false;
    for (size_t i = 0; i < view.Drawing.Gates.size(); ++i)
        view.Drawing.Gates[i].Visible &= standard && i == AScanDrawing::GateA;
}

void SetUpSecondView(CCTL_AScanZ8M1& view, CPulrec& channel) {
    view.GateDrag = view.StateShown = view.ExtendOnDoubleClick = false;
    view.EmptyText = Text::NoAScanHere;
    view.AttachPulrec(&channel);
}

} // namespace

TraceViews::TraceViews(CBaseDialog& screen, CPulrec& channel, ScreenState& state)
    : m_screen(screen), m_channel(channel), m_state(state) {
    const auto add = [&](QWidget& control, int id, const QRect& place) {
        screen.AddControl(&control, id);
        control.setGeometry(place);
    };
    add(m_main, 1022, PulserLayout::AScan);
    add(m_markings, 1188, PulserLayout::Markings);
    add(m_reference, 1100, PulserLayout::Reference);
    add(m_fftMenu, 1049,
        {PulserLayout::PageMenu.topLeft(), QSize(CFFTMenu::Width, CFFTMenu::Height)});

    m_main.EmptyText = Text::NoAScanHere;
    m_main.ShownWithoutTrace = state.TemplateFile;
    m_main.Presenter.PeakMarks = true;
    m_main.Presenter.Overrides.Fixed = PP_NO_STANDARD_LEVEL;
    m_main.AttachPulrec(&channel);
    m_main.AttachFftMenu(&m_fftMenu);
    connect(&m_main, &CCTL_AScanZ8M1::DoubleClicked, this, &TraceViews::DoubleClicked);
    m_markings.SetChannel(&channel);
    m_markings.SetScaleHeight(PulserScaleHeight);
    SetUpSecondView(m_reference, channel);
    if (state.TemplateFile)
        m_fftMenu.DisableButtons();
    LoadMarkers();
}

void TraceViews::Refresh() {
    m_fftMenu.setVisible(m_channel.GetDisplayMode() == DisplayMode::Spectrum);
    m_markings.update();
    RefreshMain();
    RefreshReference();
}

void TraceViews::RefreshMain() {
    const PaintOnce paint(m_main);
    const bool live = m_state.IsLive();
    m_main.setEnabled(!m_channel.DgsPanelOpen);
    m_main.GateDrag = m_state.Popup != CParamPopup::Kind::InterfaceEcho;
    // Looking around ends a freeze, and a mere touch must not.
    m_main.DelayDrag = live && m_channel.Freeze == FreezeMode::Live &&
                       m_channel.GetDisplayMode() != DisplayMode::Spectrum;
    m_main.ExtendOnDoubleClick = live && !m_state.FullScreen && !m_channel.GateView.ShowsGate();
    m_main.UpdateAll();
    m_main.ShowZoomLabel(m_state.FullScreen && IsLinearTrace(m_channel.GetDisplayMode()));
    if (m_channel.DgsPanelOpen)
        m_main.Drawing.Curves[AScanDrawing::DacCurve].Visible = m_state.Dgs != DgsStage::Editing;
    ShowMainTrace();
}

void TraceViews::RefreshReference() {
    const ReferenceView view = ReferenceViewOf(m_channel, m_state);
    m_reference.setVisible(view != ReferenceView::Hidden);
    if (view != ReferenceView::Hidden)
        ShowSecondTrace(m_reference, view);
    if (m_floating)
        ShowSecondTrace(m_floating->AScan, ReferenceView::RF);
}

void TraceViews::ShowAScan() {
    {
        const PaintOnce paint(m_main);
        ShowMainTrace();
    }
    RefreshReference();
}

void TraceViews::ShowMainTrace() {
    if (m_state.TemplateFile) // it has its curves, and no A-scan of its own
        m_main.ClearTrace();
    else
        m_main.RefreshFromPulrec();
    ShowLargeReadouts();
}

void TraceViews::ShowLargeReadouts() {
    CZoomLabel* label = m_main.ZoomLabel();
    if (!label)
        return;
    label->ValueText = m_channel.FormatReadout(m_channel.CurrentAScan()).value_or(Readout()).Text;
    label->SetTitle(m_channel.At(Param::MeasValue).GetValueText());
    label->SetReadouts(m_channel.ReadoutTexts());
}

void TraceViews::Place() {
    const bool whole = m_state.FullScreen;
    m_main.setGeometry(whole ? m_screen.rect() : ZoomedPlace(m_main, PulserLayout::AScan));
    m_main.SetPlotHeight(whole ? 0 : m_main.height() - 2 - PulserScaleHeight);
}

void TraceViews::SetFullScreen(bool on) {
    if (std::exchange(m_state.FullScreen, on) == on)
        return;
    // Over the frame as well; all other controls keep their state below it.
    m_main.setParent(on ? &m_screen : m_screen.Client());
    Place();
    m_main.show();
    m_screen.Client()->setVisible(!on);

    if (m_channel.GetDisplayMode() == DisplayMode::Spectrum) {
        m_floating = on ? std::make_unique<DLG_FloatAScan>(&m_screen) : nullptr;
        if (on)
            SetUpSecondView(m_floating->AScan, m_channel);
    } else if (m_state.IsLive()) { // 1600 samples instead of 400
        if (on)
            m_channel.At(Param::TofdMode).Cover(1);
        else
            m_channel.At(Param::TofdMode).Uncover();
    }
}

void TraceViews::ToggleSpectrumMode() {
    m_channel.SetTemplateMode(false);
    m_channel.SetInstrumentFlag4118(!m_channel.Spectrum.FFTLogNormalize);
    ShowMainTrace();
    m_fftMenu.MoveOnto(m_main.Presenter.Spectrum(), m_channel.GetTopFrequency());
    m_main.Redraw();
}

void TraceViews::ShowPulserAlarm(const QString& message) {
    m_main.ShowBlinkingMessage(message);
}
