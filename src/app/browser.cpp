#include "app/browser.h"

#include "app/file_types.h"
#include "app/screens.h"
#include "app/settings_menu.h"
#include "foundation/current.h"
#include "foundation/language.h"
#include "foundation/registry.h"
#include "foundation/round.h"
#include "model/preferences.h"
#include "platform/drives.h"
#include "ui/buttons.h"
#include "ui/gray_cover.h"
#include "ui/message_box.h"
#include "ui/splitter.h"
#include "ui/zoom.h"

#include <QApplication>
#include <QDragEnterEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QScreen>
#include <QWindow>

namespace {

enum ControlIds { ExitId = 1012, SettingsId = 1002, OpenId = 1034 };
/// Somebody who presses Esc again and again means to get out of one window, not of all.
constexpr std::chrono::milliseconds EscPause(700);
constexpr int FileListId = 1015, TreeId = 1165, SplitterId = 1166;

constexpr ControlLayout Controls[] = {
    {TreeId, Make<CFSTree>},
    {FileListId, Make<CFileListCtrl>},
    {SplitterId, Make<CSplitter>},
    {ExitId, Make<CSmallButton>, {}, Text::Close},
    {CPPBrowser::InstrumentId, Make<CSmallButton>, {}, Text::Instrument},
    {SettingsId, Make<CSmallButton>, {}, Text::Settings},
    {OpenId, Make<CSmallButton>, {}, Text::Open},
};
constexpr DialogLayout Layout{.Controls = Controls, .CaptionId = Text::PostProcessing};

FileListKind InspectionList() {
    return {.GroupOf =
                [](const QString& name) {
                    return FindFileType(name) ? std::optional(0) : std::nullopt;
                },
            .TypeOf = [](const QString& name) { return FindFileType(name)->Description(); },
            .EmptyText = Text::NoInspectionsHere,
            .AlwaysSelected = true};
}

CRegistry PositionKey() {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\PPBrowser"));
}

} // namespace

CPPBrowser::CPPBrowser(QWidget* parent)
    : CBaseDialog(Layout, parent), m_tree(Control<CFSTree>(TreeId)),
      m_files(Control<CFileListCtrl>(FileListId)) {
    setWindowFlags(Qt::Window);
    setAcceptDrops(true);
    SetGrowth(Growth::WithWindow);
    SetSizeLimits({450, 300});
    m_files.SetKind(InspectionList());
    connect(&m_tree, &CFSTree::FolderSelected, &m_files, &CFileListCtrl::ListFolder);
    connect(&m_files, &QAbstractItemView::doubleClicked, this, &CPPBrowser::OnOpen);
    LoadWindowPosition();
}

CPPBrowser::~CPPBrowser() {
    if (!IsInitialised())
        return;
    GetAppPreferences().SetDefaultFolder(ScanStage::Browser, m_tree.SelectedFolder());
    SaveWindowPosition();
}

void CPPBrowser::OnInitDialog() {
    m_tree.BeginAt(GetAppPreferences().GetDefaultFolder(ScanStage::Browser));
    // Down and Enter open a file. Where there are none, they lead to another folder.
    if (m_files.GetSelectedPath().isEmpty())
        m_tree.setFocus();
    else
        m_files.setFocus();
    if (isMaximized()) // GNOME 48 forgets it while it adds the title bar
        connect(windowHandle(), &QWindow::activeChanged, this, &QWidget::showMaximized,
                Qt::SingleShotConnection);
}

void CPPBrowser::OnSize(const QSize& size) {
    constexpr int gap = 10, buttonWidth = 100;
    const int bottom = size.height() - 50;
    const int treeWidth = RoundToInt(m_treeShare * size.width());
    PlaceZoomed(m_tree, {0, 0, treeWidth, bottom});
    PlaceZoomed(m_files, {treeWidth + 3, 0, size.width() - treeWidth - 3, bottom});
    Control<CSplitter>(SplitterId).SetPanes(&m_tree, &m_files);

    const auto place = [&](int id, int left) {
        PlaceControl(id, {left, bottom + gap, buttonWidth, size.height() - bottom - 2 * gap});
    };
    place(ExitId, gap);
    place(OpenId, size.width() - gap - buttonWidth);
    place(SettingsId, size.width() - 2 * (gap + buttonWidth));
    place(InstrumentId, size.width() - 3 * (gap + buttonWidth));
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(InstrumentId), &Control<CSmallButton>(ExitId),
         &Control<CSmallButton>(SettingsId), &Control<CSmallButton>(OpenId)},
        10);
}

void CPPBrowser::OnLanguageChanged() {
    setWindowTitle(LangText(Text::PostProcessing));
    SetText(ExitId, LangText(Text::Close));
    SetText(SettingsId, LangText(Text::Settings));
    SetText(InstrumentId, LangText(Text::Instrument));
    SetText(OpenId, LangText(Text::Open));
    OnSize(ClientRect().size());
}

// --- Files

void CPPBrowser::Open(const QString& path) {
    if (path.isEmpty() || TellIfSilent(this, Text::FileNotOpened, path))
        return;
    ChooseNextFile(path);
    if (INavigator* navigator = Provide<INavigator>::Current())
        navigator->Navigate(this, ScreenCode::BrowserNewWindow, BrowserResult::OpenFile);
}

void CPPBrowser::OnOpen() {
    Open(m_files.GetSelectedPath());
}

/// The one dropped file that we know; empty for everything else.
static QString DroppedFile(const QMimeData* data) {
    const QList<QUrl> urls = data->urls();
    const QString path = urls.size() == 1 ? urls.first().toLocalFile() : QString();
    return FindFileType(path) && Answers(path) && QFileInfo(path).isFile() ? path : QString();
}

void CPPBrowser::dragEnterEvent(QDragEnterEvent* event) {
    if (!DroppedFile(event->mimeData()).isEmpty())
        event->acceptProposedAction();
}

void CPPBrowser::dropEvent(QDropEvent* event) {
    event->acceptProposedAction();
    Open(DroppedFile(event->mimeData()));
}

// --- Commands

void CPPBrowser::OnCommand(int id) {
    if (id == OpenId)
        OnOpen();
    else if (id == SettingsId)
        OnSettings();
    else if (id == InstrumentId)
        LeaveScreen(this, BrowserResult::Instrument);
    else if (id == ExitId)
        OnCancel();
    else
        CBaseDialog::OnCommand(id);
}

/// The tree and the list need the arrows, so the browser leaves the instrument keys alone.
void CPPBrowser::keyPressEvent(QKeyEvent* event) {
    switch (event->key()) {
    case Qt::Key_F11:
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (!event->isAutoRepeat())
            OnOpen();
        break;
    case Qt::Key_Escape:
        if (!IsEscMeant())
            break;
        [[fallthrough]];
    default:
        CBaseDialog::keyPressEvent(event);
    }
}

/// One too many, after a file's window or a dialog, would close all others, or end the program.
bool CPPBrowser::IsEscMeant() {
    const bool soon = !m_quiet.hasExpired();
    m_quiet.setRemainingTime(EscPause); // also after this one
    return !soon && FileWindows().empty();
}

void CPPBrowser::OnSettings() {
    CDLG_PPSettings settings(this);
    DoModalOverGrayCover(this, settings);
}

// --- The window's place

void CPPBrowser::resizeEvent(QResizeEvent* event) {
    if (event->oldSize().width() > 0 && m_tree.width() > 0) // the operator may have moved the bar
        m_treeShare = double(m_tree.width()) / event->oldSize().width();
    CBaseDialog::resizeEvent(event);
}

void CPPBrowser::changeEvent(QEvent* event) {
    CBaseDialog::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && isActiveWindow())
        m_quiet.setRemainingTime(EscPause);
}

void CPPBrowser::LoadWindowPosition() {
    const QRect screen = QApplication::primaryScreen()->availableGeometry();
    QRect usual({}, QSize(1000, 700).boundedTo(screen.size() * 0.9));
    usual.moveCenter(screen.center());
    const CRegistry key = PositionKey();
    int32_t left = 0, right = 0, top = 0, bottom = 0, maximised = 1;
    const bool complete =
        key.ReadInt(QStringLiteral("PelvistaWndPosLeft"), left) == RegistryResult::Ok &&
        key.ReadInt(QStringLiteral("PelvistaWndPosRight"), right) == RegistryResult::Ok &&
        key.ReadInt(QStringLiteral("PelvistaWndPosTop"), top) == RegistryResult::Ok &&
        key.ReadInt(QStringLiteral("PelvistaWndPosBottom"), bottom) == RegistryResult::Ok;
    key.ReadInt(QStringLiteral("IsMaximized"), maximised);
    // The screen that it was on may be gone.
    const QRect place(QPoint(left, top), QSize(right - left, bottom - top));
    const bool isSeen = complete && place.isValid() && QApplication::screenAt(place.center());
    setGeometry(isSeen ? place : usual);
    if (maximised)
        setWindowState(Qt::WindowMaximized);
}

void CPPBrowser::SaveWindowPosition() const {
    CRegistry key = PositionKey();
    const QRect place = normalGeometry();
    key.WriteInt(QStringLiteral("PelvistaWndPosLeft"), place.left());
    key.WriteInt(QStringLiteral("PelvistaWndPosRight"), place.left() + place.width());
    key.WriteInt(QStringLiteral("PelvistaWndPosTop"), place.top());
    key.WriteInt(QStringLiteral("PelvistaWndPosBottom"), place.top() + place.height());
    key.WriteInt(QStringLiteral("IsMaximized"), isMaximized());
}
