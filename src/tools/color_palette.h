#pragma once

#include <QColor>
#include <QWidget>

#include <vector>

/// A few colours as swatches in a grid, of which the operator taps one.
class CCTL_ColorPalette : public QWidget {
    Q_OBJECT
public:
    explicit CCTL_ColorPalette(QWidget* parent = nullptr);

    void SetColors(std::vector<QColor> colors);
    /// Six colours of the operator's A-scan scheme, from this AScanColorIndex on.
    void SetSchemeColors(int first);
    /// An index that no swatch has marks none.
    void SetSelected(int index);
    int Selected() const { return m_selected; }
    QRect SwatchRect(int index) const;

signals:
    /// After every tap, also one between the swatches.
    void Picked(int index);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    std::vector<QColor> m_colors;
    int m_selected = 0;
};
