#include "ui/screen.h"

#include "foundation/current.h"

#include <QDialog>

void LeaveScreen(QWidget* widget, int result) {
    QWidget* window = widget->window();
    const auto* screen = dynamic_cast<const IScreen*>(window);
    INavigator* navigator = Provide<INavigator>::Current();
    const int code = screen ? screen->Setup().Code : 0;
    if (code != 0 && navigator)
        navigator->Navigate(window, code, result);
    else if (auto* dialog = qobject_cast<QDialog*>(window))
        dialog->done(result); // no question of closing any more: the screen has decided
    else
        window->close();
}
