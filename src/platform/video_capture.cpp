#include "platform/video_capture.h"

#include <QDir>

#include <cerrno>
#include <fcntl.h>
#include <libv4l2.h>
#include <linux/videodev2.h>
#include <sys/ioctl.h>
#include <unistd.h>

/// A camera has several device files; all but one carry only data about its pictures.
static bool TakesPictures(const QString& device) {
    const int file = open(QFile::encodeName(device), O_RDWR | O_NONBLOCK | O_CLOEXEC);
    if (file < 0)
        return false;
    v4l2_capability told{};
    const bool answered = ioctl(file, VIDIOC_QUERYCAP, &told) == 0;
    close(file);
    const uint32_t own =
        told.capabilities & V4L2_CAP_DEVICE_CAPS ? told.device_caps : told.capabilities;
    return answered && own & V4L2_CAP_VIDEO_CAPTURE;
}

QString FindVideoDevice() {
    const QDir devices(QStringLiteral("/dev"));
    for (const QString& name : devices.entryList({QStringLiteral("video*")}, QDir::System))
        if (TakesPictures(devices.filePath(name)))
            return devices.filePath(name);
    return {};
}

VideoCapture::~VideoCapture() {
    if (m_file >= 0)
        v4l2_close(m_file);
}

bool VideoCapture::Open(const QString& device, QSize size) {
    m_file = v4l2_open(QFile::encodeName(device), O_RDWR | O_NONBLOCK | O_CLOEXEC);
    m_size = size;
    v4l2_format format{};
    format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    v4l2_pix_format& pixels = format.fmt.pix;
    pixels.width = uint32_t(size.width());
    pixels.height = uint32_t(size.height());
    // Not YUY2, which many cameras lack: this the library makes of whatever they have.
    pixels.pixelformat = V4L2_PIX_FMT_YUV420;
    return m_file >= 0 && v4l2_ioctl(m_file, VIDIOC_S_FMT, &format) == 0 &&
           pixels.pixelformat == V4L2_PIX_FMT_YUV420 &&
           QSize(int(pixels.width), int(pixels.height)) == size &&
           pixels.bytesperline == pixels.width;
}

/// From three planes, of which those of the colours have half the rows and columns.
static QByteArray Yuy2Of(const QByteArray& planes, QSize size) {
    const int width = size.width(), height = size.height();
    QByteArray frame(width * height * 2, Qt::Uninitialized);
    const char* y = planes.constData();
    char* to = frame.data();
    for (int row = 0; row < height; ++row) {
        const char* u = planes.constData() + width * height + row / 2 * (width / 2);
        const char* v = u + width * height / 4;
        for (int pair = 0; pair < width / 2; ++pair) {
            *to++ = *y++;
            *to++ = *u++;
            *to++ = *y++;
            *to++ = *v++;
        }
    }
    return frame;
}

bool VideoCapture::Read(QByteArray& frame) {
    constexpr int MostWaiting = 8;
    QByteArray newest, next(m_size.width() * m_size.height() * 3 / 2, Qt::Uninitialized);
    ssize_t read = 0;
    for (int i = 0; i < MostWaiting && read >= 0; ++i) {
        read = v4l2_read(m_file, next.data(), size_t(next.size()));
        if (read == next.size())
            newest = next;
    }
    const bool gone = read < 0 && errno != EAGAIN && errno != EINTR && errno != EIO; // damaged
    if (!newest.isEmpty())
        frame = Yuy2Of(newest, m_size);
    return !gone;
}
