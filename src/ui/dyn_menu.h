#pragma once

#include <QFont>
#include <QStringList>
#include <QWidget>

/// A strip of touch buttons of which exactly one is selected. Screens change between views or
/// channels with it. Once reached with Tab, the left and right arrow select as well.
class CDynMenu : public QWidget {
    Q_OBJECT
public:
    explicit CDynMenu(QWidget* parent = nullptr);

    /// The selection stays where it is.
    void SetItems(const QStringList& texts);
    void SetSelected(int item); ///< without a signal
    int Selected() const { return m_selected; }
    void SetFontSize(int pixels); ///< 0 follows the height of the strip

signals:
    /// The operator selected another item.
    void SelChanged(int item);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void Choose(int item);
    QRect ItemRect(int item) const;

    QStringList m_texts;
    int m_selected = 0;
    int m_fontSize = 0;
    bool m_keyboardFocus = false; ///< else the arrows belong to the screen
};
