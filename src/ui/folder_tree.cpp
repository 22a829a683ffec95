#include "ui/folder_tree.h"

#include "platform/drives.h"
#include "platform/paths.h"
#include "ui/display_services.h"
#include "ui/idle_selection.h"
#include "ui/natural_order.h"
#include "ui/places.h"
#include "ui/zoom.h"

#include <QDir>
#include <QDirIterator>
#include <QPainter>

namespace {

constexpr int PathRole = Qt::UserRole, SilentRole = PathRole + 1;

QString PathOf(const QTreeWidgetItem* item) {
    return item ? item->data(0, PathRole).toString() : QString();
}

/// Its children are known; else it is shown as if it had some.
bool IsFilled(const QTreeWidgetItem* item) {
    return item->childIndicatorPolicy() == QTreeWidgetItem::DontShowIndicatorWhenChildless;
}

bool IsWithin(const QString& path, const QString& folder) {
    return path == folder || path.startsWith(folder.endsWith(u'/') ? folder : folder + u'/');
}

struct SubFolder {
    QString Path, Name;
    bool IsSilent;
};

std::vector<SubFolder> SubFolders(const QString& path) {
    const std::set<QString> drives = MountedDrives();
    const QDir here(QFileInfo(path).canonicalFilePath()); // a link may lead there
    std::vector<SubFolder> folders;
    // With these filters Qt doesn't ask where links lead.
    QDirIterator entries(path, QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
    while (entries.hasNext()) {
        entries.next();
        const QFileInfo entry = entries.fileInfo();
        const bool isElsewhere =
            drives.contains(here.filePath(entry.fileName())) || entry.isSymLink();
        const bool isSilent = isElsewhere && !Answers(entry.filePath());
        if (isSilent || entry.isDir())
            folders.push_back({entry.filePath(), entry.fileName(), isSilent});
    }
    const QCollator order = NaturalOrder();
    std::ranges::sort(folders, [&](const SubFolder& a, const SubFolder& b) {
        const int difference = order.compare(a.Name, b.Name);
        return difference != 0 ? difference < 0 : a.Name < b.Name; // Weld, weld
    });
    return folders;
}

bool IsOpen(const QString& path) {
    const QFileInfo folder(path);
    return folder.isReadable() && folder.isExecutable();
}

void SetSilent(QTreeWidgetItem& item, bool isSilent) {
    item.setData(0, SilentRole, isSilent);
    item.setDisabled(isSilent || !IsOpen(PathOf(&item)));
}

QTreeWidgetItem* MakeItem(const QString& path, const QString& name, const QIcon& icon,
                          bool isSilent = false) {
    auto* item = new QTreeWidgetItem({name});
    item->setIcon(0, icon);
    item->setData(0, PathRole, path);
    item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
    SetSilent(*item, isSilent);
    return item;
}

} // namespace

CFSTree::CFSTree(QWidget* parent) : QTreeWidget(parent) {
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIconSize({20, 20});
    RefreshPlaces();
    m_refresh.setSingleShot(true);
    m_refresh.setInterval(200);
    connect(&m_refresh, &QTimer::timeout, this, &CFSTree::RefreshSelected);
    connect(&m_watcher, &QFileSystemWatcher::directoryChanged, this, [this] {
        if (!m_refresh.isActive())
            m_refresh.start();
    });
    m_silence.callOnTimeout(this, &CFSTree::AskDisabled);
    m_silence.start(std::chrono::seconds(3));
    connect(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) {
        if (Answers(PathOf(item)))
            FillChildren(item);
        else
            item->setExpanded(false);
    });
    connect(this, &QTreeWidget::itemCollapsed, this, &CFSTree::OnCollapsed);
    connect(this, &QTreeWidget::currentItemChanged, this, &CFSTree::OnCurrentChanged);
}

/// False while the drive of the selected folder is silent: the operator stays where he is.
bool CFSTree::RefreshPlaces() {
    if (!Answers(SelectedFolder()))
        return false;
    const QList<Place> places = Places();
    for (int i = topLevelItemCount(); i-- > 0;) {
        const QString path = PathOf(topLevelItem(i));
        if (std::ranges::any_of(places, [&](const Place& place) { return place.Path == path; }))
            continue;
        if (IsWithin(SelectedFolder(), path))
            BeginAt({});
        delete takeTopLevelItem(i);
    }
    for (int i = 0; i < places.size(); ++i) {
        const Place& place = places[i];
        if (PathOf(topLevelItem(i)) != place.Path)
            insertTopLevelItem(i,
                               MakeItem(place.Path, place.Name, style()->standardIcon(place.Icon)));
        topLevelItem(i)->setText(0, place.Name);
    }
    return true;
}

/// The selection begins at the icon: on its colour the arrows could not be seen.
void CFSTree::drawBranches(QPainter* painter, const QRect& area, const QModelIndex& index) const {
    painter->fillRect(area, palette().base());
    QTreeWidget::drawBranches(painter, area, index);
}

void CFSTree::initViewItemOption(QStyleOptionViewItem* option) const {
    QTreeWidget::initViewItemOption(option);
    PaleWithoutFocus(*this, *option);
}

bool CFSTree::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate)
        RefreshPlaces(); // a drive may have been plugged in
    return QTreeWidget::event(event);
}

void CFSTree::changeEvent(QEvent* event) {
    QTreeWidget::changeEvent(event);
    if (event->type() == QEvent::LanguageChange)
        RefreshPlaces();
    else if (event->type() == QEvent::FontChange)
        setIconSize(QSize(20, 20) * ZoomOf(*this));
}

QString CFSTree::SelectedFolder() const {
    return PathOf(currentItem());
}

/// Brings the children in line with the disk; those that stay keep their state.
void CFSTree::FillChildren(QTreeWidgetItem* item) {
    const WaitCursor wait;
    const std::vector<SubFolder> folders = SubFolders(PathOf(item));
    for (int i = item->childCount(); i-- > 0;) {
        const QString path = PathOf(item->child(i));
        if (std::ranges::none_of(folders, [&](const SubFolder& f) { return f.Path == path; }))
            delete item->takeChild(i);
    }
    const QIcon icon = style()->standardIcon(QStyle::SP_DirIcon);
    for (int i = 0; const auto& [path, name, isSilent] : folders) {
        if (PathOf(item->child(i)) != path)
            item->insertChild(i, MakeItem(path, name, icon, isSilent));
        ++i;
    }
    item->setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
}

/// A folder that is opened again is read again.
void CFSTree::OnCollapsed(QTreeWidgetItem* item) {
    for (const QTreeWidgetItem* above = currentItem(); above; above = above->parent())
        if (above == item)
            setCurrentItem(item);
    if (item->childCount() == 0)
        return;
    qDeleteAll(item->takeChildren());
    item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
}

void CFSTree::OnCurrentChanged(QTreeWidgetItem* item) {
    if (!item)
        return;
    if (!m_watcher.directories().isEmpty())
        m_watcher.removePaths(m_watcher.directories());
    if (!Answers(PathOf(item))) {
        setCurrentItem(item, 0, QItemSelectionModel::ClearAndSelect); // a click selects no grey one
        SetSilent(*item, true);
        return emit FolderSelected(PathOf(item));
    }
    // Watched first: what comes while the folder is read is then seen as well.
    if (!m_watcher.addPath(PathOf(item)))
        m_refresh.start(); // it may be gone; then its parent is shown
    for (const QTreeWidgetItem* above = item->parent(); above; above = above->parent())
        m_watcher.addPath(PathOf(above)); // only they tell that a folder has another name
    if (!IsFilled(item))
        FillChildren(item);
    emit FolderSelected(PathOf(item));
}

/// When the selected folder is gone, its parent is selected.
void CFSTree::RefreshSelected() {
    if (!RefreshPlaces()) // it may have been a drive
        return;
    QTreeWidgetItem* item = currentItem();
    while (item && item->parent() && !QFileInfo(PathOf(item)).isDir())
        item = item->parent();
    if (!item)
        return;
    if (item != currentItem())
        setCurrentItem(item);
    FillChildren(item);
    emit FolderSelected(PathOf(item));
}

/// A drive that was silent may answer again.
void CFSTree::AskDisabled() {
    for (QTreeWidgetItemIterator it(this, QTreeWidgetItemIterator::Disabled); *it; ++it) {
        if (!(*it)->data(0, SilentRole).toBool() || !Answers(PathOf(*it)))
            continue;
        SetSilent(**it, false);
        if (*it == currentItem() && !(*it)->isDisabled())
            OnCurrentChanged(*it);
    }
}

QTreeWidgetItem* CFSTree::FindPath(const QString& path) {
    // The nearest place: the operator's own folder also lies in the file system.
    QTreeWidgetItem* item = nullptr;
    for (int i = 0; i < topLevelItemCount(); ++i) {
        QTreeWidgetItem* place = topLevelItem(i);
        if (IsWithin(path, PathOf(place)) && PathOf(place).size() > PathOf(item).size())
            item = place;
    }
    while (item && PathOf(item) != path) {
        if (!IsFilled(item))
            FillChildren(item);
        QTreeWidgetItem* next = nullptr;
        for (int i = 0; i < item->childCount() && !next; ++i)
            if (IsWithin(path, PathOf(item->child(i))))
                next = item->child(i);
        item = next;
    }
    return item;
}

bool CFSTree::SelectPath(const QString& path) {
    const QString clean = QDir::cleanPath(path);
    QTreeWidgetItem* item = IsFolderThere(clean) ? FindPath(clean) : nullptr;
    if (!item || item->isDisabled())
        return false;
    for (QTreeWidgetItem* above = item->parent(); above; above = above->parent())
        above->setExpanded(true);
    setCurrentItem(item);
    scrollToItem(item);
    return true;
}

void CFSTree::BeginAt(const QString& path) {
    if (!SelectPath(path) && !SelectPath(Paths::ResultsRoot()))
        setCurrentItem(topLevelItem(0));
}
