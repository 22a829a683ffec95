#pragma once

#include <QString>

#include <optional>
#include <variant>
#include <vector>

class CPulrec;

/// A setting on which the measured rate depends. A whole number has to be the same, any other
/// within 0.01.
struct RateSetting {
    QString Name;
    std::variant<int32_t, float> Value;
};

/// Pulse rate, window and gate A.
std::vector<RateSetting> GateRateSettings(const CPulrec& channel);

/// The result of a rate measurement in the settings store, so that the next visit with the same
/// settings need not measure.
struct StoredRate {
    QString Key; ///< below the program's own, as "BScanInit"
    std::vector<RateSetting> Settings;

    /// A-scans a second; nothing when a setting differs, or when they were too few.
    std::optional<double> Restore() const;
    /// Only for a measurement that has come to its end.
    void Save(double ascansPerSecond) const;
};
