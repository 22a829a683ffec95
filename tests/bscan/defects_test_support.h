#pragma once

#include "devtools/samples/sample_inspections.h"
#include "model/preferences.h"
#include "views/bscan/bscan_file.h"

#include <QAbstractItemModel>
#include <QScopedValueRollback>

/// Only files in the operator's unit can be opened.
inline auto UnitOf(const SampleInspection& sample) {
    using Unit = decltype(CAppPreferences::MeasUnit);
    return QScopedValueRollback(GetAppPreferences().MeasUnit, Unit(sample.Setup.Imperial));
}

/// One of the sample inspections as it comes out of its file.
inline std::unique_ptr<BScanData> RecordedSample(size_t number) {
    const SampleInspection& sample = SampleInspections()[number];
    const auto unit = UnitOf(sample);
    CPulrec channel;
    FileWriter written;
    JobContext context;
    WriteInspection(written, *Record(sample, channel), context);
    FileReader file(written.Bytes());
    return ReadInspection(file, context).Data;
}

/// What a table shows, a line for each row.
inline QStringList RowsOf(const QAbstractItemModel& table) {
    QStringList rows;
    for (int row = 0; row < table.rowCount(); ++row) {
        QStringList cells;
        for (int column = 0; column < table.columnCount(); ++column)
            cells << table.index(row, column).data().toString();
        rows << cells.join(u' ');
    }
    return rows;
}
