#pragma once

#include <QFile>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <optional>

inline QByteArray ReadFile(const QString& path) {
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    return file.readAll();
}

/// What LibreOffice makes of the file; nothing where its program for that kind is not installed.
inline std::optional<QByteArray> Converted(const QTemporaryDir& folder, const QString& file,
                                           const QString& format, const QString& result) {
    const QString office =
        QStandardPaths::findExecutable(file.endsWith(".xls") ? "localc" : "lowriter");
    if (office.isEmpty())
        return {};
    QProcess process;
    auto inEnglish = QProcessEnvironment::systemEnvironment(); // else some write 12,50
    inEnglish.insert("LC_ALL", "C.UTF-8");
    process.setProcessEnvironment(inEnglish);
    // Of two that start for the first time on a machine, one may end over what they share.
    process.start(office, {"-env:UserInstallation=file://" + folder.filePath("profile"),
                           "-env:UNO_SHARED_PACKAGES_CACHE=file://" + folder.filePath("shared"),
                           "--headless", "--convert-to", format, "--outdir", folder.path(),
                           folder.filePath(file)});
    EXPECT_TRUE(process.waitForFinished(90000));
    return ReadFile(folder.filePath(result));
}
