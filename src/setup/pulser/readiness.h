#pragma once

#include "model/channel/channel_mask.h"

#include <vector>

class CPulrec;
enum class Text : int;

/// What the scanner has told of itself.
struct ScannerStatus {
    bool ProbeSignal = false; ///< the microphones hear the probe
    bool MotorController = false;
    bool MotorProgram = false; ///< the program that drives the motors has answered
    bool operator==(const ScannerStatus&) const = default;
};

/// The words for each of these conditions (Needs) that is not met; none when the scan can begin. It
/// does so with what is in force then: a file may show more than its instrument can do, as long as
/// its A-scan stands still.
std::vector<Text> UnmetConditions(unsigned conditions, const CPulrec& channel,
                                  const ScannerStatus& scanner);
