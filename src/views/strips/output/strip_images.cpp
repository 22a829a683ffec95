#include "views/strips/output/strip_images.h"

#include "foundation/round.h"
#include "ui/theme.h"
#include "views/strips/screen/strip_ruler.h"
#include "views/strips/strip_marks.h"

#include <QBuffer>
#include <QPainter>

/// Black on white, whatever the theme.
static QImage RulerOnWhite(const StripGeometry& view, bool imperial, int from, int to) {
    StripRuler ruler;
    ruler.resize(view.ViewSize(StripRuler::ThicknessFor(view.Vertical)));
    ruler.Show(view, imperial);
    const int origin = RoundToInt(view.Origin / view.LengthPerPixel());
    QImage image = ruler.DrawRangeToBitmap(origin + from, origin + to)
                       .toImage()
                       .convertToFormat(QImage::Format_RGB32);
    const auto distance = [paper = ThemeColor(ThemeBackground).rgb()](QRgb color) {
        return std::abs(qRed(color) - qRed(paper)) + std::abs(qGreen(color) - qGreen(paper)) +
               std::abs(qBlue(color) - qBlue(paper));
    };
    const int ink = std::max(distance(ThemeColor(ThemeScale).rgb()), 1);
    for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.bits()),
                                 size_t(image.sizeInBytes()) / sizeof(QRgb))) {
        const int grey = 255 - std::min(distance(pixel) * 255 / ink, 255);
        pixel = qRgb(grey, grey, grey);
    }
    return image;
}

/// A part of the image that can be painted on by itself.
static QImage WindowInto(QImage& image, const QRect& part) {
    return {image.scanLine(part.top()) + part.left() * qsizetype(sizeof(QRgb)), part.width(),
            part.height(), image.bytesPerLine(), image.format()};
}

QImage RenderStripRange(const StripInspection& inspection, const std::vector<int>& strips,
                        const StripImageLayout& layout, int from, int to) {
    constexpr int LongestPiece = 16'000; // a painter is not reliable beyond 32,767 pixels
    const StripGeometry whole = layout.Geometry.Piece(from, to);
    const int ruler = StripRuler::ThicknessFor(whole.Vertical);
    const int breadth = ruler + int(strips.size()) * (layout.Thickness + 1) - 1;
    QImage image(whole.ViewSize(breadth), QImage::Format_RGB32);
    if (image.isNull())
        return {};
    image.fill(Qt::white);
    const auto at = [&](int along, int across) {
        return whole.Vertical ? QPoint(across, along) : QPoint(along, across);
    };
    for (int first = from; first < to; first += LongestPiece) {
        const int end = std::min(first + LongestPiece, to);
        const StripGeometry piece = whole.Piece(first, end);
        QImage window = WindowInto(
            image, {at(whole.Flipped ? to - end : first - from, 0), piece.ViewSize(breadth)});
        QPainter painter(&window);
        painter.drawImage(0, 0, RulerOnWhite(layout.Geometry, inspection.Imperial, first, end));
        for (int across = ruler; const int strip : strips) {
            QImage picture = RenderToBitmap(inspection, inspection.Strips[size_t(strip)], piece,
                                            layout.Thickness);
            if (layout.DrawExportOverlay && !picture.isNull()) {
                QPainter overlay(&picture);
                layout.DrawExportOverlay(overlay, piece);
            }
            painter.drawImage(at(0, across), picture);
            across += layout.Thickness + 1;
        }
    }
    return image;
}

ResultCode SaveBitmap(const QImage& image, const QString& path, const FileSaver& save) {
    return GuardFileOperation([&] {
        QBuffer bytes;
        if (!image.save(&bytes, "BMP"))
            return ResultCode::OutOfMemory;
        FileWriter file;
        file.WriteBytes(bytes.data());
        return save(file, path);
    });
}
