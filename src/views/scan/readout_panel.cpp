#include "views/scan/readout_panel.h"

#include "ui/fitting_text.h"
#include "ui/theme.h"
#include "ui/zoom.h"

void ReadoutPanel::SetTitle(const QString& title) {
    m_title = title;
    update();
}

void ReadoutPanel::SetRows(std::vector<QStringList> rows) {
    if (rows == m_rows)
        return;
    m_rows = std::move(rows);
    update();
}

QString ReadoutPanel::SpokenValue() const {
    QStringList rows;
    for (const QStringList& row : m_rows)
        rows << row.join(u' ');
    return rows.join(u'\n');
}

bool ReadoutPanel::Fits(const QString& text) {
    return QFontMetrics(UiFont(9)).horizontalAdvance(text) < Width - 2 * Padding;
}

void ReadoutPanel::paintEvent(QPaintEvent*) {
    ZoomedPainter painter(*this);
    const QRect panel({}, painter.Size);
    painter.fillRect(panel.adjusted(0, RowHeight + 1, -1, -1), ThemeColor(ThemeValue));
    painter.setPen(ThemeColor(ThemePostProcessingFrame));
    painter.drawRect(panel.adjusted(0, 0, -1, -1));
    painter.setFont(UiFont(9));
    painter.setPen(ThemeColor(ThemeText));
    DrawFittingText(painter, QRect(Padding, 1, panel.width() - 2 * Padding, RowHeight), m_title);
    painter.setPen(ThemeColor(ThemeValueText));
    int y = RowHeight + 1;
    for (const QStringList& row : m_rows) {
        for (int i = 0; i < row.size(); ++i) {
            const int cell = (panel.width() - 2 * Padding) / int(row.size());
            DrawFittingText(painter, QRect(Padding + i * cell, y, cell, RowHeight), row[i]);
        }
        y += RowHeight;
    }
}
