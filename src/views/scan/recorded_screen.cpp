#include "views/scan/recorded_screen.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "model/channel/pulrec.h"
#include "model/preferences.h"
#include "setup/channel_files.h"
#include "setup/devices/gps_dialog.h"
#include "ui/message_box.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QApplication>
#include <QFileInfo>
#include <QPainter>

CRecordedScreen::CRecordedScreen(const DialogLayout& layout, QWidget* parent)
    : CDialogNC(layout, parent) {
    m_menu.setParent(Client());
    SetGrowth(Growth::WithWindow);
    SetSizeLimits({800, 600});
    resize(800, 600);
    connect(&m_menu, &CMyMenuBar::Command, this, &CRecordedScreen::OnCommand);
    connect(&m_camera, &StoredCamera::Switched, this,
            [this] { m_menu.CheckItem(CmdCamera, m_camera.IsOn()); });
}

void CRecordedScreen::OnInitDialog() {
    m_menu.SetMenu(Menu());
    RefreshTexts();
    TakeKeys();
    if (IsLoaded()) // from another view
        KeepWork({}, Evaluation());
}

void CRecordedScreen::OnLanguageChanged() {
    m_menu.SetMenu(Menu());
    RefreshTexts();
}

int CRecordedScreen::PlaceMenu() {
    m_menu.PlaceOnTop();
    return DesignSize(m_menu).height();
}

void CRecordedScreen::StyleAsHint(QWidget& label, int fontSize) {
    QPalette red = label.palette();
    red.setColor(QPalette::WindowText, Qt::red);
    label.setPalette(red);
    label.setFont(UiFont(fontSize));
}

void CRecordedScreen::PaintBanner(QPainter& painter, QPoint topLeft, const QString& kind) {
    const QRect banner(topLeft, BannerSize);
    painter.fillRect(banner, ThemeColor(ThemeImageBackground));
    painter.fillRect(banner.adjusted(1, 1, -1, -1), ThemeColor(ThemeImageFrame));
    painter.setPen(ThemeColor(ThemeImageBackground));
    painter.setFont(UiPixelFont(16));
    painter.drawText(banner.adjusted(0, 2, 0, -25), Qt::AlignCenter, kind);
    painter.setFont(UiPixelFont(14));
    painter.drawText(banner.adjusted(0, 25, 0, -2), Qt::AlignCenter,
                     LangText(Text::PostProcessingBanner));
}

// --- Commands

MenuEntry FileMenu(const std::vector<MenuEntry>& exports) {
    std::vector<MenuEntry> items = {
        {Text::Open, CmdOpen}, {Text::Save, CmdSave}, {}, {Text::Print, CmdPrint}};
    items.insert(items.end(), exports.begin(), exports.end());
    items.insert(items.end(), {{}, {Text::ExitItem, CmdExit}});
    return {Text::File, 0, items};
}

void CRecordedScreen::RefreshMenuState() {
    m_menu.EnableItem(CmdCamera, m_camera.IsAvailable());
    m_menu.CheckItem(CmdCamera, m_camera.IsOn());
    m_menu.EnableItem(CmdGps, IsLoaded() && RecordedChannel()->Gps);
    for (const int id : {CmdSave, CmdPrint})
        m_menu.EnableItem(id, IsLoaded());
}

void CRecordedScreen::OnCommand(int id) {
    if (id == CmdOpen)
        OpenScan();
    else if (id == CmdExit)
        OnCancel();
    else if (id == CmdCamera)
        m_camera.ToggleCamera();
    else if (id == CmdSave && IsLoaded())
        SaveScan();
    else if (id == CmdPrint && IsLoaded())
        PrintScan();
    else if (id == CmdGps && IsLoaded() && RecordedChannel()->Gps)
        ShowGpsData();
    else
        CDialogNC::OnCommand(id);
}

void CRecordedScreen::ShowGpsData() {
    const CCameraManager::Aside aside(m_camera);
    ShowStoredGPSPosition(this, *RecordedChannel()->Gps);
}

intptr_t CRecordedScreen::OnMessage(const Message& message) {
    if (message.id == MessageId::F10Key && InstrumentKey(message.code) == InstrumentKey::F1)
        OnCommand(CmdCamera);
    else if (message.id == MessageId::F10Key && InstrumentKey(message.code) == InstrumentKey::F2)
        OnCommand(CmdGps);
    return CDialogNC::OnMessage(message);
}

void CRecordedScreen::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F11)
        OpenScan();
    else if (key == InstrumentKey::F12 && IsLoaded())
        SaveScan();
    else if (key == InstrumentKey::Escape)
        OnCancel();
}

void CRecordedScreen::OnCancel() {
    BeforeLoss(this, [this] { Leave(); });
}

void CRecordedScreen::Leave() {
    const bool toLive = Setup().Mode == CScanResult::ToLiveScan;
    LeaveScreen(this, toLive ? StageResult::Back : StageResult::ToBrowser);
}

// --- Files

QString CRecordedScreen::InspectionFolder() const {
    return m_path.isEmpty() ? DefaultFolderOf(this) : SplitFilePath(m_path).folder;
}

void CRecordedScreen::RememberPath(const QString& path) {
    m_path = path;
    m_lastExport.clear(); // or this scan's table would replace that of the one before
    setWindowTitle(path);
    SetDefaultFolderOf(this, InspectionFolder());
}

/// Whatever else the title says is still true.
void CRecordedScreen::TakeNewName(const QString& path) {
    if (path == m_path)
        return;
    const QString title = windowTitle().replace(FilePath(), path);
    RememberPath(path);
    setWindowTitle(title);
}

QString CRecordedScreen::SaveQuestion() const {
    return IsLoaded() ? FileWork::SaveQuestion() : QString();
}

void CRecordedScreen::TellWhatIsMissing(ResultCode read) {
    const QString damage = Damage();
    TellIfNewer(this, File(), read);
    if (damage.isEmpty())
        return;
    NotePartlyRead(File());
    ModalMessageBox(this, damage);
}

bool CRecordedScreen::Agrees(Text question) {
    QWidget* dialog = QApplication::activeModalWidget();
    return ::Agrees(dialog && dialog->parentWidget() == this ? dialog : this, question);
}

void CRecordedScreen::CheckLogic(const std::function<bool()>& hasTwoTraces,
                                 const std::function<void(int16_t logic)>& form) {
    if (KeepsLogicOfFile(this, *RecordedChannel(), hasTwoTraces))
        return;
    form(GetAppPreferences().AScanLogic);
    KeepWork(File(), Evaluation()); // he is asked again when he opens it again
}

void CRecordedScreen::OpenScan() {
    const CCameraManager::Aside aside(m_camera);
    const std::optional<QString> path =
        ShowOpenFileDialog(this, {.Folder = InspectionFolder(), .Kinds = {InspectionKind()}});
    if (path && !ShowWindowOfFile(*path, this))
        LoadInspection(*path, [this, file = *path](ResultCode result) {
            TellFailure(this, LangText(Text::FileNotOpened), file, result);
        });
}

void CRecordedScreen::SaveScan(std::function<void()> saved) {
    const CCameraManager::Aside aside(m_camera);
    const bool isFree = File().IsGone() && !QFileInfo::exists(m_path);
    const QString name = isFree ? GetFileNameFromPath(m_path) : QString();
    const std::optional<QString> path = ShowSaveFileDialog(this, {.Folder = InspectionFolder(),
                                                                  .Kinds = {InspectionKind()},
                                                                  .Prefix = FilePrefix(),
                                                                  .Name = name,
                                                                  .OpenedFile = File()});
    if (!path)
        return;
    SetDefaultFolderOf(this, SplitFilePath(*path).folder);
    SaveInspection(*path, std::move(saved));
}

void CRecordedScreen::SaveInspection(const QString& path, std::function<void()> saved) {
    FileJob write = PrepareFile(path); // may end a pick
    m_work.Start(this, {.File = path}, std::move(write),
                 [this, path, saved = std::move(saved),
                  evaluation = Evaluation()](std::future<ScanSaved>& outcome) {
                     const ScanSaved result = Settled(this, outcome.get());
                     if (result.Code == ResultCode::Ok) {
                         TakeNewName(path);
                         KeepWork(FileState(path), evaluation);
                         OnFileSaved(path);
                         RefreshTexts();
                     }
                     TellScanSaved(this, path, result);
                     if (saved && result.IsWhole())
                         saved();
                 });
}

std::optional<QString> CRecordedScreen::AskCsvPath() {
    const QString proposed = m_lastExport.isEmpty() ? m_path : m_lastExport;
    const SplitPath parts = SplitFilePath(proposed);
    const QString extension = GetFileExtension(proposed);
    const QString stem =
        extension.isEmpty() ? parts.name : parts.name.chopped(extension.size() + 1);
    return ShowSaveFileDialog(this, {.Folder = parts.folder,
                                     .Kinds = {{LangText(Text::CsvFiles), QStringLiteral("csv")}},
                                     .Name = stem + QStringLiteral(".csv")});
}

void CRecordedScreen::TellExported(const QString& path, ResultCode result) {
    if (result != ResultCode::Ok)
        return TellFailure(this, LangText(Text::ExportFailed), path, result);
    m_lastExport = path;
    ModalMessageBox(this, LangText(Text::ExportComplete), MessageIcon::Information);
}
