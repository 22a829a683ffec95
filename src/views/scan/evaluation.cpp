#include "views/scan/evaluation.h"

#include "views/scan/scan_data.h"

void WriteSettings(FileWriter& file, const CPulrec& settings) {
    CPulrec bare;
    bare.CopyFrom(settings);
    bare.CurrentAScan().Reset();
    bare.APC = bare.Spectrum.FFTAPC = 0;
    bare.WriteRecord(file, {});
}

void WriteSettings(FileWriter& file, const CSegmentTree& segments) {
    segments.Visit([&file](const Segment& segment) {
        file.Write(segment.Start);
        file.Write(segment.End);
        if (segment.Settings)
            WriteSettings(file, *segment.Settings);
    });
}

void WriteSettings(FileWriter& file, const ScanData& scan) {
    file.Write(int32_t(scan.MapSettingsChanged));
    WriteSettings(file, scan.BaseSettings());
    WriteSettings(file, scan.Segments());
}
