#pragma once

#include <QAbstractTableModel>
#include <QDateTime>
#include <QDeadlineTimer>
#include <QHash>
#include <QTableView>

#include <functional>
#include <optional>

enum class Text : int;

/// Which files a list shows, and how.
struct FileListKind {
    /// Lower groups come first, each in the order of its names. Nothing for a file that is left
    /// out.
    std::function<std::optional<int>(const QString& name)> GroupOf;
    std::function<QString(const QString& name)> TypeOf;
    Text EmptyText = {};
    bool AlwaysSelected = false; ///< one is, when there are any
};

/// The files of one folder that are of a kind. Thousands of them cost nothing: what a row shows is
/// looked up when it is drawn first. They stay while their drive is silent.
class FileListModel : public QAbstractTableModel {
    Q_OBJECT
public:
    using QAbstractTableModel::QAbstractTableModel;

    FileListKind Kind;

    /// Of one whose drive is silent nothing is shown.
    void SetFolder(const QString& folder);
    const QString& Folder() const { return m_folder; }
    QString Path(int row) const;
    int FindName(const QString& name) const;
    QString Name(int row) const { return m_names.value(row); }

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& = {}) const override { return 3; }
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    bool DoesAnswer() const;

    QString m_folder;
    QStringList m_names;
    mutable QHash<int, QDateTime> m_dates; ///< by row
    mutable QDeadlineTimer m_answer;
};

/// A list of files: name, type and date.
class CFileListCtrl : public QTableView {
    Q_OBJECT
public:
    static constexpr int RowHeight = 26; ///< a finger finds it

    explicit CFileListCtrl(QWidget* parent = nullptr);

    /// Before the first folder is listed.
    void SetKind(FileListKind kind) { m_files.Kind = std::move(kind); }
    /// Lists the folder; again for the same one keeps the selection and the place.
    void ListFolder(const QString& folder);
    /// Empty when nothing is selected.
    QString GetSelectedPath() const;
    void keyboardSearch(const QString& text) override;

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index,
                                                         const QEvent* event) const override;
    void initViewItemOption(QStyleOptionViewItem* option) const override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void SetRowHeight();
    void SetColumnWidths();

    FileListModel m_files;
};
