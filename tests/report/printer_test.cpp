#include "report/font_collection.h"
#include "report/page_text.h"
#include "report/printer.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <span>

using testing::DoubleNear;

static double LineHeight(float size) {
    CFontCollection fonts;
    return fonts.FindOrAddFont({size}).LineHeight();
}

TEST(Report, LineFeedsEndLinesAndFurtherOnesLeaveThemBlank) {
    // What is written, and on which lines of equal height the words stand.
    const struct {
        const char* Text;
        QList<int> Lines;
    } cases[] = {
        {"one two", {0}}, {"one\ntwo", {0, 1}}, {"one\n\ntwo", {0, 2}}, {"one\n\n\ntwo", {0, 3}},
        {"one\n", {0}},   {"\n\none", {1}},     {"one   two", {0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Text);
        for (const bool inCell : {false, true}) {
            CPrinter report;
            if (inCell)
                report.BeginTable({{100}, {100}});
            report.AddText(QString::fromLatin1(c.Text));
            const ReportPage page = report.Layout().front();
            QList<int> lines;
            for (const PageText& word : page.Texts)
                lines << int(word.Baseline.y() / LineHeight(12));
            EXPECT_EQ(lines, c.Lines);
        }
    }
}

TEST(Report, TextIsAlignedAndBrokenWithinTheMargins) {
    const QString words = QStringLiteral("ten words that go on for much longer than one line ");
    for (const auto alignment :
         {ReportAlign::Left, ReportAlign::Right, ReportAlign::Centre, ReportAlign::Justified}) {
        CPrinter report;
        report.SetAlignment(alignment);
        report.AddText(words.repeated(5) + QString(200, u'w') + u' ' + words);
        const ReportPage page = report.Layout().front();
        CFontCollection fonts;
        struct Extent {
            double Left = 1000, Right = 0;
        };
        std::map<long, Extent> lines;
        QString all;
        for (const PageText& word : page.Texts) {
            Extent& line = lines[std::lround(word.Baseline.y() * 10)];
            line.Left = std::min(line.Left, word.Baseline.x());
            line.Right = std::max(line.Right, word.Baseline.x() +
                                                  fonts.FindOrAddFont(word.Style).Width(word.Text));
            all += QString(word.Text).remove(u' ');
        }
        EXPECT_EQ(all, QString(words.repeated(5) + QString(200, u'w') + words).remove(u' '));
        ASSERT_GT(lines.size(), 5u);
        for (const auto& [y, line] : lines) {
            EXPECT_GE(line.Left, -0.01);
            EXPECT_LE(line.Right, 190.01);
        }
        const auto [left, right] = lines.begin()->second;
        const bool justified = alignment == ReportAlign::Justified;
        EXPECT_EQ(right > 189.99, justified || alignment == ReportAlign::Right);
        EXPECT_EQ(left < 0.01, justified || alignment == ReportAlign::Left);
        if (alignment == ReportAlign::Centre) {
            EXPECT_THAT(left, DoubleNear(190 - right, 0.01));
        }
        if (justified) {
            EXPECT_LT(lines.rbegin()->second.Right, 180) << "the last line is not stretched";
        }
    }
}

/// Paragraphs, and a table, that are longer than a page.
TEST(Report, GoesOnBelowTheTitleOfTheNextPage) {
    for (const bool letter : {false, true}) {
        for (const bool landscape : {false, true}) {
            CPrinter report;
            report.SetPageSetup({letter, landscape, {20, 15, 20, 15}});
            report.BeginTitle();
            report.SetFontSize(20);
            report.AddText("Title");
            report.EndTitle();
            QStringList expected;
            QString text;
            for (int i = 0; i < 150; ++i) {
                const bool flowing = i < 100; // behind them, a line each
                expected << QString::number(i) + QString(flowing ? 60 : 0, u'.');
                text += expected.back() + (flowing ? u' ' : u'\n');
            }
            report.AddText(text);
            report.BeginTable({{40, 40}, std::vector<double>(60, 9)});
            for (int row = 0; row < 60; ++row) {
                report.SelectCell(row, 1);
                report.AddText(expected.emplace_back(QStringLiteral("row%1").arg(row)));
            }
            report.EndTable();
            report.AddText(expected.emplace_back("end"));

            const auto pages = report.Layout();
            const double bottom = report.GetPageSetup().TextArea(landscape).height();
            QStringList words;
            ASSERT_GT(pages.size(), 4u);
            for (const ReportPage& page : pages) {
                EXPECT_EQ(page.Landscape, landscape);
                ASSERT_EQ(page.Texts.front().Text, "Title");
                const double title = page.Texts.front().Baseline.y();
                for (const PageText& word : std::span(page.Texts).subspan(1)) {
                    words << word.Text.split(u' ');
                    EXPECT_GT(word.Baseline.y(), title);
                    EXPECT_LT(word.Baseline.y(), bottom);
                    EXPECT_TRUE(word.Clip.isNull());
                }
            }
            EXPECT_EQ(words, expected);
        }
    }
}

TEST(Report, ATableIsPlacedAndCutsWhatItsCellsCannotHold) {
    CPrinter twoLines;
    twoLines.AddText("a\nb");
    const auto lines = twoLines.Layout().front().Texts;
    // Whatever the machine's font is, the third line ends outside its cell.
    const double row = std::round(2.5 * (lines.at(1).Baseline.y() - lines.at(0).Baseline.y()));

    CPrinter report;
    report.BeginTable({{40, 40, 45, 54}, {row, row}, ReportAlign::Centre});
    report.AddText("a\nb\nc\nd\ne");
    report.SelectCell(1, 3);
    report.AddPicture(QImage(10, 10, QImage::Format_RGB32), {20, 20}, ReportAlign::Right);
    report.SelectCell(7, 7); // there is none
    report.EndTable();
    report.AddText("behind");
    const ReportPage page = report.Layout().front();

    ASSERT_EQ(LinesOf(page), (QStringList{"a", "b", "c", "behind"}));
    EXPECT_THAT(page.Texts[0].Baseline.x(), DoubleNear(5.5, 0.001));
    EXPECT_TRUE(page.Texts[1].Clip.isNull());
    EXPECT_EQ(page.Texts[2].Clip, QRectF(5.5, 0, 40, row)) << "it crosses the cell's edge";
    ASSERT_EQ(page.Pictures.size(), 1u);
    EXPECT_EQ(page.Pictures[0].Place, QRectF(164.5, row, 20, 20));
    EXPECT_EQ(page.Pictures[0].Clip, QRectF(130.5, row, 54, row));
    EXPECT_GT(page.Texts[3].Baseline.y(), 2 * row);
}

TEST(Report, WhatIsTallerThanAPageHasOneOfItsOwn) {
    const QImage picture(10, 10, QImage::Format_RGB32);
    CPrinter report;
    report.AddPicture(picture, {50, 400});
    report.AddText("second page");
    report.BeginTable({{50}, {500, 20}});
    report.AddText("third");
    report.SelectCell(1, 0);
    report.AddText("fourth");
    const auto pages = report.Layout();
    ASSERT_EQ(pages.size(), 4u);
    EXPECT_EQ(pages[0].Pictures.size(), 1u);
    EXPECT_EQ(LinesOf(pages[1]), QStringList{"second page"});
    EXPECT_EQ(LinesOf(pages[2]), QStringList{"third"});
    EXPECT_EQ(LinesOf(pages[3]), QStringList{"fourth"});
}

/// Blank lines at the end of a full page go on to the next one, which may then be left at once.
TEST(Report, BlankLinesMakeNoPageOfTheirOwn) {
    const QImage picture(10, 10, QImage::Format_RGB32);
    for (const PageTurn turn : {PageTurn::Keep, PageTurn::Landscape}) {
        CPrinter report;
        report.BeginTitle();
        report.AddText("Title");
        report.EndTitle();
        report.AddText("first page");
        const double room = report.GetPageSetup().TextArea(false).height() -
                            report.Layout().front().Texts.back().Baseline.y();
        report.AddPicture(picture, {50, room - 3});
        report.AddText("\n\n");
        report.NewPage(turn);
        report.AddText("second page");
        const auto pages = report.Layout();
        ASSERT_EQ(pages.size(), 2u);
        EXPECT_EQ(LinesOf(pages[1]), (QStringList{"Title", "second page"}));
        EXPECT_EQ(pages[1].Landscape, turn == PageTurn::Landscape);
    }
}

TEST(Report, ModesDecideWhatACommandReaches) {
    CPrinter report;
    report.BeginTitle();
    report.SetAlignment(ReportAlign::Right);
    report.AddText("title\n");
    report.SetAlignment(ReportAlign::Left); // for what follows in the title
    report.NewPage();                       // a title has none
    report.EndTitle();
    EXPECT_TRUE(report.IsEmpty());

    report.SelectCell(0, 0); // there is no table
    report.SetAlignment(ReportAlign::Right);
    report.AddText("body\n");
    report.SetAlignment(ReportAlign::Left);   // also for the line that was just ended
    report.SetPageSetup({.Landscape = true}); // too late
    report.BeginTable({{50}, {50}});
    report.BeginTable({{10}, {10}}); // tables don't nest
    report.AddText("cell");
    report.NewPage(PageTurn::Landscape); // ends the table
    report.AddText("next page");

    const auto pages = report.Layout();
    ASSERT_EQ(pages.size(), 2u);
    EXPECT_FALSE(pages[0].Landscape);
    EXPECT_TRUE(pages[1].Landscape);
    EXPECT_EQ(LinesOf(pages[0]), (QStringList{"title", "body", "cell"}));
    EXPECT_EQ(LinesOf(pages[1]), (QStringList{"title", "next page"}));
    EXPECT_GT(pages[0].Texts[0].Baseline.x(), 100);
    EXPECT_EQ(pages[0].Texts[1].Baseline.x(), 0);
}

TEST(Report, PdfHasThePagesAndAFailureLeavesTheOldFile) {
    QTemporaryDir folder;
    const QString path = folder.filePath("report.pdf");
    CPrinter report;
    EXPECT_TRUE(report.ExportToPdf().Bytes().isEmpty()) << "there is nothing to print";
    EXPECT_FALSE(QFile::exists(path));

    report.SetPageSetup({.Letter = true});
    report.AddText("portrait");
    report.NewPage(PageTurn::Landscape);
    report.AddText("landscape");
    ASSERT_EQ(report.ExportToPdf().SaveTo(path), ResultCode::Ok);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray pdf = file.readAll();
    EXPECT_TRUE(pdf.contains("/MediaBox [0 0 612"));
    EXPECT_TRUE(pdf.contains("/MediaBox [0 0 792"));

    EXPECT_EQ(report.ExportToPdf().SaveTo(folder.filePath("none/report.pdf")),
              ResultCode::SystemError);
    EXPECT_EQ(report.ExportToWord().SaveTo(folder.filePath("none/report.doc")),
              ResultCode::SystemError);
}
