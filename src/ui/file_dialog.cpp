#include "ui/file_dialog.h"

#include "foundation/current.h"
#include "foundation/date_text.h"
#include "foundation/language.h"
#include "foundation/language_name.h"
#include "foundation/path_functions.h"
#include "foundation/registry.h"
#include "foundation/result_info.h"
#include "foundation/round.h"
#include "platform/drives.h"
#include "platform/paths.h"
#include "platform/station.h"
#include "ui/buttons.h"
#include "ui/file_name.h"
#include "ui/message_box.h"
#include "ui/modal.h"
#include "ui/name_dialog.h"
#include "ui/pictures.h"
#include "ui/places.h"
#include "ui/progress.h"
#include "ui/theme.h"
#include "ui/unattended.h"
#include "ui/virtual_kb.h"
#include "ui/zoom.h"

#include <QApplication>
#include <QComboBox>
#include <QDateTime>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QGroupBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLibraryInfo>
#include <QLineEdit>
#include <QListView>
#include <QPushButton>
#include <QSettings>
#include <QShortcut>
#include <QStorageInfo>
#include <QStyledItemDelegate>
#include <QToolButton>
#include <QTranslator>
#include <QTreeView>
#include <QWindow>

ResultCode ReasonOf(ResultCode failure, const QString& path, const FileKind& kind) {
    const QString extension = GetFileExtension(path).toLower();
    const bool isOfKind = extension == kind.Extension || kind.MoreExtensions.contains(extension);
    return failure == ResultCode::Damaged && !isOfKind ? ResultCode::NotSupported : failure;
}

// --- What both dialogs do

static QString TitleOf(const FileDialogOptions& options, Text verb) {
    return options.Title.isEmpty() ? QStringLiteral("Pelvista ") + LangText(verb) : options.Title;
}

static QString FilterOf(const FileKind& kind) {
    if (kind.Extension.isEmpty())
        return kind.Description + QLatin1String(" (*)");
    const QString extensions = (QStringList(kind.Extension) + kind.MoreExtensions).join(u" *.");
    return QStringLiteral("%1 (*.%2)").arg(kind.Description, extensions).trimmed();
}

static QString FreeName(const QString& folder, const QString& prefix, const QString& extension) {
    return GetFileNameFromPath(
        MakeUniqueNumberedFileName(folder, prefix, extension, [](const QString& path) {
            return QFileInfo::exists(path) || IsBeingSaved(path);
        }));
}

static QString ProposedName(const FileDialogOptions& options) {
    if (!options.Name.isEmpty() || options.Prefix.isEmpty())
        return options.Name;
    return FreeName(options.Folder, options.Prefix, options.Kinds.front().Extension);
}

/// For a file that is written without being asked for. None of these may exist yet.
static QString FreePath(FileDialogOptions options, const Unattended& nobody) {
    constexpr qint64 LargeScan = 1 << 30;
    const auto roomIn = [](const QString& folder) {
        return QFileInfo(folder).isWritable() ? QStorageInfo(folder).bytesAvailable() : 0;
    };
    options.Name.clear();
    const qint64 room = std::min(roomIn(Paths::ResultsRoot()), LargeScan);
    // A drive may be slow, and the system gives little time.
    if ((IsOnDrive(options.Folder) && room == LargeScan) || room > roomIn(options.Folder))
        options.Folder = Paths::ResultsRoot();
    if (!nobody.Refuge.isEmpty())
        options.Folder = nobody.Refuge;
    QString path;
    do {
        path = QDir(options.Folder).filePath(ProposedName(options));
        options.Prefix += u'_';
    } while (nobody.Files.contains(path));
    return path;
}

/// A name that was typed with the extension of any kind that is offered keeps it.
static QString WithExtension(const QString& path, const QString& chosen,
                             const FileDialogOptions& options) {
    const bool typed = std::ranges::any_of(options.Kinds, [&](const FileKind& kind) {
        return path.endsWith(u'.' + kind.Extension, Qt::CaseInsensitive);
    });
    return typed ? path : path + u'.' + chosen;
}

/// The one that is asked for may be gone, or its medium.
static QString FolderToShow(QWidget* owner, const QString& folder) {
    const bool isThere = AwaitDrive(owner, folder) && QFileInfo(folder).isDir();
    return isThere && !IsMediumOut(folder) ? folder : Paths::ResultsRoot();
}

static std::vector<FileState>& PartlyReadFiles() {
    static std::vector<FileState> files;
    return files;
}

void NotePartlyRead(const FileState& file) {
    std::erase_if(PartlyReadFiles(), [&](const FileState& each) { return each.Is(file.Path()); });
    PartlyReadFiles().push_back(file);
}

static bool MayWrite(QWidget* owner, const QString& path, const FileDialogOptions& options) {
    const QString folder = QFileInfo(path).path();
    if (TellIfSilent(owner, Text::FileNotSaved, folder))
        return false;
    if (!QFileInfo(folder).isDir() || IsMediumOut(folder)) {
        TellFailure(owner, LangText(Text::FileNotSaved), folder, LangText(Text::FolderMissing));
        return false;
    }
    if (IsBeingSaved(path)) { // whichever came last would replace the other
        TellFailure(owner, LangText(Text::FileNotSaved), path, LangText(Text::NameIsBeingSaved));
        return false;
    }
    if (!options.AskToReplace || !QFileInfo::exists(path))
        return true;
    // A cloud drive may have given the opened file another name, and put a colleague's here.
    const bool changed =
        options.OpenedFile.HasChanged() && QFileInfo(options.OpenedFile.Path()) == QFileInfo(path);
    const bool partlyRead = std::ranges::any_of(PartlyReadFiles(), [&](const FileState& file) {
        return file.Is(path) && !file.HasChanged();
    });
    const QString question = LangText(changed      ? Text::ReplaceChangedQuestion
                                      : partlyRead ? Text::ReplacePartlyReadQuestion
                                                   : Text::ReplaceFileQuestion)
                                 .arg(GetFileNameFromPath(path));
    const FileState asked(path, FileState::Content::ReadLater);
    const bool agreed =
        ModalMessageBox(owner, question, MessageIcon::Question, MessageButtons::YesElseNo) == IDYES;
    // A colleague may have saved there while the question stood.
    return agreed && (!asked.HasChanged() || MayWrite(owner, path, options));
}

/// Qt's list of files waits for its thread when it goes, and that perhaps for a silent drive. So it
/// goes when the thread has come as far as a last folder, which is ours.
static void DeleteWhenDone(QFileSystemModel* files) {
    const QString last = Paths::Temporary();
    files->setParent(nullptr);
    QObject::connect(files, &QFileSystemModel::directoryLoaded, files, [=](const QString& folder) {
        if (folder == last)
            files->deleteLater();
    });
    files->setRootPath(last);
}

namespace {

/// Qt would read the beginning of every file to name its type and to find its picture, and wait for
/// ever on some. A file whose type is an empty text is no news to Qt's model, which lists it only
/// if it sorts again.
struct PlainIcons : QFileIconProvider {
    using QFileIconProvider::icon;
    QIcon icon(const QFileInfo& file) const override {
        return file.isDir() ? QFileIconProvider::icon(file) : icon(File);
    }
    QString type(const QFileInfo&) const override { return QStringLiteral("-"); }
};

} // namespace

/// For all lists: they may outlive their dialogs.
static PlainIcons* Icons() {
    static PlainIcons icons;
    return &icons;
}

// --- On the desktop

namespace {

/// Qt's words in the program's language while a dialog of Qt is open.
class QtTexts {
public:
    QtTexts() {
        const CLDBReader* texts = Provide<CLDBReader>::Current();
        const QString name = texts ? texts->GetLanguageName(texts->CurrentLanguage()) : QString();
        const QString file = "qtbase_" + QLocale::languageToCode(LanguageNamed(name));
        if (m_translator.load(file, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
            QCoreApplication::installTranslator(&m_translator);
    }

private:
    QTranslator m_translator; // removes itself
};

/// Qt would write them as the desktop does.
struct DatesOfFiles : QStyledItemDelegate {
    using QStyledItemDelegate::QStyledItemDelegate;
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        if (const auto* files = qobject_cast<const QFileSystemModel*>(index.model()))
            option->text = ShownDate(DateTimeText(files->lastModified(index)));
    }
};

class DesktopDialog : public QFileDialog {
public:
    DesktopDialog(QWidget* owner, const FileDialogOptions& options, AcceptMode mode)
        // Qt lists a folder before it is told which, and may wait there for a silent drive.
        : QFileDialog(owner ? owner->window() : nullptr, {},
                      SilentDrives().empty() ? QString() : Paths::Temporary()),
          m_options(options) {
        const bool save = mode == AcceptSave;
        setOptions(DontUseNativeDialog | DontConfirmOverwrite);
        setAcceptMode(mode);
        setFileMode(save ? AnyFile : ExistingFile);
        m_name = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        m_accept = findChild<QDialogButtonBox*>()->button(save ? QDialogButtonBox::Save
                                                               : QDialogButtonBox::Open);
        setWindowTitle(TitleOf(options, save ? Text::Save : Text::SelectFile));
        setLabelText(Accept, LangText(save ? Text::Save : Text::Open));
        setLabelText(Reject, LangText(Text::Cancel));
        setLabelText(FileName, LangText(save ? Text::SaveFileNameLabel : Text::OpenFileNameLabel));
        setLabelText(FileType, LangText(Text::FileTypeLabel));
        QStringList filters;
        for (const FileKind& kind : options.Kinds)
            filters << FilterOf(kind);
        setNameFilters(filters);
        setIconProvider(Icons());
        setDirectory(options.Folder);
        const double zoom = owner ? ZoomOf(*owner) : 1;
        setFont(UiFont(9 * zoom, QFont::Normal));
        const QSize icons = QSize(16, 16) * zoom;
        for (auto* view : findChildren<QAbstractItemView*>())
            view->setIconSize(icons);
        for (auto* button : findChildren<QAbstractButton*>())
            button->setIconSize(icons);
        for (auto* button : findChildren<QToolButton*>()) // Qt has given them a size
            button->setFixedSize(button->minimumSize() * zoom);
        for (auto* box : findChildren<QComboBox*>())
            box->setIconSize(icons);
        if (save)
            selectFile(ProposedName(options));
        if (auto* list = findChild<QTreeView*>()) { // the name takes what the other columns leave
            list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
            list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
            list->hideColumn(TypeColumn); // the desktop knows none of our types
            list->setItemDelegateForColumn(DateColumn, new DatesOfFiles(list));
        }
        // The files are listed already, and a second list would keep keys and clicks to itself.
        m_name->setCompleter(nullptr);
        // Qt leaves a folder marked that the name began with, and would go there in place of taking
        // the name.
        connect(m_name, &QLineEdit::textEdited, this,
                [files = findChild<QTreeView*>()] { files->selectionModel()->clearSelection(); });
        disconnect(m_name, &QLineEdit::textChanged, this, nullptr); // Qt asks with each letter
        connect(m_name, &QLineEdit::textChanged, this, &DesktopDialog::EnableAccept);
        if (auto* places = findChild<QListView*>(QStringLiteral("sidebar")))
            places->setMinimumWidth(RoundToInt(130 * zoom));
        QList<QUrl> places;
        for (const Place& place : Places())
            places << QUrl::fromLocalFile(place.Path);
        setSidebarUrls(places);
        KeepQtFromAsking();
        installEventFilter(this);
        m_name->installEventFilter(this);
        m_accept->installEventFilter(this);
        QRect window({}, QSize(720, 480) * zoom);
        window.moveCenter(screen()->availableGeometry().center());
        setGeometry(window);
    }

    ~DesktopDialog() override {
        setDirectory(QString()); // the next one would begin where this one was last
        DeleteWhenDone(findChild<QFileSystemModel*>());
    }

    /// The result when a drive has fallen silent. Qt would wait for it as soon as it is touched,
    /// and remembers where it was: only a new dialog is free of it.
    static constexpr int DriveFellSilent = 100;
    QString TypedName() const { return m_name->text(); }
    QString AcceptedPath; ///< from before a question, behind which its drive may be silent

    QString Path() const {
        const QString path = ChosenPath();
        const qsizetype index = nameFilters().indexOf(selectedNameFilter());
        const FileKind& kind = m_options.Kinds.at(size_t(std::max<qsizetype>(index, 0)));
        if (acceptMode() == AcceptSave)
            return WithExtension(path, kind.Extension, m_options);
        if (!QFileInfo::exists(path)) // typed as it was for saving
            for (const QString& extension : QStringList(kind.Extension) + kind.MoreExtensions)
                if (const QString whole = path + u'.' + extension; QFileInfo::exists(whole))
                    return whole;
        return path;
    }

protected:
    void accept() override {
        const bool opens = acceptMode() == AcceptOpen;
        if (TellIfSilent(this, opens ? Text::FileNotOpened : Text::FileNotSaved, ChosenPath()))
            return;
        const auto mayWrite = [this] {
            return NameParts(GetFileNameFromPath(Path())).HasName() &&
                   MayWrite(this, Path(), m_options);
        };
        if (!QFileInfo(ChosenPath()).isDir()) {
            AcceptedPath = Path();
            if (opens ? IsThere() : mayWrite())
                QDialog::accept();
            return;
        }
        if (!HasInchMark())
            return QFileDialog::accept();
        setDirectory(ChosenPath());
        m_name->clear();
    }

    void showEvent(QShowEvent* event) override {
        QFileDialog::showEvent(event);
        windowHandle()->installEventFilter(this);
    }

    /// F11 confirms; the name's edit would keep the key.
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (watched == windowHandle()) {
            const bool isKey = event->type() == QEvent::KeyPress;
            if (isKey ? IsForName(*static_cast<QKeyEvent*>(event))
                      : event->type() != QEvent::MouseButtonPress ||
                            IsOnName(*static_cast<QMouseEvent*>(event)))
                return false;
            // Who works at the name only needs the folder that is shown.
            const bool isSilent = isKey && m_name->hasFocus()
                                      ? !Answers(directory().path())
                                      : !std::ranges::includes(m_silent, SilentDrives());
            if (isSilent)
                done(DriveFellSilent);
            return isSilent;
        }
        if (watched == m_accept && event->type() == QEvent::EnabledChange)
            EnableAccept();
        const auto* key =
            event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        if (!key || key->key() != Qt::Key_F11 || key->isAutoRepeat())
            return QFileDialog::eventFilter(watched, event);
        accept();
        return true;
    }

private:
    static constexpr int TypeColumn = 2, DateColumn = 3;

    /// Not one that leads out of the name, where Qt may ask a drive.
    bool IsForName(const QKeyEvent& key) const {
        constexpr auto Shortcut = Qt::ControlModifier | Qt::AltModifier;
        constexpr int Others[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_F11,
                                  Qt::Key_Escape, Qt::Key_Tab,   Qt::Key_Backtab};
        return m_name->hasFocus() && !(key.modifiers() & Shortcut) &&
               std::ranges::find(Others, key.key()) == std::end(Others);
    }

    bool IsOnName(const QMouseEvent& press) const {
        return childAt(press.position().toPoint()) == m_name;
    }

    /// Qt would do so only for the whole name of a file that it lists.
    void EnableAccept() {
        if (!m_name->text().trimmed().isEmpty())
            m_accept->setEnabled(true);
    }

    /// Qt takes a quotation mark for the beginning of a list of names, and finds none of them.
    bool HasInchMark() const { return m_name->text().contains(u'"'); }
    QString ChosenPath() const {
        return HasInchMark() ? directory().absoluteFilePath(m_name->text())
                             : selectedFiles().value(0);
    }

    /// Qt would run boxes and menus of its own, outside RunModal, to delete files and about
    /// folders that are gone.
    void KeepQtFromAsking() {
        setHistory({});
        for (QWidget* child : findChildren<QWidget*>())
            if (child->contextMenuPolicy() != Qt::DefaultContextMenu)
                child->setContextMenuPolicy(Qt::NoContextMenu);
        for (QShortcut* shortcut : findChildren<QShortcut*>())
            if (shortcut->keys().contains(QKeySequence(Qt::Key_Delete)))
                shortcut->setEnabled(false);
    }

    bool IsThere() {
        if (m_name->text().trimmed().isEmpty())
            return false;
        if (QFileInfo::exists(Path()))
            return true;
        TellFailure(this, LangText(Text::FileNotOpened), ChosenPath(), ResultCode::FileMissing);
        return false;
    }

    const FileDialogOptions& m_options;
    QLineEdit* m_name = nullptr;
    QPushButton* m_accept = nullptr;
    const std::set<QString> m_silent = SilentDrives();
};

} // namespace

/// Qt's dialog would begin with the folders of the last one of any program, and wait for those on a
/// silent drive.
static void MakeQtForget() {
    QSettings remembered(QSettings::UserScope, QStringLiteral("QtProject"));
    for (const char* folders : {"lastVisited", "shortcuts", "history"})
        remembered.remove(QLatin1String("FileDialog/") + QLatin1String(folders));
    if (!SilentDrives().empty()) // with anything left it begins where another window's dialog is
        remembered.remove(QStringLiteral("FileDialog"));
}

static std::optional<QString> RunOnDesktop(QWidget* owner, FileDialogOptions options,
                                           QFileDialog::AcceptMode mode) {
    const QtTexts texts;
    for (;;) {
        MakeQtForget();
        DesktopDialog dialog(owner, options, mode);
        const int result = RunModal(dialog);
        if (result == QDialog::Accepted)
            return dialog.AcceptedPath;
        if (result != DesktopDialog::DriveFellSilent)
            return {};
        options.Folder = FolderToShow(owner, dialog.directory().path());
        options.Name = GetFileNameFromPath(dialog.TypedName()); // a whole path may lead there again
    }
}

std::optional<QString> ShowOpenFileDialog(QWidget* owner, FileDialogOptions options) {
    options.Folder = FolderToShow(owner, options.Folder);
    return RunOnDesktop(owner, options, QFileDialog::AcceptOpen);
}

std::optional<QString> ShowSaveFileDialog(QWidget* owner, FileDialogOptions options) {
    options.Folder = FolderToShow(owner, options.Folder);
    if (Unattended* nobody = Provide<Unattended>::Current())
        return nobody->Files.emplace_back(FreePath(options, *nobody));
    if (!CurrentStation().IsInstrument)
        return RunOnDesktop(owner, options, QFileDialog::AcceptSave);
    CFileDialogEx dialog(owner, options);
    if (dialog.DoModal() != IDOK)
        return {};
    return dialog.Path();
}

// --- On the instrument

namespace {
enum : int {
    FolderBox = 1137,
    FolderUp = 1092,
    NewFolder = 1093,
    FileList = 1120,
    TypeLabel = 1089,
    TypeBox = 1136,
    NameLabel = 1090,
    NameEdit = 1148,
    Keyboard = 1075,
    West = 24577,
    East = 24578,
    DirectionGroup = 24579,
    PrefixGroup = 24580,
    PrefixToggle = 24581,
    PrefixEdit = 24582,
    PrefixButton = 24583,
    SaveButton = 24584,
    CancelButton = 24585,
    CounterUp = 24592,
    CounterDown = 24593,
    CounterLabel = 24594,
};
} // namespace

static constexpr ControlLayout SaveControls[] = {
    {.Id = FolderBox, .Factory = Make<QComboBox>},
    {.Id = FolderUp, .Factory = Make<CSmallButton>},
    {.Id = NewFolder, .Factory = Make<CSmallButton>, .TextId = Text::New},
    {.Id = FileList, .Factory = Make<QListView>},
    {.Id = NameLabel, .Factory = Make<QLabel>, .TextId = Text::SaveFileNameLabel},
    {.Id = NameEdit, .Factory = Make<QLineEdit>},
    {.Id = TypeLabel, .Factory = Make<QLabel>, .TextId = Text::FileTypeLabel},
    {.Id = TypeBox, .Factory = Make<QComboBox>},
    {.Id = DirectionGroup, .Factory = Make<QGroupBox>, .TextId = Text::Direction},
    {.Id = West, .Factory = Make<CSmallButton>},
    {.Id = East, .Factory = Make<CSmallButton>},
    {.Id = PrefixGroup, .Factory = Make<QGroupBox>, .TextId = Text::CustomPrefix},
    {.Id = PrefixToggle, .Factory = Make<CSmallButton>, .TextId = Text::CustomPrefix},
    {.Id = PrefixButton, .Factory = Make<CSmallButton>, .TextId = Text::EditPrefix},
    {.Id = PrefixEdit, .Factory = Make<QLineEdit>, .Enabled = false},
    {.Id = Keyboard, .Factory = Make<CVirtualKB>},
    {.Id = SaveButton, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = CounterLabel, .Factory = Make<QLabel>, .TextId = Text::Counter},
    {.Id = CounterUp, .Factory = Make<CSmallButton>},
    {.Id = CounterDown, .Factory = Make<CSmallButton>},
    {.Id = CancelButton, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
static constexpr DialogLayout SaveLayout = {
    .Controls = SaveControls, .Frame = DialogLayout::OwnFrame, .CloseButton = false};
static constexpr QSize SaveWindow = {625, 580};

CFileDialogEx::CFileDialogEx(QWidget* parent, const FileDialogOptions& options)
    : CBaseDialog(SaveLayout, parent ? parent->window() : nullptr), m_options(options),
      m_files(new QFileSystemModel(this)), m_list(&Control<QListView>(FileList)),
      m_name(&Control<QLineEdit>(NameEdit)) {}

CFileDialogEx::~CFileDialogEx() {
    DeleteWhenDone(m_files);
}

void CFileDialogEx::OnInitDialog() {
    setWindowTitle(TitleOf(m_options, Text::Save));
    MakeControls();
    const QString name = ProposedName(m_options);
    m_ownPrefix = m_currentPrefix = NameParts(name).Stem;
    LoadPrefix();
    OpenFolder(m_options.Folder);
    if (!Control<CSmallButton>(PrefixToggle).IsPressed())
        SetName(name);
    ResizeClient(SaveWindow.shrunkBy(FrameMargins()));
    CentreWindow();
    SetResizable(false);
    TakeKeys();
}

void CFileDialogEx::MakeControls() {
    Control<CSmallButton>(West).setText(LangText(Text::West));
    Control<CSmallButton>(East).setText(LangText(Text::East));
    const std::tuple<int, PictureId, QSize> icons[] = {
        {FolderUp, PictureId::ArrowUp, {13, 15}},
        {CounterUp, PictureId::ArrowUp, {13, 15}},
        {CounterDown, PictureId::ArrowDown, {13, 15}}};
    for (const auto& [id, icon, size] : icons)
        Control<CSmallButton>(id).SetIcon(PictureIcon(icon), size.width(), size.height());
    FindControl(FolderUp)->setAccessibleName(LangText(Text::ParentFolder));
    for (const auto& [id, name] :
         {std::pair(CounterUp, Text::StepUp), {CounterDown, Text::StepDown}})
        FindControl(id)->setAccessibleName(LangText(Text::Counter) + u' ' + LangText(name));
    for (const int id : {West, East, PrefixToggle, PrefixButton, NewFolder})
        Control<CSmallButton>(id).SetFontSize(12);

    m_name->setFont(UiFont(11));
    m_name->setValidator(MakeFileNameValidator(m_name));
    connect(m_name, &QLineEdit::textChanged, this, &CFileDialogEx::OnNameChanged);
    Control<CVirtualKB>(Keyboard).SetTarget(m_name);

    connect(&Control<QComboBox>(FolderBox), &QComboBox::activated, this, [this](int place) {
        OpenFolder(Control<QComboBox>(FolderBox).itemData(place).toString());
    });
    auto& kinds = Control<QComboBox>(TypeBox);
    for (const FileKind& kind : m_options.Kinds)
        kinds.addItem(FilterOf(kind));
    connect(&kinds, &QComboBox::currentIndexChanged, this, &CFileDialogEx::OnKindChosen);

    m_files->setFilter(QDir::AllDirs | QDir::Files | QDir::NoDotAndDotDot);
    m_files->setNameFilterDisables(false);
    m_files->setIconProvider(Icons());
    m_files->setNameFilters({QStringLiteral("*.") + Extension()});
    m_list->setModel(m_files);
    m_list->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_list->setFocusPolicy(Qt::NoFocus);
    m_list->setUniformItemSizes(true);
    m_list->setFont(UiFont(10, QFont::Normal));
    m_list->setIconSize({20, 20});
    m_list->setSpacing(2);
    connect(m_files, &QFileSystemModel::directoryLoaded, this, [this] {
        m_files->sort(0);
        m_list->scrollToTop();
    });
    connect(m_list, &QListView::clicked, this,
            [this](const QModelIndex& item) { OnFileTouched(item); });
}

void CFileDialogEx::OnSize(const QSize& size) {
    const int right = SaveWindow.width(); // the panels stand at its right edge
    const int listWidth = right - 225;
    PlaceControl(FolderUp, {10, 8, 40, 30});
    PlaceControl(FolderBox, {56, 8, listWidth - 46 - 80, 30});
    PlaceControl(NewFolder, {10 + listWidth - 75, 8, 75, 30});
    PlaceControl(FileList, {10, 42, listWidth, 150});
    const int labelWidth = 90;
    PlaceControl(NameLabel, {10, 198, labelWidth, 28});
    PlaceControl(NameEdit, {10 + labelWidth, 198, listWidth - labelWidth, 28});
    PlaceControl(TypeLabel, {10, 230, labelWidth, 28});
    PlaceControl(TypeBox, {10 + labelWidth, 230, listWidth - labelWidth, 28});

    PlaceControl(DirectionGroup, {right - 205, 8, 180, 82});
    PlaceControl(West, {right - 190, 38, 70, 40});
    PlaceControl(East, {right - 110, 38, 70, 40});
    PlaceControl(PrefixGroup, {right - 205, 98, 180, 160});
    PlaceControl(PrefixToggle, {right - 190, 125, 150, 40});
    PlaceControl(PrefixButton, {right - 190, 172, 150, 40});
    PlaceControl(PrefixEdit, {right - 190, 220, 150, 28});

    PlaceControl(Keyboard, {10, 268, size.width() - 20, 202});
    PlaceControl(CounterLabel, {right - 411, 476, 185, 20});
    PlaceControl(SaveButton, {10, 498, 150, 42});
    PlaceControl(CounterUp, {right - 411, 498, 90, 42});
    PlaceControl(CounterDown, {right - 316, 498, 90, 42});
    PlaceControl(CancelButton, {size.width() - 160, 498, 150, 42});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(SaveButton), &Control<CSmallButton>(CancelButton)}, 18);
}

// --- Folders

QString CFileDialogEx::Extension() const {
    const int kind = std::max(Control<QComboBox>(TypeBox).currentIndex(), 0);
    return m_options.Kinds.at(size_t(kind)).Extension;
}

QString CFileDialogEx::Path() const {
    return WithExtension(QDir(m_folder).filePath(m_name->text().trimmed()), Extension(), m_options);
}

/// Shows the folder and, where names are numbered, proposes the next one there.
void CFileDialogEx::OpenFolder(const QString& folder) {
    m_folder = FolderToShow(this, QDir(folder).absolutePath());
    m_list->setRootIndex(m_files->setRootPath(m_folder));
    auto& places = Control<QComboBox>(FolderBox);
    places.clear();
    const int width = RoundToInt(230 * ZoomOf(*this));
    places.addItem(places.fontMetrics().elidedText(m_folder, Qt::ElideLeft, width), m_folder);
    for (const Place& place : Places())
        places.addItem(style()->standardIcon(place.Icon), place.Name, place.Path);
    const bool custom = Control<CSmallButton>(PrefixToggle).IsPressed();
    const QString prefix = custom ? CustomPrefix() : m_options.Prefix;
    if (prefix.isEmpty())
        return;
    m_currentPrefix = prefix;
    SetName(NumberedName(prefix));
}

void CFileDialogEx::MakeFolder() {
    CEncNameDlg dialog(this);
    dialog.Prompt = LangText(Text::NewFolder);
    dialog.IsFileName = true;
    if (dialog.DoModal() != IDOK || TellIfSilent(this, Text::FolderNotMade, m_folder))
        return;
    const QDir here(m_folder);
    if (QDir(here.filePath(dialog.Name)).exists() || here.mkdir(dialog.Name))
        OpenFolder(here.filePath(dialog.Name));
    else
        TellFailure(this, LangText(Text::FolderNotMade), here.filePath(dialog.Name),
                    FormatSystemError(errno));
}

void CFileDialogEx::OnFileTouched(const QModelIndex& item) {
    if (m_files->isDir(item))
        OpenFolder(m_files->filePath(item));
    else
        SetName(m_files->fileName(item));
}

void CFileDialogEx::OnKindChosen() {
    m_files->setNameFilters({QStringLiteral("*.") + Extension()});
    NameParts parts(m_name->text());
    parts.Extension = u'.' + Extension();
    SetName(parts.Join());
}

void CFileDialogEx::Save() {
    if (FindControl(SaveButton)->isEnabled() && MayWrite(this, Path(), m_options))
        EndDialog(IDOK);
}

// --- Names

QString CFileDialogEx::NumberedName(const QString& prefix) const {
    return FreeName(m_folder, prefix, Extension());
}

QString CFileDialogEx::CustomPrefix() const {
    return Control<QLineEdit>(PrefixEdit).text();
}

void CFileDialogEx::SetName(const QString& name) {
    m_name->setText(name);
    m_name->setCursorPosition(0);
    m_name->setFocus();
}

/// The buttons show what the name says, also when it was typed.
void CFileDialogEx::OnNameChanged() {
    const NameParts parts(m_name->text());
    Control<CSmallButton>(West).SetPressed(parts.Suffix == WestSuffix);
    Control<CSmallButton>(East).SetPressed(parts.Suffix == EastSuffix);
    EnableControl(SaveButton, parts.HasName());
    if (!m_name->text().startsWith(m_currentPrefix))
        Control<CSmallButton>(PrefixToggle).SetPressed(false);
}

void CFileDialogEx::ToggleDirection(const QString& suffix) {
    NameParts parts(m_name->text());
    parts.ToggleSuffix(suffix);
    SetName(parts.Join());
}

void CFileDialogEx::StepCounter(int step) {
    NameParts parts(m_name->text());
    parts.StepCounter(step);
    SetName(parts.Join());
}

void CFileDialogEx::TogglePrefix() {
    auto& toggle = Control<CSmallButton>(PrefixToggle);
    const bool on = !toggle.IsPressed();
    const QString prefix = on ? CustomPrefix() : m_ownPrefix;
    const QString& before = on ? m_ownPrefix : m_currentPrefix;
    QString name = m_name->text();
    if (name.startsWith(before))
        name.remove(0, before.size());
    m_currentPrefix = prefix;
    SetName(prefix + name);
    toggle.SetPressed(on);
}

void CFileDialogEx::EditPrefix() {
    CEncNameDlg dialog(this);
    dialog.Prompt = LangText(Text::FileNamePrefix);
    dialog.IsFileName = true;
    dialog.Name = CustomPrefix();
    if (dialog.DoModal() == IDOK)
        SetText(PrefixEdit, dialog.Name);
    EnableControl(PrefixToggle, !CustomPrefix().isEmpty());
    m_name->setFocus();
}

static CRegistry PrefixKey() {
    return CRegistry(QStringLiteral("KAVORN"));
}

void CFileDialogEx::LoadPrefix() {
    QString prefix;
    uint32_t on = 0;
    if (Provide<SettingsStore>::Current()) {
        PrefixKey().ReadString(QStringLiteral("CustomPrefix"), prefix);
        PrefixKey().ReadDword(QStringLiteral("CustomPrefixOn"), on);
    }
    SetText(PrefixEdit, prefix);
    EnableControl(PrefixToggle, !prefix.isEmpty());
    Control<CSmallButton>(PrefixToggle).SetPressed(on && !prefix.isEmpty());
}

void CFileDialogEx::SavePrefix() const {
    if (!Provide<SettingsStore>::Current())
        return;
    PrefixKey().WriteString(QStringLiteral("CustomPrefix"), CustomPrefix());
    PrefixKey().WriteDword(QStringLiteral("CustomPrefixOn"),
                           Control<CSmallButton>(PrefixToggle).IsPressed());
}

void CFileDialogEx::done(int result) {
    SavePrefix();
    CBaseDialog::done(result);
}

void CFileDialogEx::OnKey(InstrumentKey key) {
    CBaseDialog::OnKey(key == InstrumentKey::F11 ? InstrumentKey::Enter : key);
}

void CFileDialogEx::OnCommand(int id) {
    switch (id) {
    case FolderUp:
        return OpenFolder(QDir(m_folder).filePath(QStringLiteral("..")));
    case NewFolder:
        return MakeFolder();
    case West:
        return ToggleDirection(WestSuffix);
    case East:
        return ToggleDirection(EastSuffix);
    case PrefixToggle:
        return TogglePrefix();
    case PrefixButton:
        return EditPrefix();
    case CounterUp:
        return StepCounter(1);
    case CounterDown:
        return StepCounter(-1);
    case SaveButton:
    case IDOK:
        return Save();
    case CancelButton:
    case IDCANCEL:
        return EndDialog(IDCANCEL);
    }
}
