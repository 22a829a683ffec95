#include "ascan/ascan_painter.h"

#include "foundation/round.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QPainter>

#include <utility>

static constexpr int MenuTop = 205; // of the FFT menu
static constexpr QSize NormalSize(400, 210), CompactSize(200, 160);
static constexpr int CompactPlotHeight = 149;

/// The part of a drawing that lies in a zoom window, over the whole width.
static AScanDrawing Zoomed(AScanDrawing drawing, const CAScanPainter::ZoomWindow& window) {
    const auto crop = [&window](std::vector<float>& values) {
        const int last = int(values.size()) - 1;
        const int from = std::clamp(RoundToInt(window.Start * last), 0, std::max(last, 0));
        const int to = std::clamp(RoundToInt((window.Start + window.Width) * last), from,
                                  std::max(last, from));
        if (last >= 0)
            values = std::vector(values.begin() + from, values.begin() + to + 1);
    };
    const auto place = [&window](float position) {
        return (position - window.Start) / window.Width;
    };
    crop(drawing.Trace);
    for (ASCAN_CURVE& curve : drawing.Curves)
        crop(curve.Points);
    for (ASCAN_GATE& gate : drawing.Gates) {
        gate.Start = place(gate.Start);
        gate.Width /= window.Width;
    }
    for (ASCAN_MARKER& peak : drawing.Peaks)
        peak.X = place(peak.X);
    for (auto& [id, line] : drawing.Cursors)
        line.Position = place(line.Position);
    return drawing;
}

/// The view with what only the painter draws.
class CAScanPainter::PainterView : public CCTL_AScanZ8M1 {
public:
    using CCTL_AScanZ8M1::CCTL_AScanZ8M1;

    QString Caption;
    std::optional<ZoomWindow> Zoom;
    bool ZoomedIn = false;

protected:
    void DrawContents(QPainter& painter) override {
        if (ZoomedIn) {
            AScanDrawing whole = std::exchange(Drawing, Zoomed(Drawing, *Zoom));
            CCTL_AScanZ8M1::DrawContents(painter);
            Drawing = std::move(whole);
        } else {
            CCTL_AScanZ8M1::DrawContents(painter);
            if (Zoom)
                MarkZoomWindow(painter);
        }
        if (!Caption.isEmpty()) {
            painter.setPen(QColor(128, 128, 0));
            painter.setFont(UiFont(9));
            painter.drawText(QRect(QPoint(), ClientSize()).adjusted(0, 3, -5, 0), Qt::AlignRight,
                             Caption);
        }
    }

private:
    void MarkZoomWindow(QPainter& painter) const {
        const QSizeF size = ClientSize();
        painter.fillRect(
            QRectF(Zoom->Start * size.width(), 0, Zoom->Width * size.width(), size.height()),
            QColor(0, 200, 0, 60));
    }
};

CAScanPainter::CAScanPainter(QWidget* parent, Form form)
    : QWidget(parent), MayEnlarge(form == Normal), m_form(form), m_view(new PainterView(this)),
      m_fftMenu(this) {
    m_view->Presenter.FewColors = true;
    m_view->Presenter.UpdateColors();
    m_view->GateDrag = form == Normal;
    m_view->EdgesSwap = m_view->ShownWithoutTrace = true;
    m_view->AttachFftMenu(&m_fftMenu);
    connect(m_view, &CCTL_AScanZ8M1::DoubleClicked, this, &CAScanPainter::OnDoubleClick);
    Arrange();
}

CAScanPainter::~CAScanPainter() = default;

CCTL_AScanZ8M1& CAScanPainter::View() const {
    return *m_view;
}

// --- What is shown

void CAScanPainter::AttachPulrec(CPulrec* channel) {
    m_view->AttachPulrec(channel);
    Arrange();
}

void CAScanPainter::SetDisplayMode(DisplayMode mode) {
    if (m_fftMenu.PickMode() != CFFTMenu::Nothing)
        m_fftMenu.CancelPick();
    m_fftMenu.OnClearMarkers();
    CAScanProcParams& overrides = m_view->Presenter.Overrides;
    overrides.Fixed |= PP_FIX_DISPLAY;
    overrides.DisplayMode = mode;
    m_view->UpdateAll();
    Arrange();
}

void CAScanPainter::SetAScanData(std::span<const int16_t> first, std::span<const int16_t> second,
                                 std::optional<float> gain) {
    CAScanProcParams& overrides = m_view->Presenter.Overrides;
    overrides.Fixed = gain ? overrides.Fixed | PP_FIX_GAIN : overrides.Fixed & ~PP_FIX_GAIN;
    overrides.Gain = gain.value_or(0);
    CAScan scan(int(std::min(first.size(), second.size())));
    scan.SetData(first, second);
    m_view->ShowAScan(scan);
}

void CAScanPainter::Render() {
    m_view->RefreshFromPulrec();
}

void CAScanPainter::SetCaption(const QString& caption) {
    m_view->Caption = caption;
    m_view->update();
}

void CAScanPainter::SetStatic(bool on) {
    m_view->StateShown = !on;
    m_view->update();
}

// --- Its form

QSize CAScanPainter::OwnSize() const {
    if (m_form == Compact)
        return CompactSize + QSize(0, m_gatePanel ? GatePanel::Height : 0);
    return GetDisplayMode() == DisplayMode::Spectrum
               ? QSize(NormalSize.width(), MenuTop + CFFTMenu::Height)
               : NormalSize;
}

void CAScanPainter::Arrange() {
    const bool withMenu =
        m_form == Normal && !m_enlarged && GetDisplayMode() == DisplayMode::Spectrum;
    if (m_enlarged) {
        m_view->setGeometry(rect());
    } else {
        resize(OwnSize() * ZoomOf(*this));
        PlaceZoomed(*m_view, {{},
                              m_form == Compact ? CompactSize
                              : withMenu        ? QSize(NormalSize.width(), MenuTop)
                                                : NormalSize});
        if (m_gatePanel)
            PlaceZoomed(*m_gatePanel,
                        {0, CompactSize.height(), GatePanel::Width, GatePanel::Height});
    }
    m_view->SetPlotHeight(
        m_form == Compact && !m_enlarged ? RoundToInt(CompactPlotHeight * ZoomOf(*this)) : 0);
    m_view->ExtendOnDoubleClick = m_mayExtend && !m_enlarged && !m_view->Zoom;
    m_view->DelayDrag =
        m_mayDragDelay && m_form == Normal && GetDisplayMode() != DisplayMode::Spectrum;
    m_view->ShowZoomLabel(m_enlarged && IsLinearTrace(GetDisplayMode()));
    PlaceZoomed(m_fftMenu, {0, MenuTop, CFFTMenu::Width, CFFTMenu::Height});
    m_fftMenu.setVisible(withMenu);
}

void CAScanPainter::resizeEvent(QResizeEvent*) {
    Arrange();
}

void CAScanPainter::AllowExtendedRange(bool on) {
    m_mayExtend = on;
    Arrange();
}

void CAScanPainter::AllowDelayDrag(bool on) {
    m_mayDragDelay = on;
    Arrange();
}

void CAScanPainter::SetZoom(const std::optional<ZoomWindow>& window) {
    m_view->Zoom = window && window->Width > 0 ? window : std::nullopt;
    m_view->ZoomedIn = false;
    Arrange();
    m_view->update();
}

void CAScanPainter::SetEnlarged(bool on) {
    if (on == m_enlarged)
        return;
    constexpr int EnlargedInterval = 250; // ms between two redraws with new data
    m_enlarged = on;
    m_view->MinRedrawInterval = on ? EnlargedInterval : 0;
    Arrange();
    emit EnlargedChanged(on);
}

void CAScanPainter::OnDoubleClick() {
    if (m_view->Zoom) {
        m_view->ZoomedIn = !m_view->ZoomedIn;
        m_view->GateDrag = m_form == Normal && !m_view->ZoomedIn;
        m_view->update();
        emit ZoomChanged(m_view->ZoomedIn);
    } else if (MayEnlarge && m_fftMenu.PickMode() == CFFTMenu::Nothing) {
        SetEnlarged(!m_enlarged);
    }
}

// --- Picking a region

void CAScanPainter::OpenGatePanel() {
    if (m_form != Compact || m_gatePanel)
        return;
    const bool rf = GetDisplayMode() == DisplayMode::RF;
    const ASCAN_GATE& gate = m_view->Drawing.Gates[AScanDrawing::GateA];
    const int level = GatePercentOf(gate.Level, GetDisplayMode());
    m_gatePanel =
        std::make_unique<GatePanel>(GatePanel::Gate{gate.Start, gate.Width, level}, rf, this);
    connect(m_gatePanel.get(), &GatePanel::Changed, this, &CAScanPainter::ShowGate);
    connect(m_gatePanel.get(), &GatePanel::Closed, this, &CAScanPainter::CloseGatePanel,
            Qt::QueuedConnection); // its button is still at work
    Arrange();
    m_gatePanel->show();
}

void CAScanPainter::ShowGate() {
    const auto& [start, width, level] = m_gatePanel->Value();
    ASCAN_GATE& gate = m_view->Drawing.Gates[AScanDrawing::GateA];
    gate.Start = float(start);
    gate.Width = float(width);
    gate.Level = GateLevelOf(level, GetDisplayMode());
    m_view->Redraw();
}

void CAScanPainter::CloseGatePanel(bool accept) {
    if (!m_gatePanel)
        return;
    const GatePanel::Gate gate = m_gatePanel->Value();
    m_gatePanel.reset();
    Arrange();
    if (accept)
        emit RegionPicked({.Start = RoundToInt(gate.Start * 199),
                           .Width = RoundToInt(gate.Width * 200),
                           .Level = gate.Level});
    else
        emit PickCancelled();
}
