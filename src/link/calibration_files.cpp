#include "link/calibration_files.h"

#include "foundation/file_writer.h"
#include "foundation/logger.h"
#include "foundation/registry.h"
#include "link/instrument_link.h"
#include "platform/paths.h"

#include <QDir>
#include <QFile>

QString CCalibrationFiles::PathOf(CalibrationFile number) {
    return Paths::ApplicationData() + QString::asprintf("/calib%03d.dat", int(number));
}

static QFileInfoList StoredFiles() {
    return QDir(Paths::ApplicationData())
        .entryInfoList({QStringLiteral("calib???.dat")}, QDir::Files);
}

void CCalibrationFiles::KeepOnlyFilesOf(const QString& instrument) {
    CRegistry key(QStringLiteral("KAVORN\\PELVISTA\\"));
    const QString value = QStringLiteral("CalibrationFilesOf");
    QString owner;
    key.ReadString(value, owner);
    if (owner == instrument)
        return;
    for (const QFileInfo& file : StoredFiles())
        QFile::remove(file.filePath());
    key.WriteString(value, instrument);
}

void CCalibrationFiles::SendCalibrationToInstrument(CalibrationKind kind, CalibrationFile number) {
    // Without a link the file would be used up for nothing.
    if (kind == CalibrationKind::None || !m_link.IsConnected())
        return;
    if (kind == CalibrationKind::End)
        return m_link.SendCalibrationKind(kind);
    ForgetPending();
    QFile file(PathOf(number));
    if (!file.open(QFile::ReadOnly)) {
        m_pending = {kind, number};
        return m_link.RequestCalibration(number);
    }
    m_link.SendCalibrationBlock(MakePayload(kind, number, file.readAll()));
    file.remove();
}

void CCalibrationFiles::SaveCalibrationFile(CalibrationFile number,
                                            std::span<const std::byte> contents) {
    constexpr int64_t MostKept = 64 << 20; // bytes, of all files together
    if (m_pending && m_pending->File == number) {
        const QByteArray bytes(reinterpret_cast<const char*>(contents.data()), contents.size());
        m_link.SendCalibrationBlock(MakePayload(std::exchange(m_pending, {})->Kind, number, bytes));
        return;
    }
    int64_t size = std::ssize(contents);
    for (const QFileInfo& stored : StoredFiles())
        size += stored.filePath() == PathOf(number) ? 0 : stored.size();
    FileWriter file;
    file.WriteBytes(contents);
    if (size > MostKept || file.SaveTo(PathOf(number)) != ResultCode::Ok)
        Logger().Warning("Calibration file %d of the instrument was not kept", int(number));
}
