#include "ascan/ascan_markings.h"

#include "ascan/ascan_drawing.h"
#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QPainter>

#include <algorithm>

/// A label whose middle lies on the row, as far as there is place.
static void DrawLabel(QPainter& painter, int row, const QString& text, int left = 0) {
    const int half = painter.fontMetrics().height() / 2 + 1;
    const int top = std::max(std::min(row + half, painter.window().height()) - 2 * half, 0);
    const QRect line(left, top, painter.window().width() - left - 1, 2 * half);
    painter.drawText(line, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine, text);
}

void CCTL_AScanMarkings::DrawContents(QPainter& painter) {
    const QSize size = ClientSize();
    painter.fillRect(QRect(QPoint(), size), ThemeColor(ThemePanel));
    painter.setFont(UiFont(8 * ZoomOf(*this)));
    painter.setPen(ThemeColor(ThemePanelText));

    if (m_channel)
        DrawScale(painter);
    painter.setPen(ThemeColor(ThemeParamFrame));
    painter.drawLine(size.width() - 1, 0, size.width() - 1, PlotHeight());
}

void CCTL_AScanMarkings::DrawScale(QPainter& painter) const {
    const int top = painter.fontMetrics().height() / 2;
    const int bottom = PlotHeight() - top;
    switch (m_channel->GetDisplayMode()) {
    case DisplayMode::FullWave:
    case DisplayMode::Negative:
    case DisplayMode::Positive:
        DrawLabel(painter, top, QStringLiteral("100%"));
        DrawLabel(painter, bottom, QStringLiteral("0%"));
        break;
    case DisplayMode::RF:
        DrawLabel(painter, top, QStringLiteral("100%"));
        DrawLabel(painter, (top + bottom) / 2, QStringLiteral("0%"));
        DrawLabel(painter, bottom, QStringLiteral("-100%"));
        break;
    case DisplayMode::Spectrum:
        DrawSpectrumScale(painter);
        break;
    case DisplayMode::Logarithmic:
        for (const int percent : {100, 1}) {
            const double level = LogarithmicLevel(percent, m_channel->GetParamFloat(Param::Gain));
            DrawLabel(painter, RoundToInt(PlotHeight() * (1 - level / 200)),
                      QString("%1%").arg(percent));
        }
        break;
    }
}

void CCTL_AScanMarkings::DrawSpectrumScale(QPainter& painter) const {
    QStringList labels = {QStringLiteral("95%"), QStringLiteral("0%")};
    if (m_channel->Spectrum.FFTLogNormalize) {
        labels.clear();
        for (int db = 0; db >= std::min(m_channel->Spectrum.FFTLogDB, -10); db -= 10)
            labels << QString("%1db").arg(db);
    }
    const float first = 0.05F * float(PlotHeight());
    const float step = (float(PlotHeight()) - first) / float(labels.size() - 1);
    for (qsizetype i = 0; i < labels.size(); ++i) {
        const int row = RoundToInt(first + float(i) * step);
        DrawLabel(painter, row, labels[i], 10);
        painter.save();
        painter.setPen(QColor(255, 255, 0));
        painter.drawLine(0, row, 6, row);
        painter.restore();
    }
}
