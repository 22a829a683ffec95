#pragma once

#include <QString>

#include <map>

/// The operator's choices that belong to no channel and no file. The application provides one
/// object; it is read when made and written by Save.
class CAppPreferences {
public:
    explicit CAppPreferences(const QString& registryPath = QStringLiteral("KAVORN\\PELVISTA\\"));

    void SetDefaults();
    void Validate();
    bool Load();
    void Save();

    float GetGainStep() const;
    QString GetDefaultFolder(int folderId) const;
    void SetDefaultFolder(int folderId, const QString& folder);
    QString GetCurrentDefaultFolder() const;
    void SetCurrentDefaultFolder(const QString& folder);

    /// These three also reach every channel of the channel list.
    void SetFFTLogDB(int value);
    void SetAScanLogic(int value);
    void SetExtraTOFAccuracy(int value);

    QString RegistryPath;
    int32_t FFTLogDB = -40;
    int32_t AScanColor = 0;
    int16_t AScanLogic = 3;
    int32_t ExtraTOFAccuracy = 0;
    int16_t PeakCorrectionPercent = 50;
    uint32_t Increment = 0;
    uint32_t GainStepIndex = 0;
    int32_t MeasUnit = 0; ///< 0 millimetres, 1 inches
    std::map<int, QString> DefaultFolders;
    int32_t CurrentScanKind = -1;
    int32_t StripsOrientation = 0;
    int32_t ScanSettingsColorIndex1 = 0;
    int32_t ScanSettingsColorIndex2 = 1;
    int32_t ScanSettingsColorIndex3 = 2;
};

/// The object that the application provides; one with the defaults where none was provided.
CAppPreferences& GetAppPreferences();
