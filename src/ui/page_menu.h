#pragma once

#include "ui/spoken.h"

#include <QWidget>

class CPulrec;

/// The row of eight tabs that choose which page of parameters a channel shows.
class CMenuControl : public QWidget, public ISpoken {
    Q_OBJECT
public:
    static constexpr int PageCount = 8;

    explicit CMenuControl(QWidget* parent = nullptr);

    void SetChannel(CPulrec* channel) { m_channel = channel; }
    /// Selects the page in the channel and tells it, also when it is selected already.
    void SelectPage(int page);
    int SelectedPage() const { return m_selected; }

    QString SpokenName() const override;
    QString SpokenValue() const override;
    QAccessible::Role SpokenRole() const override { return QAccessible::PageTabList; }

signals:
    void PageSelected(int page);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    QRect PageRect(int page) const;

    CPulrec* m_channel = nullptr;
    int m_selected = 0;
};
