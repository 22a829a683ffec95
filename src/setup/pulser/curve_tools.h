#pragma once

#include "setup/pulser/screen_state.h"
#include "setup/pulser/value_label.h"
#include "ui/key_target.h"
#include "ui/scroll_bar.h"

#include <array>

class CBaseDialog;

/// What moves the curves over the A-scan: the sliders of the three curves beside the DAC, the DAC
/// lock, and the offset of a dB/mm curve or of a template's curves.
class CurveTools : public QObject {
    Q_OBJECT
public:
    CurveTools(CBaseDialog& screen, CPulrec& channel, ScreenState& state);

    /// Shows the sliders in place of the parameters, with the keys on this curve's; again hides
    /// them.
    void ToggleSliders(int curve);
    /// While the sliders are shown: F1 to F3 choose one, up and down move it. False for keys that
    /// have their usual meaning.
    bool OnKey(InstrumentKey key);

    /// Locked, the curve stays while the gain changes; unlocking brings the gain back.
    void ToggleDacLock();

    void StepOffset(bool up);
    void ToggleTemplateCurve(int curve);
    void ResetTemplateOffset();

    void Refresh();
    /// On the screen's background: marks the slider that has the keys.
    void PaintSliderFrames(QPainter& painter) const;

signals:
    void Changed();

private:
    void OnCurveSlider(int curve, ScrollCode code);
    int32_t* SelectedTemplateOffset() const;

    CPulrec& m_channel;
    ScreenState& m_state;
    std::array<CCScrollBar, 3> m_sliders{CCScrollBar(Qt::Vertical), CCScrollBar(Qt::Vertical),
                                         CCScrollBar(Qt::Vertical)};
    ValueLabel m_dacOffset;
};
