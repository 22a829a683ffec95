#include "devtools/samples/painted_camera.h"
#include "files/file_walk.h"
#include "files/small_files_fixture.h"
#include "foundation/file_reader.h"
#include "model/template_data.h"
#include "setup/two_channels/channel_pair.h"
#include "views/bscan/bscan_defect_list.h"
#include "views/bscan/bscan_file.h"
#include "views/cscan/cscan_file.h"
#include "views/strips/fft/fft_file.h"
#include "views/strips/strip_file.h"
#include "views/tofd/tofd_file.h"

namespace {

constexpr int Satellites = 7;
const CameraFrameSet Frame{.Width = 4, .Height = 2, .Frames = {QByteArray(16, 'x')}};

/// The channel was set up under the sky.
void Locate(const CPulrec& channel) {
    auto& located = const_cast<CPulrec&>(channel);
    located.Gps.emplace();
    located.Gps->Satellites = Satellites;
    located.Curves.DacThreshold = -6;
}

void Locate(ChannelsSettingsManager& list) {
    for (int n = 1; n <= list.Count(); ++n)
        Locate(*list.GetChannel(n)->Settings);
}

void Enrich(LineScanData& scan) {
    Locate(scan.OwnSettings());
    Locate(scan.BaseSettings());
    scan.ClearSegments();
    scan.PendingSegment = {.Start = scan.ScanLength / 4,
                           .End = scan.ScanLength / 2,
                           .Settings = std::make_unique<CPulrec>()};
    scan.PendingSegment->Settings->CopyFrom(scan.BaseSettings());
    scan.CommitPendingSegment();
}

/// Saves what the program has read from the small file, with positions and pictures.
using Save = void (*)(const QString& small, const QString& path, JobContext& context);
using Layout = void (*)(FileWalk& file);

// --- The line scans

void SaveBScan(const QString& small, const QString& path, JobContext& context) {
    const auto scan = OpenInspection(small, context).Data;
    Enrich(*scan);
    scan->Frames = Frame;
    scan->Pictures = PaintedRecording(50, 2);
    PrepareSave(*scan, path)(context);
}

void BScanLayout(FileWalk& file) {
    file.Frame([&](int64_t) {
        file.Header("CBScanCtrl", 11);
        file.Channel();
        int columns = 0;
        file.Frame([&](int64_t) {
            file.Text();
            file.Take(8);
            const auto time = file.Take<int16_t>();
            file.Take(2);
            columns = file.Take<int32_t>();
            file.Take(file.Take<int32_t>() ? 8 : 4);
            if (time == 0)
                file.Text();
        });
        file.Frame([&](int64_t) {
            if (file.Take<int32_t>()) {
                file.Take(4 * file.Take<int16_t>());
                file.Channel();
            }
            file.Take(4);
            file.Frame([&](int64_t) { file.Segments(); });
            file.Take(4);
        });
        file.CameraPictures();
        file.Frame([&](int64_t) { file.Chunks(columns); });
    });
}

void SaveDefects(const QString& small, const QString& path, JobContext& context) {
    const DefectList list = LoadDefectList(small, BScanDefectListKind(), context);
    Enrich(*list.Scan);
    SaveDefectList(path, BScanDefectListKind(), *list.Scan, context);
}

void DefectListLayout(FileWalk& file) {
    file.Frame([&](int64_t) {
        file.Header("LinescanDefectList", 1);
        BScanLayout(file);
        if (file.Take<uint16_t>() == 1)
            file.Take(4);
        file.Frame([&](int64_t) { file.Take(20 * file.Take<int32_t>()); });
    });
}

void SaveTofd(const QString& small, const QString& path, JobContext& context) {
    const auto scan = OpenTofd(small, context).Data;
    Enrich(*scan);
    scan->Frames = Frame;
    scan->Pictures = PaintedRecording(50, 2);
    PrepareSave(*scan, path)(context);
}

void TofdFileLayout(FileWalk& file) {
    file.Frame([&](int64_t) {
        file.Header("CTOFDCtrl", 16);
        file.Channel();
        file.Text();
        file.Take(4 + 4 + 4 + 8);
        const auto samples = file.Take<int32_t>();
        file.Take(8 + 2 + 2 + 8 + 2 + 1600 + 4 + 4 + 8);
        if (file.Take<int16_t>() == 0)
            file.Text();
        else
            file.Take(2);
        int filled = 0;
        for (auto columns = file.Take<int32_t>(); columns > 0; --columns)
            filled += file.Take<int32_t>();
        for (int trace = 0; trace < 2; ++trace)
            file.Frame(
                [&](int64_t end) { EXPECT_EQ(file.Unpack(end).size(), 2 * samples * filled); });
        file.Frame([&](int64_t) { EXPECT_EQ(file.Take<int32_t>(), 0); });
        file.Frame([](int64_t) {});
        file.Frame([&](int64_t) {
            if (!file.Take<int32_t>())
                return;
            file.Take(2 + 360 + 6 * 4 + 40 + 4 + 8 + 4 + 8);
            file.Channel();
        });
        file.Take(4);
        file.CameraPictures();
        file.Take(4);
        file.Frame([&](int64_t) { file.Segments(); });
    });
}

// --- C-scans

template <CScanKind Kind>
void SaveCScan(const QString& small, const QString& path, JobContext& context) {
    const auto scan = OpenCScan(Kind, small, context).Data;
    Locate(scan->Channel());
    scan->CameraFrames = Frame;
    PrepareSave(*scan, path)(context);
}

template <CScanKind Kind>
void CScanLayout(FileWalk& file) {
    constexpr bool floorMap = Kind == CScanKind::FloorMap;
    file.Frame([&](int64_t) {
        file.Header(floorMap ? "FMAPSCAN" : "XYSCAN", 2);
        file.Take(file.Take<int16_t>());
        if (constexpr int SetupSize = 38; floorMap)
            file.Take(SetupSize);
        else
            file.SkipFrame();
        file.SkipFrame();
        file.Channel();
        file.SkipFrame();
        file.Take(6);
        file.Frame([&](int64_t end) {
            const auto count = file.Take<int32_t>(), samples = file.Take<int32_t>();
            file.Take(4);
            EXPECT_EQ(file.Unpack(end).size(), count * 4 * (samples + (floorMap ? 5 : 4)));
        });
        FileWalk::Record pictures;
        if (file.Take<int32_t>())
            file.CameraFrames(pictures);
        EXPECT_EQ(pictures.Frames, 1);
        if (file.Take<int32_t>())
            file.SkipFrame();
    });
}

// --- Strips

template <const StripFileFormat& Format>
void SaveStrips(const QString& small, const QString& path, JobContext& context) {
    const auto scan = OpenStripFile(small, Format, context).Data;
    Locate(scan->Channels);
    Locate(scan->AsLoaded);
    if (scan->Wide)
        Locate(*scan->Wide);
    Strip& strip = scan->Strips.front();
    auto settings = std::make_unique<CPulrec>();
    settings->CopyFrom(strip.Settings());
    strip.AddSegment(5, 10, std::move(settings));
    scan->Pictures = PaintedRecording(30, 2);
    SaveStripFile(path, Format, *scan, context);
}

void StripBlock(FileWalk& file) {
    file.Frame([&](int64_t) {
        file.Header("CCTL_AScanStrip", 5);
        const auto first = file.Take<int32_t>(), last = file.Take<int32_t>();
        file.ArchiveHeader("CCtlT_Base");
        file.Take(6 * 4);
        file.ArchiveText();
        file.ArchiveHeader("CCtlStrip");
        file.ArchiveHeader("CCTL_AScanStrip");
        file.Take(3 * 4);
        const QString kind = file.ArchiveText();
        file.Take(4 + (kind == "CCTL_TOFDStrip" ? 18 : kind == "CTL_FFTStrip" ? 12 : 0));
        file.Chunks(last - first);
    });
}

template <const StripFileFormat& Format>
void StripsLayout(FileWalk& file) {
    file.Frame([&](int64_t end) {
        file.Header(QString::fromUtf16(Format.Tag).toLatin1(), Format.Version);
        file.SkipFrame();
        file.Channels();
        file.Frame([&](int64_t) { file.CameraPictures(); });
        file.Frame([&](int64_t) {
            if (!file.Take<int32_t>()) {
                file.Text();
                file.Take(4);
            }
            if (Format.Wide) {
                const auto columns = file.Take<int32_t>();
                file.Take(2 + 4);
                file.Channel();
                file.Frame([&](int64_t) { file.Chunks(columns); });
            }
            int strips = 0;
            file.Frame([&](int64_t markers) {
                file.Header("CDLG_MultiStripPP", 4);
                strips = file.Take<int32_t>();
                file.TakeUpTo(markers);
            });
            file.SkipFrame();
            file.Channels();
            file.Frame([&](int64_t) {
                for (int i = 0; i < strips; ++i)
                    file.Segments();
            });
        });
        while (!file.IsAt(end))
            StripBlock(file);
    });
}

void SaveSpectra(const QString& small, const QString& path, JobContext& context) {
    const auto scan = OpenFftStripFile(small, context).Data;
    Locate(scan->Recorded());
    Locate(scan->Current());
    scan->Chart.Pictures = PaintedRecording(30, 2);
    SaveFftStripFile(path, *scan, context);
}

void SpectraLayout(FileWalk& file) {
    file.Frame([&](int64_t) {
        file.Header("FFTStrip", 1);
        file.SkipFrame();
        file.Channel();
        file.Channel();
        file.Frame([&](int64_t) { file.CameraPictures(); });
        StripBlock(file);
    });
}

// --- Channels

void SaveSettings(const QString& small, const QString& path, JobContext&) {
    CPulrec channel;
    channel.LoadSettingsFile(small, nullptr);
    Locate(channel);
    channel.SaveSettingsFile(path, {.IncludeDgs = true, .CameraFrames = &Frame});
}

template <bool MotorPositions>
void SettingsLayout(FileWalk& file) {
    file.Channel(MotorPositions);
}

void SaveCurves(const QString& small, const QString& path, JobContext&) {
    CPulrec channel;
    CTemplateData curves(channel);
    curves.LoadFile(small);
    Locate(channel);
    curves.SaveFile(path);
}

void CurvesLayout(FileWalk& file) {
    file.Frame([&](int64_t) {
        file.Header("CTemplateData", 1);
        file.Channel();
        file.Take(4);
        file.SkipFrame();
    });
}

void SavePair(const QString& small, const QString& path, JobContext&) {
    ChannelsSettingsManager list;
    list.Allocate(2, ChannelKind::Offline);
    int panel = 1;
    LoadSetupFile(small, list, panel);
    Locate(list);
    MakeSetupFile(list, panel).SaveTo(path);
}

void PairLayout(FileWalk& file) {
    file.Frame([&](int64_t) {
        file.Header("CDLG_MultiChannel", 1);
        for (int n = 0; n < 2; ++n)
            file.Frame([&](int64_t) {
                file.Header("CCTL_ChannelSettings", 1);
                if (!file.Take<int32_t>())
                    return;
                file.Channel();
                file.Take(6 * 4);
                file.Text();
            });
        file.Take(8);
    });
}

struct Kind {
    const char* SmallFile;
    Save Resave;
    Layout Walk;
    int Frames, Pictures; ///< of the camera
};

const Kind Kinds[] = {
    {"plate.lbsi", SaveBScan, BScanLayout, 1, 1},
    {"plate.lbdf", SaveDefects, DefectListLayout, 1, 0},
    {"weld.ltfd", SaveTofd, TofdFileLayout, 2, 1},
    {"1.lxyc", SaveCScan<CScanKind::XY>, CScanLayout<CScanKind::XY>, 0, 0},
    {"5.mxyc", SaveCScan<CScanKind::MotorXY>, CScanLayout<CScanKind::MotorXY>, 0, 0},
    {"6.lfmc", SaveCScan<CScanKind::FloorMap>, CScanLayout<CScanKind::FloorMap>, 0, 0},
    {"plate.lmss", SaveStrips<MultiStripFormat>, StripsLayout<MultiStripFormat>, 0, 1},
    {"plate.lfdb", SaveStrips<FdbScanFormat>, StripsLayout<FdbScanFormat>, 0, 1},
    {"plate.lmai", SaveStrips<MultiAScanFormat>, StripsLayout<MultiAScanFormat>, 0, 1},
    {"plate.lfft", SaveSpectra, SpectraLayout, 0, 1},
    {"plate.prms", SaveSettings, SettingsLayout<false>, 1, 0},
    {"plate.prmm", SaveSettings, SettingsLayout<true>, 1, 0},
    {"plate.prmt", SaveCurves, CurvesLayout, 0, 0},
    {"Two probes.lmcs", SavePair, PairLayout, 0, 0},
};

class SavedFiles : public SmallFiles, public testing::WithParamInterface<Kind> {};

TEST_P(SavedFiles, AreReadByWhoeverFollowsTheirSizesAndPositions) {
    const QString small = SmallFile(GetParam().SmallFile), path = m_folder.filePath("saved");
    JobContext context;
    GetParam().Resave(small, path + '.' + small.section('.', -1), context);
    FileWalk file(FileReader::LoadBytes(path + '.' + small.section('.', -1)));
    file.Walk([&] { GetParam().Walk(file); });

    int frames = 0;
    EXPECT_FALSE(file.Records.empty());
    for (const FileWalk::Record& record : file.Records) {
        EXPECT_EQ(record.Satellites, Satellites);
        EXPECT_EQ(record.DacThreshold, -6);
        frames += record.Frames;
    }
    EXPECT_EQ(frames, GetParam().Frames);
    EXPECT_EQ(file.Pictures.size(), GetParam().Pictures);
    EXPECT_FALSE(file.Pictures.contains(QByteArray()));
}

INSTANTIATE_TEST_SUITE_P(EveryKind, SavedFiles, testing::ValuesIn(Kinds), [](const auto& kind) {
    return QString(kind.param.SmallFile).section(u'.', -1).toStdString();
});

void PrintTo(const Kind& kind, std::ostream* out) {
    *out << kind.SmallFile;
}

} // namespace
