#include "devtools/gallery/gallery.h"

#include "foundation/current.h"
#include "foundation/language.h"
#include "platform/paths.h"
#include "platform/settings_store.h"
#include "ui/base_dialog.h"
#include "ui/key_target.h"
#include "ui/screen.h"
#include "ui/spoken.h"
#include "ui/theme.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPainter>

static std::vector<GalleryEntry>& Entries() {
    static std::vector<GalleryEntry> entries;
    return entries;
}

GalleryTable::GalleryTable(std::initializer_list<GalleryEntry> entries) {
    std::vector<GalleryEntry>& all = Entries();
    all.insert(all.end(), entries);
    std::ranges::sort(all, {}, &GalleryEntry::Name);
}

const std::vector<GalleryEntry>& GalleryTable::All() {
    return Entries();
}

const GalleryEntry* GalleryTable::Find(const QString& name) {
    const auto found = std::ranges::find(Entries(), name, &GalleryEntry::Name);
    return found == Entries().end() ? nullptr : &*found;
}

struct GalleryHouse::Private {
    SettingsStore settings;
    Provide<SettingsStore> provideSettings{settings};
    CLDBReader texts;
    Provide<CLDBReader> provideTexts{texts};
    CTheme theme;
    Provide<CTheme> provideTheme{theme};
    KeyRouter keys{qApp};
};

GalleryHouse::GalleryHouse(const QString& language) : d(std::make_unique<Private>()) {
    d->texts.Load(Paths::DeliveredFile(QStringLiteral("Pelvista.klg")));
    d->texts.SelectLanguage(language);
    ApplyThemeToApplication();
    LetControlsSpeak();
}

GalleryHouse::~GalleryHouse() = default;

std::unique_ptr<QWidget> ShowEntry(const GalleryEntry& entry, const QSize& screen) {
    std::unique_ptr<QWidget> widget(entry.Make());
    if (auto* dialog = qobject_cast<CBaseDialog*>(widget.get()))
        dialog->GrowFor(screen);
    if (entry.Size != GalleryEntry::OwnSize)
        widget->resize(screen);
    widget->show();
    // Screens fill it, as when they are maximised. The desktop is not the one that was asked for.
    if (widget->isMaximized() || dynamic_cast<IScreen*>(widget.get())) {
        widget->showNormal();
        QApplication::processEvents(); // brings back its former size
        widget->resize(screen);
    }
    widget->activateWindow();
    // Time for what screens do just after they have opened.
    QElapsedTimer timer;
    for (timer.start(); timer.elapsed() < 100;)
        QApplication::processEvents(QEventLoop::AllEvents, 10);
    return widget;
}

QPixmap PictureOf(QWidget& widget, const QSize& screen) {
    const QPixmap shown = widget.grab();
    const double scale = shown.devicePixelRatio();
    QPixmap picture(screen * scale);
    picture.setDevicePixelRatio(scale);
    picture.fill(QColor(96, 104, 116));
    QRectF place(QPointF(), shown.deviceIndependentSize());
    place.moveCenter(QRectF(QPointF(), screen).center());
    QPainter(&picture).drawPixmap(place.topLeft().toPoint(), shown);
    return picture;
}
