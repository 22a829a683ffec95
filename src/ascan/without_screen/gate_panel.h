// No screen shows what lies in this folder. The gallery does.

#pragma once

#include "ui/buttons.h"

#include <QWidget>

#include <array>

/// Eight buttons that set a gate on an A-scan too small for the mouse: its start, width and level,
/// and whether to take it.
class GatePanel : public QWidget {
    Q_OBJECT
public:
    static constexpr int Width = 200, Height = 70;

    struct Gate {
        double Start = 0, Width = 1; ///< fractions of the display
        int Level = 50;              ///< percent; in RF also below the zero line
    };
    GatePanel(const Gate& gate, bool rf, QWidget* parent);

    const Gate& Value() const { return m_gate; }

signals:
    void Changed();
    void Closed(bool accepted);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void Press(int button);
    /// Up to 5 % off the limits, and as far from the zero line.
    void StepLevel(int step);

    Gate m_gate;
    bool m_rf;
    std::array<CSmallButton, 8> m_buttons;
};
