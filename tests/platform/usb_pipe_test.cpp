#include "platform/usb_pipe.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <libusb.h>
#include <vector>

using namespace std::chrono_literals;

namespace {

/// What the functions below, which take the place of the library's in this program, act on.
struct UsbBus {
    bool Plugged = true;
    int ClaimError = 0, TransferError = 0;
    int Contexts = 0, Handles = 0;
    std::vector<uint8_t> Written = {}, Answer = {};
} usbBus;

} // namespace

int libusb_init(libusb_context** context) {
    *context = reinterpret_cast<libusb_context*>(&usbBus);
    ++usbBus.Contexts;
    return 0;
}
void libusb_exit(libusb_context*) {
    EXPECT_EQ(usbBus.Handles, 0);
    --usbBus.Contexts;
}
libusb_device_handle* libusb_open_device_with_vid_pid(libusb_context*, uint16_t, uint16_t) {
    usbBus.Handles += usbBus.Plugged;
    return usbBus.Plugged ? reinterpret_cast<libusb_device_handle*>(&usbBus) : nullptr;
}
void libusb_close(libusb_device_handle*) {
    --usbBus.Handles;
}
int libusb_set_auto_detach_kernel_driver(libusb_device_handle*, int) {
    return 0;
}
int libusb_claim_interface(libusb_device_handle*, int) {
    return usbBus.ClaimError;
}
int libusb_release_interface(libusb_device_handle*, int) {
    return 0;
}
int libusb_bulk_transfer(libusb_device_handle*, unsigned char endpoint, unsigned char* data,
                         int length, int* passed, unsigned) {
    if (usbBus.TransferError)
        return usbBus.TransferError;
    if (endpoint == 0x01) {
        usbBus.Written.assign(data, data + length);
        *passed = length;
        return 0;
    }
    EXPECT_EQ(endpoint, 0x81);
    if (std::ssize(usbBus.Answer) > length)
        return LIBUSB_ERROR_OVERFLOW;
    std::ranges::copy(usbBus.Answer, data);
    *passed = int(usbBus.Answer.size());
    return 0;
}

TEST(UsbPipe, PassesOnlyWholeMessages) {
    usbBus = {};
    const auto pipe = MakeUsbPipe(1, 2);
    const std::vector<uint8_t> command = {8, 0, 44};
    EXPECT_FALSE(pipe->Write(command, 1s));
    ASSERT_TRUE(pipe->Open());
    EXPECT_TRUE(pipe->Write(command, 1s));
    EXPECT_EQ(usbBus.Written, command);

    std::array<uint8_t, 2> answer{};
    usbBus.Answer = {7};
    EXPECT_FALSE(pipe->Read(answer, 1s));
    usbBus.Answer = {4, 5, 6};
    EXPECT_TRUE(pipe->Read(answer, 1s));
    EXPECT_EQ(answer, (std::array<uint8_t, 2>{4, 5}));
}

TEST(UsbPipe, OutlastsASlowBoxAndLetsGoOfOneThatIsPulledOrTaken) {
    usbBus = {.Plugged = false};
    auto pipe = MakeUsbPipe(1, 2);
    EXPECT_FALSE(pipe->Open());
    usbBus.Plugged = true;
    usbBus.ClaimError = LIBUSB_ERROR_BUSY;
    EXPECT_FALSE(pipe->Open());
    usbBus.ClaimError = 0;
    ASSERT_TRUE(pipe->Open());

    std::array<uint8_t, 2> answer{};
    for (const int error : {LIBUSB_ERROR_TIMEOUT, LIBUSB_ERROR_NO_DEVICE}) {
        usbBus.TransferError = error;
        EXPECT_FALSE(pipe->Read(answer, 1s));
        EXPECT_EQ(pipe->IsOpen(), error == LIBUSB_ERROR_TIMEOUT);
    }
    EXPECT_TRUE(pipe->Open());
    pipe.reset();
    EXPECT_EQ(std::pair(usbBus.Contexts, usbBus.Handles), std::pair(0, 0));
}
