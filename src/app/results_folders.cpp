#include "app/results_folders.h"

#include "model/preferences.h"
#include "platform/paths.h"

#include <QDir>

void CreateResultsFolders() {
    static const struct {
        const char* Name;
        std::vector<int> ScanKinds;
    } folders[] = {
        {"/ABIScan Inspection", {2, 12}},
        {"/BScan(Th) Inspection", {6, 11}},
        {"/FieldSweep Inspection", {9, 14}},
        {"/HR BScan Inspection", {10, 15}},
        {"/TOFD Inspection", {8, 13}},
        {"/Pelvista Pulser Receiver", {0, 1, 3, 4, 5, 21}},
        {"/Multi-Strip Inspection", {18, 16, 17}},
        {"", {19}},
        {"/Multi AScan Inspection", {22, 23}},
    };
    CAppPreferences& preferences = GetAppPreferences();
    const QString root = Paths::ResultsRoot();
    for (const auto& folder : folders) {
        const QString path = root + QLatin1String(folder.Name);
        for (const int kind : folder.ScanKinds) {
            if (!preferences.GetDefaultFolder(kind).isEmpty())
                continue;
            if (QDir().mkpath(path))
                preferences.SetDefaultFolder(kind, path);
        }
    }
}
