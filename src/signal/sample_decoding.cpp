#include "signal/sample_decoding.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <list>
#include <mutex>
#include <vector>
#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace {

/// What one unit of the mantissa is worth, by exponent code.
constexpr int32_t Steps[8] = {1, 6, 36, 216, 1296, 10368, 82944, 746496};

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

#ifdef __x86_64__
#pragma GCC diagnostic push // the compiler's own headers leave unused lanes open
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
[[gnu::target("avx512f")]] inline __m256i Scale(__m256i products, double scale) {
    const __m512d values = _mm512_mul_pd(_mm512_cvtepi32_pd(products), _mm512_set1_pd(scale));
    // Too low a value gives INT32_MIN by itself.
    return _mm512_cvttpd_epi32(_mm512_min_pd(values, _mm512_set1_pd(INT32_MAX)));
}

/// Works out sixteen samples at once, where the processor can. That beats the table when thousands
/// of traces pass through the cache and drive the table out. Returns how many samples it did.
[[gnu::target("avx512f")]] size_t DecodeBlocks(std::span<const int16_t> words, int32_t* values,
                                               double scale) {
    constexpr size_t Block = 16;
    const __m512i steps =
        _mm512_broadcast_i64x4(_mm256_loadu_si256(reinterpret_cast<const __m256i*>(Steps)));
    size_t i = 0;
    for (; i + Block <= words.size(); i += Block) {
        const __m512i word =
            _mm512_cvtepi16_epi32(_mm256_loadu_si256(reinterpret_cast<const __m256i*>(&words[i])));
        const __m512i sign = _mm512_srai_epi32(word, 15); // all bits or none
        const __m512i code = _mm512_xor_si512(_mm512_srai_epi32(word, 10), sign);
        const __m512i units = _mm512_sub_epi32(_mm512_and_si512(sign, _mm512_set1_epi32(1024)),
                                               _mm512_and_si512(word, _mm512_set1_epi32(1023)));
        // Of the code, only the bits that choose one of the sixteen steps count.
        const __m512i products = _mm512_mullo_epi32(units, _mm512_permutexvar_epi32(code, steps));
        auto* out = reinterpret_cast<__m256i*>(values + i);
        _mm256_storeu_si256(out, Scale(_mm512_castsi512_si256(products), scale));
        _mm256_storeu_si256(out + 1, Scale(_mm512_extracti64x4_epi64(products, 1), scale));
    }
    return i;
}
#pragma GCC diagnostic pop
const bool CanDecodeBlocks = __builtin_cpu_supports("avx512f");
#else
size_t DecodeBlocks(std::span<const int16_t>, int32_t*, double) {
    return 0;
}
constexpr bool CanDecodeBlocks = false;
#endif

int32_t Mean(int32_t first, int32_t second) {
    return int32_t((int64_t(first) + second) / 2);
}

} // namespace

int32_t DecodeSample(int16_t word, double scale) {
    const int code = (word >> 10) & 7;
    const int mantissa = word & 1023;
    const int32_t product =
        word < 0 ? (1024 - mantissa) * Steps[7 - code] : -mantissa * Steps[code];
    return int32_t(std::clamp(product * scale, double(INT32_MIN), double(INT32_MAX)));
}

void DecodeSamples(std::span<const int16_t> words, std::span<int32_t> values, double scale) {
    const size_t count = std::min(words.size(), values.size());
    size_t i = CanDecodeBlocks ? DecodeBlocks(words.first(count), values.data(), scale) : 0;
    if (i == count)
        return;
    const int32_t* table = Values(scale);
    for (; i + 4 <= count; i += 4) { // four words with one access
        uint64_t four;
        std::memcpy(&four, &words[i], sizeof four);
        for (size_t k = 0; k < 4; ++k)
            values[i + k] = table[uint16_t(four >> 16 * k)];
    }
    for (; i < count; ++i)
        values[i] = table[uint16_t(words[i])];
}

void DecodeAScanTrace(std::span<const int16_t> first, std::span<const int16_t> second,
                      std::span<int32_t> values, int logic, double scale) {
    switch (logic) {
    case TraceLogic::Minimum:
        return DecodeSamples(second, values, scale);
    case TraceLogic::Maximum:
    case TraceLogic::Off:
        return DecodeSamples(first, values, scale);
    case TraceLogic::Average: {
        thread_local std::vector<int32_t> others;
        others.resize(std::min({first.size(), second.size(), values.size()}));
        DecodeSamples(second, others, scale);
        DecodeSamples(first.first(others.size()), values, scale);
        std::ranges::transform(values.first(others.size()), others, values.begin(), Mean);
    }
    }
}

int32_t DecodeAScanSample(int16_t first, int16_t second, int logic, double scale) {
    int32_t value = 0;
    DecodeAScanTrace({&first, 1}, {&second, 1}, {&value, 1}, logic, scale);
    return value;
}
