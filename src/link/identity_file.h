#pragma once

#include <QString>

#include <array>
#include <cstdint>
#include <optional>

/// What the identity file of an instrument's own computer says about the instrument.
struct InstrumentIdentity {
    int16_t Generation = 1;
    int Model = -1; ///< 5, 7, 8 or 10; -1 for any other
    std::array<QString, 3> Texts;
};

/// The maker of an instrument puts this file on its computer; the program then knows that it runs
/// there and not in an office. None when the file is missing, damaged or not ours. Without a path
/// this computer's own file is read.
std::optional<InstrumentIdentity> CheckIdentityFile(const QString& path = {});
