#include "ui/file_work.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "ui/modeless_notice.h"

#include <QApplication>
#include <QDialog>

QString FileWork::SaveQuestion() const {
    const bool gone = m_file.IsGone();
    if (!gone && !IsChanged())
        return {};
    if (m_file.Path().isEmpty()) // the one that it came from stays as it is
        return LangText(Text::SaveNewFileQuestion);
    return LangText(gone ? Text::SaveGoneFileQuestion : Text::SaveChangesQuestion)
        .arg(GetFileNameFromPath(FilePath()));
}

void FileWork::KeepWork(const FileState& file, QByteArray evaluation) {
    m_file = file;
    m_kept = std::move(evaluation);
}

bool IsBusy(const QWidget* window) {
    return std::ranges::any_of(window->findChildren<QDialog*>(), [](const QDialog* dialog) {
        return dialog->isVisible() && dialog->isModal() && !dynamic_cast<const FileWork*>(dialog);
    });
}

QWidget* WindowOfFile(const QString& path) {
    QWidget* outdated = nullptr;
    for (QWidget* window : QApplication::topLevelWidgets()) {
        const auto* work = dynamic_cast<const FileWork*>(window);
        if (!work || !window->isVisible() || !work->File().Is(path))
            continue;
        if (!work->File().HasChanged())
            return window;
        outdated = window;
    }
    return outdated;
}

bool ShowWindowOfFile(const QString& path, const QWidget* own) {
    QWidget* window = WindowOfFile(path);
    if (!window || window == own)
        return false;
    const auto& work = dynamic_cast<const FileWork&>(*window);
    if (work.File().HasChanged() && !work.IsChanged())
        return false;
    BringToFront(window);
    return true;
}
