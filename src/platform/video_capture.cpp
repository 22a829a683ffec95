#include "platform/video_capture.h"

#include <QDir>
#include <QRect>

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

QStringList VideoDevices() {
    const QDir folder(QStringLiteral("/dev"));
    QStringList devices;
    for (const QString& name : folder.entryList({QStringLiteral("video*")}, QDir::System))
        if (TakesPictures(folder.filePath(name)))
            devices << folder.filePath(name);
    return devices;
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
    // Not YUY2, which many cameras lack: this the library makes of whatever they have. The size is
    // the nearest one that it can make.
    pixels.pixelformat = V4L2_PIX_FMT_YUV420;
    if (m_file < 0 || v4l2_ioctl(m_file, VIDIOC_S_FMT, &format) != 0)
        return false;
    m_taken = {int(pixels.width), int(pixels.height)};
    const bool isEven = m_taken.width() % 2 == 0 && m_taken.height() % 2 == 0;
    return pixels.pixelformat == V4L2_PIX_FMT_YUV420 && pixels.bytesperline == pixels.width &&
           isEven;
}

/// The whole picture, between black bars if it has another shape. It comes in three planes, of
/// which those of the colours have half the rows and columns.
static QByteArray Yuy2Of(const QByteArray& planes, QSize taken, QSize size) {
    QByteArray frame = QByteArray::fromHex("1080").repeated(size.width() * size.height());
    QRect place({}, taken.scaled(size, Qt::KeepAspectRatio));
    place.moveCenter(QRect({}, size).center());
    const char* brightness = planes.constData();
    const char* colors[] = {brightness + taken.width() * taken.height(),
                            brightness + taken.width() * taken.height() * 5 / 4};
    for (int y = place.top(); y <= place.bottom(); ++y) {
        const int row = (y - place.top()) * taken.height() / place.height();
        char* to = frame.data() + (y * size.width() + place.left()) * 2;
        for (int x = place.left(); x <= place.right(); ++x) {
            const int column = (x - place.left()) * taken.width() / place.width();
            *to++ = brightness[row * taken.width() + column];
            *to++ = colors[x % 2][row / 2 * (taken.width() / 2) + column / 2];
        }
    }
    return frame;
}

bool VideoCapture::Read(QByteArray& frame) {
    constexpr int MostWaiting = 8;
    QByteArray newest, next(m_taken.width() * m_taken.height() * 3 / 2, Qt::Uninitialized);
    ssize_t read = 0;
    for (int i = 0; i < MostWaiting && read >= 0; ++i) {
        read = v4l2_read(m_file, next.data(), size_t(next.size()));
        if (read == next.size())
            newest = next;
    }
    const bool gone = read < 0 && errno != EAGAIN && errno != EINTR && errno != EIO; // damaged
    if (!newest.isEmpty())
        frame = Yuy2Of(newest, m_taken, m_size);
    return !gone;
}
