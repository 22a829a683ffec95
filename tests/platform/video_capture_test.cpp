#include "platform/video_capture.h"
#include "support/wait_until.h"

#include <QTemporaryFile>

#include <array>
#include <cerrno>
#include <cstdarg>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <linux/videodev2.h>
#include <sys/syscall.h>
#include <unistd.h>
#include <vector>

namespace {

/// A camera that has one format and one size, neither of which is what the program wants. The left
/// half of its picture is white, the right one black.
struct ForeignCamera {
    uint32_t Width = 640, Height = 480, Bytes = Width * Height * 2;
    int Error = 0;                    ///< in place of a picture
    std::vector<uint32_t> Empty = {}; ///< buffers

    int Answer(int file, uint32_t command, void* argument) {
        switch (command) {
        case VIDIOC_QUERYCAP: {
            auto& told = *static_cast<v4l2_capability*>(argument);
            told = {};
            told.capabilities = V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_STREAMING;
            return 0;
        }
        case VIDIOC_ENUM_FMT: {
            auto& format = *static_cast<v4l2_fmtdesc*>(argument);
            format.pixelformat = V4L2_PIX_FMT_UYVY;
            return format.index == 0 ? 0 : EINVAL;
        }
        case VIDIOC_ENUM_FRAMESIZES: {
            auto& size = *static_cast<v4l2_frmsizeenum*>(argument);
            size.type = V4L2_FRMSIZE_TYPE_DISCRETE;
            size.discrete = {Width, Height};
            return size.index == 0 ? 0 : EINVAL;
        }
        case VIDIOC_G_FMT:
        case VIDIOC_TRY_FMT:
        case VIDIOC_S_FMT: {
            v4l2_pix_format& pixels = static_cast<v4l2_format*>(argument)->fmt.pix;
            pixels = {};
            pixels.width = Width;
            pixels.height = Height;
            pixels.pixelformat = V4L2_PIX_FMT_UYVY;
            pixels.bytesperline = Width * 2;
            pixels.sizeimage = Bytes;
            return 0;
        }
        case VIDIOC_REQBUFS:
            return ftruncate(file, Bytes * static_cast<v4l2_requestbuffers*>(argument)->count);
        case VIDIOC_QUERYBUF: {
            auto& buffer = *static_cast<v4l2_buffer*>(argument);
            buffer.length = Bytes;
            buffer.m.offset = buffer.index * Bytes;
            return 0;
        }
        case VIDIOC_QBUF:
            Empty.push_back(static_cast<v4l2_buffer*>(argument)->index);
            return 0;
        case VIDIOC_DQBUF:
            return Error != 0 ? Error : Fill(file, *static_cast<v4l2_buffer*>(argument));
        case VIDIOC_STREAMON:
        case VIDIOC_STREAMOFF:
            return 0;
        }
        return ENOTTY;
    }
    int Fill(int file, v4l2_buffer& buffer) {
        if (Empty.size() < 2) // it is at work on this one
            return EAGAIN;
        buffer.index = Empty.front();
        buffer.bytesused = Bytes;
        Empty.erase(Empty.begin());
        std::vector<uint8_t> picture(Bytes, 128);
        for (uint32_t i = 1; i < Bytes; i += 2)
            picture[i] = i % (2 * Width) < Width ? 235 : 16;
        return pwrite(file, picture.data(), Bytes, buffer.index * Bytes) == Bytes ? 0 : EIO;
    }
} foreignCamera;

} // namespace

/// Takes the place of the system's in this program. Whatever is asked of a camera passes here.
long syscall(long number, ...) noexcept {
    static auto* const system = reinterpret_cast<long (*)(long, ...)>(dlsym(RTLD_NEXT, "syscall"));
    std::array<long, 6> its;
    va_list list;
    va_start(list, number);
    for (long& argument : its)
        argument = va_arg(list, long);
    va_end(list);
    if (number != SYS_ioctl || _IOC_TYPE(its[1]) != 'V')
        return system(number, its[0], its[1], its[2], its[3], its[4], its[5]);
    errno = foreignCamera.Answer(int(its[0]), uint32_t(its[1]), reinterpret_cast<void*>(its[2]));
    return errno == 0 ? 0 : -1;
}

TEST(VideoCapture, HasTheWholePictureOfACameraWithAnotherFormatAndSizeUntilItIsPulled) {
    const QByteArray white("eb80"), black("1080");
    for (const auto& [width, height, bar] : {std::tuple{640U, 480U, 0}, {1280U, 720U, 30}}) {
        foreignCamera = {.Width = width, .Height = height};
        QTemporaryFile device;
        ASSERT_TRUE(device.open());
        VideoCapture capture;
        ASSERT_TRUE(capture.Open(device.fileName(), {320, 240}));
        QByteArray frame;
        ASSERT_TRUE(WaitUntil([&] { return !capture.Read(frame) || !frame.isEmpty(); }));
        ASSERT_EQ(frame.size(), 320 * 240 * 2);
        for (int row = 0; row < 240; ++row) {
            const bool inside = row >= bar && row < 240 - bar;
            const QByteArray pixels = frame.mid(row * 640, 640).toHex();
            ASSERT_TRUE(pixels.startsWith((inside ? white : black).repeated(158))) << row;
            ASSERT_TRUE(pixels.endsWith(black.repeated(158))) << row;
        }
        foreignCamera.Error = EIO; // a damaged picture
        EXPECT_TRUE(capture.Read(frame));
        foreignCamera.Error = ENODEV;
        EXPECT_FALSE(capture.Read(frame));
    }
}
