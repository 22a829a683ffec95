#include "platform/settings_store.h"
#include "report/cups_stand_in.h"
#include "report/print_dialogs.h"
#include "report/print_report.h"
#include "report/printer.h"
#include "report/printer_choice.h"
#include "report/texts.h"
#include "ui/notice_box.h"
#include "ui/progress.h"

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTimer>

/// Answers the dialogs of a Print command and notes what the last one said.
class Operator {
public:
    Operator(InstrumentKey output, const QString& file) : m_output(output), m_file(file) {
        QObject::connect(&m_timer, &QTimer::timeout, [this] { Answer(); });
        m_timer.start(20);
    }
    QString Told;

private:
    void Answer() {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (auto* output = qobject_cast<CDLG_PrintTypeSel*>(dialog)) {
            output->OnMessage({MessageId::InstrumentKey, int(m_output)});
        } else if (auto* files = qobject_cast<QFileDialog*>(dialog)) {
            files->findChild<QLineEdit*>()->setText(m_file);
            QMetaObject::invokeMethod(files, "accept");
        } else if (auto* box = qobject_cast<CNoticeBox*>(dialog)) {
            Told = box->Content().Text;
            dialog->accept();
        } else if (auto* wait = qobject_cast<CProgressDlg*>(dialog)) {
            wait->reject();
        }
    }

    InstrumentKey m_output;
    QString m_file;
    QTimer m_timer;
};

TEST(PrintReport, TellsWhatReallyHappened) {
    const Texts texts;
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    ChoosePrinter({"PDF File"}, 0);
    const QTemporaryDir folder;
    const struct {
        InstrumentKey Output;
        QString File;
        const char* Told;
    } cases[] = {
        {InstrumentKey::F1, folder.filePath("r.pdf"), "The report was saved as a PDF file."},
        {InstrumentKey::F2, folder.filePath("r.doc"), "The report was saved as a Word document."},
        {InstrumentKey::F1, "/proc/r.pdf", "The file could not be saved."},
        {InstrumentKey::F3, folder.filePath("none.pdf"), ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.File.toStdString());
        QWidget window;
        window.show();
        Operator person(c.Output, c.File);
        PrintReport(&window, [](CPrinter& report) { report.AddText("Something"); });
        EXPECT_EQ(QFile::exists(c.File), QString(c.Told).contains("saved as"));
        EXPECT_EQ(person.Told, c.Told);
    }
}

TEST(PrintReport, KnowsWhetherThePrinterTookIt) {
    const Texts texts;
    SettingsStore store;
    const Provide<SettingsStore> provide(store);
    const CupsStandIn cups({{"lp", "[ $1 = -d ] || exit 1\n"
                                   "case $2 in\n"
                                   "-Office) cat >printed ;;\n"
                                   "Silent) echo $$ >waiting; exec sleep 100 ;;\n"
                                   "*) exit 1 ;;\n"
                                   "esac\n"}});
    const std::pair<QString, const char*> cases[] = {
        {"-Office", ""}, {"Refusing", "The report could not be printed."}, {"Silent", ""}};
    for (const auto& [printer, told] : cases) {
        SCOPED_TRACE(printer.toStdString());
        ChoosePrinter({printer, "PDF File"}, 0);
        QWidget window;
        window.show();
        Operator person(InstrumentKey::F1, {});
        PrintReport(&window, [](CPrinter& report) { report.AddText("Something"); });
        EXPECT_EQ(person.Told, told);
    }
    QFile printed(cups.Folder.filePath("printed")), waiting(cups.Folder.filePath("waiting"));
    ASSERT_TRUE(printed.open(QIODevice::ReadOnly) && waiting.open(QIODevice::ReadOnly));
    EXPECT_TRUE(printed.readAll().startsWith("%PDF"));
    EXPECT_FALSE(QFile::exists("/proc/" + waiting.readAll().trimmed())) << "it may print later";
}
