#pragma once

#include <QTreeWidget>

/// The folders of this machine: the operator's own, the file system, and the drives that are
/// plugged in or mounted. A folder is read when it is opened. Hidden folders are left out; one that
/// cannot be read cannot be selected.
class CFSTree : public QTreeWidget {
    Q_OBJECT
public:
    explicit CFSTree(QWidget* parent = nullptr);

    /// Opens the tree down to the folder and selects it. False when it isn't there.
    bool SelectPath(const QString& path);
    QString SelectedFolder() const;
    /// Shows which folders have come and gone in the selected one. When it is gone itself, its
    /// parent is selected.
    void RefreshSelected();
    /// Shows which drives have come and gone.
    void RefreshPlaces();

signals:
    void FolderSelected(const QString& path);

protected:
    void initViewItemOption(QStyleOptionViewItem* option) const override;
    void changeEvent(QEvent* event) override;
    void drawBranches(QPainter* painter, const QRect& area,
                      const QModelIndex& index) const override;

private:
    QTreeWidgetItem* FindPath(const QString& path);
    void FillChildren(QTreeWidgetItem* item);
    void OnCollapsed(QTreeWidgetItem* item);
    void OnCurrentChanged(QTreeWidgetItem* item);
};
