#include "truth/sightings.h"

#include "report/printer.h"

#include <QRegularExpression>

#include <cmath>

QPoint RuledPicture::PixelOf(QPointF place) const {
    const double x = (place.x() - Shows.left()) / Shows.width();
    const double y = (place.y() - Shows.top()) / Shows.height();
    if (std::isnan(x + y))
        return {};
    return {int(Area.left() + (Flipped ? 1 - x : x) * Area.width()),
            int(Area.top() + y * Area.height())};
}

void RuledPicture::Visit(const QRectF& window,
                         const std::function<void(QPointF, QRgb)>& take) const {
    const double sharpness = Image.devicePixelRatio();
    const QRect pixels = QRect::span(PixelOf(window.topLeft()) * sharpness,
                                     PixelOf(window.bottomRight()) * sharpness) &
                         Image.rect();
    for (int y = pixels.top(); y <= pixels.bottom(); ++y)
        for (int x = pixels.left(); x <= pixels.right(); ++x) {
            const double right = ((x + 0.5) / sharpness - Area.left()) / Area.width();
            const double down = ((y + 0.5) / sharpness - Area.top()) / Area.height();
            take({Shows.left() + (Flipped ? 1 - right : right) * Shows.width(),
                  Shows.top() + down * Shows.height()},
                 Image.pixel(x, y));
        }
}

QPointF RuledPicture::MiddleOf(const QRectF& window,
                               const std::function<bool(QRgb)>& counts) const {
    QPointF sum;
    int count = 0;
    Visit(window, [&](QPointF place, QRgb color) {
        if (counts(color)) {
            sum += place;
            ++count;
        }
    });
    return count > 0 ? sum / count : QPointF(NAN, NAN);
}

QPointF RuledPicture::SpotIn(const QRectF& window) const {
    const auto contrast =
        [ground = Image.pixel(PixelOf(window.topLeft()) * Image.devicePixelRatio())](QRgb color) {
            return std::abs(qRed(color) - qRed(ground)) + std::abs(qGreen(color) - qGreen(ground)) +
                   std::abs(qBlue(color) - qBlue(ground));
        };
    int most = 0;
    Visit(window, [&](QPointF, QRgb color) { most = std::max(most, contrast(color)); });
    return MiddleOf(window, [&](QRgb color) { return contrast(color) > most / 2; });
}

Printed::Printed(const CPrinter& report) {
    for (const ReportPage& page : report.Layout()) {
        for (const PageText& text : page.Texts)
            Text += u'|' + text.Text;
        for (const PagePicture& picture : page.Pictures)
            Pictures.push_back(picture.Picture);
    }
}

double LengthAfter(const QString& text, const QString& label) {
    const auto found =
        QRegularExpression(QRegularExpression::escape(label) + "(-?[0-9.]+) ?(mm|in)").match(text);
    EXPECT_TRUE(found.hasMatch()) << qPrintable(label) << " in " << qPrintable(text);
    if (!found.hasMatch())
        return NAN;
    return found.captured(1).toDouble() * (found.captured(2) == "in" ? 25.4 : 1);
}

QStringList RecordOrders(double from, double to, double step) {
    constexpr int InOneRecord = 100;
    QStringList orders;
    for (int i = 0; from + i * step <= to; ++i) {
        if (i % InOneRecord == 0)
            orders << "record";
        orders.last() += QString(" %1").arg(from + i * step);
    }
    return orders;
}
