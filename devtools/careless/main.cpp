// pelvista-careless FOLDER SEED STEPS [scanning]: the real program, unseen and kept in that folder,
// in the hands of a careless operator. Ends with 0 when it has survived him.

#include "app/application.h"
#include "devtools/careless/careless_operator.h"
#include "devtools/careless/fence.h"
#include "link/instrument_search.h"
#include "platform/paths.h"

#include <QApplication>
#include <QProcess>

#include <cstdio>

/// The screen that nobody sees says what it can't do, over and over.
static void PrintUnlessAboutTheScreen(QtMsgType, const QMessageLogContext&, const QString& text) {
    if (!text.startsWith(QLatin1String("This plugin does not support")))
        std::fprintf(stderr, "%s\n", qUtf8Printable(text));
}

int main(int argc, char** argv) {
    constexpr int NoFence = 77;
    if (argc != 4 && argc != 5)
        return std::puts("pelvista-careless EMPTY-FOLDER SEED STEPS [scanning]"), 2;
    if (!FenceIn(QFileInfo(QFile::decodeName(argv[1])).absoluteFilePath()))
        return std::puts("The operator cannot be kept inside that folder"), NoFence;
    qInstallMessageHandler(PrintUnlessAboutTheScreen);
    QApplication::setApplicationName(QStringLiteral("Pelvista"));
    const QApplication application(argc, argv);
    if (QProcess::execute(Paths::Program() + "/pelvista-samples", {Paths::ResultsRoot()}) != 0)
        return 2;
    SearchRange onlyHisOwn{{OwnAddress()}};
    const Provide<SearchRange> provide(onlyHisOwn);

    CarelessOperator hands(uint32_t(std::atol(argv[2])), std::atoi(argv[3]),
                           argc == 5 ? CarelessOperator::Work::Scanning
                                     : CarelessOperator::Work::Anywhere);
    while (!hands.IsDone()) { // he leaves the program now and then, and starts it again
        if (const int result = CApplication().Run())
            return result;
        hands.OnProgramEnded();
    }
    hands.PrintVisits();
    return 0;
}
