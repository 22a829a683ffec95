#include "model/channel/settings_to_compare.h"

#include "model/channel/pulrec.h"

void WriteSettings(FileWriter& file, const CPulrec& settings) {
    CPulrec bare;
    bare.CopyFrom(settings);
    bare.LeaveFreeze();
    bare.CurrentAScan().Resize(0);
    bare.Spectrum.FFTAPC = 0;
    bare.Spectrum.FFT.clear();
    bare.FftMarkers = {};
    for (int i = 0; i < ParamCount; ++i) {
        bare.At(Param(i)).Enable(true);
        bare.At(Param(i)).SetStepIndex(0);
    }
    if (!bare.StandardLevelOn)
        bare.StandardLevel = 0;
    bare.Gps.reset(); // it was saved there, which sets nothing
    bare.WriteRecord(file, {.Texts = false});
}

QByteArray SettingsToCompare(const CPulrec& settings) {
    FileWriter file;
    WriteSettings(file, settings);
    return file.Bytes();
}
