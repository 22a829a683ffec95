#include "report/excel_export.h"

#include "foundation/language.h"
#include "model/channel/pulrec.h"
#include "report/print_report.h"
#include "ui/progress.h"

static void WriteExcelAScanColumn(ExcelSheet& sheet, const CPulrec& channel) {
    sheet.SetCell(0, 0, QStringLiteral("A-Scan"));
    const auto values = channel.CurrentAScan().Display();
    for (size_t i = 0; i < values.size(); ++i)
        sheet.SetNumber(int(i) + 1, 0, QString::number(double(values[i]), 'f', 2));
}

/// Over all frequencies, whatever the screen shows of them.
static void WriteSpectrumColumn(ExcelSheet& sheet, const CPulrec& channel) {
    constexpr float FullScale = 190;
    CPulrec wide;
    wide.CopyFrom(channel);
    const float low = wide.At(Param::LowFFT).Min(), high = wide.At(Param::HighFFT).Max();
    wide.At(Param::HighFFT).ForceValue(high);
    wide.At(Param::LowFFT).ForceValue(low);
    const std::vector<int16_t> values = wide.ComputeSpectrum(channel.CurrentAScan(), FullScale);

    sheet.SetCell(0, 1, QStringLiteral("FFT"));
    sheet.SetCell(0, 2,
                  QString::asprintf("Each FFT cell represent %3.5f KHz",
                                    double(high - low) * 1000 / double(values.size())));
    for (size_t i = 0; i < values.size(); ++i)
        sheet.SetNumber(int(i) + 1, 1, QString::number(values[i]));
}

ExcelSheet MakeAScanSheet(const CPulrec& channel) {
    ExcelSheet sheet(QStringLiteral("Map Data"));
    WriteExcelAScanColumn(sheet, channel);
    if (channel.GetDisplayMode() == DisplayMode::Spectrum && channel.CurrentAScan().HasSamples())
        WriteSpectrumColumn(sheet, channel);
    return sheet;
}

bool ExportToExcel(QWidget* window, const CPulrec& channel, const QString& path) {
    return TellSaved(window, path, MakeAScanSheet(channel).Save(path, SaverOf(window)),
                     Text::ExcelFileSaved);
}
