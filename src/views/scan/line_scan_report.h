#pragma once

#include "report/report_writer.h"

#include <QImage>
#include <QStringList>

#include <functional>

class CCTL_AScanZ8M1;
class CCTLT_BaseScan;
class CPrinter;
class CSegmentTree;
class LineScanData;
enum class Text : int;
struct Segment;

/// What one kind of scan adds to the report that all kinds have in common.
struct ScanReportParts {
    QString ScanType = {}; ///< in the title
    QString ScanName = {};
    QStringList ScanParameters = {}; ///< how it was recorded, a line each
    std::vector<QImage> Strips = {}; ///< the picture of the scan, from left to right
    QString PictureNote = {};        ///< below it
    std::function<void(CPrinter&)> AddImageContent = {}; ///< below that
    std::function<void(CPrinter&)> AddMeasurements = {};
    std::vector<QImage> CameraPictures = {};
};

/// For ScanParameters: the times of a scan by time, in seconds; without them, the encoder.
QStringList ScanMethodLines(int scanTime, int startDelay, const QString& encoder);

/// The fewest strips that can be read on paper, for a picture of this width on the screen.
int ReportStripCount(int width);

/// Builds the report of a recorded scan as its view shows it: title, parameters, a place for the
/// signature, the A-scan of the selected column, the scan, measurements, segments. `path` is the
/// file that the report names. Nothing of the scan changes.
void WriteLineScanReport(const CCTLT_BaseScan& view, const QString& path,
                         const ScanReportParts& parts, CPrinter& printer);

/// The sections that the reports of all kinds of scans share. It lives for one report.
class ReportSections : public ReportWriter {
public:
    using ReportWriter::ReportWriter;

    /// And the file that the report names.
    void AddSignatures(const QString& path);
    /// Nothing while the view has no trace.
    void AddAScan(const CCTL_AScanZ8M1& shown, float position, bool imperial);
    /// Place and settings of all but the base segment.
    void AddSegmentTables(const CSegmentTree& segments, bool imperial);

private:
    void AddSegment(const Segment& segment, bool imperial);
};

/// Writes the report of a line scan, and lends its sections to other reports of the scan.
class LineScanReportWriter : public ReportSections {
public:
    LineScanReportWriter(const CCTLT_BaseScan& view, const QString& path,
                         const ScanReportParts& parts, CPrinter& printer);
    void Write();

    void AddTitle(Text title) { ReportSections::AddTitle(title, m_parts.ScanType); }
    void AddSignatures() { ReportSections::AddSignatures(m_path); }
    void AddRecordedSettings();
    void AddPicture();
    void AddStandardLevel();
    void AddSegments();

private:
    void AddParameters();
    void AddGpsPosition();

    const CCTLT_BaseScan& m_view;
    const LineScanData& m_scan;
    const QString& m_path;
    const ScanReportParts& m_parts;
};
