#pragma once

#include "link/calibration_exchange.h"
#include "ui/base_dialog.h"
#include "ui/screen.h"

#include <deque>
#include <functional>

class CMenuScreen;
enum class Text : int;
using MenuAction = std::function<void(CMenuScreen& menu)>;

/// One button of a menu. Those that are shown are numbered from 1, and key n presses number n.
struct MenuChoice {
    Text Label;
    MenuAction Action;
    std::function<bool()> Shown = {};   ///< always, where there is no condition
    std::function<bool()> Enabled = {}; ///< the same
};

struct MenuTable {
    Text Caption;
    /// Esc presses the one that is called Back, or else the last.
    std::vector<MenuChoice> Entries;
    /// Lines of text above and below the buttons.
    std::function<QString()> Heading = {}, Footing = {};
    std::function<void()> OnOpen = {};
    /// What has no button: these keys, one after the other, start the service.
    std::deque<InstrumentKey> ServiceKeys = {};
    MenuAction Service = {};
};

/// Names the way to a new connection.
void TellNotConnected(QWidget* owner);

/// The action that leaves the menu with this result.
MenuAction LeaveWith(int result);

/// Where `count` buttons lie in this area: in its middle, closer together and then lower where it
/// is too small for them.
std::vector<QRect> LayoutButtons(const QSize& area, int count);

/// A screen of large buttons, made from a table.
class CMenuScreen : public CBaseDialog, public IScreen {
    Q_OBJECT
public:
    /// The id of a button is this plus its number.
    static constexpr int ButtonIds = 1000;
    static constexpr int HeadingId = 1186, FootingId = 1189;

    explicit CMenuScreen(MenuTable table);

    /// Sends the calibration and takes nothing but Back and Esc until the instrument is ready for
    /// it; then comes `ready`. Otherwise the operator is told, and the menu is free again.
    void Calibrate(CalibrationKind kind, CalibrationFile file, std::function<void()> ready,
                   bool forAnyFile = false);

    void OnLanguageChanged() override { Refresh(); }

protected:
    /// Shows what the table says now.
    void Refresh();
    /// How much room a subclass needs above the buttons, and what it puts there.
    virtual int HeadHeight() const;
    virtual void PlaceHead(const QRect& head) { PlaceControl(HeadingId, head); }

    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override;

private:
    int ButtonCount() const { return int(m_table.Entries.size()); }
    void Press(int number);
    void SetWaiting(bool waiting);

    MenuTable m_table; ///< without the entries that are not shown
    std::deque<InstrumentKey> m_lastKeys;
    bool m_waiting = false;
    CalibrationExchange m_exchange;
};
