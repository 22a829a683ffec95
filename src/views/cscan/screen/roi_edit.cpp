#include "views/cscan/screen/roi_edit.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "ui/param_control.h"
#include "ui/pictures.h"

CDLG_ROIEdit::CDLG_ROIEdit(CPulrec& channel, const CAScan& scan, const CScanGate& defaults,
                           QWidget* parent)
    : CDialogNC({.CaptionId = Text::RegionOfInterest}, parent), m_channel(channel),
      m_defaults(defaults) {
    DefineParams();
    AddControls();
    m_painter.MayEnlarge = m_painter.View().GateDrag = false;
    m_painter.SetStatic(true);
    m_painter.AttachPulrec(&channel);
    m_painter.SetAScanData(scan.GetSamples(), scan.GetSamples2());
    OnStartChanged();
    m_first = Gate();
    TakeKeys({.ArrowsOnPress = true, .ArrowCapture = true});
}

CDLG_ROIEdit::~CDLG_ROIEdit() {
    for (const int id : {Start, Width, Threshold})
        Control<CParamControl>(id).SetParam(nullptr);
}

void CDLG_ROIEdit::DefineParams() {
    CPulrecParamDesc length;
    length.StepIndex = 4;
    if (m_channel.InInches()) {
        length.UnitTextId = Text::Inch;
        length.Decimals = 3;
        length.Max = 295.3F;
        length.Steps = {0.001F, 0.002F, 0.005F, 0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F, 1, 2, 5};
    } else {
        length.UnitTextId = Text::Millimetre;
        length.Decimals = 1;
        length.Max = 7500;
        length.Steps = {0.1F, 0.2F, 0.5F, 1, 2, 5, 10, 20, 50, 100};
    }
    CPulrecParamDesc percent;
    percent.UnitTextId = Text::Percent;
    percent.Min = m_channel.GetDisplayMode() == DisplayMode::RF ? -95 : 1;
    percent.Max = 95;
    percent.Steps = {1, 2, 5, 10, 20, 50};
    percent.StepIndex = 3;

    const auto define = [this](CPulrecParam& param, CPulrecParamDesc desc, Param id, Text label) {
        desc.LabelTextId = label;
        desc.Value = m_channel.GetParamFloat(id);
        param.Setup(desc);
    };
    define(m_start, length, Param::aStart, Text::AStart);
    define(m_width, length, Param::aWidth, Text::AWidth);
    define(m_threshold, percent, Param::aThreshold, Text::AThreshold);
}

void CDLG_ROIEdit::AddControls() {
    AddControl(&m_painter, Painter);
    m_painter.move(5, 5);
    const int left = m_painter.width() + 10, right = left + 245, bottom = m_painter.height() + 10;
    ResizeClient({right + 5, bottom + 45});
    SetSizeLimits(size(), size());

    std::vector<CParamControl*> controls;
    for (CPulrecParam* param : {&m_start, &m_width, &m_threshold}) {
        const int index = int(controls.size());
        auto* control = controls.emplace_back(new CParamControl);
        AddControl(control, Start + index);
        control->setGeometry(left, 5 + 40 * index, right - left, 40);
        control->SetTopLine(index == 0);
        control->Bind(*param);
        connect(control, &CParamControl::ValueChanged, this,
                index == 0 ? &CDLG_ROIEdit::OnStartChanged : &CDLG_ROIEdit::RefreshGate);
    }
    m_selection.SetControls(std::move(controls));
    m_selection.Select(0);

    const auto addButton = [&](int id, Text label, PictureId icon, int x) {
        auto* button = new CSmallButton(LangText(label));
        AddControl(button, id);
        button->setGeometry(x, bottom, 80, 40);
        button->SetIcon(PictureIcon(icon), 14, 14);
    };
    addButton(IDCANCEL, Text::Cancel, PictureId::Cancel, 5);
    addButton(Default, Text::Default, PictureId::Reset, (right - 75) / 2);
    addButton(IDOK, Text::Apply, PictureId::Accept, right - 80);
}

CScanGate CDLG_ROIEdit::Gate() const {
    return {m_start.GetValue(), m_width.GetValue(), RoundToInt(m_threshold.GetValue())};
}

float CDLG_ROIEdit::ShownStart() const {
    const DisplayWindow window = m_channel.GetPieceWindow();
    return m_start.GetValue() - float(window.PathOfTime(window.Delay));
}

/// The gate of an angled beam reaches to the end of the range.
void CDLG_ROIEdit::OnStartChanged() {
    const float left = m_channel.GetParamFloat(Param::Range) - ShownStart();
    if (std::abs(m_channel.GetParamFloat(Param::Angle)) >= 0.001F && left >= 0)
        m_width.SetValue(left);
    RefreshGate();
}

void CDLG_ROIEdit::RefreshGate() {
    const float range = m_channel.GetParamFloat(Param::Range);
    const CScanGate gate = Gate();
    EnableControl(IDOK, gate.Width > 0 && ShownStart() + gate.Width <= range + 0.0001F);

    AScanDrawing& drawing = m_painter.View().Drawing;
    ASCAN_GATE& region = drawing.Gates[AScanDrawing::GateA];
    region.Visible = true;
    region.Start = ShownStart() / range;
    region.Width = gate.Width / range;
    region.Level = GateLevelOf(gate.Threshold, drawing.DisplayMode);
    m_painter.DrawOverlays();
}

void CDLG_ROIEdit::OnCommand(int id) {
    if (id != Default)
        return CDialogNC::OnCommand(id);
    m_start.SetValue(m_defaults.Start);
    m_width.SetValue(m_defaults.Width);
    m_threshold.SetValue(float(m_defaults.Threshold));
}

void CDLG_ROIEdit::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Enter || key == InstrumentKey::Escape)
        CDialogNC::OnKey(key);
    else
        m_selection.OnKey(key == InstrumentKey::Up     ? InstrumentKey::Right
                          : key == InstrumentKey::Down ? InstrumentKey::Left
                                                       : key);
}

void CDLG_ROIEdit::OnOK() {
    if (FindControl(IDOK)->isEnabled())
        CDialogNC::OnOK();
}
