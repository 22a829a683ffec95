#include "views/strips/fft/frequency_axis.h"

#include "foundation/round.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/strips/fft/fft_inspection.h"
#include "views/strips/screen/strip_chart.h"

#include <QEvent>
#include <QPainter>

FrequencyAxis::FrequencyAxis(StripChart& chart) : QWidget(&chart), m_chart(chart) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    chart.Gutter = chart.Geometry().Vertical ? 18 : 54;
    connect(&chart, &StripChart::Arranged, this, &FrequencyAxis::Follow);
}

static CCTL_AScanStrip* FindSpectra(const StripChart& chart) {
    for (int i = 0; chart.Inspection() && i < std::ssize(chart.Inspection()->Strips); ++i)
        if (chart.StripAt(i).Shown().Type() == StripType::Fft)
            return &chart.StripAt(i);
    return nullptr;
}

void FrequencyAxis::Follow() {
    CCTL_AScanStrip* strip = FindSpectra(m_chart);
    setVisible(strip && !strip->isHidden());
    if (!strip)
        return m_labels.clear();
    strip->installEventFilter(this);
    const StripGeometry& geometry = m_chart.Geometry();
    const int room = RoundToInt(m_chart.Gutter * ZoomOf(*this));
    const QRect frame = strip->geometry();
    if (geometry.Vertical)
        setGeometry(frame.left(), frame.top() - room, frame.width(), room);
    else
        setGeometry(geometry.Flipped ? frame.right() + 1 : frame.left() - room, frame.top(), room,
                    frame.height());

    const CPulrec& settings = strip->Shown().Settings();
    const QStringList labels = {FormatFrequency(settings.GetParamFloat(Param::LowFFT)),
                                FormatFrequency(settings.GetParamFloat(Param::HighFFT))};
    if (std::exchange(m_labels, labels) != labels)
        update();
}

/// New settings show in a new picture of the strip.
bool FrequencyAxis::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Paint)
        QMetaObject::invokeMethod(this, &FrequencyAxis::Follow, Qt::QueuedConnection);
    return false;
}

void FrequencyAxis::paintEvent(QPaintEvent*) {
    if (m_labels.isEmpty())
        return;
    constexpr int Tick = 4, Gap = 6, Border = 2;
    ZoomedPainter painter(*this);
    const QRect area({}, painter.Size);
    painter.setFont(UiFont(7, QFont::Normal));
    painter.setPen(ThemeColor(ThemeText));
    const QColor tick = ThemeColor(ThemeScale);
    const StripGeometry& geometry = m_chart.Geometry();
    if (geometry.Vertical) {
        const QRect texts = area.adjusted(0, 0, 0, -Tick);
        painter.drawText(texts, Qt::AlignLeft | Qt::AlignBottom, m_labels[0]);
        painter.drawText(texts, Qt::AlignRight | Qt::AlignBottom, m_labels[1]);
        for (const int x : {Border, area.width() - 1 - Border})
            painter.fillRect(x, area.height() - Tick, 1, Tick, tick);
        return;
    }
    const QRect texts =
        geometry.Flipped ? area.adjusted(Gap, 0, 0, 0) : area.adjusted(0, 0, -Gap, 0);
    const Qt::Alignment side = geometry.Flipped ? Qt::AlignLeft : Qt::AlignRight;
    painter.drawText(texts, int(side | Qt::AlignTop), m_labels[0]);
    painter.drawText(texts, int(side | Qt::AlignBottom), m_labels[1]);
    for (const int y : {Border, area.height() - 1 - Border})
        painter.fillRect(geometry.Flipped ? 0 : area.width() - Tick, y, Tick, 1, tick);
}
