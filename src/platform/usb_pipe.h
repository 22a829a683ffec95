#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <span>

/// The way to a small box on USB: commands go out on endpoint 1, and answers come back on it.
/// Transfers block, so it belongs to one worker. A box that is pulled closes its pipe.
class IUsbPipe {
public:
    virtual ~IUsbPipe() = default;

    /// True when it is open afterwards.
    virtual bool Open() = 0;
    virtual bool IsOpen() const = 0;
    /// Both are true only when every byte has passed in time.
    virtual bool Write(std::span<const uint8_t> bytes, std::chrono::milliseconds patience) = 0;
    virtual bool Read(std::span<uint8_t> bytes, std::chrono::milliseconds patience) = 0;
    virtual void Close() = 0;
};

/// To the first box of this kind. Nothing is touched before Open.
std::unique_ptr<IUsbPipe> MakeUsbPipe(uint16_t vendor, uint16_t product);
