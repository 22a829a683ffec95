#include "setup/channel_files.h"

#include "ascan/ascan_colors.h"
#include "ascan/ascan_markings.h"
#include "ascan/ascan_trace_image.h"
#include "ascan/ctl_ascan_z8m1.h"
#include "ascan/fft_menu.h"
#include "camera/camera_manager.h"
#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/result_info.h"
#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/preferences.h"
#include "model/template_data.h"
#include "model/two_traces.h"
#include "report/camera_pictures.h"
#include "report/excel_export.h"
#include "report/print_report.h"
#include "setup/channel_file_kinds.h"
#include "setup/file_type_menu.h"
#include "setup/template_manager.h"
#include "ui/gray_cover.h"
#include "ui/message_box.h"
#include "ui/progress.h"
#include "ui/screen.h"
#include "ui/screen_tools.h"
#include "ui/zoom.h"

#include <QGuiApplication>
#include <QScopeGuard>

static QString ChannelFolder(const QWidget* screen) {
    return UsableFolder(DefaultFolderOf(screen), PulserReceiverFolder());
}

static void RememberChannelFolder(const QWidget* screen, const QString& path) {
    SetDefaultFolderOf(screen, QFileInfo(path).absolutePath());
}

static bool OperatorAgrees(QWidget* screen, Text question) {
    return ModalMessageBox(screen, LangText(question), MessageIcon::Question,
                           MessageButtons::YesNo) == IDYES;
}

// --- What is in a file

static const QString SetInFileName = QStringLiteral("SettingsInFile");
static const QString DgsInFileName = QStringLiteral("DgsInFile");

/// By what never changes in the points that were recorded: their times follow the surface.
static void WriteEchoesOfCurve(FileWriter& echoes, const CPulrec& channel) {
    const std::vector<DacPoint> stored = channel.PointsToStore();
    const bool isSlope = channel.HasDbmm();
    const std::span<const DacPoint> recorded =
        isSlope ? std::span<const DacPoint>(channel.Curves.RecordedPoints) : stored;
    for (const DacPoint& point : recorded.size() < 2 ? recorded.first(0) : recorded) {
        echoes.Write(point.Gain);
        echoes.Write(point.SampleLevel);
    }
}

bool IsSetByOperator(const CPulrec& channel, Param param) {
    switch (param) {
    case Param::MeasValue:
    case Param::SetupGate:
    case Param::MTDSA:
    case Param::MTDSB:
        return false;
    case Param::ProbeDelay:
    case Param::DisplayDelay:
        return !channel.FollowsInterfaceEcho();
    case Param::AGain:
        return channel.AGainOn;
    case Param::BGain:
        return channel.BGainOn;
    default:
        return true;
    }
}

/// What the operator has set, whatever a mode and this instrument make of it.
static QByteArray SetValues(const CPulrec& channel) {
    FileWriter set;
    for (int i = 0; i < ParamCount; ++i)
        set.Write(IsSetByOperator(channel, Param(i)) ? channel.At(Param(i)).OwnValue() : -1);
    set.Write(
        int32_t(channel.StandardLevelOn | !channel.PrfEnabled << 1 | channel.Curves.DACLock << 2));
    if (channel.HasDbmm()) // the curve's level, which follows the gain in steps that add up
        set.Write(int32_t(RoundToInt(10 * double(channel.Curves.DacOffset))));
    WriteEchoesOfCurve(set, channel);
    return set.Bytes();
}

namespace {
/// A file that is saved in DGS mode has the settings of before, too, which come back after it.
struct ChannelWork {
    explicit ChannelWork(const CPulrec& channel) {
        const auto withoutDgs = channel.SettingsWithoutDgs();
        if (channel.DgsApplied)
            Dgs = SetValues(channel);
        Set = SetValues(withoutDgs ? *withoutDgs : channel);
    }
    QByteArray Set, Dgs;
};
} // namespace

void RememberInFile(const CPulrec& channel) {
    if (!channel.Live)
        return;
    CRegistry key = ChannelKey(channel.ContextName);
    key.Create();
    const ChannelWork work(channel);
    key.WriteBinary(SetInFileName, work.Set);
    key.WriteBinary(DgsInFileName, work.Dgs);
}

void BeginChannelWork(const CPulrec& channel) {
    if (!ChannelKey(channel.ContextName).Exists())
        RememberInFile(channel);
}

bool HasSettingsInNoFile(const CPulrec& channel) {
    if (!channel.Live)
        return false;
    const CRegistry key = ChannelKey(channel.ContextName);
    QByteArray set, dgs;
    key.ReadBinary(SetInFileName, set);
    key.ReadBinary(DgsInFileName, dgs);
    const ChannelWork work(channel);
    return work.Set != set || (!work.Dgs.isEmpty() && work.Dgs != dgs);
}

// --- Saving

static std::optional<QString> SaveSettingsAs(QWidget* screen, const CPulrec& channel, bool excel,
                                             const MotorSaving& motor, const CameraFrameSet& frames,
                                             const FileState& opened) {
    if (motor.BeforeDialog)
        motor.BeforeDialog();
    const char* extension = motor.BeforeDialog ? "prmm" : excel ? "xls" : "prms";
    const auto path = ShowSaveFileDialog(screen, {.Folder = ChannelFolder(screen),
                                                  .Kinds = {SettingsFileKind(extension)},
                                                  .Prefix = QStringLiteral("PU"),
                                                  .Title = SelectFileTitle(),
                                                  .OpenedFile = opened});
    if (motor.AfterDialog)
        motor.AfterDialog(path.has_value());
    if (!path)
        return {};
    RememberChannelFolder(screen, *path);
    if (excel) {
        ExportToExcel(screen, channel, *path);
        return {};
    }
    const ResultCode result = channel.SaveSettingsFile(
        *path, {.IncludeDgs = true, .CameraFrames = frames.Frames.empty() ? nullptr : &frames},
        SaverOf(screen));
    TellFailure(screen, LangText(Text::FileNotSaved), *path, result);
    if (result != ResultCode::Ok)
        return {};
    RememberInFile(channel);
    return path;
}

static bool IsShiftHeld() {
    return QGuiApplication::keyboardModifiers().testFlag(Qt::ShiftModifier);
}

/// Those of now, or else the ones that came with the settings.
static CameraFrameSet AskForPictures(QWidget* screen, const CameraFrameSet& frames,
                                     const ChannelViews& views) {
    CameraFrameSet chosen = AskForCameraFrames(screen, frames);
    const CameraFrameSet* opened = views.OpenedPictures;
    if (chosen.Frames.empty() && opened && !opened->Frames.empty() &&
        OperatorAgrees(screen, Text::KeepCameraPictureQuestion))
        return *opened;
    return chosen;
}

std::optional<QString> SaveChannel(QWidget* screen, CPulrec& channel, const ChannelViews& views,
                                   const MotorSaving& motor) {
    bool excel = !motor.BeforeDialog && IsShiftHeld();
    if (views.FftMenu)
        views.FftMenu->SaveMarkers(channel);
    const auto thaw =
        qScopeGuard([&channel, state = channel.Freeze] { channel.SetFreezeMode(state); });
    channel.SetFreezeMode(FreezeMode::Frozen);
    CameraFrameSet frames; // of the same moment as the A-scan
    std::optional<CCameraManager::Aside> aside;
    if (views.Camera && !excel) {
        frames = views.Camera->FetchFrames();
        aside.emplace(*views.Camera);
    }

    if (channel.Live) {
        CDLG_FileTypeMenu menu(screen);
        if (DoModalOverGrayCover(screen, menu) != IDOK)
            return {};
        if (menu.Choice() == CDLG_FileTypeMenu::Template) {
            if (SaveTemplate(screen, channel))
                RememberInFile(channel);
            return {};
        }
        excel = excel || (!motor.BeforeDialog && IsShiftHeld());
    }
    return SaveSettingsAs(screen, channel, excel, motor,
                          excel ? CameraFrameSet() : AskForPictures(screen, frames, views),
                          views.OpenedFile);
}

// --- Opening

std::optional<QString> AskForChannelFile(QWidget* screen, ChannelFiles kinds, bool withMotor) {
    FileDialogOptions options{.Folder = ChannelFolder(screen),
                              .Kinds = {SettingsFileKind("prms")},
                              .Title = SelectFileTitle()};
    if (withMotor)
        options.Kinds.push_back(SettingsFileKind("prmm"));
    if (kinds == ChannelFiles::SettingsAndTemplates) {
        FileKind all = SettingsFileKind("prms");
        all.MoreExtensions << TemplateFileKind().Extension;
        if (withMotor)
            all.MoreExtensions << options.Kinds.back().Extension;
        options.Kinds.insert(options.Kinds.begin(), all);
        options.Kinds.push_back(TemplateFileKind());
    }
    const auto path = ShowOpenFileDialog(screen, options);
    if (path)
        RememberChannelFolder(screen, *path);
    return path;
}

/// Shows the A-scan of a file. On a live channel those of the instrument go on being formed by
/// today's logic.
static void FormAScanOfFile(CPulrec& channel, int16_t logic) {
    if (TraceLogic::IsKnown(logic))
        (channel.Recorded ? channel.AScanLogic : channel.FrozenAScanLogic) = logic;
    if (!channel.CurrentAScan().HasSamples())
        return;
    CAScan stored(channel.CurrentAScan());
    CAScanProcParams params;
    params.Fixed = PP_NO_STANDARD_LEVEL; // the file has the gain that it showed
    stored.SetProcParams(params);
    stored.Invalidate();
    channel.SetCurrentAScan(stored);
}

bool IsTemplateFile(const QString& path) {
    return GetFileExtension(path).toLower() == u"prmt";
}

ResultCode LoadChannelFile(CPulrec& channel, const QString& path, CameraFrameSet* cameraFrames) {
    const QString extension = GetFileExtension(path).toLower();
    if (IsTemplateFile(path)) {
        const ResultCode result = channel.OpenTemplate(path);
        if (result == ResultCode::Ok) // its curves are to be compared with what the probe hears
            channel.SetFreezeMode(FreezeMode::Live);
        return result == ResultCode::NewerVersion ? RefuseNewer() : result;
    }
    if (extension != u"prms" && extension != u"prmm")
        return ResultCode::NotSupported;
    const ResultCode result = channel.LoadSettingsFile(path, cameraFrames);
    if (IsRead(result)) {
        channel.SetFreezeMode(FreezeMode::Frozen);
        FormAScanOfFile(channel, channel.RecordedAScanLogic);
    }
    return result;
}

static void OfferColorsOfTemplate(QWidget* screen, const CTemplateData& file) {
    CAppPreferences& preferences = GetAppPreferences();
    const int scheme = file.ColorScheme;
    if (scheme == preferences.AScanColor || !OperatorAgrees(screen, Text::TemplateColorsQuestion))
        return;
    preferences.AScanColor = scheme;
    preferences.Validate();
    BroadcastColorScheme();
}

bool KeepsLogicOfFile(QWidget* screen, const CPulrec& channel,
                      const std::function<bool()>& hasTwoTraces) {
    const int16_t logic = channel.RecordedAScanLogic;
    return !TraceLogic::IsKnown(logic) ||
           TraceLogic::AreAlike(logic, GetAppPreferences().AScanLogic) || !hasTwoTraces() ||
           ModalMessageBox(screen, LangText(Text::UseLogicOfFileQuestion), MessageIcon::Question,
                           MessageButtons::YesUnlessNo) == IDYES;
}

void SettleChannelFile(QWidget* screen, CPulrec& channel) {
    // Settings that were saved with a template's curves in them come frozen.
    if (channel.TemplateData && channel.Freeze == FreezeMode::Live)
        OfferColorsOfTemplate(screen, *channel.TemplateData);
    else if (!KeepsLogicOfFile(screen, channel,
                               [&] { return HasTwoTraces(channel.CurrentAScan().Traces()); }))
        FormAScanOfFile(channel, GetAppPreferences().AScanLogic);
}

bool OpenChannelFile(QWidget* screen, CPulrec& channel, const QString& path,
                     CameraFrameSet* cameraFrames) {
    const ResultCode result = LoadChannelFile(channel, path, cameraFrames);
    if (!IsRead(result)) {
        TellFailure(screen, LangText(Text::FileNotOpened), path, result);
        return false;
    }
    channel.SendAllParams();
    TellIfNewer(screen, FileState(path), result);
    SettleChannelFile(screen, channel);
    RememberInFile(channel);
    return true;
}

// --- The report

ChannelReportParts TakeReportPictures(const CPulrec& channel, const ChannelViews& views) {
    const auto picture = [](CCtlT_Base* view) {
        QImage image;
        if (view)
            AsDesigned(view->parentWidget() ? *view->parentWidget() : *view,
                       [&] { image = view->DrawToBitmap().toImage(); });
        return image;
    };
    ChannelReportParts parts{.AScan = picture(views.AScan), .Scale = picture(views.Markings)};
    if (channel.GetDisplayMode() == DisplayMode::Spectrum) {
        parts.SecondAScan = picture(views.Reference);
        if (const auto* trace = dynamic_cast<const CAScanTraceImage*>(channel.TraceImage))
            parts.Trace = trace->CreateBitmap();
    }
    return parts;
}

void PrintChannel(QWidget* screen, CPulrec& channel, const ChannelViews& views) {
    PrintReport(screen, [&](CPrinter& printer) {
        if (views.FftMenu)
            views.FftMenu->SaveMarkers(channel);
        WriteReport(channel, printer, TakeReportPictures(channel, views));
        if (views.Camera)
            AddCameraPictures(printer, views.Camera->GetFrameBitmaps(), ReportAlign::Left);
    });
}
