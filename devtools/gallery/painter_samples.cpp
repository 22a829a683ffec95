#include "devtools/gallery/painter_samples.h"

#include "ascan/float_ascan.h"
#include "support/synthetic_ascan.h"

static void SetUp(CPulrec& channel, DisplayMode display) {
    channel.SetParamValue(Param::Range, 100);
    channel.SetParamValue(Param::Gain, 40);
    channel.SetChoice(display);
    channel.SetParamValue(Param::aSwitch, 1);
    channel.SetParamValue(Param::bSwitch, 1);
    channel.SetGateA(20, 20, 40);
    channel.At(Param::bStart).SetValue(60);
    channel.At(Param::bWidth).SetValue(30);
    channel.UpdateGates(CPulrec::AllGates);
    channel.UpdateFftLimits();
    ShowEchoes(channel, {{0.02, 1}, {0.31, 0.72}, {0.33, 0.3}, {0.66, 0.45}, {0.9, 0.2}}, 40);
}

PainterSample::PainterSample(DisplayMode display) {
    SetUp(m_channel, display);
    m_painter.setParent(this);
    m_painter.AllowExtendedRange(true);
    m_painter.AllowDelayDrag(true);
    m_painter.AttachPulrec(&m_channel);
    m_painter.Render();
    resize(m_painter.size());
    connect(&m_painter, &CAScanPainter::EnlargedChanged, this, [this](bool enlarged) {
        resize(enlarged ? QSize(800, 560) : m_painter.size());
        if (enlarged)
            m_painter.resize(size());
    });
}

QWidget* MakeRegionPicker() {
    static CPulrec channel;
    SetUp(channel, DisplayMode::FullWave);
    return new CROIDlg(channel, channel.CurrentAScan());
}

QWidget* MakeFloatingAScan() {
    static CPulrec channel;
    SetUp(channel, DisplayMode::FullWave);
    auto* const window = new DLG_FloatAScan(nullptr);
    window->AScan.AttachPulrec(&channel);
    window->AScan.RefreshFromPulrec();
    return window;
}

MeasSample::MeasSample() {
    resize(220, 230);
    int top = 10;
    for (size_t i = 0; i < m_boxes.size(); ++i) {
        CAScanMeas& box = m_boxes[i];
        box.setParent(this);
        box.ShowVC = i % 2;
        box.SingleRow = box.LabelIsS = i >= 2;
        box.setGeometry(10, top, 200, 42);
        box.BuildLayout();
        box.ShowValues(QStringLiteral(" = 12.5mm"), QStringLiteral(" = 31.2mm"),
                       QStringLiteral(" = 78%"), QStringLiteral(" = -3.5dB"));
        top += 54;
    }
}
