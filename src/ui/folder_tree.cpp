#include "ui/folder_tree.h"

#include "platform/drives.h"
#include "platform/paths.h"
#include "ui/display_services.h"
#include "ui/idle_selection.h"
#include "ui/natural_order.h"
#include "ui/places.h"
#include "ui/zoom.h"

#include <QDir>
#include <QPainter>

namespace {

constexpr int PathRole = Qt::UserRole;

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

QFileInfoList SubFolders(const QString& path) {
    QFileInfoList folders =
        QDir(path).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::NoSort);
    const QCollator order = NaturalOrder();
    std::ranges::sort(folders, [&](const QFileInfo& a, const QFileInfo& b) {
        const int difference = order.compare(a.fileName(), b.fileName());
        return difference != 0 ? difference < 0 : a.fileName() < b.fileName(); // Weld, weld
    });
    return folders;
}

QTreeWidgetItem* MakeItem(const QString& path, const QString& name, const QIcon& icon) {
    auto* item = new QTreeWidgetItem({name});
    item->setIcon(0, icon);
    item->setData(0, PathRole, path);
    item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
    const QFileInfo folder(path);
    item->setDisabled(!folder.isReadable() || !folder.isExecutable());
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
    connect(this, &QTreeWidget::itemExpanded, this, &CFSTree::FillChildren);
    connect(this, &QTreeWidget::itemCollapsed, this, &CFSTree::OnCollapsed);
    connect(this, &QTreeWidget::currentItemChanged, this, &CFSTree::OnCurrentChanged);
}

void CFSTree::RefreshPlaces() {
    if (!Answers(SelectedFolder()))
        return; // its drive is only silent, and the operator stays where he is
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
    const QFileInfoList folders = SubFolders(PathOf(item));
    for (int i = item->childCount(); i-- > 0;) {
        const QString path = PathOf(item->child(i));
        if (std::ranges::none_of(folders, [&](const auto& f) { return f.filePath() == path; }))
            delete item->takeChild(i);
    }
    const QIcon icon = style()->standardIcon(QStyle::SP_DirIcon);
    for (int i = 0; i < folders.size(); ++i) {
        const QString path = folders[i].filePath();
        if (PathOf(item->child(i)) != path)
            item->insertChild(i, MakeItem(path, folders[i].fileName(), icon));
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
    RefreshPlaces(); // it may have been a drive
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
