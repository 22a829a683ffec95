#pragma once

#include <QWidget>

/// The name of the pulser/receiver module, where no second A-scan is shown.
class ModuleLabel : public QWidget {
protected:
    void paintEvent(QPaintEvent* event) override;
};
