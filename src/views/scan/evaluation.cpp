#include "views/scan/evaluation.h"

#include "views/scan/line_scan_data.h"

void WriteSettings(FileWriter& file, const CPulrec& settings) {
    CPulrec bare;
    bare.CopyFrom(settings);
    bare.CurrentAScan().Reset();
    bare.APC = bare.Spectrum.FFTAPC = 0;
    for (int i = 0; i < ParamCount; ++i) {
        bare.At(Param(i)).Enable(true);
        bare.At(Param(i)).SetStepIndex(0);
    }
    if (!bare.StandardLevelOn)
        bare.StandardLevel = 0;
    bare.LeaveFreeze();
    bare.WriteRecord(file, {});
}

QByteArray SettingsToCompare(const CPulrec& settings) {
    FileWriter file;
    WriteSettings(file, settings);
    return file.Bytes();
}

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
