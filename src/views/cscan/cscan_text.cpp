#include "foundation/csv_cell.h"
#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "views/cscan/cscan_file.h"
#include "views/cscan/cscan_readouts.h"

#include <QDir>
#include <QFileInfo>

namespace {

/// As fine in either unit, or the cells of a pipe would add up to another length.
QByteArray LengthNumber(const CScanData& data, double millimetres) {
    return QByteArray::number(millimetres / data.UnitFactor(), 'f', data.InInches() ? 3 : 2);
}

/// Columns and rows are those of the table, where a column of the grid is a line.
QByteArray TableHeading(const CScanData& data) {
    const CScanGrid& grid = data.Grid();
    const auto length = [&](float millimetres) {
        return QString::fromLatin1(LengthNumber(data, double(millimetres))) + data.UnitText();
    };
    const bool flipped = data.View.Flipped;
    const std::pair<Text, QString> lines[] = {
        {Text::Columns, QString::number(grid.Rows)},
        {Text::Rows, QString::number(grid.Columns)},
        {Text::ScanWidth, length(grid.WidthExtent)},
        {Text::ScanLength, length(grid.LengthExtent)},
        {Text::ColumnSize, length(grid.RowSize)},
        {Text::RowSize, length(grid.ColumnSize)},
        {Text::GateAStart, length(grid.DepthStart)},
        {Text::GateAEnd, length(grid.DepthEnd())},
        {flipped ? Text::FlipHorizontal : Text::Flip, OnOrOff(flipped)},
        {Text::FileHeading, data.FilePath}};
    QString heading;
    for (const auto& [name, value] : lines)
        heading += CsvCell(LangText(name) + QStringLiteral(": ") + value) + u'\n';
    // A line that is empty otherwise: each row keeps its place for whoever reads these files.
    heading += CsvCell(ChangesOfDepths(data).join(QStringLiteral("; "))) + u'\n';
    return CsvBytes(heading);
}

void WriteTable(FileWriter& file, const CScanData& data, JobContext& context) {
    const CScanGrid& grid = data.Grid();
    std::vector<QByteArray> depths; // a million cells have only so many different ones
    for (int sample = 0; sample < data.SampleCount(); ++sample)
        depths.push_back(QByteArray::number(data.DepthOfSample(sample) / data.UnitFactor(), 'f',
                                            data.InInches() ? 3 : 1) +
                         ',');

    QByteArray line;
    for (int row = 0; row < grid.Rows; ++row)
        line += ',' + LengthNumber(data, row * double(grid.RowSize));
    file.WriteBytes(line + '\n');
    for (int column = 0; column < grid.Columns; ++column) {
        line = '\n' + LengthNumber(data, column * double(grid.ColumnSize)) + ',';
        for (int row = 0; row < grid.Rows; ++row) {
            const uint16_t sample = data.Volume().FirstEcho({row, column});
            line.append(sample < depths.size() ? QByteArrayView(depths[sample])
                                               : QByteArrayView("#,"));
        }
        file.WriteBytes(line);
        context.SetProgress(double(column) / grid.Columns);
    }
}

} // namespace

ResultCode ExportText(const CScanData& data, const QString& path, JobContext& context) {
    return GuardFileOperation([&] {
        QDir().mkpath(QFileInfo(path).path());
        FileWriter file;
        file.StreamTo(path, context);
        file.WriteBytes(TableHeading(data));
        WriteTable(file, data, context);
        file.Commit();
        return ResultCode::Ok;
    });
}
