#pragma once

#include <QWidget>

/// The plain background of the menus, over the whole display, behind a screen that doesn't fill it.
/// It comes and goes with that.
class Backdrop : public QWidget {
public:
    explicit Backdrop(QWidget& screen);

protected:
    bool eventFilter(QObject* screen, QEvent* event) override;

private:
    QWidget& m_screen;
};
