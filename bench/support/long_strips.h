#pragma once

// The longest strip inspections, for benchmarks: 40,000 columns with 1600 samples. The files lie in
// TMPDIR.

#include "aims.h"
#include "devtools/samples/strips_samples.h"
#include "views/strips/screen/recorded_strips.h"

#include <QApplication>
#include <QTemporaryDir>

inline constexpr int Columns = 40'000, Samples = 1600;
inline constexpr size_t BytesOfOneProbe = size_t(Columns) * Samples * 4;

/// The plate again and again, with as many samples as a TOFD strip has.
inline QString WriteLongScan(StripSample sample) {
    static const QTemporaryDir folder;
    sample.Length = 20'000;
    sample.Plate = {.Length = 20'100, .PocketPosition = 9000, .PocketHalfWidth = 4000};
    sample.Range = 59.21F;
    sample.AllSamples = true;
    const QString path = folder.filePath(sample.FileName);
    const auto scan = Record(sample);
    JobContext context;
    if (scan->Strips[1].Count() != Columns || scan->Strips[1].Columns->SampleCount() != Samples ||
        SaveStripFile(path, sample.Format(), *scan, context).Code != ResultCode::Ok)
        std::abort();
    return path;
}

/// Up to the first picture.
template <class Screen>
std::unique_ptr<Screen> ShowLongScan(const QString& path, const StripFileFormat& format) {
    JobContext context;
    auto scan = OpenStripFile(path, format, context);
    if (!scan.Data)
        std::abort();
    auto screen = std::make_unique<Screen>();
    screen->resize(1920, 1080);
    screen->SetInspection(std::move(scan.Data));
    screen->show();
    QApplication::processEvents();
    return screen;
}
