#include "foundation/current.h"
#include "foundation/registry.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFile>
#include <QLineEdit>
#include <QMenu>
#include <QRadioButton>
#include <QScopeGuard>
#include <QSlider>
#include <QStyle>
#include <QStyleOption>
#include <QTemporaryDir>
#include <QTest>

#include <gtest/gtest.h>

namespace {

void Append(QByteArray& bytes, auto value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof(value));
}

/// A file in which every colour is red, with or without the header that names its version.
QByteArray RedTheme(bool withHeader) {
    QByteArray body;
    if (withHeader) {
        for (const std::u16string_view text : {u"XVER", u"thco"}) {
            Append(body, uint32_t(5));
            Append(body, ~uint32_t(5));
            for (const char16_t letter : text)
                Append(body, letter);
            Append(body, u'\0');
        }
        Append(body, int16_t(1));
    }
    for (int i = 0; i < 71; ++i)
        Append(body, uint32_t(0x0000FF));
    QByteArray file;
    Append(file, int64_t(body.size()));
    Append(file, ~int64_t(body.size()));
    return file + body;
}

} // namespace

TEST(Theme, RemembersTheFileAndForgetsOneThatIsNoTheme) {
    SettingsStore settings;
    const Provide<SettingsStore> provide(settings);
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("red"));
    const auto write = [&](const QByteArray& content) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    };
    for (const bool withHeader : {false, true}) {
        write(RedTheme(withHeader));
        ASSERT_TRUE(CTheme().LoadThemeFile(path));
        CTheme next;
        next.Init();
        EXPECT_EQ(next.Color(ThemeText), QColor(255, 0, 0));
    }

    const QByteArray good = RedTheme(true);
    for (const QByteArray& bad : {good.left(300), good + "more", QByteArray(338, 'x')}) {
        write(bad);
        CTheme theme;
        EXPECT_FALSE(theme.LoadThemeFile(path));
        EXPECT_EQ(theme.Color(ThemeText), QColor(0, 0, 128));
    }
    QString remembered = QStringLiteral("x");
    CRegistry(QStringLiteral("KAVORN\\PELVISTA\\Theme Color"))
        .ReadString(QStringLiteral("FolderPath"), remembered);
    EXPECT_EQ(remembered, QString());
}

/// Until the end of the test.
static auto WithTheme() {
    auto restore = qScopeGuard([style = QApplication::style()->name(),
                                palette = QApplication::palette(), font = QApplication::font()] {
        QApplication::setStyle(style);
        QApplication::setPalette(palette);
        QApplication::setFont(font);
    });
    ApplyThemeToApplication();
    return restore;
}

TEST(Theme, AGrownSliderReachesItsEnd) {
    const auto theme = WithTheme();
    QWidget area;
    struct : QSlider {
        using QSlider::initStyleOption, QSlider::QSlider;
    } slider{Qt::Horizontal, &area};
    slider.resize(200, 30);
    slider.setValue(slider.maximum());
    for (const double zoom : {1.0, 2.0}) {
        ZoomControls(area, zoom);
        QStyleOptionSlider option;
        slider.initStyleOption(&option);
        const QRect handle = slider.style()->subControlRect(QStyle::CC_Slider, &option,
                                                            QStyle::SC_SliderHandle, &slider);
        EXPECT_EQ(handle.right(), slider.rect().right()) << zoom;
    }
}

TEST(Theme, ABoxTakesATapBesideItsText) {
    const auto theme = WithTheme();
    QCheckBox box(QStringLiteral("On"));
    QRadioButton choice(QStringLiteral("On"));
    for (QAbstractButton* button : std::initializer_list<QAbstractButton*>{&box, &choice}) {
        button->resize(300, 40);
        QTest::mouseClick(button, Qt::LeftButton, {}, {280, 3});
        EXPECT_TRUE(button->isChecked());
    }
}

TEST(Theme, MenusAndListsThatPopUpGrowWithTheirControl) {
    const auto theme = WithTheme();
    QWidget area;
    QLineEdit edit(&area);
    QComboBox box(&area);
    box.addItem(QStringLiteral("On"));
    const auto entry = [&] {
        const std::unique_ptr<QMenu> menu(edit.createStandardContextMenu());
        menu->popup({});
        const QSize size = menu->actionGeometry(menu->actions().front()).size();
        return std::array{size.width(), size.height(), box.view()->sizeHintForRow(0)};
    };
    ZoomControls(area, 1);
    const auto designed = entry();
    ZoomControls(area, 2);
    const auto grown = entry();
    for (size_t i = 0; i < designed.size(); ++i)
        EXPECT_NEAR(grown[i], 2 * designed[i], 2) << i;
}
