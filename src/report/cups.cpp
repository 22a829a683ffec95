#include "report/cups.h"

#include "ui/progress.h"

#include <QProcess>

ResultCode RunCups(QWidget* window, const QString& command, const QStringList& arguments,
                   QByteArray& text) {
    return SaveInJob(window, {}, [&](const JobContext& job) {
        auto inEnglish = QProcessEnvironment::systemEnvironment();
        inEnglish.insert(QStringLiteral("LC_ALL"), QStringLiteral("C.UTF-8"));
        QProcess process;
        process.setProcessEnvironment(inEnglish);
        process.start(command, arguments);
        if (!process.waitForStarted())
            return ResultCode::SystemError;
        process.write(text);
        process.closeWriteChannel();
        const auto begin = std::chrono::steady_clock::now();
        while (!process.waitForFinished(50))
            if (job.StopRequested() || std::chrono::steady_clock::now() - begin > job.Patience()) {
                process.kill();
                process.waitForFinished();
                return job.StopRequested() ? ResultCode::Cancelled : ResultCode::SystemError;
            }
        text = process.readAllStandardOutput();
        return process.exitCode() == 0 ? ResultCode::Ok : ResultCode::SystemError;
    });
}
