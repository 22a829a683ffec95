#pragma once

#include "ui/spoken.h"

#include <QStringList>
#include <QWidget>

#include <vector>

/// A framed group of texts beside a scan: a title, and rows that may hold several texts.
class ReadoutPanel : public QWidget, public ISpoken {
    Q_OBJECT
public:
    static constexpr int Width = 186;

    explicit ReadoutPanel(QWidget* parent = nullptr) : QWidget(parent) {}

    void SetTitle(const QString& title);
    void SetRows(std::vector<QStringList> rows);
    const std::vector<QStringList>& Rows() const { return m_rows; }
    QString SpokenName() const override { return m_title; }
    QString SpokenValue() const override;
    /// Whether a row can show this text in its full size.
    static bool Fits(const QString& text);
    /// For the title and this many rows.
    static constexpr int HeightOf(int rows) { return RowHeight * (rows + 1) + 2; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    static constexpr int RowHeight = 20, Padding = 4;

    QString m_title;
    std::vector<QStringList> m_rows;
};
