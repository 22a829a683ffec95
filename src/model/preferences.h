#pragma once

#include "model/length_unit.h"
#include "model/scan_stage.h"
#include "signal/trace_logic.h"

#include <QString>

#include <cstdint>
#include <map>

/// The operator's choices that belong to no channel and no file. The application provides one
/// object; it is read when made and written by Save.
class CAppPreferences {
public:
    explicit CAppPreferences(const QString& registryPath = QStringLiteral("KAVORN\\PELVISTA\\"));

    void SetDefaults();
    /// Puts a value that is out of its range back to its default.
    void Validate();
    /// False when the settings store has none; what it lacks stays as it is.
    bool Load();
    void Save() const;

    bool InInches() const { return MeasUnit == LengthUnit::Inches; }
    /// In dB.
    float GetGainStep() const;
    /// The length of a scan's column that Increment means, in the current unit.
    double IncrementLength() const;
    /// Empty when none was chosen yet.
    QString GetDefaultFolder(ScanStage stage) const;
    void SetDefaultFolder(ScanStage stage, const QString& folder);

    /// These three also reach every channel of the channel list.
    void SetFFTLogDB(int value);
    void SetAScanLogic(int value);
    void SetExtraTOFAccuracy(int value);

    QString RegistryPath;
    std::map<int, QString> DefaultFolders;
    int32_t FFTLogDB = -40;
    int32_t AScanColor = 0;
    int16_t AScanLogic = TraceLogic::Off;
    int32_t ExtraTOFAccuracy = 0;
    int16_t PeakCorrectionPercent = 50;
    uint32_t Increment = 0;
    uint32_t GainStepIndex = 0;
    LengthUnit MeasUnit = LengthUnit::Millimetres;
    int32_t StripsOrientation = 0;
    int32_t ScanSettingsColorIndex1 = 0;
    int32_t ScanSettingsColorIndex2 = 1;
    int32_t ScanSettingsColorIndex3 = 2;

private:
    friend CAppPreferences& GetAppPreferences();
    struct DefaultsOnly {};
    explicit CAppPreferences(DefaultsOnly) {}
    void ApplyToChannels();
};

/// The object that the application provides; one with the defaults where none was provided.
CAppPreferences& GetAppPreferences();
