#include "app/theme_choice.h"

#include "foundation/current.h"
#include "foundation/language.h"
#include "ui/file_dialog.h"
#include "ui/message_box.h"
#include "ui/theme.h"

#include <QApplication>

static void ShowThemeEverywhere() {
    ApplyThemeToApplication();
    for (QWidget* widget : QApplication::allWidgets())
        widget->update();
}

void ChooseThemeFile(QWidget* owner) {
    const auto path = ShowOpenFileDialog(owner, {.Folder = CTheme::Folder(),
                                                 .Kinds = {{LangText(Text::AllFiles), {}}},
                                                 .Title = LangText(Text::ChooseThemeFile)});
    if (!path)
        return;
    CTheme& theme = *Provide<CTheme>::Current();
    const QString before = theme.Path();
    if (theme.LoadThemeFile(*path))
        return ShowThemeEverywhere();
    theme.LoadThemeFile(before);
    TellFailure(owner, LangText(Text::NoThemeFile), *path, QString());
}

void UseBuiltInColors() {
    Provide<CTheme>::Current()->LoadThemeFile({});
    ShowThemeEverywhere();
}
