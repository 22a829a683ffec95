#pragma once

#include "foundation/language.h"
#include "report/report_page.h"

#include <QImage>
#include <QStringList>

#include <functional>

class CCTLT_BaseScan;
class CPrinter;
class ScanData;
struct Segment;

/// What one kind of scan adds to the report that all kinds have in common.
struct ScanReportParts {
    QString ScanType = {}; ///< in the title
    QString ScanName = {};
    QStringList ScanParameters = {}; ///< how it was recorded, a line each
    std::vector<QImage> Strips = {}; ///< the picture of the scan, from left to right
    QString PictureNote = {};        ///< below it
    std::function<void(CPrinter&)> AddMeasurements = {};
};

/// The fewest strips that can be read on paper, for a picture of this width on the screen.
int ReportStripCount(int width);

/// Builds the report of a recorded scan as its view shows it: title, parameters, a place for the
/// signature, the A-scan of the selected column, the scan, measurements, segments. `path` is the
/// file that the report names. Nothing of the scan changes.
void WriteScanReport(const CCTLT_BaseScan& view, const QString& path, const ScanReportParts& parts,
                     CPrinter& printer);

/// Writes that report, and lends its sections to other reports of a scan. It lives for one report.
class ScanReportWriter {
public:
    static constexpr QMarginsF Margins = {20, 15, 20, 15};

    ScanReportWriter(const CCTLT_BaseScan& view, const QString& path, const ScanReportParts& parts,
                     CPrinter& printer);
    void Write();

    void AddTitle(Text title);
    void AddSignatures();
    void AddRecordedSettings();
    void AddPicture();
    void AddStandardLevel();
    void AddSegments();

private:
    void AddParameters();
    void AddAScan();
    void AddGpsPosition();
    void AddSegment(const Segment& segment);

    void AddLine(const QString& text);
    void SetStyle(ReportAlign alignment, float size, int font);
    QString LengthUnit() const;

    const CCTLT_BaseScan& m_view;
    const ScanData& m_scan;
    const QString& m_path;
    const ScanReportParts& m_parts;
    CPrinter& m_printer;
};
