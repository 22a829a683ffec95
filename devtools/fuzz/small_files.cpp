#include "devtools/fuzz/small_files.h"

#include "devtools/fuzz/file_kinds.h"
#include "devtools/samples/cscan_samples.h"
#include "devtools/samples/painted_camera.h"
#include "devtools/samples/sample_inspections.h"
#include "devtools/samples/sample_unit.h"
#include "devtools/samples/strips_samples.h"
#include "devtools/samples/tofd_samples.h"
#include "devtools/samples/two_channel_sample.h"
#include "devtools/samples/view_package_sample.h"
#include "foundation/persistence.h"
#include "model/channel/channel_list.h"
#include "model/channel/dgs_data.h"
#include "model/channel/dgs_hive.h"
#include "model/cscan_store.h"
#include "model/template_data.h"
#include "platform/paths.h"
#include "platform/settings_store.h"
#include "setup/two_channels/channel_pair.h"
#include "tools/palette_file.h"
#include "ui/theme.h"
#include "views/bscan/bscan_file.h"
#include "views/cscan/cscan_file.h"
#include "views/tofd/tofd_file.h"

#include <QDir>

namespace {

void Put(const QString& path, const QByteArray& bytes) {
    FileWriter file;
    file.WriteBytes(bytes);
    file.SaveTo(path);
}

const CameraFrameSet TinyPicture{.Width = 4, .Height = 2, .Frames = {QByteArray(16, 'x')}};

std::unique_ptr<CPulrec> CopyOf(const CPulrec& channel) {
    auto copy = std::make_unique<CPulrec>();
    copy->CopyFrom(channel);
    return copy;
}

void AddSegment(LineScanData& scan, float start, float end) {
    scan.PendingSegment = {start, end, CopyOf(scan.BaseSettings())};
    scan.CommitPendingSegment();
}

void WriteBScans(const QDir& folder) {
    JobContext context;
    for (const bool imperial : {false, true}) {
        const auto unit = UseSampleUnit(imperial);
        const QString path = folder.filePath(imperial ? "inches.lbsi" : "plate.lbsi");
        CPulrec channel;
        const auto scan = Record({.FileName = {},
                                  .Setup = {.Imperial = imperial,
                                            .Length = imperial ? 2.F : 100.F,
                                            .ScanTime = int16_t(imperial ? 10 : 0)},
                                  .Plate = {.Noise = 0}},
                                 channel);
        for (int column = 0; column < scan->GetAScanCount(); ++column)
            if (column % 16)
                scan->WritableAScan(column) = CAScan();
        if (imperial)
            scan->Pictures = PaintedRecording(scan->ScanLength, 1);
        scan->Frames = TinyPicture;
        PrepareSave(*scan, path)(context);
    }
    const auto evaluated = OpenInspection(folder.filePath("plate.lbsi"), context).Data;
    AddSegment(*evaluated, 20, 70);
    PrepareSave(*evaluated, folder.filePath("evaluated.lbsi"))(context);
    WriteSampleDefectList(folder.filePath("plate.lbsi"));
    WriteSampleDefectList(folder.filePath("evaluated.lbsi"));
}

void WriteTofdScans(const QDir& folder) {
    const QString path = WriteTofdSample(
        {.FileName = "weld.ltfd", .Length = 50, .Finished = 0.02, .Weld = {.Noise = 0}},
        folder.path());
    WriteTofdSample({.FileName = "inches.ltfd",
                     .Imperial = true,
                     .Length = 2,
                     .ScanTime = 10,
                     .Finished = 0.01,
                     .Weld = {.Noise = 0}},
                    folder.path());
    JobContext context;
    const auto scan = OpenTofd(path, context, {}).Data;
    scan->Measurements.push_back({.Column1 = 2, .Sample1 = 300, .Column2 = 9, .Sample2 = 300});
    scan->Measurements.push_back({.Column1 = 4, .Sample1 = 300, .Column2 = 4, .Sample2 = 700});
    AddSegment(*scan, 0.2F, 0.8F);
    scan->ApplyViewState(
        {.Straightened = TofdWindow{
             .Left = 0, .Right = 9, .FirstSample = 100, .LastSample = 300, .Reference = 3}});
    PrepareSave(*scan, folder.filePath("evaluated.ltfd"))(context);
}

void WriteCScans(const QDir& folder) {
    for (int number = 0; CScanSample sample : CScanSamples()) {
        sample.Plate.Noise = 0;
        if (auto* xy = std::get_if<CXYScanSettings>(&sample.Setup)) {
            xy->ScanIdx *= 2;
            xy->RegionWidth = 4 * xy->ScanIdx;
        } else if (auto* motor = std::get_if<CMotorXYScanSettings>(&sample.Setup)) {
            motor->RegionWidth = 3;
            motor->RegionLength = 5;
        } else {
            std::get<CFloorMapSettings>(sample.Setup).base = 100;
            sample.Floor.Noise = 0;
        }
        const auto scan = Record(sample);
        scan->CameraFrames = TinyPicture;
        JobContext context;
        const QString name = QString::number(++number) + sample.FileName.right(5);
        PrepareSave(*scan, folder.filePath(name))(context);
    }
}

void WriteStrips(const QDir& folder) {
    for (StripSample sample :
         {PlateStrips(), WeldStrips(), FdbScanSample(), MultiAScanInInches(), MultiAScanSample()}) {
        sample.FileName = (sample.Imperial ? "inches" : "plate") + sample.FileName.right(5);
        sample.Length = sample.Imperial ? 0.5 : 30;
        sample.Plate.Noise = 0;
        WriteStripSample(sample, folder.path());
        if (sample.IsFdbScan())
            WriteFftSample(sample, folder.path());
        const auto unit = UseSampleUnit(sample.Imperial);
        const auto scan = Record(sample);
        Strip& strip = scan->Strips.front();
        strip.AddSegment(sample.Length / 4, sample.Length / 2, CopyOf(strip.Settings()));
        strip.Cursor = sample.Length / 3;
        strip.Measurement = {0, sample.Length / 2};
        AddDefect(scan->Defects, {.Start = sample.Length / 8, .End = sample.Length / 3});
        JobContext context;
        SaveStripFile(folder.filePath("evaluated " + sample.FileName), sample.Format(), *scan,
                      context);
    }
}

void WriteChannelFiles(const QDir& folder) {
    const auto save = [&](CPulrec& channel, const QString& name) {
        channel.Gps.emplace();
        for (const char* extension : {".prms", ".prmm"})
            channel.SaveSettingsFile(folder.filePath(name + extension),
                                     {.IncludeDgs = true, .CameraFrames = &TinyPicture});
        CTemplateData curves(channel);
        curves.AddEntry(channel.CurrentAScan(), 6);
        curves.SaveFile(folder.filePath(name + ".prmt"));
    };
    CPulrec plate;
    SetUpOnPlate(plate);
    save(plate, "plate");
    plate.SetChoice(DisplayMode::Spectrum);
    SetUpOnPlate(plate);
    plate.SetChoice(DisplayMode::Spectrum);
    save(plate, "spectrum");

    const auto channel = MakeChannelFor(CScanSampleOf(CScanSampleId::FloorMap));
    const std::vector<int16_t> trace(size_t(channel->ExpectedAScan().Shown), 1000);
    channel->SetCurrentAScanFromArrays(trace, trace);
    save(*channel, "curve");
    channel->EnterDgsMode();
    channel->DgsData().SelectProbe(0);
    channel->RecomputeDgsCurves();
    channel->DgsData().SelectDiameter(3);
    channel->RecomputeDgsCurves();
    channel->CloseDgsPanel();
    save(*channel, "dgs");
    Put(folder.filePath("before dgs.hive"), MakeDgsHive(*channel));
}

void WriteStore(const QDir& folder) {
    SettingsStore store(folder.filePath("settings.store"));
    const Provide<SettingsStore> provide(store);
    CAppPreferences().Save();
    MakeChannelFor(CScanSampleOf(CScanSampleId::FloorMap))->SaveToRegistry("BScan");
    ChannelsSettingsManager channels;
    channels.Allocate(2, ChannelKind::Offline);
    channels.GetChannel(1)->Active = true;
    StoreChannelList(channels);
    CColorRepresentation().SaveToRegistry("CScanXY");
    CXYScanSettings().SaveToRegistry();
    CMotorXYScanSettings().SaveToRegistry();
    CFloorMapSettings().SaveToRegistry();
    SavePositionCalc(LoadPositionCalc());
}

/// Those that the program only reads.
void WriteInstalledFiles(const QDir& folder) {
    QFile::copy(Paths::DeliveredFile("Pelvista.klg"), folder.filePath("delivered.klg"));
    QFile::copy(Paths::DeliveredFile("dgs.bin"), folder.filePath("delivered.dgs"));
    Put(folder.filePath("kz8xx.ini"), "; all kinds\ndumpType=2\nLogLevel = 1\nLogFile=1\n"
                                      "dumpPath=C:\\dumps\nGpsPort=/dev/x\nRedrawRefreshRate=9\n");
    FileWriter theme;
    {
        const ObjectSizeFrame frame(theme);
        WriteVersionHeader(theme, "thco", 1);
        theme.WriteBytes(QByteArray(4 * ThemeColorCount, 'x'));
    }
    Put(folder.filePath("grey.theme"), theme.Bytes());
    FileWriter identity;
    WriteVersionHeader(identity, "PVIDNT", 2);
    identity.WriteBytes(QByteArray(12, 1));
    for (const char* text : {"Serial", "Model", ""})
        WriteCountedString(identity, text);
    const QString path = folder.filePath("instrument.identity");
    Put(path, FuzzedKindOf(path)->Seal(identity.Bytes()));
}

} // namespace

void WriteSmallFiles(const QDir& folder, const QString& kind) {
    const std::pair<QStringList, void (*)(const QDir&)> writers[] = {
        {{"lbsi", "lbdf"}, WriteBScans},
        {{"ltfd"}, WriteTofdScans},
        {{"lxyc", "mxyc", "lfmc"}, WriteCScans},
        {{"lmss", "lfdb", "lfft", "lmai"}, WriteStrips},
        {{"lmlt"},
         [](const QDir& to) { SaveViewPackage(to.filePath("plate.lmlt"), PlateViews()); }},
        {{"lmcs"}, [](const QDir& to) { WriteTwoChannelSample(to.path()); }},
        {{"prms", "prmm", "prmt", "hive"}, WriteChannelFiles},
        {{"store"}, WriteStore},
        {{"kcrt"}, [](const QDir& to) { SavePaletteFile(to.filePath("default.kcrt"), {}); }},
        {{"klg", "dgs", "ini", "theme", "identity"}, WriteInstalledFiles},
    };
    for (const auto& [kinds, write] : writers)
        if (kinds.contains(kind))
            write(folder);
}
