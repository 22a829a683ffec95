#include "tools/palette_bar.h"

#include "foundation/inch.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "foundation/value_texts.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <qdrawutil.h>

QString DistanceScale::Number(double millimetres) const {
    return Imperial ? QString::number(millimetres / MillimetresPerInch, 'f', 3)
                    : QString::number(millimetres, 'f', 1);
}

QString DistanceScale::Unit() const {
    return LengthUnitText(Imperial);
}

PaletteBar::PaletteBar(QWidget* parent) : QWidget(parent) {
    resize(Size);
}

void PaletteBar::Show(Content content) {
    m_content = std::move(content);
    update();
}

void PaletteBar::paintEvent(QPaintEvent*) {
    ZoomedPainter painter(*this);
    const QRect bar({}, Size);
    painter.fillRect(bar, ThemeColor(ThemeBackground));
    qDrawShadePanel(&painter, bar, palette(), true);
    painter.fillRect(Frame, Qt::black);
    for (int x = Frame.left() + 2; const QRgb color : std::as_const(m_content.Table)) {
        painter.fillRect(x, Frame.top() + 2, 2, Frame.height() - 4, QColor(color));
        x += 2;
    }
    DrawScales(painter);
}

void PaletteBar::DrawScales(QPainter& painter) const {
    constexpr int Ticks = 48;
    const std::optional<DistanceScale>& distances = m_content.Distances;
    const auto write = [&painter](int x, int top, const QString& text) {
        painter.drawText(QRect(x - 30, top, 60, 20), Qt::AlignHCenter | Qt::AlignTop, text);
    };
    painter.setPen(ThemeColor(ThemeText));
    painter.setFont(UiFont(8, QFont::Normal));
    for (int tick = 0; tick <= Ticks; ++tick) {
        const double fraction = double(tick) / Ticks;
        const int x = ScaleLeft + RoundToInt(fraction * ScaleWidth);
        const int length = tick % 4 == 0 ? 8 : tick % 2 == 0 ? 6 : 4;
        painter.drawLine(x, Frame.bottom(), x, Frame.bottom() + length);
        if (distances)
            painter.drawLine(x, Frame.top(), x, Frame.top() - length);
        if (tick % 4 != 0)
            continue;
        const double decibels =
            DecibelsOnScale(m_content.Colors, m_content.Mode, fraction, m_content.Cap100);
        // Adding zero makes a plain one of a negative zero.
        write(x, Frame.bottom() + 10, QString::number(RoundToDecimals(decibels, 1) + 0.0, 'f', 1));
        if (distances)
            write(x, Frame.top() - 23,
                  distances->Number(distances->Start + distances->Range * fraction));
    }
    painter.setFont(UiFont(12));
    write(Frame.center().x(), 165, LangText(Text::Decibel));
    if (distances)
        write(Frame.center().x(), 5, distances->Unit());
}
