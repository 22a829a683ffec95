#include "ui/ruler.h"

#include "foundation/round.h"
#include "model/preferences.h"
#include "ui/theme.h"

#include <QPainter>

CCTL_LengthRuler::CCTL_LengthRuler(QWidget* parent) : CCtlT_Base(parent) {}

void CCTL_LengthRuler::SetScale(const RulerScale& scale) {
    if (!(scale.Length > 0.001f) || !(scale.MajorStep > 0.001f) || scale.Subdivisions <= 0)
        return;
    m_scale = scale;
    CreateLabelFont();
    Redraw();
}

void CCTL_LengthRuler::SetSampleText(const QString& text) {
    if (text.isEmpty())
        return;
    m_sampleText = text;
    CreateLabelFont();
    Redraw();
}

float CCTL_LengthRuler::MajorStepPx() const {
    return IsValid() ? m_scale.MajorStep / UnitsPerPixel() : 0;
}

/// The largest font in which the sample text fits beside the ticks and between two labels.
void CCTL_LengthRuler::CreateLabelFont() {
    constexpr int largest = 24, smallest = 7; // nobody reads smaller ones
    const double across = 0.5 * Thickness() - 1;
    const QSize room = IsVertical() ? QSize(int(across), int(0.8 * MajorStepPx()))
                                    : QSize(int(0.7 * MajorStepPx()), int(across));
    for (int size = largest; size >= smallest; --size) {
        m_labelFont = UiPixelFont(size, QFont::Normal);
        const QFontMetrics metrics(m_labelFont);
        if (metrics.horizontalAdvance(m_sampleText) <= room.width() &&
            metrics.height() <= room.height())
            return;
    }
}

QString CCTL_LengthRuler::FormatLabel(double value) const {
    if (GetAppPreferences().InInches())
        return QString::number(RoundToInt(value * 10) / 10.0, 'f', 2);
    return QString::number(RoundToInt(value) / 10 * 10);
}

void CCTL_LengthRuler::DrawContents(QPainter& painter) {
    painter.fillRect(rect(), ThemeColor(ThemeBackground));
    DrawMarker(painter);
    DrawTicks(painter, Start, Extent());
}

void CCTL_LengthRuler::DrawMarker(QPainter& painter) const {
    const int extent = Extent();
    if (!Marker || !IsValid() || *Marker < Start ||
        *Marker > Start + float(extent) * UnitsPerPixel())
        return;
    int place = std::min(RoundToInt((*Marker - Start) / UnitsPerPixel()), extent - 1);
    if (m_scale.Reversed)
        place = extent - 1 - place;
    painter.fillRect(IsVertical() ? QRect(0, place, width(), 1) : QRect(place, 0, 1, height()),
                     Qt::red);
}

QPixmap CCTL_LengthRuler::DrawRangeToBitmap(int a, int b) {
    const int pixels = std::abs(b - a);
    QPixmap bitmap(IsVertical() ? QSize(width(), pixels) : QSize(pixels, height()));
    if (bitmap.isNull())
        return bitmap;
    bitmap.fill(ThemeColor(ThemeBackground));
    QPainter painter(&bitmap);
    DrawTicks(painter, float(std::min(a, b)) * UnitsPerPixel(), pixels);
    return bitmap;
}

/// Walks along the pixels; each tick stands on the first one whose value reaches it.
void CCTL_LengthRuler::DrawTicks(QPainter& painter, float start, int pixels) const {
    if (!IsValid())
        return;
    painter.setPen(ThemeColor(ThemeScale));
    painter.setFont(m_labelFont);
    const float unitsPerPixel = UnitsPerPixel();
    const float minorStep = m_scale.MajorStep / float(m_scale.Subdivisions);
    double major = std::ceil(start / m_scale.MajorStep);
    double minor = std::ceil(start / minorStep);
    for (int i = 0; i < pixels; ++i) {
        const int place = m_scale.Reversed ? pixels - 1 - i : i;
        const float value = start + float(i) * unitsPerPixel;
        if (value >= float(major) * m_scale.MajorStep) {
            DrawLabel(painter, place, pixels,
                      (major == 0 ? 0 : major) * m_scale.MajorStep); // no -0
            DrawTick(painter, place, 0.5);
            ++major;
            ++minor; // the small tick at the same place
        } else if (value >= float(minor) * minorStep && minor < m_scale.Subdivisions * major) {
            ++minor;
            DrawTick(painter, place, 0.2);
        }
    }
}

void CCTL_LengthRuler::DrawTick(QPainter& painter, int place, double share) const {
    const int length = int(Thickness() * share) + 1, from = Thickness() - length;
    const QRect tick = IsVertical() ? QRect(from, place, length, 1) : QRect(place, from, 1, length);
    painter.fillRect(tick, painter.pen().color());
}

/// Centred on its tick, but never beyond the ends of the ruler nor, in a row, beyond the middle
/// between two ticks.
void CCTL_LengthRuler::DrawLabel(QPainter& painter, int place, int pixels, double value) const {
    const QString text = FormatLabel(value);
    const QFontMetrics metrics = painter.fontMetrics();
    const QSize size(metrics.horizontalAdvance(text), metrics.height());
    const int along = IsVertical() ? size.height() : size.width();
    const int centred = place - along / 2;
    const int first = std::max(std::min(centred, pixels - along - 1), 0);
    const int aside = IsVertical() ? 0 : std::abs(first - centred);
    if (float(along + 2 * aside) > MajorStepPx())
        return;
    const QPoint corner = IsVertical() ? QPoint(0, first) : QPoint(first, 0);
    painter.drawText(QRect(corner, size), Qt::AlignCenter | Qt::TextDontClip, text);
}
