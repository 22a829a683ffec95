#include "setup/multi_ascan/multi_ascan_dialog.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "link/data_record.h"
#include "model/channel/dgs_data.h"
#include "model/channel/settings_to_compare.h"
#include "model/multi_ascan.h"
#include "platform/station.h"
#include "setup/channel_file_kinds.h"
#include "setup/channel_files.h"
#include "setup/devices/screen_devices.h"
#include "setup/multi_ascan/option_selector.h"
#include "setup/pulser/button_panel.h"
#include "setup/pulser/pulser_layout.h"
#include "setup/pulser/value_notice.h"
#include "ui/message_box.h"
#include "ui/pictures.h"
#include "ui/product_caption.h"
#include "ui/progress.h"
#include "ui/screen_tools.h"
#include "ui/zoom.h"

using namespace std::chrono_literals;

namespace {

constexpr int ViewButtonIconSize = 32;
constexpr QRect ViewButtonRow(PulserLayout::Left, 496, PulserLayout::Width, 68);

/// The selector takes the places 4 to 6.
constexpr struct {
    int Id;
    int Place;
    PictureId Icon;
    Text Caption;
    bool NeedsInstrument;
} ViewButtons[] = {
    {CDLG_MultiAscan::IdClose, 0, PictureId::Close, Text::Close, false},
    {CDLG_MultiAscan::IdSave, 1, PictureId::Save, Text::Save, false},
    {CDLG_MultiAscan::IdOpen, 2, PictureId::Open, Text::Open, true},
    {CDLG_MultiAscan::IdFreeze, 3, PictureId::Freeze, Text::Freeze, true},
    {CDLG_MultiAscan::IdNext, 7, PictureId::Next, Text::Next, true},
};

} // namespace

// --- Its life

CDLG_MultiAscan::CDLG_MultiAscan(QWidget* parent)
    : CDialogNC({.SizeButtons = !CurrentStation().IsInstrument}, parent) {
    SetGrowth(Growth::Own);
    SetSizeLimits(PulserLayout::Window);
    resize(PulserLayout::Window);
    for (const auto& row : ViewButtons) {
        auto* button = new CSmallButton(Client());
        AddControl(button, row.Id);
        button->setGeometry(PulserLayout::Cell(ViewButtonRow, row.Place, 8));
        button->SetCornerSize(4);
        button->SetFontSize(10);
        button->SetIcon(PictureIcon(row.Icon), ViewButtonIconSize, ViewButtonIconSize);
    }
    auto* selector = new CCTL_MultiOptnSelector(Client());
    AddControl(selector, IdSelector);
    selector->setGeometry(
        (PulserLayout::Cell(ViewButtonRow, 4, 8) | PulserLayout::Cell(ViewButtonRow, 6, 8))
            .adjusted(0, 4, 0, -4));
    connect(selector, &CCTL_MultiOptnSelector::Clicked, this, &CDLG_MultiAscan::SelectViewCount);

    m_nextPicture.setSingleShot(true);
    m_nextPicture.setInterval(40ms);
    m_nextPicture.callOnTimeout(this, [this] { m_grid->ShowAScans(); });
}

/// Whichever way it is left, the next screen finds the settings stored and the mode off.
CDLG_MultiAscan::~CDLG_MultiAscan() {
    if (!m_live)
        return;
    m_grid->disconnect(this);
    m_grid->SetFreezeMode(FreezeMode::Live);
    m_grid->SaveSettings();
    SaveNumOfViews(m_grid->Count());
    WideChannel().SaveToRegistry();
}

CPulrec& CDLG_MultiAscan::WideChannel() const {
    return m_fileChannel ? *m_fileChannel : GetActivePulrec();
}

void CDLG_MultiAscan::CreateGrid() {
    m_grid = std::make_unique<CCTL_MGPRAScan>(Client(), WideChannel());
    AddControl(m_grid.get(), IdGrid);
    m_grid->setGeometry(PulserLayout::Left, 7, PulserLayout::Width, 482);
}

void CDLG_MultiAscan::OpenFile(const FileOpened& opened) {
    if (Setup().Path.isEmpty())
        return opened(ResultCode::Ok);
    const FileState file(Setup().Path);
    ViewPackage package;
    const ResultCode result = OpenViewPackage(file.Path(), package);
    if (!IsRead(result))
        return opened(result);
    m_fileChannel = std::make_unique<CPulrec>();
    m_fileChannel->Recorded = true;
    CreateGrid();
    m_grid->TakePackage(package);
    KeepWork(file, Evaluation());
    // When there is a window to tell it over.
    QTimer::singleShot(0, this, [this, result] { TellIfNewer(this, File(), result); });
    opened(ResultCode::Ok);
}

void CDLG_MultiAscan::OnInitDialog() {
    if (!m_fileChannel)
        StartLive();
    for (const auto& row : ViewButtons)
        FindControl(row.Id)->setVisible(m_live || !row.NeedsInstrument);
    connect(m_grid.get(), &CCTL_MGPRAScan::ZoomAsked, this, &CDLG_MultiAscan::ToggleZoom);
    connect(m_grid.get(), &CCTL_MGPRAScan::ViewChanged, this, &CDLG_MultiAscan::Refresh);
    setFocus();
    TakeKeys({.ArrowsOnPress = true, .ArrowReleases = true, .ArrowCapture = true});
    OnLanguageChanged();
    if (m_live && Setup().Code != ScreenCode::OwnWindow)
        FillDisplay(*this);
}

void CDLG_MultiAscan::StartLive() {
    CPulrec& wide = WideChannel();
    m_live.reset(new Live{ActiveScreenScope(this, {wide.ChannelNumber}), LiveData(wide)});
    wide.LeaveFreeze();
    m_live->Data.Start(0);
    m_live->Mode.emplace(wide);
    connect(&m_silence, &SilenceWatch::Silent, this, &CDLG_MultiAscan::OnSilence);
    m_silence.Restart();
    PressF8OnTrigger(*this);

    CreateGrid();
    m_grid->LoadSettings();
    if (!IsViewStored(1)) // nothing was set here so far
        SaveSettingsInFile(SetValues());
}

// --- What it shows

void CDLG_MultiAscan::OnLanguageChanged() {
    if (!m_grid)
        return;
    for (const auto& row : ViewButtons)
        SetText(row.Id, LangText(row.Caption));
    for (int i = 0; i < m_grid->Count(); ++i)
        m_grid->Pane(i).Refresh();
    QString caption = LangText(Text::MultiAScanSetup);
    if (m_fileChannel)
        caption += QLatin1String(" - ") + GetFileNameFromPath(FilePath());
    else if (m_silence.IsSilent())
        caption += QLatin1String(" - ") + LangText(Text::NoInstrumentData);
    setWindowTitle(caption);
}

void CDLG_MultiAscan::Refresh() {
    const auto [caption, icon] = FreezeButtonFace(m_grid->NextFreeze());
    auto& freeze = Control<CSmallButton>(IdFreeze);
    freeze.setText(LangText(caption));
    freeze.SetIcon(PictureIcon(icon), ViewButtonIconSize, ViewButtonIconSize);
    Control<CCTL_MultiOptnSelector>(IdSelector).Light(m_grid->Count());
    for (int i = 0; m_live && i < m_grid->Count(); ++i)
        m_grid->Pane(i).AScan().ShowBlinkingMessage(m_live->Alarm.Message());
}

void CDLG_MultiAscan::OnSize(const QSize&) {
    ZoomControls(*Client(), PulserLayout::Window.shrunkBy(FrameMargins()));
    if (m_grid->ActivePane().IsZoomed())
        m_grid->ActivePane().AScan().setGeometry(rect());
}

void CDLG_MultiAscan::ToggleZoom() {
    CCTL_MASinglePRAScan& pane = m_grid->ActivePane();
    const bool on = !pane.IsZoomed();
    pane.ZoomInto(on ? this : nullptr); // over the frame as well
    Client()->setVisible(!on);
    setFocus();
}

// --- What it hears

intptr_t CDLG_MultiAscan::OnMessage(const Message& message) {
    if (message.id == MessageId::ArrowReleased) {
        m_grid->ActivePane().OnArrowReleased();
    } else if (message.id == MessageId::AScanData && m_live) {
        if (const auto* record = message.Data<const CLinkDataRecord*>(); record && *record)
            OnDataPacket(**record);
    } else if (message.id == MessageId::Alarm && m_live) {
        OnInstrumentAlarm(message.code != 0);
        return true;
    } else {
        return CDialogNC::OnMessage(message);
    }
    return 0;
}

void CDLG_MultiAscan::OnDataPacket(const CLinkDataRecord& record) {
    if (!m_live->Data.Take(record))
        return;
    if (m_silence.Restart())
        OnLanguageChanged();
    if (!m_live->Data.Envelope().HasSamples())
        return;
    m_grid->TakeAScan(m_live->Data.Envelope());
    if (!m_nextPicture.isActive())
        m_nextPicture.start();
}

/// An echo that stays on the screen would be taken for what the probe sees now.
void CDLG_MultiAscan::OnSilence() {
    m_live->Data.ForgetAScan();
    if (!WideChannel().CurrentAScan().HasSamples())
        m_grid->ForgetAScans();
    OnLanguageChanged();
}

void CDLG_MultiAscan::OnInstrumentAlarm(bool on) {
    std::vector<CPulrec*> channels = {&WideChannel()};
    for (int i = 0; i < m_grid->Count(); ++i) // reports tell the pulser by them
        channels.push_back(&m_grid->Pane(i).Channel());
    m_live->Alarm.Take(on, channels, *this);
    Refresh();
}

// --- What the operator asks for

void CDLG_MultiAscan::OnKey(InstrumentKey key) {
    if (!isEnabled())
        return;
    const auto later = [this](int id) {
        if (id == IdSave || FindControl(id)->isVisible()) // saving works in the zoom, too
            AfterKey(*this, [this, id] { OnCommand(id); });
    };
    switch (key) {
    case InstrumentKey::F6:
        return OnCommand(IdFreeze);
    case InstrumentKey::F8:
        return later(IdNext);
    case InstrumentKey::F9:
    case InstrumentKey::F11:
        return later(IdOpen);
    case InstrumentKey::F12:
        return later(IdSave);
    case InstrumentKey::Escape:
        return m_grid->ActivePane().IsZoomed() ? ToggleZoom() : later(IdClose);
    default:
        return m_grid->ActivePane().OnKey(key);
    }
}

void CDLG_MultiAscan::OnCommand(int id) {
    switch (id) {
    case IdFreeze:
        if (m_grid->NextFreeze() == FreezeMode::Frozen)
            return KeepAScan([this] { m_grid->SetFreezeMode(FreezeMode::Frozen); });
        m_grid->SetFreezeMode(m_grid->NextFreeze());
        TellLimits();
        return;
    case IdSave:
        return KeepAScan([this] { Save(); }, this);
    case IdOpen:
        return OnOpen();
    case IdNext:
        m_grid->SetFreezeMode(FreezeMode::Live);
        if (!TellLimits())
            Leave(StageResult::Next);
        return;
    case IdClose:
    case IDCANCEL:
        return OnCancel();
    }
}

void CDLG_MultiAscan::OnCancel() {
    BeforeLoss(this, [this] { Leave(m_fileChannel ? StageResult::ToBrowser : StageResult::Back); });
}

void CDLG_MultiAscan::Leave(int result) {
    setEnabled(false);
    LeaveScreen(this, result);
}

void CDLG_MultiAscan::KeepAScan(std::function<void()> command, QWidget* asksOver) {
    if (m_live)
        m_live->KeepAScan.Then({&m_live->Data}, std::move(command), asksOver);
    else
        command();
}

/// Of what a package says. True when there was something new to tell.
bool CDLG_MultiAscan::TellLimits() {
    ValueNotice notice;
    notice.AddLimits(WideChannel());
    if (!notice.IsEmpty())
        ModalMessageBox(this, notice.Words(WideChannel()), MessageIcon::Information);
    return !notice.IsEmpty();
}

void CDLG_MultiAscan::SelectViewCount(int count) {
    if (count < FewestViews || count == m_grid->Count())
        return;
    m_grid->SetCount(count);
    m_grid->SetFreezeMode(m_live ? FreezeMode::Live : FreezeMode::Frozen);
}

FileDialogOptions CDLG_MultiAscan::FileOptions() const {
    return {.Folder = UsableFolder(DefaultFolderOf(this)),
            .Kinds = {{MakeProductCaption(LangText(Text::MultiAScanInspection)),
                       QLatin1String(ViewPackage::Extension)}},
            .Title = SelectFileTitle()};
}

QByteArray CDLG_MultiAscan::Evaluation() const {
    FileWriter work;
    WriteSettings(work, WideChannel());
    WideChannel().DgsData().WriteRecord(work);
    for (int i = 0; i < m_grid->Count(); ++i) {
        work.Write(int32_t(m_grid->Pane(i).Choices().ScanType)); // which menu it shows is no work
        WriteSettings(work, m_grid->Pane(i).Channel());
    }
    return work.Bytes();
}

/// What the operator has set in the views, whatever the instrument makes of it. In all else they
/// follow the wide channel.
QByteArray CDLG_MultiAscan::SetValues() const {
    FileWriter values;
    for (int view = 0; view < m_grid->Count(); ++view) {
        values.Write(int32_t(m_grid->Pane(view).Choices().ScanType));
        const CPulrec& channel = m_grid->Pane(view).Channel();
        for (int i = 0; i < ParamCount; ++i) {
            const float value = channel.At(Param(i)).OwnValue();
            const bool follows = value == WideChannel().At(Param(i)).OwnValue();
            values.Write(!follows && IsSetByOperator(channel, Param(i)) ? value : -1.0F);
        }
    }
    return values.Bytes();
}

void CDLG_MultiAscan::RememberViewsInFile(const QByteArray& values) {
    SaveSettingsInFile(values);
    RememberInFile(WideChannel());
}

/// Also since an earlier visit. The wide channel may have a settings file of its own.
bool CDLG_MultiAscan::HasViewsInNoFile() const {
    return SetValues() != LoadSettingsInFile() || HasSettingsInNoFile(WideChannel());
}

QString CDLG_MultiAscan::SaveQuestion() const {
    return m_fileChannel ? FileWork::SaveQuestion() : QString();
}

void CDLG_MultiAscan::SaveWork(std::function<void()> saved) {
    if (Save())
        saved();
}

/// True when the package is in a file.
bool CDLG_MultiAscan::Save() {
    const ViewPackage package = m_grid->MakePackage(); // what the operator sees now
    const QByteArray work = m_live ? SetValues() : Evaluation();
    FileDialogOptions options = FileOptions();
    options.Prefix = QStringLiteral("MAS");
    options.OpenedFile = File();
    const std::optional<QString> path = ShowSaveFileDialog(this, options);
    if (!path)
        return false;
    SetDefaultFolderOf(this, SplitFilePath(*path).folder);
    const ResultCode result = SaveViewPackage(*path, package, SaverOf(this));
    TellFailure(this, LangText(Text::FileNotSaved), *path, result);
    if (result == ResultCode::Ok && m_live) {
        RememberViewsInFile(work);
    } else if (result == ResultCode::Ok) {
        KeepWork(FileState(*path), work);
        OnLanguageChanged();
    }
    return result == ResultCode::Ok;
}

void CDLG_MultiAscan::OnOpen() {
    const std::optional<QString> path = ShowOpenFileDialog(this, FileOptions());
    if (!path)
        return;
    SetDefaultFolderOf(this, SplitFilePath(*path).folder);
    const FileState file(*path);
    ViewPackage package;
    ResultCode result = OpenViewPackage(*path, package);
    if (IsRead(result) && HasViewsInNoFile()) {
        const int answer = ModalMessageBox(this, LangText(Text::SaveViewsQuestion),
                                           MessageIcon::Question, MessageButtons::YesNoCancel);
        if (answer == IDCANCEL || (answer == IDYES && !Save()))
            return;
        if (file.HasChanged()) // the operator has just saved there
            result = OpenViewPackage(*path, package);
    }
    if (!IsRead(result))
        return TellFailure(this, LangText(Text::FileNotOpened), *path, result);
    m_grid->TakePackage(package);
    RememberViewsInFile(SetValues());
    WideChannel().SendAllParams();
    m_live->Mode->SendModeOn();
    TellIfNewer(this, file, result);
}
