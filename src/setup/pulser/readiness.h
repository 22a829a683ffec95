#pragma once

#include "model/channel/channel_mask.h"

#include <QString>

#include <vector>

class CPulrec;
enum class Param : int16_t;
enum class Text : int;

/// What the scanner has told of itself.
struct ScannerStatus {
    bool ProbeSignal = false; ///< the microphones hear the probe
    bool MotorController = false;
    bool MotorProgram = false; ///< the program that drives the motors has answered
    bool operator==(const ScannerStatus&) const = default;
};

/// The words for each of these conditions (Needs) that is not met; none when the scan can begin.
std::vector<Text> UnmetConditions(unsigned conditions, const CPulrec& channel,
                                  const ScannerStatus& scanner);

/// What the instrument does in place of what was set on another type. Empty when that is nothing,
/// or when the operator has been told since this one was connected.
QString InstrumentLimitsToTell(const CPulrec& channel);
/// The headline, and below it these parameters with what is in force.
QString TextWithValues(Text headline, const CPulrec& channel, const std::vector<Param>& params);
