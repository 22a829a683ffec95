// Writes sample inspections: pelvista-samples [<folder>]. Without a folder they go to the user's
// results, as long as there are none.

#include "devtools/samples/cscan_samples.h"
#include "devtools/samples/painted_camera.h"
#include "devtools/samples/sample_inspections.h"
#include "devtools/samples/sample_unit.h"
#include "devtools/samples/strips_samples.h"
#include "devtools/samples/tofd_samples.h"
#include "devtools/samples/two_channel_sample.h"
#include "devtools/samples/view_package_sample.h"
#include "platform/paths.h"
#include "views/bscan/bscan_file.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDir>

#include <cstdio>

static bool Write(const SampleInspection& sample, const QDir& folder) {
    const auto unit = UseSampleUnit(sample.Setup.Imperial);
    CPulrec channel;
    const auto scan = Record(sample, channel);
    if (!scan)
        return false;
    if (sample.WithCamera)
        scan->Pictures = PaintedRecording(scan->ScanLength, scan->GetAScanCount());
    JobContext context;
    return PrepareSave(*scan, folder.filePath(sample.FileName))(context).Code == ResultCode::Ok;
}

static bool WriteSettings(const QString& path) {
    CPulrec channel;
    SetUpOnPlate(channel);
    return channel.SaveSettingsFile(path, {.IncludeDgs = true}) == ResultCode::Ok;
}

static int Fail(const QString& name) {
    std::fprintf(stderr, "%s cannot be written\n", qPrintable(name));
    return 1;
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
    if (const QString name = "Tank 12 - shell, 12 mm.prms"; !WriteSettings(folder.filePath(name)))
        return Fail(name);
    for (const SampleInspection& sample : SampleInspections())
        if (!Write(sample, folder))
            return Fail(sample.FileName);
    if (WriteSampleDefectList(folder.filePath(SampleInspections().front().FileName)).isEmpty())
        return Fail("The list of defects");
    for (const StripSample& sample :
         {PlateStrips(), WeldStrips(), FdbScanSample(), MultiAScanSample(), MultiAScanInInches()})
        if (WriteStripSample(sample, folder.path()).isEmpty())
            return Fail(sample.FileName);
    if (WriteFftSample(FdbScanSample(), folder.path()).isEmpty())
        return Fail("The strip of spectra");
    if (WriteTwoChannelSample(folder.path()).isEmpty())
        return Fail(TwoChannelSample::SetupFile);
    if (WriteViewPackageSample(folder.path()).isEmpty())
        return Fail("The package of views");
    for (const TofdSample& sample : TofdSamples())
        if (WriteTofdSample(sample, folder.path()).isEmpty())
            return Fail(sample.FileName);
    for (const CScanSample& sample : CScanSamples())
        if (WriteCScanSample(sample, folder.path()).isEmpty())
            return Fail(sample.FileName);
    return 0;
}
