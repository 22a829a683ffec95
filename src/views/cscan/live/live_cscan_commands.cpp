// What the operator asks of a live C-scan.

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "link/instrument_link.h"
#include "link/motor_client.h"
#include "model/cscan_store.h"
#include "ui/display_services.h"
#include "ui/file_work.h"
#include "ui/product_caption.h"
#include "ui/screen_tools.h"
#include "views/cscan/cscan_file.h"
#include "views/cscan/live/live_cscan.h"
#include "views/cscan/screen/cscan_coloring.h"

bool CDLGT_CScan::MayDo(int id) const {
    if (!TakesCommands())
        return false;
    const ScannerState state = m_scanner->State();
    switch (id) {
    case IdSave:
    case IdOpen:
    case CmdSave:
    case CmdOpen:
        return state.Files;
    case IdBack:
    case CmdExit:
    case IDCANCEL:
        return state.Back;
    case IdClear:
        return state.Clear || state.Stop;
    case CmdClear:
        return state.Clear;
    default:
        return true;
    }
}

void CDLGT_CScan::OnCommand(int id) {
    // Esc may still have been meant to stop a scan that has just come to its end.
    const bool late = m_ended && Now() - *m_ended < LatePress && !m_saved;
    if (!MayDo(id) || (id == IDCANCEL && late))
        return;
    if (m_scanner->OnCommand(id)) {
        FollowState();
        m_ended.reset();
        return;
    }
    if (ChangeView(id))
        ShowView();
    else if (id == IdSave || id == CmdSave)
        OnFileSave();
    else if (id == IdOpen || id == CmdOpen)
        OnFileOpen();
    else if (id == IdClear || id == CmdClear)
        return BeforeLoss(this, [this, id] {
            ClearScan();
            m_scanner->AfterCommand(id);
            FollowState();
        });
    else if (id == IdGps)
        m_services.ShowGpsData();
    else if (id == IdBack || id == CmdExit || id == IDCANCEL)
        return OnBack();
    if (id == IdSave || id == IdOpen) // also by hand it may stay connected
        MotorClient().SendMotorCode(MotorCode::Code7);
    m_scanner->AfterCommand(id);
    FollowState();
}

void CDLGT_CScan::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Escape)
        OnCommand(IDCANCEL);
    else if (key == InstrumentKey::F11)
        AfterKey(*this, [this] { OnCommand(CmdOpen); });
    else if (key == InstrumentKey::F12)
        AfterKey(*this, [this] { OnCommand(CmdSave); });
}

void CDLGT_CScan::OnBack() {
    if (!m_listening)
        return;
    if (HasUnsavedWork(this) && !m_scanner->OnQuestion())
        return FollowState();
    BeforeLoss(this, [this] {
        if (!m_scanner->OnBack())
            return FollowState();
        InstrumentLink().Send(Command::Command4135);
        LetGo();
        setEnabled(false);
        LeaveScreen(this, PageResult::Back);
    });
    FollowState();
}

QString CDLGT_CScan::SaveQuestion() const {
    return m_saved ? m_saved->SaveQuestion() : LangText(Text::SaveScanQuestion);
}

// --- How the scan is looked at

bool CDLGT_CScan::ChangeView(int id) {
    if (id == IdFlip)
        m_view.Flipped = !m_view.Flipped;
    else if (id == IdAmplitude || id == IdDistance)
        m_view.DistanceMap = id == IdDistance;
    else if (id == IdThickness)
        m_view.ThicknessMask = !m_view.ThicknessMask;
    else if (id == IdRealShape)
        m_view.CurvedSection = !m_view.CurvedSection;
    else
        return false;
    return true;
}

void CDLGT_CScan::OnColoringChanged(int entry) {
    if (m_scan && ChooseColoring(entry, *m_scan, m_colors, this) && m_scan) {
        // Here, and not in a job: the records that come meanwhile wait, and none is lost.
        const WaitCursor busy;
        m_scan->Colors = m_colors;
        JobContext context;
        m_scan->RebuildFromRecords(context);
    }
    ShowView();
    setFocus();
}

static QString GetColoringKey(CScanKind kind) {
    return kind == CScanKind::FloorMap ? QStringLiteral("CScanFloorMap")
                                       : QStringLiteral("CScanXY");
}

static MapOf MapOfKind(CScanKind kind) {
    return kind == CScanKind::MotorXY ? MapOf::MotorXY : MapOf::XY;
}

static constexpr std::pair<const char*, bool CScanView::*> StoredViewSwitches[] = {
    {"Flipped", &CScanView::Flipped},
    {"Thickness", &CScanView::ThicknessMask},
    {"curvature", &CScanView::CurvedSection}};

void CDLGT_CScan::LoadViewState() {
    m_colors.LoadFromRegistry(GetColoringKey(Logic().Kind));
    if (Is(CScanKind::FloorMap))
        return;
    m_view.DistanceMap = !LoadAmplitudeMapChoice(MapOfKind(Logic().Kind));
    const CRegistry key = SetupKey(Logic().StateFolder);
    for (const auto& [name, member] : StoredViewSwitches) {
        int32_t on = 0;
        key.ReadInt(QLatin1String(name), on);
        m_view.*member = on != 0;
    }
}

void CDLGT_CScan::SaveViewState() const {
    m_colors.SaveToRegistry(GetColoringKey(Logic().Kind));
    if (Is(CScanKind::FloorMap))
        return;
    SaveAmplitudeMapChoice(MapOfKind(Logic().Kind), !m_view.DistanceMap);
    CRegistry key = SetupKey(Logic().StateFolder);
    for (const auto& [name, member] : StoredViewSwitches)
        key.WriteInt(QLatin1String(name), m_view.*member);
}

// --- Files

FileDialogOptions CDLGT_CScan::FileOptions() const {
    return {.Folder = UsableFolder(m_folder),
            .Kinds = {{Logic().GetName(), QLatin1String(Logic().Extension)}},
            .Title = MakeProductCaption(Logic().GetName())};
}

void CDLGT_CScan::OnFileSave(std::function<void()> saved) {
    if (!m_scan || !m_scan->Records().Count()) {
        ModalMessageBox(this, LangText(Text::NoCScanToSave), MessageIcon::Error);
        return;
    }
    const auto addNothing = [this] {
        if (!m_late)
            m_late.emplace();
        m_probe.reset();
        ShowProbe();
    };
    const auto goOn = [this] {
        if (m_work.IsRunning()) // a save of before reads the records
            return;
        if (const auto late = std::exchange(m_late, {}))
            for (const auto& [position, scan] : *late)
                AddAScan(position, scan);
        m_silence.Restart(); // from here on it costs places
        ShowProbe();
    };
    // A hand lays the probe aside meanwhile, which must not spoil what the file will get. Of what a
    // motor has passed, some may still be on its way.
    if (!Is(CScanKind::MotorXY))
        addNothing();
    const CCameraManager::Aside aside(m_services.Camera);
    m_scan->CameraFrames = m_services.Camera.ConfirmCameraStop().Still;
    FileDialogOptions options = FileOptions();
    options.Prefix = QLatin1String(Logic().ShortName);
    const std::optional<QString> path = ShowSaveFileDialog(this, options);
    if (!path || !m_scan)
        return goOn();
    m_folder = SplitFilePath(*path).folder;

    addNothing();
    if (Is(CScanKind::MotorXY)) // it has no receiver, but the channel may know a former position
        m_scan->Channel().Gps.reset();
    else
        m_services.Gps.PutPlace(m_scan->Channel());
    m_work.Start(this, {.File = *path}, PrepareSave(*m_scan, *path, CScanSavedFrom::LiveScreen),
                 [this, path, goOn, saved](std::future<ScanSaved>& outcome) {
                     const ScanSaved result = Settled(this, outcome.get());
                     if (result.Code == ResultCode::Ok) {
                         m_saved = SavedScan(*path);
                         m_newPlaces = 0;
                     }
                     TellScanSaved(this, *path, result);
                     goOn();
                     if (saved && result.IsWhole())
                         saved();
                 });
}

void CDLGT_CScan::OnFileOpen() {
    const std::optional<QString> path = [this] {
        const CCameraManager::Aside aside(m_services.Camera);
        return ShowOpenFileDialog(this, FileOptions());
    }();
    if (!path || !TakesCommands() || ShowWindowOfFile(*path))
        return;
    ChooseNextFile(*path);
    m_folder = SplitFilePath(*path).folder;
    m_scanner->OnHidden();
    StopListening();
    m_away.emplace(&m_nobody);
    m_services.Camera.CloseCamera();
    setEnabled(false);
    LeaveScreen(this, PageResult::Next);
}
