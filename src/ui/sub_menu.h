#pragma once

#include <QMenu>

/// A list that drops down from the menu bar, or opens beside an entry of another list.
class CSubMenu : public QMenu {
    Q_OBJECT
public:
    explicit CSubMenu(QWidget* parent = nullptr);

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;
};
