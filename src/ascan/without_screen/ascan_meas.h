// No screen shows what lies in this folder. The gallery does.

#pragma once

#include "ui/spoken.h"

#include <QColor>
#include <QWidget>

#include <array>
#include <vector>

/// A small box with up to four measured values of a gate, each behind a short label: t or s, a, H
/// and ΔVC. Its owner decides what they are and formats them.
class CAScanMeas : public QWidget, public ISpoken {
    Q_OBJECT
public:
    explicit CAScanMeas(QWidget* parent = nullptr);

    // What the box looks like; BuildLayout has to follow a change.
    bool ShowVC = false;    ///< the fourth value
    bool SingleRow = false; ///< without the second value
    bool LabelIsS = false;  ///< the first value is an "s" instead of a "t"
    QColor Background;      ///< the theme's readout colours unless set
    QColor TextColor;

    /// Places the labels anew.
    void BuildLayout();

    /// Those that the layout has no place for are left out.
    void ShowValues(const QString& t, const QString& a, const QString& h, const QString& vc);

    QString SpokenName() const override;
    QString SpokenValue() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    struct Cell {
        QString Label;
        int Value; ///< index
        QRect Place;
    };
    std::vector<Cell> m_cells;
    std::array<QString, 4> m_values;
};
