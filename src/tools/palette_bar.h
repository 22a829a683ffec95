#pragma once

#include "tools/scan_palette.h"

#include <QWidget>

#include <optional>

/// Distances that a colour scale stands for, in millimetres.
struct DistanceScale {
    double Start = 0, Range = 0;
    bool Imperial = false; ///< they are shown in inches

    QString Number(double millimetres) const;
    QString Unit() const;
};

/// A palette as a bar, with the amplitudes of its levels below it and perhaps distances above it.
class PaletteBar : public QWidget {
    Q_OBJECT
public:
    static constexpr QSize Size = {560, 190};
    /// Where the scales begin, and their pixels: two for each level.
    static constexpr int ScaleLeft = 24, ScaleWidth = 2 * LevelNoData;
    static constexpr QRect Frame = {20, 50, 516, 90};

    struct Content {
        ColorTable Table = {};
        CColorRepresentation Colors = {}; ///< for the amplitudes
        ColorMode Mode = ColorMode::Linear;
        bool Cap100 = false;
        std::optional<DistanceScale> Distances = {};
    };

    explicit PaletteBar(QWidget* parent = nullptr);
    void Show(Content content);
    const Content& Shown() const { return m_content; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void DrawScales(QPainter& painter) const;

    Content m_content;
};
