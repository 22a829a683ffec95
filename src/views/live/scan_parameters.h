#pragma once

#include "model/channel/pulrec_param.h"
#include "views/live/line_acquisition.h"

#include <array>

class CRegistry;

/// The parameters that every scan along a line has. The length is still without limits and steps.
CPulrecParamDesc ScanLengthParam(bool imperial);
CPulrecParamDesc ScanTimeParam(float longest); ///< seconds
CPulrecParamDesc StartDelayParam();

/// How long a kind of scan may be in one unit, and in which steps its length is set.
struct ScanLengthLimits {
    int Decimals = 0;
    float Min = 0, Default = 0;
    float MaxByTime = 0;
    /// By the preference Increment from 1 on; the last one for every other value.
    std::vector<float> MaxByEncoder = {0};
    std::vector<float> Steps = {};
    int StepIndex = 0;
    size_t StepsByTime = 0; ///< how many of them a scan by time has
};
struct ScanLengthTable {
    ScanLengthLimits Millimetres = {}, Inches = {};
};

/// What the operator sets before a scan along a line: by time or by encoder, its length, its time
/// and the start delay. None of it goes to the instrument.
class LineScanParameters {
public:
    LineScanParameters(const ScanLengthTable& table, bool imperial);

    CPulrecParam ScanLength, ScanTime, TimeOut;
    /// In place of the table's: limits, steps and value of this one, by time and by encoder.
    void TakeScanLength(const CPulrecParam& length);

    bool IsTimeBased() const { return m_timeBased; }
    /// A length beyond the new limit is lowered to it while that holds.
    void SetTimeBased(bool on);
    LineSetup Setup() const;
    /// What has made another length of the one that was set; nothing when that is in force.
    QString LimitText() const;

    /// What is missing has its default. So has a length that was set in the other unit.
    void LoadSettings(const CRegistry& key);
    void SaveSettings(CRegistry& key) const;
    /// Whether the lengths that are stored there were set in this unit.
    bool HasSameUnit(const CRegistry& key) const;
    const char* TimeBasedName = "TimeBased"; ///< in the settings store

private:
    void DefineScanLength(float value, int stepIndex);

    ScanLengthLimits m_limits;
    bool m_imperial;
    bool m_timeBased = false;
};
