#include "ascan/without_screen/roi_dialog.h"

#include "ui/theme.h"

#include <QPainter>

static constexpr DialogLayout RoiLayout = {.Frame = DialogLayout::NoFrame};

CROIDlg::CROIDlg(CPulrec& channel, const CAScan& scan, QWidget* parent)
    : CBaseDialog(RoiLayout, parent), m_channel(channel) {
    constexpr int PainterId = 1022;
    constexpr QSize ClientSize(210, 250);
    ResizeClient(ClientSize);
    SetResizable(false);
    AddControl(&m_painter, PainterId);
    m_painter.move(5, 5);

    connect(&m_painter, &CAScanPainter::RegionPicked, this,
            [this](const CAScanPainter::Region& region) {
                Region = region;
                EndDialog(IDOK);
            });
    connect(&m_painter, &CAScanPainter::PickCancelled, this, [this] { EndDialog(IDCANCEL); });

    m_painter.View().Presenter.FixedScheme = 0;
    m_painter.SetStatic(true);
    m_painter.AttachPulrec(&channel);
    m_painter.SetDisplayMode(channel.GetDisplayMode() == DisplayMode::RF ? DisplayMode::RF
                                                                         : DisplayMode::FullWave);
    // The samples alone: the picture is made with the channel's settings, not the record's.
    m_painter.SetAScanData(scan.GetSamples(), scan.GetSamples2());
}

void CROIDlg::OnInitDialog() {
    TakeKeys();
    AScanDrawing& drawing = m_painter.View().Drawing;
    const bool rf = drawing.DisplayMode == DisplayMode::RF;
    for (const int id :
         {AScanDrawing::DacCurve, AScanDrawing::Curve1, AScanDrawing::Curve2, AScanDrawing::Curve3})
        drawing.Curves[size_t(id)].Visible =
            m_channel.GetDacMode() != DacMode::Off && !(rf && id == AScanDrawing::Curve3);
    ASCAN_GATE& region = drawing.Gates[AScanDrawing::GateA];
    region.Visible = true;
    region.Start = 0;
    region.Width = 1;
    region.Level = GateLevelOf(m_channel.GetParamInt(Param::aThreshold), drawing.DisplayMode);
    // Only the region is picked here.
    drawing.Gates[AScanDrawing::GateB].Visible = drawing.Gates[AScanDrawing::GateIE].Visible =
        false;
    m_painter.OpenGatePanel();
}

void CROIDlg::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Enter || key == InstrumentKey::Escape)
        m_painter.CloseGatePanel(key == InstrumentKey::Enter);
}

void CROIDlg::OnPaint(QPainter& painter) {
    painter.setPen(ThemeColor(ThemeText));
    painter.drawRect(ClientRect().adjusted(0, 0, -1, -1));
}
