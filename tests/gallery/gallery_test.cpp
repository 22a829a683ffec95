#include "devtools/gallery/drawn_texts.h"
#include "devtools/gallery/gallery.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/unsaved_work.h"

#include <QLabel>
#include <QSvgRenderer>

#include <gtest/gtest.h>

/// Opens every dialog, screen and control of the program on the smallest and on a large screen, in
/// the language with the longer words. Nothing is cut off or lies on something else.
TEST(Gallery, EverythingOpens) {
    const GalleryHouse house(QStringLiteral("Deutsch"));
    ASSERT_GT(GalleryTable::All().size(), 5u);
    for (const QSize screen : {QSize(800, 600), QSize(1920, 1080)}) {
        for (const GalleryEntry& entry : GalleryTable::All()) {
            SCOPED_TRACE(qPrintable(entry.Name));
            const std::unique_ptr<QWidget> shown = ShowEntry(entry, screen);
            const QImage picture = PictureOf(*shown, screen).toImage();
            ASSERT_EQ(picture.size(), screen);
            const QRgb backdrop = picture.pixel(0, 0);
            QRgb middle = backdrop;
            for (int x = 0; x < screen.width() && middle == backdrop; ++x)
                middle = picture.pixel(x, screen.height() / 2);
            EXPECT_NE(middle, backdrop) << "nothing was drawn";
            EXPECT_EQ(FaultsOfLook(*shown).join(u'\n').toStdString(), "");
        }
    }
}

TEST(Gallery, LiveScreensHaveAScan) {
    const GalleryHouse house;
    for (const char* name : {"bscan-live", "tofd-live", "strips-live", "strips-live-vertical",
                             "fdb-live", "multi-ascan-live", "multi-ascan-live-vertical"})
        EXPECT_TRUE(
            HasUnsavedWork(ShowEntry(*GalleryTable::Find(QLatin1String(name)), {800, 600}).get()))
            << name;
}

TEST(Gallery, FindsWhatIsCutOffOrOverlaps) {
    const GalleryHouse house;
    const struct {
        QRect Label, Button;
        const char* Fault;
    } cases[] = {
        {{0, 0, 150, 20}, {0, 50, 150, 30}, ""},
        {{0, 0, 40, 20}, {0, 50, 150, 30}, "\"Wall thickness\" is cut off"},
        {{0, 0, 150, 5}, {0, 50, 150, 30}, "\"Wall thickness\" is cut off"},
        {{0, 0, 150, 20}, {0, 50, 30, 30}, "\"Calibrate again\" is cut off"},
        {{0, 0, 150, 20}, {60, 50, 150, 30}, "at 60,50 is cut off"},
        {{0, 55, 150, 20}, {0, 50, 150, 30}, "\"Calibrate again\" runs into \"Wall thickness\""},
    };
    for (const auto& [labelPlace, buttonPlace, fault] : cases) {
        QWidget window;
        window.resize(200, 100);
        (new QLabel(QStringLiteral("Wall thickness"), &window))->setGeometry(labelPlace);
        (new CSmallButton(QStringLiteral("Calibrate again"), &window))->setGeometry(buttonPlace);
        window.show();
        const QString faults = FaultsOfLook(window).join(u'\n');
        EXPECT_TRUE(*fault ? faults.contains(QLatin1String(fault)) : faults.isEmpty())
            << fault << " / " << qPrintable(faults);
    }
}

TEST(Gallery, EveryDrawingCanBeRead) {
    const GalleryHouse house;
    PictureIcon(PictureId::Back);
    for (const char* name : std::span(DrawingNames).subspan(1))
        EXPECT_TRUE(
            QSvgRenderer(QStringLiteral(":/icons/%1.svg").arg(QLatin1String(name))).isValid())
            << name;
}
