#include "views/scan/evaluation.h"

#include "views/scan/line_scan_data.h"

void WriteSettings(FileWriter& file, const CSegmentTree& segments) {
    segments.Visit([&file](const Segment& segment) {
        file.Write(segment.Start);
        file.Write(segment.End);
        if (segment.Settings)
            WriteSettings(file, *segment.Settings);
    });
}

void WriteSettings(FileWriter& file, const LineScanData& scan) {
    WriteSettings(file, scan.BaseSettings());
    WriteSettings(file, scan.Segments());
}
