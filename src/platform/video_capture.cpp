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
    m_frameSize = size.width() * size.height() * 2;
    v4l2_format format{};
    format.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    v4l2_pix_format& pixels = format.fmt.pix;
    pixels.width = uint32_t(size.width());
    pixels.height = uint32_t(size.height());
    pixels.pixelformat = V4L2_PIX_FMT_YUYV;
    // A driver answers with the nearest format that it has.
    return m_file >= 0 && v4l2_ioctl(m_file, VIDIOC_S_FMT, &format) == 0 &&
           pixels.pixelformat == V4L2_PIX_FMT_YUYV &&
           QSize(int(pixels.width), int(pixels.height)) == size &&
           pixels.bytesperline == pixels.width * 2;
}

bool VideoCapture::Read(QByteArray& frame) {
    constexpr int MostWaiting = 8;
    for (int i = 0; i < MostWaiting; ++i) {
        QByteArray next(m_frameSize, Qt::Uninitialized);
        const ssize_t read = v4l2_read(m_file, next.data(), size_t(next.size()));
        if (read < 0)
            return errno == EAGAIN || errno == EINTR;
        if (read == m_frameSize)
            frame = std::move(next);
    }
    return true;
}
