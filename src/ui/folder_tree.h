#pragma once

#include <QFileSystemWatcher>
#include <QTimer>
#include <QTreeWidget>

/// The folders of this machine: the operator's own, the file system, and the drives that are
/// plugged in or mounted. A folder is read when it is opened, and the selected one is followed on
/// the disk. Hidden folders are left out. One that cannot be read cannot be selected, nor, until
/// it answers, one whose drive is silent.
class CFSTree : public QTreeWidget {
    Q_OBJECT
public:
    explicit CFSTree(QWidget* parent = nullptr);

    /// Opens the tree down to the folder and selects it. False when it isn't there.
    bool SelectPath(const QString& path);
    /// Selects the folder or, when it isn't there, that of the results.
    void BeginAt(const QString& path);
    QString SelectedFolder() const;

signals:
    /// Again whenever something has come to the folder, or is gone.
    void FolderSelected(const QString& path);

protected:
    bool event(QEvent* event) override;
    void initViewItemOption(QStyleOptionViewItem* option) const override;
    void changeEvent(QEvent* event) override;
    void drawBranches(QPainter* painter, const QRect& area,
                      const QModelIndex& index) const override;

private:
    QTreeWidgetItem* FindPath(const QString& path);
    void FillChildren(QTreeWidgetItem* item);
    bool RefreshPlaces();
    void RefreshSelected();
    void AskDisabled();
    void OnCollapsed(QTreeWidgetItem* item);
    void OnCurrentChanged(QTreeWidgetItem* item);

    QFileSystemWatcher m_watcher;
    QTimer m_refresh; ///< changes come in bursts
    QTimer m_silence;
};
