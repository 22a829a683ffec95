#pragma once

#include "signal/trace_logic.h"

#include <cstdint>
#include <span>

// The instrument packs each sample into 16 bits: sign, two unused bits, a 3-bit exponent code and
// a 10-bit mantissa. `scale` is the instrument's factor (InstrumentInfo::SampleScale). Values that
// do not fit 32 bits saturate.

int32_t DecodeSample(int16_t word, double scale);
void DecodeSamples(std::span<const int16_t> words, std::span<int32_t> values, double scale);

/// The A-scan that a TraceLogic makes of the two traces of a pulse; any other number leaves the
/// values as they are. A trace that the logic does not need may be empty.
void DecodeAScanTrace(std::span<const int16_t> first, std::span<const int16_t> second,
                      std::span<int32_t> values, int logic, double scale);
/// Decodes one sample; 0 for any other logic.
int32_t DecodeAScanSample(int16_t first, int16_t second, int logic, double scale);
