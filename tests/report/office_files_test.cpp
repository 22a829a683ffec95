#include "report/excel_sheet.h"
#include "report/printer.h"
#include "report/texts.h"
#include "support/libre_office.h"

class OfficeFiles : public testing::Test {
protected:
    QTemporaryDir m_folder;
    Texts m_texts;
};

static void WriteSample(CPrinter& report) {
    report.BeginTitle();
    report.AddText("Title");
    report.EndTitle();
    report.SetFontStyle(BoldFont);
    report.AddText("Größe {1} \\ Δs");
    report.NewLine();
    report.SetFontStyle(PlainFont);
    report.BeginTable({{30, 40}, {10, 20}, ReportAlign::Centre});
    report.AddText("a1");
    report.SelectCell(1, 1);
    report.AddText("b2\nsecond line");
    report.EndTable();
    report.NewPage(PageTurn::Landscape);
    QImage picture(8, 4, QImage::Format_RGB32);
    picture.fill(Qt::red);
    report.AddPicture(picture, {100, 50});
    report.AddText("last");
}

TEST_F(OfficeFiles, WordDocumentHoldsTheReport) {
    CPrinter report;
    WriteSample(report);
    ASSERT_EQ(report.ExportToWord().SaveTo(m_folder.filePath("r.doc")), ResultCode::Ok);
    const QByteArray text = ReadFile(m_folder.filePath("r.doc"));

    int depth = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == '\\')
            ++i;
        else
            depth += text[i] == '{' ? 1 : text[i] == '}' ? -1 : 0;
        ASSERT_TRUE(depth > 0 || i >= text.size() - 2) << "the document ends early at " << i;
    }
    EXPECT_EQ(depth, 0);
    qsizetype place = 0;
    for (const char* part : {"\\paperw11906\\paperh16838",
                             "\\revprot",
                             "\\marglsxn570",
                             "{\\header",
                             "Page ",
                             "PAGE",
                             " of ",
                             "NUMPAGES",
                             "Title",
                             "\\b Gr\\u246?\\u223?e \\{1\\} \\\\ \\u916?s",
                             "\\trowd\\trgaph0\\trrh570\\trqc",
                             "\\clbrdrt\\brdrs",
                             "\\clbrdrr\\brdrs",
                             "\\cellx1710",
                             "\\cellx3990",
                             "a1",
                             "\\cell",
                             "\\cell",
                             "\\row",
                             "\\trrh1140",
                             "\\cell",
                             "b2",
                             "\\par",
                             "second line",
                             "\\cell",
                             "\\row",
                             "\\sect\n",
                             "\\lndscpsxn\\pgwsxn16838\\pghsxn11906",
                             "Title",
                             "\\picw8\\pich4\\picwgoal5700\\pichgoal2850",
                             "last"}) {
        const qsizetype found = text.indexOf(part, place);
        ASSERT_GE(found, 0) << part;
        place = found + qsizetype(strlen(part));
    }
}

TEST_F(OfficeFiles, LibreOfficeReadsTheWordDocument) {
    CPrinter report;
    WriteSample(report);
    ASSERT_EQ(report.ExportToWord().SaveTo(m_folder.filePath("r.doc")), ResultCode::Ok);
    const auto text = Converted(m_folder, "r.doc", "txt:Text (encoded):UTF8", "r.txt");
    if (!text)
        GTEST_SKIP() << "needs LibreOffice Writer";
    QString words = QString::fromUtf8(*text).remove(QChar(0xFEFF)).simplified();
    EXPECT_EQ(words, "Title Größe {1} \\ Δs a1 b2 second line Title last");
}

TEST_F(OfficeFiles, ATableThatFillsAPageIsItsEnd) {
    for (const auto& [blankLines, pages] : {std::pair(0, 1), {1, 1}, {1, 2}}) {
        CPrinter report;
        report.SetPageSetup({.Margins = {20, 15, 20, 15}});
        report.BeginTable({.ColumnWidths = {100}, .RowHeights = {230, 35}});
        report.AddText("filled");
        report.EndTable();
        for (int i = 0; i < blankLines; ++i)
            report.NewLine();
        for (int page = 1; page < pages; ++page) {
            report.NewPage();
            report.AddText("next");
        }
        ASSERT_EQ(report.ExportToWord().SaveTo(m_folder.filePath("t.doc")), ResultCode::Ok);
        const auto pdf = Converted(m_folder, "t.doc", "pdf", "t.pdf");
        if (!pdf)
            GTEST_SKIP() << "needs LibreOffice Writer";
        EXPECT_EQ(QString::fromLatin1(*pdf).count(QRegularExpression("/Type */Page\\b")), pages)
            << blankLines;
    }
}

/// Long texts go on in further records of the file.
TEST_F(OfficeFiles, LibreOfficeReadsTheExcelSheet) {
    const QString texts[] = {"12.50", "Größe, Δs", QString(9000, u'x'), QString(32767, u'y'), "z"};
    ExcelSheet sheet("Map Data");
    QByteArray expected;
    for (int row = 0; row < 5; ++row) {
        sheet.SetCell(row, 1, texts[row]);
        expected += "," + (row == 1 ? "\"" + texts[row] + "\"" : texts[row]).toUtf8() + "\n";
    }
    ASSERT_EQ(sheet.Save(m_folder.filePath("s.xls")), ResultCode::Ok);
    const auto csv =
        Converted(m_folder, "s.xls", "csv:Text - txt - csv (StarCalc):44,34,76", "s.csv");
    if (!csv)
        GTEST_SKIP() << "needs LibreOffice Calc";
    EXPECT_EQ(*csv, expected);
}

/// A sheet counts numbers; the texts are the quoted ones.
TEST_F(OfficeFiles, LibreOfficeCalculatesWithNumbers) {
    ExcelSheet sheet("Map Data");
    for (int row = 0; const char* number : {"-12.50", "7", "0.255", "nan", "12345678.9"})
        sheet.SetNumber(row++, 0, number);
    sheet.SetCell(5, 0, "12.50");
    EXPECT_EQ(sheet.Cell(0, 0), "-12.50");
    ASSERT_EQ(sheet.Save(m_folder.filePath("n.xls")), ResultCode::Ok);
    const auto csv =
        Converted(m_folder, "n.xls", "csv:Text - txt - csv (StarCalc):44,34,76,1,,0,true", "n.csv");
    if (!csv)
        GTEST_SKIP() << "needs LibreOffice Calc";
    EXPECT_EQ(*csv, "-12.50\n7\n0.255\n\"nan\"\n12345678.9\n\"12.50\"\n");
}

TEST_F(OfficeFiles, ExcelSheetThatCannotBeSavedLeavesTheOldFile) {
    const QString path = m_folder.filePath("s.xls");
    ExcelSheet sheet("Map Data");
    sheet.SetCell(65535, 255, "last");
    ASSERT_EQ(sheet.Save(path), ResultCode::Ok);
    const QByteArray before = ReadFile(path);
    EXPECT_TRUE(before.startsWith("\xD0\xCF\x11\xE0"));
    sheet.SetCell(65536, 0, "one too many");
    EXPECT_EQ(sheet.Save(path), ResultCode::NotSupported);
    EXPECT_EQ(ReadFile(path), before);
}
