// Opens any dialog, screen or control of the program by its name, or saves a picture of it.

#include "devtools/gallery/drawn_texts.h"
#include "devtools/gallery/gallery.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <QTextStream>

static QSize ParseSize(const QString& text) {
    const QStringList parts = text.split(u'x');
    return parts.size() == 2 ? QSize(parts[0].toInt(), parts[1].toInt()) : QSize();
}

/// Tells its faults, too.
static bool SavePicture(const GalleryEntry& entry, const QSize& size, const QString& file,
                        bool withTexts) {
    QTextStream out(stdout);
    const QSize screen = entry.ScreenFor(size);
    const std::unique_ptr<QWidget> shown = ShowEntry(entry, screen);
    if (withTexts)
        for (const DrawnText& text : DrawnTextsOf(*shown))
            out << text.Text << '\n';
    for (const QString& fault : FaultsOfLook(*shown))
        out << entry.Name << ": " << fault << '\n';
    return PictureOf(*shown, screen).save(file);
}

static bool SaveAllPictures(const QSize& size, const QDir& folder, bool withTexts) {
    bool saved = folder.mkpath(QStringLiteral("."));
    for (const GalleryEntry& entry : GalleryTable::All())
        saved &= SavePicture(entry, size, folder.filePath(entry.Name + ".png"), withTexts);
    return saved;
}

int main(int argc, char** argv) {
    QCommandLineParser options;
    options.setApplicationDescription(
        QStringLiteral("Opens a dialog, screen or control by its name; lists them without one."));
    options.addHelpOption();
    options.addPositionalArgument(QStringLiteral("name"), QStringLiteral("What to open."));
    options.addOptions({
        {QStringLiteral("picture"),
         QStringLiteral("Save a picture instead, and tell what is cut off or overlaps."),
         QStringLiteral("file.png")},
        {QStringLiteral("pictures"), QStringLiteral("The same of everything that there is."),
         QStringLiteral("folder")},
        {QStringLiteral("texts"), QStringLiteral("List the texts of the picture.")},
        {QStringLiteral("size"), QStringLiteral("Size of the screen."),
         QStringLiteral("width x height"), QStringLiteral("800x600")},
        {QStringLiteral("language"), QStringLiteral("Language of the texts."),
         QStringLiteral("name")},
    });
    options.parse(QStringList(argv, argv + argc));
    const bool opensWindow = !options.positionalArguments().isEmpty() &&
                             !options.isSet(QStringLiteral("picture")) &&
                             !options.isSet(QStringLiteral("help"));
    if (!opensWindow && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen"); // it needs no display
    QApplication application(argc, argv);
    options.process(application);

    QTextStream out(stdout);
    const QSize size = ParseSize(options.value(QStringLiteral("size")));
    const bool withTexts = options.isSet(QStringLiteral("texts"));
    if (options.isSet(QStringLiteral("pictures"))) {
        const GalleryHouse house(options.value(QStringLiteral("language")));
        return SaveAllPictures(size, options.value(QStringLiteral("pictures")), withTexts) ? 0 : 1;
    }
    if (options.positionalArguments().isEmpty()) {
        for (const GalleryEntry& entry : GalleryTable::All())
            out << entry.Name << '\n';
        return 0;
    }
    const QString name = options.positionalArguments().first();
    const GalleryEntry* entry = GalleryTable::Find(name);
    if (!entry || size.isEmpty()) {
        QTextStream(stderr) << (entry ? "No such size" : "Nothing has the name " + name) << '\n';
        return 1;
    }

    const GalleryHouse house(options.value(QStringLiteral("language")));
    if (options.isSet(QStringLiteral("picture")))
        return SavePicture(*entry, size, options.value(QStringLiteral("picture")), withTexts) ? 0
                                                                                              : 1;
    const std::unique_ptr<QWidget> widget(entry->Make());
    if (entry->Size != GalleryEntry::OwnSize)
        widget->resize(entry->ScreenFor(size));
    widget->show();
    return application.exec();
}
