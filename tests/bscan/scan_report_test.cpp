#include "devtools/samples/sample_inspections.h"
#include "foundation/language.h"
#include "foundation/registry.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "report/font_collection.h"
#include "report/page_text.h"
#include "report/printer.h"
#include "report/texts.h"
#include "support/channel_record_bytes.h"
#include "support/operated_screen.h"
#include "views/bscan/bscan_file.h"
#include "views/bscan/recorded_bscan.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <gtest/gtest.h>

namespace {

/// The screen with an inspection that the operator has evaluated.
class ReportingScreen : public Operated<CBScanPPDlg> {
public:
    explicit ReportingScreen(const SampleInspection& sample) {
        GetAppPreferences().MeasUnit =
            sample.Setup.Imperial ? LengthUnit::Inches : LengthUnit::Millimetres;
        CPulrec channel;
        JobContext context;
        const QString path = m_folder.filePath(QStringLiteral("scan.lbsi"));
        PrepareSave(*Record(sample, channel), path)(context);
        SetUp({.Path = path});
        OpenFile([](ResultCode result) { EXPECT_EQ(result, ResultCode::Ok); });
        Wait();

        View().SelectColumn(150);
        Data().Cursors = {100, 450, 40, 90, 150, -1, -1};
        RefreshTexts();
    }
    CBScanCtrl& View() const { return const_cast<CBScanCtrl&>(Scan()); }
    BScanData& Data() const { return *Scan().Data(); }

    /// Begins and ends at these parts of the scan's length.
    void AddSegment(float start, float end) {
        Data().PendingSegment.emplace();
        Data().PendingSegment->Start = start * Data().ScanLength;
        Data().PendingSegment->End = end * Data().ScanLength;
        Data().CreatePendingSegmentSettings();
        View().ApplyScanSettings();
    }
    CPrinter Report() const {
        CPrinter report;
        WriteLineScanReport(Scan(), FilePath(), ReportParts(), report);
        return report;
    }
    QString ReportText() const {
        QStringList lines;
        for (const ReportPage& page : Report().Layout())
            lines += LinesOf(page);
        return lines.join(u'\n');
    }
    /// The numbers on the screen, with their units. The depth in the selected column (D) has no
    /// line in the report.
    QStringList Measured() const {
        QStringList numbers;
        for (const ReadoutPanel* panel : m_panels)
            for (const QStringList& row : panel->Rows())
                for (const QString& text : row)
                    if (text.contains(QStringLiteral(" = ")) && !text.startsWith(u'D'))
                        numbers += text.section(QStringLiteral(" = "), 1);
        return numbers;
    }
    QByteArray Saved() const {
        JobContext context;
        const QString path = m_folder.filePath(QStringLiteral("copy.lbsi"));
        PrepareSave(Data(), path)(context);
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

private:
    QTemporaryDir m_folder;
};

class ScanReport : public testing::Test {
protected:
    Texts texts;
    SettingsStore store;
    Provide<SettingsStore> provide{store};
};

/// What the eye sees of each text and picture on a page.
std::vector<std::pair<QString, QRectF>> Places(const ReportPage& page) {
    CFontCollection fonts;
    std::vector<std::pair<QString, QRectF>> places;
    for (const PageText& text : page.Texts) {
        const auto& font = fonts.FindOrAddFont(text.Style);
        const double height = font.Ascent() * 0.75;
        const QPointF corner = text.Baseline - QPointF(0, height);
        places.emplace_back(text.Text, QRectF(corner, QSizeF(font.Width(text.Text), height)));
    }
    for (const PagePicture& picture : page.Pictures)
        places.emplace_back(QStringLiteral("a picture"), picture.Place);
    return places;
}

} // namespace

TEST_F(ScanReport, NothingIsCutOffOrLiesOverSomethingElse) {
    // German words are the longer ones.
    EXPECT_TRUE(Provide<CLDBReader>::Current()->SelectLanguage(QStringLiteral("Deutsch")));
    CRegistry key(GetAppPreferences().RegistryPath);
    key.Create();
    for (const SampleInspection& sample : SampleInspections()) {
        ReportingScreen screen(sample);
        for (const float start : {0.1F, 0.3F, 0.5F})
            screen.AddSegment(start, start + 0.1F);
        for (const int paper : {0, 1, 2, 3}) {
            key.WriteInt(QStringLiteral("ReportPaperLetter"), paper & 1);
            key.WriteInt(QStringLiteral("ReportLandscape"), paper >> 1);
            const CPrinter report = screen.Report();
            const PageSetup& setup = report.GetPageSetup();
            EXPECT_EQ(setup.Letter, (paper & 1) != 0);
            const QRectF page(QPointF(), setup.TextArea(paper >> 1 != 0));
            for (const ReportPage& seen : report.Layout()) {
                const auto places = Places(seen);
                for (size_t i = 0; i < places.size(); ++i) {
                    EXPECT_TRUE(page.contains(places[i].second)) << qPrintable(places[i].first);
                    for (size_t j = 0; j < i; ++j)
                        EXPECT_FALSE(places[i].second.intersects(places[j].second))
                            << qPrintable(places[i].first + " over " + places[j].first);
                }
                for (const PagePicture& picture : seen.Pictures)
                    EXPECT_TRUE(picture.Clip.isNull());
                for (const PageText& text : seen.Texts)
                    EXPECT_TRUE(text.Clip.isNull()) << qPrintable(text.Text);
            }
        }
    }
}

TEST_F(ScanReport, HasTheNumbersOfTheScreen) {
    for (const SampleInspection& sample : SampleInspections()) {
        const ReportingScreen screen(sample);
        const QString report = screen.ReportText();
        EXPECT_GE(screen.Measured().size(), 8);
        for (const QString& number : screen.Measured())
            EXPECT_TRUE(report.contains(number)) << qPrintable(number);
    }
}

TEST_F(ScanReport, ShowsTheRecordedSettingsBesideChangedOnes) {
    ReportingScreen screen(SampleInspections().front());
    const QString recorded = QStringLiteral("A Threshold=15 %");
    EXPECT_EQ(screen.ReportText().count(recorded), 1);
    screen.Data().BaseSettings().SetParamValue(Param::aThreshold, 35);
    screen.AddSegment(0.2F, 0.6F); // the selected column lies in it
    screen.Data().CurrentSettings().SetParamValue(Param::aThreshold, 45);
    const QString report = screen.ReportText();
    for (const QString& text :
         {recorded, QStringLiteral("A Threshold=35 %"), QStringLiteral("A Threshold=45 %")})
        EXPECT_EQ(report.count(text), 1) << qPrintable(text);
}

TEST_F(ScanReport, LeavesTheInspectionAsItWas) {
    ReportingScreen screen(SampleInspections().front());
    screen.AddSegment(0.2F, 0.6F);
    const QByteArray before = screen.Saved();
    const QStringList numbers = screen.Measured();
    screen.Report();
    EXPECT_EQ(screen.Saved(), before);
    EXPECT_EQ(screen.Measured(), numbers);
}

TEST_F(ScanReport, TellsWhereOnEarthTheScanWasMade) {
    const ReportingScreen screen(SampleInspections().front());
    FileReader record(ChannelRecordBytes{.Gps = true}.Written().Bytes);
    ASSERT_EQ(screen.Data().BaseSettings().ReadRecord(record, {}), ResultCode::Ok);
    const QString report = screen.ReportText();
    EXPECT_TRUE(report.contains(LangText(Text::Latitude) + QStringLiteral(": 52.500000")));
    EXPECT_TRUE(report.contains(LangText(Text::Longitude) + QStringLiteral(": 13.400000")));
}

TEST_F(ScanReport, FewerColumnsThanStripsStayInTheirPlaces) {
    const ReportingScreen screen(SampleInspections().front());
    screen.View().SelectColumn(-1);
    screen.Data().ResetCursors();
    screen.Data().ScanLength = 6000;
    screen.Data().SetColumnCount(3);
    screen.Data().WritableAScan(0).Reset(); // no bar in the first third
    screen.View().ApplyScanSettings();
    const std::vector<QImage> strips = screen.View().CreateImageBitmaps();
    EXPECT_EQ(strips.size(), 8);
    for (size_t i = 0; i < strips.size(); ++i)
        EXPECT_EQ(strips[i].pixelColor(strips[i].rect().center()) == Qt::white, i < 3) << i;
}

TEST(ScanReportStrips, AreAtMost800PixelsWide) {
    for (const auto& [width, count] : {std::pair(800, 1), {801, 2}, {2400, 3}, {2403, 4}})
        EXPECT_EQ(ReportStripCount(width), count) << width;
}
