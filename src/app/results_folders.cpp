#include "app/results_folders.h"

#include "model/preferences.h"
#include "platform/paths.h"

#include <QDir>

void CreateResultsFolders() {
    using enum ScanStage;
    static const struct {
        const char* Name;
        std::vector<ScanStage> ScanStages;
    } folders[] = {
        {"/ABIScan Inspection", {AbiChannel, AbiPP}},
        {"/BScan(Th) Inspection", {BScan, BScanPP}},
        {"/FieldSweep Inspection", {FieldSweep, FieldSweepPP}},
        {"/HR BScan Inspection", {HRBScan, HRBScanPP}},
        {"/TOFD Inspection", {Tofd, TofdPP}},
        {"/Pelvista Pulser Receiver",
         {SettingsFile, BScanChannel, TofdChannel, FieldSweepChannel, HRBScanChannel, Channel}},
        {"/Multi-Strip Inspection", {MultiStrip, MultiStripSpare, MultiChannelSettings}},
        {"/FD BScan Inspection", {FDBScan, FDBScanPP}},
        {"/FD BScan Inspection/FFT Strip PP", {FFTStripPP}},
        {"", {Results}},
        {"/Multi AScan Inspection", {MultiAScan, MultiAScanPP}},
    };
    CAppPreferences& preferences = GetAppPreferences();
    const QString root = Paths::ResultsRoot();
    for (const auto& folder : folders) {
        const QString path = root + QLatin1String(folder.Name);
        for (const ScanStage stage : folder.ScanStages) {
            if (!preferences.GetDefaultFolder(stage).isEmpty())
                continue;
            if (QDir().mkpath(path))
                preferences.SetDefaultFolder(stage, path);
        }
    }
}
