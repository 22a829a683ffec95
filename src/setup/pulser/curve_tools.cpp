#include "setup/pulser/curve_tools.h"

#include "ascan/ascan_colors.h"
#include "foundation/language.h"
#include "model/template_data.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulser_layout.h"
#include "ui/base_dialog.h"

CurveTools::CurveTools(CBaseDialog& screen, CPulrec& channel, ScreenState& state)
    : m_channel(channel), m_state(state) {
    constexpr int FirstSliderId = 5000, OffsetId = 1534;
    for (int curve = 0; curve < int(m_sliders.size()); ++curve) {
        CCScrollBar& slider = m_sliders[size_t(curve)];
        screen.AddControl(&slider, FirstSliderId + curve);
        const QRect button = PulserLayout::CurveButton(curve);
        slider.setGeometry(QRect(QPoint(button.left() + 14, PulserLayout::Slots.top()),
                                 QPoint(button.right() - 14, button.top() - 7)));
        slider.SetScrollInfo({.Min = -30, .Max = 39, .Page = 10}); // +30 dB at the top
        connect(&slider, &CCScrollBar::Scroll, this,
                [this, curve](ScrollCode code) { OnCurveSlider(curve, code); });
    }
    screen.AddControl(&m_dacOffset, OffsetId);
    m_dacOffset.setGeometry(PulserLayout::Cell(PulserLayout::OffsetRow, 2, 6)
                                .united(PulserLayout::Cell(PulserLayout::OffsetRow, 5, 6)));
}

// --- The curves beside the DAC

void CurveTools::ToggleSliders(int curve) {
    m_state.SelectedCurve = m_state.SelectedCurve < 0 ? curve : -1;
}

void CurveTools::OnCurveSlider(int curve, ScrollCode code) {
    CCScrollBar& slider = m_sliders[size_t(curve)];
    slider.SetScrollPos(slider.PositionFor(code));
    m_state.SelectedCurve = curve;
    m_channel.SetDacCurveOffset(curve, -slider.Pos());
    emit Changed();
}

bool CurveTools::OnKey(InstrumentKey key) {
    if (m_state.SelectedCurve < 0)
        return false;
    if (key >= InstrumentKey::F1 && key <= InstrumentKey::F3)
        m_state.SelectedCurve = int(key) - int(InstrumentKey::F1);
    else if (key == InstrumentKey::Up || key == InstrumentKey::Down)
        OnCurveSlider(m_state.SelectedCurve,
                      key == InstrumentKey::Up ? ScrollCode::LineBack : ScrollCode::LineForward);
    else // a parameter that can't be seen doesn't change
        return key == InstrumentKey::Left || key == InstrumentKey::Right ||
               key == InstrumentKey::F4 || key == InstrumentKey::F5;
    return true;
}

// --- The DAC lock

void CurveTools::ToggleDacLock() {
    CurveState& curves = m_channel.Curves;
    curves.DACLock = !curves.DACLock;
    curves.DACLockOffsetGain = 0;
    if (curves.DACLock)
        curves.DACLockOriginalGain = m_channel.GetParamFloat(Param::Gain);
    else
        m_channel.ChangeParamValue(Param::Gain, curves.DACLockOriginalGain);
}

// --- Offsets

int32_t* CurveTools::SelectedTemplateOffset() const {
    CTemplateData* data = m_channel.TemplateData.get();
    const auto curve = size_t(m_state.SelectedTemplate);
    return data && curve < data->Entries.size() ? &data->Entries[curve].Style : nullptr;
}

void CurveTools::StepOffset(bool up) {
    constexpr int OnePercent = 2;
    if (m_channel.IsDacDbmmActive())
        up ? m_channel.StepDacOffsetUp() : m_channel.StepDacOffsetDown();
    else if (int32_t* offset = SelectedTemplateOffset())
        *offset += up ? OnePercent : -OnePercent;
}

void CurveTools::ToggleTemplateCurve(int curve) {
    m_state.SelectedTemplate = m_state.SelectedTemplate == curve ? -1 : curve;
}

void CurveTools::ResetTemplateOffset() {
    if (int32_t* offset = SelectedTemplateOffset())
        *offset = 0;
}

// --- Look

void CurveTools::Refresh() {
    for (size_t i = 0; i < m_sliders.size(); ++i) {
        CCScrollBar& slider = m_sliders[i];
        slider.FaceColor = AScanColor(CurrentAScanScheme(), AScanCurve + int(i));
        slider.TrackColor = AScanColor(CurrentAScanScheme(), AScanBackground); // some are white
        slider.SetScrollPos(-m_channel.GetParamInt(Param(int(Param::Curve1) + int(i))));
        slider.setVisible(m_state.SelectedCurve >= 0);
    }
    m_dacOffset.setText(LangText(Text::DacOffset) +
                        QString::asprintf(": %.1f", m_channel.Curves.DacOffset) +
                        LangText(Text::Decibel));
    m_dacOffset.setVisible(SideToolsOf(m_channel, m_state) == SideTools::DacOffset);
}

void CurveTools::PaintSliderFrames(QPainter& painter) const {
    if (m_state.SelectedCurve >= 0)
        painter.fillRect(m_sliders[size_t(m_state.SelectedCurve)].geometry().adjusted(-3, -3, 3, 3),
                         ThemeColor(ThemeImageFrame));
}
