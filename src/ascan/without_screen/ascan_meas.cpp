#include "ascan/without_screen/ascan_meas.h"

#include "foundation/language.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QPainter>

CAScanMeas::CAScanMeas(QWidget* parent)
    : QWidget(parent), Background(ThemeColor(ThemeBackground)),
      TextColor(ThemeColor(ThemeReadoutText)) {}

void CAScanMeas::BuildLayout() {
    enum Value { T, A, H, VC };
    const QString first = LabelIsS ? QStringLiteral("s") : QStringLiteral("t");
    const QString vc = QStringLiteral("\u0394VC");
    const int middle = width() / 2, half = height() / 2;
    const QRect topLeft(0, 0, middle, half), topRight(middle, 0, width() - middle, half);
    const QRect bottomLeft(0, half, middle, height() - half);

    if (!SingleRow) {
        m_cells = {{first, T, topLeft},
                   {QStringLiteral("a"), A, topRight},
                   {QStringLiteral("H"), H, bottomLeft}};
        if (ShowVC) {
            constexpr int Indent = 20; // its label is longer than the others
            m_cells.push_back(
                {vc, VC, QRect(middle - Indent, half, width() - middle + Indent, height() - half)});
        }
    } else if (ShowVC) {
        m_cells = {{first, T, topLeft},
                   {QStringLiteral("H"), H, topRight},
                   {vc, VC, QRect(0, half, width(), height() - half)}};
    } else {
        m_cells = {{first, T, QRect(0, 0, middle, height())},
                   {QStringLiteral("H"), H, QRect(middle, 0, width() - middle, height())}};
    }
    update();
}

void CAScanMeas::ShowValues(const QString& t, const QString& a, const QString& h,
                            const QString& vc) {
    m_values = {t, a, h, vc};
    repaint();
}

QString CAScanMeas::SpokenName() const {
    return LangText(Text::Measure);
}

QString CAScanMeas::SpokenValue() const {
    QStringList values;
    for (const Cell& cell : m_cells)
        values << cell.Label + u' ' + m_values[size_t(cell.Value)];
    return values.join(QStringLiteral(", "));
}

void CAScanMeas::resizeEvent(QResizeEvent*) {
    BuildLayout();
}

void CAScanMeas::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Background);
    painter.setPen(TextColor);
    painter.setFont(UiFont(10 * ZoomOf(*this)));
    constexpr int Indent = 5;
    for (const Cell& cell : m_cells) {
        painter.drawText(cell.Place.adjusted(Indent, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter,
                         cell.Label + m_values[size_t(cell.Value)]);
    }
}
