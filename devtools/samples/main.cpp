// Writes sample inspections: pelvista-samples [<folder>]. Without a folder they go to the user's
// results, as long as there are none.

#include "devtools/samples/sample_inspections.h"
#include "model/preferences.h"
#include "platform/paths.h"
#include "views/bscan/bscan_file.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDir>

#include <cstdio>

static bool Write(const SampleInspection& sample, const QDir& folder) {
    GetAppPreferences().MeasUnit = sample.Setup.Imperial; // the unit of new channels
    CPulrec channel;
    const auto scan = Record(sample, channel);
    if (!scan)
        return false;
    JobContext context;
    return PrepareSave(*scan, folder.filePath(sample.FileName))(context).Code == ResultCode::Ok;
}

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription("Writes sample inspections.");
    parser.addHelpOption();
    parser.addPositionalArgument("folder", "Where to; the user's results if there are none yet.",
                                 "[folder]");
    parser.process(application);
    const QStringList folders = parser.positionalArguments();
    const QDir folder(folders.isEmpty() ? Paths::ResultsRoot() : folders[0]);
    if (folders.isEmpty() && !folder.isEmpty())
        return 0;
    QDir().mkpath(folder.path());
    for (const SampleInspection& sample : SampleInspections())
        if (!Write(sample, folder)) {
            std::fprintf(stderr, "%s cannot be written\n", qPrintable(sample.FileName));
            return 1;
        }
    return 0;
}
