#include "camera/camera_picture.h"

#include "ui/theme.h"

#include <QPainter>

#include <algorithm>

/// BT.601 in integers.
static QRgb ColorOfYuv(int y, int u, int v) {
    const int c = 298 * (y - 16) + 128, d = u - 128, e = v - 128;
    const auto level = [](int value) { return std::clamp(value >> 8, 0, 255); };
    return qRgb(level(c + 409 * e), level(c - 100 * d - 208 * e), level(c + 516 * d));
}

/// From the lower left corner up along the diagonal.
static void DrawTitleAcross(QImage& picture, const QString& title) {
    QPainter painter(&picture);
    painter.setWindow({QPoint(), CameraFrameSize});
    painter.translate(0, 230);
    painter.rotate(323);
    painter.setFont(UiPixelFont(title.size() < 30 ? 20 : 10));
    painter.setPen(QColor(0, 0, 255, 30));
    painter.drawText(QRect(0, 0, 400, 50), Qt::AlignHCenter | Qt::TextWrapAnywhere, title);
}

QImage CameraPicture(const QByteArray& frame, QSize size, const QString& title) {
    const bool whole = !size.isEmpty() && frame.size() == qint64(size.width()) * size.height() * 2;
    QImage picture(whole ? size : CameraFrameSize, QImage::Format_RGB32);
    picture.fill(Qt::black);
    if (!whole || picture.isNull())
        return picture;
    // Rows of this format have no gaps, so a pair of pixels may lie in two of them.
    auto* pixel = reinterpret_cast<QRgb*>(picture.bits());
    const auto* group = reinterpret_cast<const uint8_t*>(frame.constData());
    for (qsizetype left = frame.size() / 4; left > 0; --left, group += 4) {
        *pixel++ = ColorOfYuv(group[0], group[1], group[3]);
        *pixel++ = ColorOfYuv(group[2], group[1], group[3]);
    }
    if (!title.isEmpty())
        DrawTitleAcross(picture, title);
    return picture;
}
