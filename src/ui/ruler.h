#pragma once

#include "ui/ctlt_base.h"

#include <optional>

/// What a ruler measures and how it lies.
struct RulerScale {
    float MajorStep = 0;  ///< from one label to the next
    int Subdivisions = 0; ///< small steps in each of them
    float Length = 0;     ///< what the whole ruler covers
    Qt::Orientation Direction = Qt::Horizontal;
    bool Reversed = false; ///< values grow from the right or from the bottom
};

/// The length ruler of the strip views, in the operator's unit: large ticks with their values and
/// small ones between them, at its bottom or right edge, and a line that marks one place. Scrolled
/// by Start, followed by Redraw.
class CCTL_LengthRuler : public CCtlT_Base {
    Q_OBJECT
public:
    explicit CCTL_LengthRuler(QWidget* parent = nullptr);

    /// A scale without length or steps is no scale; the ruler keeps the one that it has.
    void SetScale(const RulerScale& scale);
    /// The widest label to expect; the labels' size follows from it.
    void SetSampleText(const QString& text);

    float UnitsPerPixel() const { return Extent() > 0 ? m_scale.Length / float(Extent()) : 0; }

    /// The ruler from pixel `a` to pixel `b`, counted from the value 0, for pictures in reports.
    QPixmap DrawRangeToBitmap(int a, int b);

    float Start = 0; ///< the value at the first pixel
    std::optional<float> Marker;

protected:
    virtual QString FormatLabel(double value) const;
    void DrawContents(QPainter& painter) override;
    QMargins Border() const override { return {}; }
    void CreateResources() override { CreateLabelFont(); }

    bool IsValid() const { return UnitsPerPixel() > 0; }
    bool IsVertical() const { return m_scale.Direction == Qt::Vertical; }
    int Extent() const { return IsVertical() ? height() : width(); }
    int Thickness() const { return IsVertical() ? width() : height(); }

private:
    float MajorStepPx() const;
    void CreateLabelFont();
    void DrawMarker(QPainter& painter) const;
    void DrawTicks(QPainter& painter, float start, int pixels) const;
    void DrawTick(QPainter& painter, int place, double share) const;
    void DrawLabel(QPainter& painter, int place, int pixels, double value) const;

    RulerScale m_scale;
    QString m_sampleText = QStringLiteral("55.55");
    QFont m_labelFont;
};
