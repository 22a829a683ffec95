#pragma once

#include <QMenuBar>

#include <memory>
#include <vector>

enum class Text : int;

/// One line of a menu, as a screen writes it down: {} is a separator.
struct MenuEntry {
    Text TextId = {}; ///< none where the screen sets one of its own
    /// The command that the entry gives. One that opens a sub-menu gives none, but may have an id
    /// by which the screen changes it.
    int Id = 0;
    std::vector<MenuEntry> Items = {};
};

/// The menu of a view: a touch-friendly bar in the theme's colours. A screen describes the menu
/// once and then speaks of its entries by id.
class CMyMenuBar : public QMenuBar {
    Q_OBJECT
public:
    explicit CMyMenuBar(QWidget* parent = nullptr);

    void SetMenu(const std::vector<MenuEntry>& entries);
    /// Along the top of its parent. Its letters grow a little with a large window.
    void PlaceOnTop();

    /// These pass over an id that the menu doesn't have. Hidden entries take no space. An empty
    /// text changes nothing; a text that was set here is set again by the screen when the language
    /// changes.
    void SetItemText(int id, const QString& text);
    void ShowItem(int id, bool on);
    void EnableItem(int id, bool on);
    void CheckItem(int id, bool on);
    bool IsItemChecked(int id) const;

signals:
    /// An entry was chosen. What is checked is for the screen to say.
    void Command(int id);

protected:
    void changeEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void AddEntries(QWidget* menu, const std::vector<MenuEntry>& entries);
    void GiveKeysBack();
    void UpdateFont();
    QAction* Find(int id) const;

    int m_commandsRunning = 0;
    std::vector<std::unique_ptr<QObject>> m_replaced; ///< lists and entries of earlier menus
};
