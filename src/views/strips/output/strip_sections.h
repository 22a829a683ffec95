#pragma once

#include "views/scan/line_scan_report.h"
#include "views/strips/output/strip_images.h"

/// The A-scan that a screen shows beside a strip.
struct ShownAScan {
    const CCTL_AScanZ8M1* View = nullptr;
    int Column = -1;
};

/// What the reports of all strip screens have in common. It lives for one report.
class StripReportSections : public ReportSections {
public:
    /// Sets the page up.
    StripReportSections(const StripInspection& inspection, CPrinter& printer);

    /// With its unit.
    QString Length(double length) const;
    /// Date, length, and what moved the scan on; what a file doesn't tell is left out.
    void AddRecording();
    void AddHeading(const QString& text, float size = 12);
    /// And those that it was recorded with, where they differ.
    void AddSettings(const Strip& strip);
    /// Nothing without a trace.
    void AddShownAScan(const Strip& strip, const ShownAScan& shown);

    /// For paper, whatever the window.
    StripImageLayout LayoutOnPaper(bool vertical) const;
    /// The whole strip in pieces of equal length, from the start of the scan.
    std::vector<QImage> RenderPieces(int strip, const StripImageLayout& layout) const;
    /// Numbered; horizontal ones below each other, vertical ones side by side. Then what their
    /// colours mean.
    void AddPieces(const std::vector<QImage>& pieces, bool vertical, const QImage& legend = {});
    void AddMeasurement(const Strip& strip);

protected:
    const StripInspection& m_inspection;
};
