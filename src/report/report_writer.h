#pragma once

#include "report/report_page.h"

#include <QStringList>

class CCTL_AScanZ8M1;
class CPrinter;
enum class Text : int;

/// What the view shows, in the colours of paper and sharp enough for it.
QImage DrawForPaper(const CCTL_AScanZ8M1& shown, const QSize& size);

/// "12.3 mm" or "12.34 in".
QString SpacedLength(double length, bool imperial);
/// "Label: value".
QString Labelled(Text label, const QString& value);
/// To be filled in by hand: company, test object, inspector, signature.
QStringList SignatureLines();

/// Margins, title and lines of an inspection's report. It lives for one report.
class ReportWriter {
public:
    static constexpr QMarginsF Margins = {20, 15, 20, 15};
    /// An A-scan is drawn with so many pixels, and printed so large.
    static constexpr QSize AScanPixels = {200, 160};
    static constexpr QSizeF AScanSize = {50, 40};

    explicit ReportWriter(CPrinter& printer) : m_printer(printer) {}

    void AddLine(const QString& text);
    void SetStyle(ReportAlign alignment, float size, int font);
    void AddTitle(Text title, const QString& scanType);
    void AddTitle(const QString& first, const QString& second);
    /// A table of two columns, filled row by row.
    void AddCells(const QStringList& cells, double rowHeight, ReportAlign position);

protected:
    CPrinter& m_printer;
};
