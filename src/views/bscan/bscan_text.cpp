#include "foundation/csv_cell.h"
#include "foundation/file_writer.h"
#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/value_texts.h"
#include "report/report_writer.h"
#include "views/bscan/bscan_data.h"
#include "views/scan/search_texts.h"

#include <QDir>

QString BScanData::ExportText(const QString& path) const {
    const QString unit = LengthUnitText(Imperial);
    // As fine in either unit: a hundredth of an inch would hide a quarter of a millimetre.
    const auto number = [inches = Imperial](double value, int decimals = 2) {
        return QString::number(value, 'f', decimals + inches);
    };
    QString text;
    const auto addLine = [&text](Text label, const QString& value) {
        text += CsvCell(LangText(label) + QStringLiteral(": ") + value) + u'\n';
    };
    const int count = GetAScanCount();
    addLine(Text::NumberOfColumns, QString::number(count));
    addLine(Text::ScanLength, number(ScanLength, 1) + unit);
    addLine(Text::GateAStart, number(GateStart()) + unit);
    addLine(Text::GateAEnd, number(GateStart() + GateWidth()) + unit);
    if (IsFlipped())
        addLine(Text::FlipHorizontal, LangText(Text::On));
    else
        addLine(Text::Flip, LangText(Text::Off));
    const bool named = Spacing && !ScanName.isEmpty(); // by the view that has recorded it
    addLine(Text::FileHeading, named ? path + QStringLiteral("; ") + ScanName : path);
    // What was changed since the recording, and changes the depths, has a line that is empty
    // otherwise: each row keeps its place for whoever reads these files.
    QStringList changes = SegmentSearchTexts(Segments(), Imperial);
    if (!BaseSettings().HasSameSettings(OwnSettings()) || BaseSettings().HasStandardLevel())
        changes.prepend(Labelled(Text::CurrentPulrec, SearchSettingsText(BaseSettings())));
    text += CsvCell(changes.join(QStringLiteral("; "))) + u'\n';

    text += LangText(Text::PositionHeading) + QStringLiteral(":,");
    for (int i = 0; i < count; ++i)
        text += number(IndexToPosition(float(i))) + u',';
    text += u'\n' + LangText(Text::Distance) + QStringLiteral(":,");
    for (const float depth : m_depths)
        text += (depth < 0 ? QStringLiteral("#") : number(depth)) + u',';
    return text;
}

ResultCode BScanData::ExportCsv(const QString& path, const FileSaver& save) const {
    QDir().mkpath(SplitFilePath(path).folder); // when that fails, so does the file
    FileWriter file;
    file.WriteBytes(CsvBytes(ExportText(path)));
    return save(file, path);
}
