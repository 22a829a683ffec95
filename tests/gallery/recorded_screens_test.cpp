#include "devtools/gallery/gallery.h"
#include "foundation/current.h"
#include "foundation/language.h"
#include "ui/screen.h"
#include "views/scan/readout_panel.h"

#include <QApplication>

#include <gtest/gtest.h>
#include <set>

/// All that its controls and menus say, also the hidden ones.
static std::set<std::string> WordsOf(const QWidget& screen) {
    QStringList words;
    for (const QObject* part : screen.findChildren<QObject*>()) {
        for (const char* property : {"text", "title", "toolTip", "currentText"})
            words << part->property(property).toString();
        if (const auto* panel = dynamic_cast<const ReadoutPanel*>(part))
            for (const QStringList& row : panel->Rows())
                words << row;
    }
    std::set<std::string> result;
    for (const QString& word : words)
        if (!word.contains(u'/')) // a path
            result.insert(word.toStdString());
    return result;
}

TEST(RecordedScreens, FollowAChangeOfLanguage) {
    const GalleryHouse house;
    CLDBReader& texts = *Provide<CLDBReader>::Current();
    for (const char* name : {"bscan-post-processing", "tofd-post-processing-large",
                             "cscan-post-processing", "strips", "strips-fdb", "strips-fft"}) {
        SCOPED_TRACE(name);
        const auto open = [name] {
            std::unique_ptr<QWidget> screen(GalleryTable::Find(QLatin1String(name))->Make());
            screen->show();
            return screen;
        };
        texts.SelectLanguage({});
        const auto changed = open();
        ASSERT_TRUE(texts.SelectLanguage(QStringLiteral("Deutsch")));
        QEvent change(QEvent::LanguageChange);
        QApplication::sendEvent(changed.get(), &change);
        dynamic_cast<IScreen&>(*changed).OnLanguageChanged();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

        const std::set<std::string> german = WordsOf(*open());
        for (const std::string& word : WordsOf(*changed))
            EXPECT_TRUE(german.contains(word)) << word;
    }
}
