#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

/// Bytes as ISA-L wants them, also those that it only reads.
inline uint8_t* IsalBytes(std::span<const std::byte> bytes) {
    return reinterpret_cast<uint8_t*>(const_cast<std::byte*>(bytes.data()));
}
