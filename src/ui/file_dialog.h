#pragma once

#include "foundation/result_code.h"
#include "platform/file_state.h"
#include "ui/base_dialog.h"

#include <optional>

class QFileSystemModel;
class QModelIndex;
class QLineEdit;
class QListView;

struct FileKind {
    QString Description;
    QString Extension;               ///< without the dot; empty for any file
    QStringList MoreExtensions = {}; ///< that are listed with it
};

/// Why a file of this kind could not be read: a sound one of another kind isn't damaged.
ResultCode ReasonOf(ResultCode failure, const QString& path, const FileKind& kind);

/// What a file dialog asks for.
struct FileDialogOptions {
    QString Folder;              ///< that of the results when this one is gone
    std::vector<FileKind> Kinds; ///< the first is offered
    QString Prefix = {}; ///< the next free numbered name is proposed, as "BS" for BS000001.lbsi
    QString Name = {};   ///< proposed instead
    QString Title = {};
    bool AskToReplace = true;  ///< off where the caller has a better question
    FileState OpenedFile = {}; ///< who replaces it is told if it has changed since
};

/// This file may hold more than could be read of it. Whoever replaces it, from whichever window, is
/// told that the rest is lost.
void NotePartlyRead(const FileState& file);

/// Asks where to save: with a dialog like those of the desktop, on the instrument with
/// CFileDialogEx. The path has the extension of its kind, and the operator agreed to replace a
/// file that exists. Nothing when it was cancelled.
std::optional<QString> ShowSaveFileDialog(QWidget* owner, FileDialogOptions options);
/// Asks for an existing file.
std::optional<QString> ShowOpenFileDialog(QWidget* owner, FileDialogOptions options);

/// The save dialog of the instrument, where nobody has a keyboard: keys on the screen, and buttons
/// that build the name of an inspection from a prefix, a counter and a direction.
class CFileDialogEx : public CBaseDialog {
    Q_OBJECT
public:
    explicit CFileDialogEx(QWidget* parent, const FileDialogOptions& options);
    ~CFileDialogEx() override;

    /// What was chosen, after IDOK.
    QString Path() const;

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void done(int result) override;

private:
    void MakeControls();
    void OpenFolder(const QString& folder);
    void MakeFolder();
    void OnFileTouched(const QModelIndex& item);
    void OnKindChosen();
    void Save();

    QString Extension() const;
    QString NumberedName(const QString& prefix) const;
    QString CustomPrefix() const;
    void SetName(const QString& name);
    void OnNameChanged();
    void ToggleDirection(const QString& suffix);
    void TogglePrefix();
    void EditPrefix();
    void StepCounter(int step);
    void LoadPrefix();
    void SavePrefix() const;

    FileDialogOptions m_options;
    QFileSystemModel* m_files;
    QListView* m_list;
    QLineEdit* m_name;
    QString m_folder;
    QString m_ownPrefix;     ///< the name's prefix without the custom one
    QString m_currentPrefix; ///< what the name starts with now
};
