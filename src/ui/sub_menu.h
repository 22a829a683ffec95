#pragma once

#include <QMenu>

/// A list that drops down from the menu bar, or opens beside an entry of another list. Also what a
/// screen opens as a context menu.
class CSubMenu : public QMenu {
    Q_OBJECT
public:
    explicit CSubMenu(QWidget* parent = nullptr);

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;
};
