#pragma once

#include "ui/spoken.h"

#include <QWidget>

#include <array>

class CPulrec;

/// Whether gates A and B give their alarm.
using GateAlarms = std::array<bool, 2>;

/// The measurement that the operator chose, as large as there is room, and the gates' alarm lamps.
class MeasurePanel : public QWidget, public ISpoken {
    Q_OBJECT
public:
    explicit MeasurePanel(QWidget* parent = nullptr) : QWidget(parent) {}

    /// Of the channel's current A-scan.
    void Show(const CPulrec& channel, const GateAlarms& alarms);

    const QString& Title() const { return m_title; }
    const QString& Value() const { return m_value; }
    const GateAlarms& Lamps() const { return m_lamps; }
    QString SpokenName() const override { return m_title; }
    QString SpokenValue() const override { return m_value; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QRect DrawBox(QPainter& painter, const QRect& box, const QString& title) const;

    QString m_title, m_value;
    GateAlarms m_lamps{};
};
