// The target for libFuzzer; scripts/fuzz runs it. It is fenced into the folder that it is started
// in. Its inputs are ordinary files of the kind that FUZZ_KIND names, so whatever it finds can be
// opened with Pelvista itself. Without a kind it writes the files to begin with.

#include "devtools/careless/fence.h"
#include "devtools/fuzz/damage.h"
#include "devtools/fuzz/file_kinds.h"
#include "devtools/fuzz/small_files.h"
#include "foundation/current.h"
#include "foundation/language.h"
#include "platform/paths.h"
#include "platform/settings_store.h"
#include "ui/key_target.h"
#include "ui/theme.h"

#include <QApplication>
#include <QDir>

#include <unistd.h>

#pragma push_macro("emit")
#undef emit
#include <oneapi/tbb/global_control.h>
#pragma pop_macro("emit")

extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t most);

namespace {

/// Drawing and reporting take a hundred times as long as reading. So damage that a reader accepts
/// is heaped up in one file, and that is shown now and then.
constexpr int OneShownIn = 24;
constexpr int NotForTheCorpus = -1;

QString inputPath;
QByteArray lastOpened;
long tried = 0;

/// What lasts from one input to the next.
struct Program {
    Program(int& argc, char** argv) : Application(argc, argv) {
        Texts.Load(Paths::DeliveredFile("Pelvista.klg"));
        ApplyThemeToApplication();
    }
    QApplication Application;
    tbb::global_control OneCore{tbb::global_control::max_allowed_parallelism, 1};
    SettingsStore Store;
    Provide<SettingsStore> ProvideStore{Store};
    CLDBReader Texts;
    Provide<CLDBReader> ProvideTexts{Texts};
    KeyRouter Keys{&Application};
};

void Scramble(QByteArray& bytes) {
    const qsizetype size = bytes.size();
    bytes.append(size / 8 + 64, 0);
    bytes.truncate(qsizetype(LLVMFuzzerMutate(reinterpret_cast<uint8_t*>(bytes.data()),
                                              size_t(size), size_t(bytes.size()))));
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv) {
    if (!FenceIn(QDir::currentPath()))
        qFatal("The fuzzer cannot be kept inside this folder");
    qInstallMessageHandler([](QtMsgType type, const QMessageLogContext&, const QString& text) {
        if (type == QtFatalMsg)
            std::fprintf(stderr, "%s\n", qUtf8Printable(text));
    });
    static const Program* program = new Program(*argc, *argv); // libFuzzer ends without unwinding
    Q_UNUSED(program);
    inputPath = QDir().absoluteFilePath("input." + qEnvironmentVariable("FUZZ_KIND"));
    if (!FuzzedKindOf(inputPath)) {
        for (const FuzzedKind& kind : FuzzedKinds())
            WriteSmallFiles(QDir::current(), kind.Name);
        std::_Exit(0);
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    QFile file(inputPath);
    if (!file.open(QIODevice::WriteOnly))
        qFatal("The input cannot be written");
    file.write(reinterpret_cast<const char*>(data), qint64(size));
    file.close();
    ++tried;
    const bool shown = qHashBits(data, size, 1) % OneShownIn == 0;
    if (!IsRead(TryFile(inputPath, shown ? Inspector::TriesThings : Inspector::Absent)))
        return NotForTheCorpus;
    lastOpened = {reinterpret_cast<const char*>(data), qsizetype(size)};
    std::fputs(shown ? "stat::shown\n" : "stat::opened\n", stderr); // a crash prints no sums
    return 0;
}

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t most, unsigned seed) {
    const FuzzedKind& kind = *FuzzedKindOf(inputPath);
    Dice dice(seed);
    if (dice() % (4 * OneShownIn) == 0 || lastOpened.isEmpty())
        lastOpened = {reinterpret_cast<char*>(data), qsizetype(size)};
    FilePart file = FilePart::Of(kind.Unseal(lastOpened));
    for (auto changes = 1 + dice() % 2; changes > 0; --changes)
        Damage(file, dice, Scramble);
    const QByteArray damaged = kind.Seal(file.Joined());
    if (dice() % 50 == 0 || damaged.isEmpty() || size_t(damaged.size()) > most)
        return LLVMFuzzerMutate(data, size, most);
    std::ranges::copy(damaged, data);
    return size_t(damaged.size());
}

/// Undefined behaviour is told once for each place, and the run goes on: keeps the input.
extern "C" void __ubsan_on_report() {
    const QString kept = QString::asprintf("found/undefined-%d-%ld", getpid(), tried);
    QFile::copy(inputPath, kept);
    std::fprintf(stderr, "Test unit written to %s\n", qPrintable(kept));
}
