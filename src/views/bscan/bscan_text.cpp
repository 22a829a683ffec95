#include "foundation/file_writer.h"
#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "views/bscan/bscan_data.h"

#include <QDir>

QString BScanData::ExportText(const QString& path) const {
    const QString unit = LangText(Imperial ? 24 : 19);
    const auto number = [](double value, int decimals = 2) {
        return QString::number(value, 'f', decimals);
    };
    QString text;
    const auto addLine = [&text](int label, const QString& value) {
        text += LangText(label) + QStringLiteral(": ") + value + u'\n';
    };
    const int count = GetAScanCount();
    addLine(620_text, QString::number(count));
    addLine(182_text, number(ScanLength, 1) + unit);
    addLine(621_text, number(GateStart()) + unit);
    addLine(622_text, number(GateStart() + GateWidth()) + unit);
    if (IsFlipped())
        addLine(209_text, LangText(82));
    else
        addLine(457_text, LangText(83));
    addLine(623_text, path);

    text += u'\n' + LangText(624) + QStringLiteral(":,");
    for (int i = 0; i < count; ++i)
        text += number(double(IsFlipped() ? count - i : i) * ScanLength / count) + u',';
    text += u'\n' + LangText(458) + QStringLiteral(":,");
    for (const float depth : m_depths)
        text += (depth < 0 ? QStringLiteral("#") : number(depth)) + u',';
    return text;
}

ResultCode BScanData::ExportCsv(const QString& path) const {
    QDir().mkpath(SplitFilePath(path).folder); // when that fails, so does the file
    FileWriter file;
    file.WriteBytes(ExportText(path).toUtf8());
    return file.SaveTo(path);
}
