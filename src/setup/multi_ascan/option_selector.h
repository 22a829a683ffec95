#pragma once

#include "ui/buttons.h"

#include <array>

/// A row of square buttons "1" to "4" of which the first few are lit. It tells which one was
/// touched; what is lit is its owner's decision.
class CCTL_MultiOptnSelector : public QWidget {
    Q_OBJECT
public:
    static constexpr int FirstButtonId = 21828;

    explicit CCTL_MultiOptnSelector(QWidget* parent = nullptr);

    void Light(int count);

signals:
    /// The number on the button.
    void Clicked(int number);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    std::array<CSmallButton, 4> m_buttons;
};
