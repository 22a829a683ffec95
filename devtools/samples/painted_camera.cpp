#include "devtools/samples/painted_camera.h"

#include "camera/camera_recording.h"
#include "foundation/round.h"

#include <cstring>

namespace {

struct Yuv {
    uint8_t Y, U = 128, V = 128;
};
constexpr Yuv Steel{150, 134, 124}, Rule{205, 60, 146}, Ink{24}, Paper{235}, Probe{70, 180, 110};

/// Along the top, the position in tenths of a millimetre: a field for each bit.
constexpr int CodeBits = 16, CodeWidth = 20, CodeHeight = 6;
constexpr int PixelsPerMillimetre = 6, Middle = 160;

/// In pairs of pixels, as the format has them.
void Fill(QByteArray& frame, QRect area, Yuv color) {
    area &= QRect({}, CameraFrameSize);
    const uint8_t pair[] = {color.Y, color.U, color.Y, color.V};
    const QByteArray row =
        QByteArray(reinterpret_cast<const char*>(pair), sizeof pair).repeated(area.width() / 2);
    for (int y = area.top(); y <= area.bottom(); ++y)
        std::memcpy(frame.data() + (y * CameraFrameSize.width() + area.x() / 2 * 2) * 2,
                    row.constData(), size_t(row.size()));
}

/// Of digits that have 3 x 5 dots, since a program without windows has no fonts.
void WriteNumber(QByteArray& frame, int number, QPoint topMiddle) {
    static constexpr uint16_t Digits[] = {075557, 026227, 071747, 071717, 055711,
                                          074717, 074757, 071111, 075757, 075717};
    constexpr int Dot = 2;
    const QByteArray text = QByteArray::number(number);
    QPoint corner = topMiddle - QPoint(int(text.size()) * 2 * Dot - Dot, 0);
    for (const char digit : text) {
        for (int dot = 0; dot < 15; ++dot)
            if (Digits[digit - '0'] >> (14 - dot) & 1)
                Fill(frame, {corner + QPoint(dot % 3, dot / 3) * Dot, QSize(Dot, Dot)}, Ink);
        corner.rx() += 4 * Dot;
    }
}

} // namespace

QByteArray PaintedFrame(double position) {
    QByteArray frame(CameraFrameBytes, Qt::Uninitialized);
    Fill(frame, {{}, CameraFrameSize}, Steel);
    Fill(frame, {0, 150, CameraFrameSize.width(), 50}, Rule);
    const int nearest = RoundToInt(position / 5) * 5;
    for (int mark = std::max(nearest - 30, 0); mark <= nearest + 30; mark += 5) {
        const int x = Middle + 2 * RoundToInt((mark - position) * PixelsPerMillimetre / 2);
        Fill(frame, {x, 150, 2, mark % 10 == 0 ? 22 : 12}, Ink);
        if (mark % 10 == 0)
            WriteNumber(frame, mark, {x, 178});
    }
    Fill(frame, {Middle - 4, 0, 10, 70}, Ink);
    Fill(frame, {Middle - 36, 70, 74, 74}, Probe);
    Fill(frame, {Middle, 124, 2, 20}, Paper);
    const int code = RoundToInt(position * 10);
    for (int bit = 0; bit < CodeBits; ++bit)
        Fill(frame, {bit * CodeWidth, 0, CodeWidth, CodeHeight}, code >> bit & 1 ? Paper : Ink);
    return frame;
}

double PositionInPicture(const QImage& picture) {
    uint16_t code = 0;
    for (int bit = 0; bit < CodeBits; ++bit)
        if (qGray(picture.pixel(bit * CodeWidth + CodeWidth / 2, CodeHeight / 2)) > 128)
            code |= uint16_t(1 << bit);
    return int16_t(code) / 10.0;
}

CameraImages PaintedRecording(float length, int columns) {
    constexpr int ColumnsPerFrame = 2;
    CameraRecording recording(columns);
    for (int place = 0; place < columns; place += ColumnsPerFrame)
        recording.Add(PaintedFrame(double(length) * place / columns), place);
    recording.Finish();
    return recording.Images();
}

struct PaintedCamera::Source : IFrameSource {
    explicit Source(const PaintedCamera& camera) : Camera(camera) {}
    bool GrabFrame(QByteArray& frame) override {
        frame = PaintedFrame(Camera.m_position());
        return Camera.Plugged;
    }
    const PaintedCamera& Camera;
};

std::unique_ptr<IFrameSource> PaintedCamera::ConnectCamera() const {
    return Plugged ? std::make_unique<Source>(*this) : nullptr;
}
