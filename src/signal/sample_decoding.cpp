#include "signal/sample_decoding.h"

#include <algorithm>
#include <array>
#include <list>
#include <mutex>

namespace {

/// Every word with its value: looking a sample up is several times faster than working it out.
struct WordTable {
    explicit WordTable(double factor) : scale(factor) {
        for (int word = INT16_MIN; word <= INT16_MAX; ++word)
            values[uint16_t(word)] = DecodeSample(int16_t(word), factor);
    }
    double scale;
    std::array<int32_t, 65536> values;
};

/// Made once for each instrument factor (there are two) and kept.
const WordTable& FindTable(double scale) {
    static std::mutex mutex;
    static std::list<WordTable> tables;
    const std::lock_guard lock(mutex);
    for (const WordTable& table : tables)
        if (table.scale == scale)
            return table;
    return tables.emplace_back(scale);
}

const int32_t* Values(double scale) {
    thread_local const WordTable* last = nullptr;
    if (!last || last->scale != scale)
        last = &FindTable(scale);
    return last->values.data();
}

int32_t Mean(int32_t first, int32_t second) {
    return int32_t((int64_t(first) + second) / 2);
}

} // namespace

int32_t DecodeSample(int16_t word, double scale) {
    static constexpr int32_t Steps[8] = {1, 6, 36, 216, 1296, 10368, 82944, 746496};
    const int code = (word >> 10) & 7;
    const int mantissa = word & 1023;
    const int32_t product =
        word < 0 ? (1024 - mantissa) * Steps[7 - code] : -mantissa * Steps[code];
    return int32_t(std::clamp(product * scale, double(INT32_MIN), double(INT32_MAX)));
}

void DecodeSamples(std::span<const int16_t> words, std::span<int32_t> values, double scale) {
    const int32_t* table = Values(scale);
    const size_t count = std::min(words.size(), values.size());
    for (size_t i = 0; i < count; ++i)
        values[i] = table[uint16_t(words[i])];
}

void DecodeAScanTrace(std::span<const int16_t> first, std::span<const int16_t> second,
                      std::span<int32_t> values, int logic, double scale) {
    switch (logic) {
    case 0:
        return DecodeSamples(second, values, scale);
    case 1:
    case 3:
        return DecodeSamples(first, values, scale);
    case 2: {
        const int32_t* table = Values(scale);
        const size_t count = std::min({first.size(), second.size(), values.size()});
        for (size_t i = 0; i < count; ++i)
            values[i] = Mean(table[uint16_t(first[i])], table[uint16_t(second[i])]);
    }
    }
}

int32_t DecodeAScanSample(int16_t first, int16_t second, int logic, double scale) {
    int32_t value = 0;
    DecodeAScanTrace({&first, 1}, {&second, 1}, {&value, 1}, logic, scale);
    return value;
}
