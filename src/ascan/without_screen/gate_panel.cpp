#include "ascan/without_screen/gate_panel.h"

#include "foundation/language.h"
#include "ui/pictures.h"
#include "ui/zoom.h"

#include <algorithm>

namespace {

enum Action { Earlier, Later, Higher, Lower, Narrower, Wider, Accept, Cancel };
struct GateButton {
    int Left, Top;
    PictureId Picture;
    Text Name;
};
constexpr GateButton GateButtons[] = {
    {10, 0, PictureId::ArrowLeft, Text::ToTheLeft},
    {10, 35, PictureId::ArrowRight, Text::ToTheRight},
    {50, 0, PictureId::ArrowUp, Text::Upwards},
    {50, 35, PictureId::ArrowDown, Text::Downwards},
    {90, 0, PictureId::Narrower, Text::Narrower},
    {90, 35, PictureId::Wider, Text::Wider},
    {160, 0, PictureId::Accept, Text::Ok},
    {160, 35, PictureId::Cancel, Text::Cancel},
};
constexpr int GateButtonSize = 30, PictureSize = 18;
constexpr int RepeatInterval = 150; // ms while a button is held

constexpr double Step = 0.025, Narrowest = 0.1;
constexpr double Rounding = 1e-4; // a sum of steps may miss the end by this

} // namespace

GatePanel::GatePanel(const Gate& gate, bool rf, QWidget* parent)
    : QWidget(parent), m_gate(gate), m_rf(rf) {
    resize(Width, Height);
    setPalette(Qt::black);
    setAutoFillBackground(true);
    for (size_t i = 0; i < m_buttons.size(); ++i) {
        CSmallButton& button = m_buttons[i];
        const GateButton& row = GateButtons[i];
        button.setParent(this);
        button.setGeometry(row.Left, row.Top, GateButtonSize, GateButtonSize);
        button.SetIcon(PicturePixmap(row.Picture, {PictureSize, PictureSize}), PictureSize,
                       PictureSize);
        button.setAccessibleName(LangText(row.Name));
        if (i != Accept && i != Cancel)
            button.SetAutoRepeat(RepeatInterval);
        connect(&button, &CSmallButton::Command, this, [this, i] { Press(int(i)); });
    }
}

void GatePanel::resizeEvent(QResizeEvent*) {
    ZoomControls(*this, QSize(Width, Height));
}

void GatePanel::Press(int button) {
    auto& [start, width, level] = m_gate;
    const double end = start + width;
    const bool hasRoom = end + Step <= 1 + Rounding;
    switch (button) {
    case Earlier:
        start = std::max(0.0, start - Step);
        break;
    case Later:
        start += hasRoom ? Step : 0;
        break;
    case Higher:
    case Lower:
        StepLevel(button == Higher ? 5 : -5);
        break;
    case Narrower:
        width = std::max(std::min(width, Narrowest), width - Step);
        break;
    case Wider:
        width += hasRoom ? Step : 0;
        break;
    default:
        return emit Closed(button == Accept);
    }
    emit Changed();
}

void GatePanel::StepLevel(int step) {
    constexpr int Least = 5, Most = 95;
    int level = m_gate.Level + step;
    if (m_rf && std::abs(level) < Least)
        level = step > 0 ? Least : -Least;
    m_gate.Level = std::clamp(level, m_rf ? -Most : Least, Most);
}
