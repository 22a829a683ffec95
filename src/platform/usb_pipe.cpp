#include "platform/usb_pipe.h"

#include <algorithm>
#include <array>
#include <libusb.h>

namespace {

class LibUsbPipe final : public IUsbPipe {
public:
    LibUsbPipe(uint16_t vendor, uint16_t product) : m_vendor(vendor), m_product(product) {}
    ~LibUsbPipe() override {
        Close();
        if (m_context)
            libusb_exit(m_context);
    }

    bool Open() override {
        if (m_device)
            return true;
        if (!m_context && libusb_init(&m_context) != 0) {
            m_context = nullptr;
            return false;
        }
        m_device = libusb_open_device_with_vid_pid(m_context, m_vendor, m_product);
        if (!m_device)
            return false;
        libusb_set_auto_detach_kernel_driver(m_device, 1);
        if (libusb_claim_interface(m_device, 0) != 0)
            Close();
        return IsOpen();
    }
    bool IsOpen() const override { return m_device != nullptr; }

    bool Write(std::span<const uint8_t> bytes, std::chrono::milliseconds patience) override {
        Packet packet{};
        const size_t size = std::min(bytes.size(), packet.size());
        std::copy_n(bytes.begin(), size, packet.begin());
        return Transfer(LIBUSB_ENDPOINT_OUT, {packet.data(), size}, patience) == bytes.size();
    }

    bool Read(std::span<uint8_t> bytes, std::chrono::milliseconds patience) override {
        Packet packet{}; // a smaller buffer would overflow with a longer answer
        if (Transfer(LIBUSB_ENDPOINT_IN, packet, patience) < bytes.size())
            return false;
        std::copy_n(packet.begin(), bytes.size(), bytes.begin());
        return true;
    }

    void Close() override {
        if (!m_device)
            return;
        libusb_release_interface(m_device, 0);
        libusb_close(m_device);
        m_device = nullptr;
    }

private:
    using Packet = std::array<uint8_t, 64>;

    /// How many bytes passed. The kernel takes a bulk transfer for an interrupt endpoint, too.
    size_t Transfer(uint8_t direction, std::span<uint8_t> bytes,
                    std::chrono::milliseconds patience) {
        if (!m_device)
            return 0;
        int passed = 0;
        const int error =
            libusb_bulk_transfer(m_device, direction | 1, bytes.data(), int(bytes.size()), &passed,
                                 unsigned(patience.count()));
        if (error != 0 && error != LIBUSB_ERROR_TIMEOUT)
            Close();
        return error == 0 ? size_t(passed) : 0;
    }

    const uint16_t m_vendor, m_product;
    libusb_context* m_context = nullptr;
    libusb_device_handle* m_device = nullptr;
};

} // namespace

std::unique_ptr<IUsbPipe> MakeUsbPipe(uint16_t vendor, uint16_t product) {
    return std::make_unique<LibUsbPipe>(vendor, product);
}
