#include "setup/multi_ascan/option_selector.h"

#include "foundation/round.h"
#include "ui/base_dialog.h"

CCTL_MultiOptnSelector::CCTL_MultiOptnSelector(QWidget* parent) : QWidget(parent) {
    for (int i = 0; CSmallButton & button : m_buttons) {
        button.setParent(this);
        SetControlId(&button, FirstButtonId + i);
        button.setText(QString::number(++i));
        button.SetFontSize(16);
        connect(&button, &CHoldButton::Command, this, [this, i] { emit Clicked(i); });
    }
}

void CCTL_MultiOptnSelector::Light(int count) {
    for (int i = 0; CSmallButton & button : m_buttons)
        button.SetPressed(i++ < count);
}

void CCTL_MultiOptnSelector::resizeEvent(QResizeEvent*) {
    constexpr int Gap = 5, Margins = 10;
    const int count = int(m_buttons.size());
    const int room = width() - Gap * (count - 1);
    const int side = std::min(RoundToInt(double(room - Margins) / count), height() - Margins);
    int left = RoundToInt((room - count * side) / 2.0);
    for (CSmallButton& button : m_buttons) {
        button.setGeometry(left, RoundToInt((height() - side) / 2.0), side, side);
        left += side + Gap;
    }
}
