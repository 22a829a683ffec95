#include "foundation/language.h"
#include "foundation/registry.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "report/page_text.h"
#include "report/printer.h"
#include "report/texts.h"
#include "simulator/sample_inspections.h"
#include "views/bscan/bscan_ctrl.h"
#include "views/bscan/bscan_file.h"
#include "views/bscan/bscan_report.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

/// A recorded scan as the operator has left it on the screen, to be printed.
class ReportedScan {
public:
    explicit ReportedScan(const SampleInspection& sample) {
        GetAppPreferences().MeasUnit = sample.Setup.Imperial;
        CPulrec channel;
        JobContext context;
        const QString path = m_folder.filePath(QStringLiteral("scan.lbsi"));
        PrepareSave(*Record(sample, channel), path)(context);
        View.SetAScanView(&m_ascan);
        View.SetData(OpenInspection(path, context).Data);
    }
    ~ReportedScan() { View.SetData(nullptr); }

    void Measure() {
        View.SelectColumn(150);
        View.Data()->Cursors = {100, 450, 40, 90, 150, -1, -1};
    }
    void AddSegment(float start, float end) {
        View.Data()->PendingSegment.emplace();
        View.Data()->PendingSegment->Start = start;
        View.Data()->PendingSegment->End = end;
        View.Data()->CreatePendingSegmentSettings();
        View.ApplyScanSettings();
    }
    CPrinter Print() const {
        CPrinter report;
        WriteScanReport(View, QStringLiteral("/inspections/scan.lbsi"), BScanReportParts(View),
                        report);
        return report;
    }
    QByteArray Saved() const {
        JobContext context;
        const QString path = m_folder.filePath(QStringLiteral("copy.lbsi"));
        PrepareSave(*View.Data(), path)(context);
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

private:
    QTemporaryDir m_folder;
    CCTL_AScanZ8M1 m_ascan;

public:
    CBScanCtrl View;
};

} // namespace

TEST(ScanReport, Look) {
    const Texts texts;
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    CRegistry key(GetAppPreferences().RegistryPath);
    key.Create();
    for (int v = 0; v < 4; ++v)
    for (const auto& sample : SampleInspections()) {
        key.WriteInt("ReportPaperLetter", v & 1);
        key.WriteInt("ReportLandscape", v >> 1);
        ReportedScan scan(sample);
        scan.Measure();
        const float l = scan.View.Data()->GetScanLength();
        scan.AddSegment(l * .1F, l * .2F);
        scan.AddSegment(l * .3F, l * .4F);
        scan.AddSegment(l * .5F, l * .6F);
        const auto report = scan.Print();
        report.ExportToPdf("/tmp/r1look/" + sample.FileName + QString::number(v) + ".pdf");
        report.ExportToWord("/tmp/r1look/" + sample.FileName + QString::number(v) + ".doc");
    }
}
