#pragma once

#include "ui/spoken.h"

#include <QWidget>

#include <array>

/// The readouts of an A-scan in letters that can be read at arm's length: the gain, the value
/// that the operator measures, and what the gates see. Green on black, in a corner of the A-scan.
/// Its size follows from what it shows.
class CZoomLabel : public QWidget, public ISpoken {
    Q_OBJECT
public:
    static constexpr int Width = 150;

    explicit CZoomLabel(QWidget* parent = nullptr);

    struct Gates {
        bool A = false, B = false;
        bool WithAngle = false; ///< four readouts for each gate instead of two
    };
    void SetGates(const Gates& gates);
    /// When the A-scan that it lies on has another size.
    void Grow();

    /// Names what is measured; ValueText is its value.
    void SetTitle(const QString& title);
    /// Of gate A the height, sound path, depth and distance, then those of gate B.
    void SetReadouts(const std::array<QString, 8>& texts);

    QString HeadlineText; ///< the gain
    QString ValueText;
    /// Shows the texts now.
    void Redraw() { repaint(); }

    QString SpokenName() const override;
    QString SpokenValue() const override { return ValueText; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void DrawGate(QPainter& painter, int gate, int left, int width) const;

    Gates m_gates;
    QString m_title;
    std::array<QString, 8> m_readouts;
};
