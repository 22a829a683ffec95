#include "devtools/gallery/gallery.h"
#include "ui/pictures.h"

#include <QFile>
#include <QSvgRenderer>

#include <gtest/gtest.h>

/// Opens every dialog, screen and control of the program on the smallest and on a large screen.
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
        }
    }
}

TEST(Gallery, EveryPictureNumberHasItsDrawing) {
    const GalleryHouse house;
    PictureIcon(0);
    QFile table(QStringLiteral(":/icons/pictures.tsv"));
    ASSERT_TRUE(table.open(QIODevice::ReadOnly));
    for (const QByteArray& line : table.readAll().split('\n')) {
        const QList<QByteArray> fields = line.split('\t');
        if (fields.size() < 3)
            continue;
        const QString drawing = QStringLiteral(":/icons/%1.svg").arg(QString::fromUtf8(fields[2]));
        EXPECT_TRUE(QSvgRenderer(drawing).isValid()) << line.constData();
    }
}
