#include "tools/filter_bar.h"

#include "foundation/round.h"
#include "ui/zoom.h"

#include <QMouseEvent>

static constexpr FilterBar::Marker AllMarkers[] = {
    FilterBar::Marker::Amplitude, FilterBar::Marker::Minimum, FilterBar::Marker::Maximum};

class FilterBar::MarkerPick : public PointerPick {
public:
    explicit MarkerPick(FilterBar& bar) : m_bar(bar) {}
    QRect Bounds() const override { return m_bar.Reach(); }
    void Move(QPoint place) override { m_bar.MoveTo(place.x()); }
    bool Click() override { return true; }
    void Cancel() override { m_bar.Restore(); }

private:
    FilterBar& m_bar;
};

QColor FilterBar::ColorOf(Marker marker) {
    constexpr QRgb Colors[] = {qRgb(255, 0, 0), qRgb(0, 240, 0), qRgb(0, 240, 255)};
    return Colors[int(marker)];
}

FilterBar::FilterBar(Content content, const ScanFilter& filter, QWidget* parent)
    : PaletteBar(parent), m_filter(filter) {
    // Behind the scale the bar goes on in its weakest colour.
    const QRgb weakest = content.Table[LevelWeakest];
    std::fill(content.Table.begin() + LevelNoData, content.Table.end(), weakest);
    Show(std::move(content));
}

int FilterBar::PlaceOf(Marker marker) const {
    if (marker == Marker::Amplitude)
        return m_filter.Level;
    const DistanceScale& scale = *Shown().Distances;
    const double distance = marker == Marker::Minimum ? m_filter.MinDistance : m_filter.MaxDistance;
    return std::clamp(RoundToInt((distance - scale.Start) * ScaleWidth / scale.Range), 0,
                      ScaleWidth);
}

QPoint FilterBar::Handle(Marker marker) const {
    if (marker == Marker::Amplitude)
        return {ScaleLeft + 2 * PlaceOf(marker), Frame.bottom() + 4};
    return {ScaleLeft + PlaceOf(marker), Frame.top() - 4};
}

QPoint FilterBar::PlaceUnder(QPoint position) const {
    const int x = RoundToInt(position.x() / ZoomOf(*this)) - ScaleLeft;
    return {m_marker == Marker::Amplitude ? RoundToInt(x / 2.0) : x, 0};
}

QRect FilterBar::Reach() const {
    constexpr int Gap = 3;
    const auto between = [](int first, int last) {
        return QRect(QPoint(first, 0), QPoint(last, 0));
    };
    if (m_marker == Marker::Amplitude)
        return between(0, NoFilterCut);
    if (m_marker == Marker::Minimum)
        return between(0, std::max(PlaceOf(Marker::Maximum) - Gap, 0));
    return between(std::min(PlaceOf(Marker::Minimum) + Gap, ScaleWidth), ScaleWidth);
}

void FilterBar::Begin(Marker marker) {
    m_picker.Cancel();
    m_marker = marker;
    m_before = m_filter;
}

void FilterBar::MoveTo(int place) {
    place = std::clamp(place, Reach().left(), Reach().right());
    if (place == PlaceOf(m_marker))
        return;
    if (m_marker == Marker::Amplitude) {
        m_filter.Level = place;
    } else {
        const DistanceScale& scale = *Shown().Distances;
        (m_marker == Marker::Minimum ? m_filter.MinDistance : m_filter.MaxDistance) =
            scale.Start + scale.Range * place / ScaleWidth;
    }
    update();
    emit Changed();
}

void FilterBar::Restore() {
    m_filter = m_before;
    update();
    emit Changed();
}

void FilterBar::Pick(Marker marker) {
    if (!Has(marker) || m_dragged)
        return;
    Begin(marker);
    m_picker.Begin(std::make_unique<MarkerPick>(*this), {PlaceOf(marker), 0});
}

void FilterBar::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton)
        return;
    // Large enough for a finger; of two markers that lie close the nearer one.
    const QPoint place = (event->position() / ZoomOf(*this)).toPoint();
    int nearest = 13;
    for (const Marker marker : AllMarkers) {
        if (!Has(marker))
            continue;
        const QPoint beside = place - Handle(marker);
        if (std::abs(beside.x()) < nearest && std::abs(beside.y()) <= 14) {
            nearest = std::abs(beside.x());
            Begin(marker);
            m_dragged = beside.x();
        }
    }
}

void FilterBar::mouseMoveEvent(QMouseEvent* event) {
    if (m_dragged)
        MoveTo(PlaceUnder(event->position().toPoint() - QPoint(*m_dragged, 0) * ZoomOf(*this)).x());
}

void FilterBar::mouseReleaseEvent(QMouseEvent* event) {
    if (std::exchange(m_dragged, std::nullopt) && event->button() == Qt::RightButton)
        Restore();
}

void FilterBar::paintEvent(QPaintEvent* event) {
    PaletteBar::paintEvent(event);
    ZoomedPainter painter(*this);
    for (const Marker marker : AllMarkers) {
        if (!Has(marker))
            continue;
        const int x = Handle(marker).x();
        painter.fillRect(x, Frame.top() + 2, 1, Frame.height() - 4, ColorOf(marker));
        painter.fillRect(x + 1, Frame.top() + 2, 1, Frame.height() - 4, Qt::white);
        const bool below = marker == Marker::Amplitude;
        const int tip = below ? Frame.bottom() : Frame.top(), base = tip + (below ? 9 : -9);
        painter.setPen(Qt::black);
        painter.setBrush(ColorOf(marker));
        painter.drawPolygon(QPolygon({{x, tip}, {x - 6, base}, {x + 6, base}}));
    }
}
