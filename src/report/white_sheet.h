#pragma once

#include <QImage>

/// To draw a picture of this size on, with `sharpness` pixels along each of the screen's: paper has
/// more.
inline QImage WhiteSheet(QSize size, int sharpness = 3) {
    QImage sheet(size * sharpness, QImage::Format_RGB32);
    sheet.setDevicePixelRatio(sharpness);
    sheet.fill(Qt::white);
    return sheet;
}
