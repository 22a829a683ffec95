#include "ui/file_list.h"

#include "foundation/date_text.h"
#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/round.h"
#include "platform/drives.h"
#include "ui/idle_selection.h"
#include "ui/natural_order.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QDateTime>
#include <QDirIterator>
#include <QHeaderView>
#include <QPainter>
#include <QScrollBar>

// --- The model

static bool IsFile(const QFileInfo& entry) {
    return (!entry.isSymLink() || Answers(entry.filePath())) && entry.isFile();
}

/// Hidden ones are left out.
static QStringList FileNames(const QString& folder, const FileListKind& kind) {
    const QCollator order = NaturalOrder();
    std::vector<std::tuple<int, QCollatorSortKey, QString>> files;
    // With these filters Qt doesn't ask where links lead.
    for (QDirIterator entry(folder, QDir::AllEntries | QDir::System); entry.hasNext();) {
        entry.next();
        const QString name = entry.fileName();
        if (const std::optional<int> group = kind.GroupOf(name); group && IsFile(entry.fileInfo()))
            files.emplace_back(*group, order.sortKey(name), name);
    }
    std::sort(files.begin(), files.end());
    QStringList names;
    names.reserve(qsizetype(files.size()));
    for (const auto& [group, key, name] : files)
        names << name;
    return names;
}

void FileListModel::SetFolder(const QString& wanted) {
    const bool answers = Answers(wanted);
    if (!answers && wanted == m_folder)
        return;
    const QString folder = answers ? wanted : QString();
    const QStringList names = folder.isEmpty() ? QStringList() : FileNames(folder, Kind);
    m_dates.clear();
    if (folder == m_folder && names == m_names) {
        if (!names.isEmpty())
            emit dataChanged(index(0, 2), index(int(names.size()) - 1, 2));
        return;
    }
    beginResetModel();
    m_folder = folder;
    m_names = names;
    endResetModel();
}

QString FileListModel::Path(int row) const {
    return row >= 0 && row < m_names.size() ? m_folder + u'/' + m_names[row] : QString();
}

int FileListModel::FindName(const QString& name) const {
    return int(m_names.indexOf(name));
}

int FileListModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : int(m_names.size());
}

QVariant FileListModel::data(const QModelIndex& index, int role) const {
    if (role != Qt::DisplayRole)
        return {};
    if (index.column() == 0)
        return Name(index.row());
    if (index.column() == 1)
        return Kind.TypeOf(Name(index.row()));
    QDateTime& date = m_dates[index.row()];
    if (!date.isValid() && DoesAnswer())
        date = QFileInfo(Path(index.row())).lastModified();
    return date.isValid() ? ShownDate(DateTimeText(date)) : QString();
}

/// A view asks for hundreds of dates in one go.
bool FileListModel::DoesAnswer() const {
    if (m_answer.hasExpired() && Answers(m_folder))
        m_answer.setRemainingTime(100);
    return !m_answer.hasExpired();
}

QVariant FileListModel::headerData(int section, Qt::Orientation orientation, int role) const {
    static constexpr Text texts[] = {Text::FileName, Text::Type, Text::Date};
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return QAbstractTableModel::headerData(section, orientation, role);
    return LangText(texts[section]);
}

// --- The list

CFileListCtrl::CFileListCtrl(QWidget* parent) : QTableView(parent) {
    setModel(&m_files);
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setTabKeyNavigation(false);
    setWordWrap(false);
    setVerticalScrollMode(ScrollPerPixel);
    verticalHeader()->hide();
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setStretchLastSection(true);
    SetRowHeight();
}

void CFileListCtrl::SetRowHeight() {
    const int height = RoundToInt(RowHeight * ZoomOf(*this));
    verticalHeader()->setDefaultSectionSize(height);
    horizontalHeader()->setFixedHeight(height);
}

void CFileListCtrl::ListFolder(const QString& folder) {
    const bool again = m_files.Folder() == folder;
    const int row = again ? currentIndex().row() : 0;
    const QString name = again ? GetFileNameFromPath(GetSelectedPath()) : QString();
    const int place = again ? verticalScrollBar()->value() : 0;
    m_files.SetFolder(folder);
    const int found = m_files.FindName(name);
    const int last = m_files.rowCount() - 1;
    if (found >= 0)
        setCurrentIndex(m_files.index(found, 0));
    else if (last >= 0 && m_files.Kind.AlwaysSelected)
        setCurrentIndex(m_files.index(std::clamp(row, 0, last), 0));
    const int moved = found >= 0 ? found - row : 0; // it stays where it was on the screen
    verticalScrollBar()->setValue(place + moved * verticalHeader()->defaultSectionSize());
    if (!again)
        SetColumnWidths();
}

QString CFileListCtrl::GetSelectedPath() const {
    const bool selected = m_files.Kind.AlwaysSelected || selectionModel()->hasSelection();
    return selected ? m_files.Path(currentIndex().row()) : QString();
}

/// Where they need it, names take what the types leave free, or else a third of their room.
void CFileListCtrl::SetColumnWidths() {
    const int width = viewport()->width();
    const int date = std::max({RoundToInt(0.2 * width), sizeHintForColumn(2) + 8,
                               horizontalHeader()->defaultSectionSize()});
    const int name = RoundToInt(0.3 * width), type = std::max(width - name - date, 0);
    const int more = std::clamp(sizeHintForColumn(0) + 8 - name, 0,
                                std::max(type / 3, type - sizeHintForColumn(1) - 8));
    setColumnWidth(0, name + more);
    setColumnWidth(1, type - more);
}

/// The first and the last file, not the first and the last column.
QModelIndex CFileListCtrl::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) {
    if (action == MoveHome)
        return m_files.index(0, 0);
    if (action == MoveEnd)
        return m_files.index(m_files.rowCount() - 1, 0);
    return QTableView::moveCursor(action, modifiers);
}

/// A click beside the files selects none, where that may be.
QItemSelectionModel::SelectionFlags CFileListCtrl::selectionCommand(const QModelIndex& index,
                                                                    const QEvent* event) const {
    if (index.isValid())
        return QTableView::selectionCommand(index, event);
    return m_files.Kind.AlwaysSelected ? QItemSelectionModel::NoUpdate : QItemSelectionModel::Clear;
}

/// Typing looks for a name, wherever in the row the operator has clicked.
void CFileListCtrl::keyboardSearch(const QString& text) {
    setCurrentIndex(currentIndex().siblingAtColumn(0));
    QTableView::keyboardSearch(text);
}

void CFileListCtrl::initViewItemOption(QStyleOptionViewItem* option) const {
    QTableView::initViewItemOption(option);
    PaleWithoutFocus(*this, *option);
}

void CFileListCtrl::resizeEvent(QResizeEvent* event) {
    QTableView::resizeEvent(event);
    if (event->size().width() != event->oldSize().width())
        SetColumnWidths();
}

void CFileListCtrl::changeEvent(QEvent* event) {
    QTableView::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        SetRowHeight();
    if (event->type() == QEvent::LanguageChange)
        emit m_files.headerDataChanged(Qt::Horizontal, 0, 2);
}

void CFileListCtrl::paintEvent(QPaintEvent* event) {
    QTableView::paintEvent(event);
    if (m_files.rowCount() > 0 || m_files.Folder().isEmpty())
        return;
    QPainter painter(viewport());
    painter.setPen(ThemeColor(ThemeSmallButtonTextDisabled));
    painter.setFont(UiFont(10 * ZoomOf(*this), QFont::Normal));
    painter.drawText(viewport()->rect().adjusted(20, 20, -20, -20),
                     Qt::AlignCenter | Qt::TextWordWrap, LangText(m_files.Kind.EmptyText));
}
