#include "views/cscan/screen/polygon_picture.h"

#include "ui/theme.h"

#include <QPainter>

#include <cmath>

namespace polygon_picture {

constexpr int Left = 200, Right = 529, Top = 10, Bottom = 229, BarsHeight = 215;
constexpr QRgb DarkBlue = qRgb(0, 0, 128), DarkGreen = qRgb(0, 80, 0), DarkRed = qRgb(80, 0, 0);

double PercentOf(const CScanArea& area, int count) {
    return 100.0 * count / std::max(area.pixelCount, 1);
}

/// The percentage at the top of the histogram.
int ScaleTop(const CScanArea& area) {
    return 10 * int(std::ceil(PercentOf(area, std::ranges::max(area.bandCounts)) / 10));
}

int XOfBoundary(int boundary) {
    return Left + boundary * (Right - Left) / CScanArea::bandCount;
}

QRect BarOf(const CScanArea& area, int band) {
    const int count = area.bandCounts[size_t(band)];
    if (count == 0)
        return {};
    const int height = int(PercentOf(area, count) * BarsHeight / ScaleTop(area));
    return {QPoint(XOfBoundary(band), Bottom - height), QPoint(XOfBoundary(band + 1), Bottom)};
}

void WriteCentred(QPainter& painter, int x, int top, const QString& text) {
    painter.drawText(QRect(x - 100, top, 200, 20), Qt::AlignHCenter | Qt::AlignTop, text);
}

/// From here on x counts upwards from this point, and y to the right.
void TurnUpwards(QPainter& painter, QPoint origin) {
    painter.translate(origin);
    painter.rotate(-90);
}

/// Above the two ends of an edge that runs from the origin along x; they give way to each other.
void WriteEnds(QPainter& painter, const CScanArea& area, int length, std::pair<double, QRgb> first,
               std::pair<double, QRgb> last) {
    const auto text = [&area](double value) {
        return QString::number(value, 'f', area.inchUnits ? 2 : 1);
    };
    const auto widthOf = [&](double value) {
        return painter.fontMetrics().horizontalAdvance(text(value));
    };
    const int outwards = std::max(widthOf(first.first) + widthOf(last.first) + 6 - length, 0) / 2;
    painter.setPen(first.second);
    painter.drawText(-outwards, -6, text(first.first));
    painter.setPen(last.second);
    painter.drawText(length + outwards - widthOf(last.first), -6, text(last.first));
    for (const int x : {-1, length})
        painter.fillRect(x, -4, 1, 3, Qt::black);
}

QRect DrawThumbnail(QPainter& painter, const CScanArea& area) {
    const QSize size =
        area.polygonImage.size().scaled(150, 150, Qt::KeepAspectRatio).expandedTo({1, 1});
    const QRect place({(150 - size.width()) / 2 + 20, 25}, size);
    painter.fillRect(place.adjusted(-1, -1, 1, 1), Qt::black);
    painter.drawImage(place, area.polygonImage.mirrored(area.flipped, false));

    painter.setFont(UiFont(8, QFont::Normal));
    std::pair from(area.horizontalFrom, DarkGreen), to(area.horizontalTo, DarkRed);
    if (area.flipped)
        std::swap(from, to);
    painter.save();
    painter.translate(place.topLeft());
    WriteEnds(painter, area, place.width(), from, to);
    TurnUpwards(painter, {0, place.height()});
    WriteEnds(painter, area, place.height(), {area.verticalTo, DarkGreen},
              {area.verticalFrom, DarkRed});
    painter.restore();
    return place;
}

void DrawFigures(QPainter& painter, const CScanArea& area, int x, int top) {
    constexpr int Line = 17;
    const bool inches = area.unitText == u"in";
    const QString mean =
        QStringLiteral("%1 = %2 %3")
            .arg(area.quantitySymbol, QString::number(area.meanValue, 'f', inches ? 3 : 1),
                 area.unitText);
    painter.setFont(UiFont(9));
    painter.setPen(DarkBlue);
    WriteCentred(painter, x, top + 1, mean);
    const QFontMetrics metrics = painter.fontMetrics();
    painter.fillRect(x - metrics.horizontalAdvance(mean) / 2, top - 1,
                     metrics.horizontalAdvance(area.quantitySymbol), 2, QColor(DarkBlue));
    WriteCentred(painter, x, top + Line,
                 QStringLiteral("σ² = ") +
                     QString::number(area.meanSquareDeviation, 'f', inches ? 6 : 2));
    WriteCentred(painter, x, top + 2 * Line, area.areaText);
    WriteCentred(painter, x, top + 3 * Line, area.emptyText);
}

void DrawHistogramAxes(QPainter& painter, const CScanArea& area) {
    painter.setPen(Qt::black);
    painter.drawRect(Left, Top, Right - Left, Bottom - Top);
    painter.setFont(UiFont(9, QFont::Normal));
    for (int boundary = 0; boundary <= CScanArea::bandCount; ++boundary) {
        const bool labelled = boundary % CScanArea::labelStep == 0;
        painter.fillRect(XOfBoundary(boundary), Bottom, 1, labelled ? 6 : 3, Qt::black);
        if (labelled)
            WriteCentred(painter, XOfBoundary(boundary), Bottom + 7,
                         area.bandLabels.value(boundary));
    }
    const auto writeUpwards = [&painter](QPoint middle, const QString& text) {
        painter.save();
        TurnUpwards(painter, middle);
        WriteCentred(painter, 0, 0, text);
        painter.restore();
    };
    const int top = ScaleTop(area);
    for (int percent = 0; percent <= top; percent += 5) {
        const int y = Bottom - percent * BarsHeight / std::max(top, 1);
        const int tick = percent % 10 == 0 ? 5 : 3;
        painter.fillRect(Left - tick, y, tick, 1, Qt::black);
        if (percent > 0)
            painter.fillRect(Left + 1, y, Right - Left - 1, 1, QColor(192, 192, 192));
        if (percent % 10 == 0)
            writeUpwards({Left - 19, y}, QString::number(percent));
    }
    painter.setFont(UiFont(9));
    writeUpwards({Left - 32, Bottom - 35}, QStringLiteral("%"));
    WriteCentred(painter, (Left + Right) / 2, 251,
                 area.quantitySymbol + QStringLiteral(", ") + area.unitText);
}

void DrawBars(QPainter& painter, const CScanArea& area) {
    bool forward = false;
    for (int band = 0; band < CScanArea::bandCount; ++band) {
        const QRect bar = BarOf(area, band), inside = bar.adjusted(1, 1, -1, -1);
        painter.fillRect(bar, Qt::black);
        if (bar.height() <= 2)
            continue;
        painter.fillRect(inside, Qt::white);
        painter.fillRect(inside, QBrush(Qt::black, forward ? Qt::FDiagPattern : Qt::BDiagPattern));
        forward = !forward;
    }
}

} // namespace polygon_picture

void DrawAnalysis(QPainter& painter, const CScanArea& area) {
    using namespace polygon_picture;
    const QRect thumbnail = DrawThumbnail(painter, area);
    DrawFigures(painter, area, thumbnail.center().x(), thumbnail.bottom() + 18);
    DrawHistogramAxes(painter, area);
    DrawBars(painter, area);
}

QString BandTextAt(const CScanArea& area, QPoint point) {
    using namespace polygon_picture;
    for (int band = 0; band < CScanArea::bandCount; ++band) {
        if (BarOf(area, band).contains(point))
            return QStringLiteral("%1 %3 ... %2 %3, %4 %")
                .arg(area.bandLabels.value(band), area.bandLabels.value(band + 1), area.unitText,
                     QString::number(PercentOf(area, area.bandCounts[size_t(band)]), 'f', 1));
    }
    return {};
}
