#pragma once

#include "platform/file_state.h"
#include "ui/unsaved_work.h"

/// A window that shows a file, and what the operator has made of it. Both would be lost with it
/// when he has changed something, and also when the disk no longer has that file.
class FileWork : public IUnsavedWork {
public:
    /// What the operator has measured, judged and set, as bytes that only differ when that has
    /// changed. How he looks at it (turned, coloured, zoomed, scrolled, a place marked) is saved
    /// with the rest, but nobody is asked about it; nor are samples and pictures in here.
    virtual QByteArray Evaluation() const = 0;
    /// As it was opened or saved last. None for what came from another window.
    const FileState& File() const { return m_file; }
    /// The name of what is shown.
    virtual QString FilePath() const = 0;

    QString SaveQuestion() const override;
    /// By the operator.
    bool IsChanged() const { return Evaluation() != m_kept; }

protected:
    /// The file holds this evaluation.
    void KeepWork(const FileState& file, QByteArray evaluation);

private:
    FileState m_file;
    QByteArray m_kept;
};

/// A dialog over the window waits for an answer, or it is at work. A dialog that holds the
/// operator's work, like a list of defects, doesn't count: it can be settled and closed with the
/// window.
bool IsBusy(const QWidget* window);

/// The window that shows this file, or null. One that shows what the file was before somebody else
/// has written it comes last.
QWidget* WindowOfFile(const QString& path);
/// Brings the window of this file to the front. False when none has it, or only `own`, or one that
/// has nothing but what the file was.
bool ShowWindowOfFile(const QString& path, const QWidget* own = nullptr);
