#include "setup/pulser/measure_panel.h"

#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "ui/fitting_text.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QPainter>

void MeasurePanel::Show(const CPulrec& channel, const GateAlarms& alarms) {
    const bool measures = IsLinearTrace(channel.GetDisplayMode());
    const QString title =
        LangText(Text::Measure) + u' ' +
        (measures ? channel.At(Param::MeasValue).GetValueText() : LangText(Text::Off));
    const auto readout = measures ? channel.FormatReadout(channel.CurrentAScan()) : std::nullopt;
    const QString value = readout ? readout->Text : QString();
    if (title == m_title && value == m_value && alarms == m_lamps)
        return;
    m_title = title;
    m_value = value;
    m_lamps = alarms;
    update();
}

/// Gives the area below the title.
QRect MeasurePanel::DrawBox(QPainter& painter, const QRect& box, const QString& title) const {
    constexpr int TitleHeight = 24;
    const QRect head(box.topLeft(), QSize(box.width(), TitleHeight));
    painter.fillRect(box, ThemeColor(ThemeValue));
    painter.fillRect(head, ThemeColor(ThemePulserBrush));
    painter.setPen(ThemeColor(ThemePulserTextSelected));
    painter.setFont(UiFont(11));
    DrawFittingText(painter, head.adjusted(3, 0, -3, 0), title);
    return box.adjusted(0, TitleHeight, 0, 0);
}

void MeasurePanel::paintEvent(QPaintEvent*) {
    constexpr int LampsWidth = 84, Gap = 5;
    constexpr PictureId LitLamps[] = {PictureId::LampGateA, PictureId::LampGateB};
    QPainter painter(this);
    const double zoom = ZoomOf(*this);
    painter.scale(zoom, zoom);
    const QRect area(QPoint(), size() / zoom);

    const QRect value = DrawBox(painter, area.adjusted(0, 0, -LampsWidth - Gap, 0), m_title);
    painter.setPen(ThemeColor(ThemeValueText));
    painter.setFont(UiPixelFont(std::min(value.height() * 3 / 5, 52)));
    DrawFittingText(painter, value.adjusted(6, 0, -6, 0), m_value);

    const QRect lamps =
        DrawBox(painter, area.adjusted(area.width() - LampsWidth, 0, 0, 0), LangText(Text::Alarm));
    const int rowHeight = lamps.height() / 2;
    const int size = std::min(rowHeight - 4, 36);
    painter.setFont(UiFont(12));
    painter.setPen(ThemeColor(ThemeValueText));
    for (size_t gate = 0; gate < m_lamps.size(); ++gate) {
        const QRect row(lamps.x(), lamps.y() + int(gate) * rowHeight, lamps.width(), rowHeight);
        painter.drawText(row.adjusted(6, 0, -54, 0), Qt::AlignCenter, gate == 0 ? "A" : "B");
        painter.drawPixmap(row.x() + 54 - size / 2, row.center().y() + 1 - size / 2, size, size,
                           PicturePixmap(m_lamps[gate] ? LitLamps[gate] : PictureId::LampOff,
                                         QSize(size, size) * zoom));
    }
}
