#include "foundation/round.h"
#include "views/bscan/bscan_data.h"

#include <algorithm>

QImage BScanData::MakePicture(int width, int height) {
    QImage picture(width, height, QImage::Format_Indexed8);
    QList<QRgb> palette(256, qRgb(0, 0, 0));
    palette[Background] = qRgb(255, 255, 255);
    palette[Bar] = qRgb(0, 0, 128);
    palette[FirstCursor] = qRgb(0, 255, 0);
    palette[SecondCursor] = qRgb(255, 0, 0);
    palette[SelectedCursor] = qRgb(255, 0, 255);
    picture.setColorTable(palette);
    picture.fill(Background);
    return picture;
}

namespace {

/// Gate A over the height of the picture.
struct DepthScale {
    float Start, Width;
    int Height;

    /// How many pixels the bar of this depth has. An echo above the scale, which a segment with an
    /// earlier gate can have, is the thinnest wall of all: it must not look like a lost one.
    int BarHeight(float depth) const {
        constexpr int AboveScale = 4;
        if (depth < 0 || !(Width > 0))
            return 0;
        const int row = RoundToInt((depth - Start) * float(Height - 1) / Width);
        return std::min(row < 0 ? AboveScale : row + 1, Height);
    }
};

void DrawBars(QImage& picture, std::span<const int> heights) {
    for (int y = 0; y < picture.height(); ++y) {
        uchar* line = picture.scanLine(y);
        for (size_t x = 0; x < heights.size(); ++x)
            line[x] = y < heights[x] ? BScanData::Bar : BScanData::Background;
    }
}

} // namespace

QImage BScanData::DrawColumns(int first, int width, int height) const {
    QImage picture = MakePicture(width, height);
    const DepthScale scale{GateStart(), GateWidth(), height};
    std::vector<int> heights(size_t(width), 0);
    for (int x = 0; x < width; ++x)
        if (IsValidIndex(first + x))
            heights[size_t(x)] = scale.BarHeight(GetDepth(first + x));
    DrawBars(picture, heights);
    return picture;
}
