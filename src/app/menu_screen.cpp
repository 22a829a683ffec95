#include "app/menu_screen.h"

#include "foundation/language.h"
#include "link/instrument_connection.h"
#include "ui/buttons.h"
#include "ui/message_box.h"
#include "ui/product_caption.h"
#include "ui/screen_tools.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QLabel>
#include <QScreen>

static constexpr int MenuLineHeight = 25;

void TellNotConnected(QWidget* owner) {
    ModalMessageBox(owner, LangText(Text::InstrumentNotConnected)
                               .arg(LangText(Text::MainMenu), LangText(Text::Operate)));
}

MenuAction LeaveWith(int result) {
    return [result](CMenuScreen& menu) { LeaveScreen(&menu, result); };
}

std::vector<QRect> LayoutButtons(const QSize& area, int count) {
    constexpr int margin = 16, leastGap = 5;
    int height = 68, gap = margin;
    int top = (area.height() - count * (gap + height) - gap) / 2;
    if (top < leastGap) {
        gap = (area.height() - count * height) / (count + 1);
        if (gap < leastGap) {
            gap = leastGap;
            height = (area.height() - gap * (count + 1)) / count;
        }
        top = gap;
    }
    const int width = area.width() < 350 ? area.width() - 2 * margin : 350;
    std::vector<QRect> places;
    for (int i = 0; i < count; ++i)
        places.emplace_back((area.width() - width) / 2, top + i * (height + gap), width, height);
    return places;
}

CMenuScreen::CMenuScreen(MenuTable table) : CBaseDialog({}), m_table(std::move(table)) {
    std::erase_if(m_table.Entries,
                  [](const MenuChoice& entry) { return entry.Shown && !entry.Shown(); });
    for (int number = 1; number <= ButtonCount(); ++number) {
        auto* button = new CLargeButton(Client());
        button->SetBadge(number);
        AddControl(button, ButtonIds + number);
    }
    for (const int id : {HeadingId, FootingId}) {
        auto* line = new QLabel(Client());
        line->setAlignment(Qt::AlignCenter);
        AddControl(line, id);
    }
    // On a desktop the windows of files, and other programs, stay within reach.
    setWindowFlags(Qt::Window);
    SetGrowth(Growth::WithWindow);
    setMinimumSize(400, 400);
}

void CMenuScreen::OnInitDialog() {
    setGeometry(screen()->availableGeometry()); // without a window manager it stays so
    FillDisplay(*this);
    TakeKeys();
    if (m_table.OnOpen)
        m_table.OnOpen();
    if (CInstrumentConnection* connection = InstrumentConnection()) {
        connect(connection, &CInstrumentConnection::Connected, this, &CMenuScreen::Refresh);
        connect(connection, &CInstrumentConnection::ConnectionLost, this, &CMenuScreen::Refresh);
    }
    Refresh();
}

void CMenuScreen::Refresh() {
    setWindowTitle(MakeProductCaption(QStringLiteral("– ") + LangText(m_table.Caption)));
    int id = ButtonIds;
    for (const MenuChoice& entry : m_table.Entries) {
        SetText(++id, LangText(entry.Label));
        const bool isOffered = !entry.Enabled || entry.Enabled();
        EnableControl(id, m_waiting ? entry.Label == Text::Back : isOffered);
    }
    SetText(HeadingId, m_table.Heading ? m_table.Heading() : QString());
    SetText(FootingId, m_table.Footing ? m_table.Footing() : QString());
    for (const int line : {HeadingId, FootingId})
        SetZoomedFont(*FindControl(line), UiFont(11, QFont::Normal));
}

int CMenuScreen::HeadHeight() const {
    return m_table.Heading ? MenuLineHeight : 0;
}

void CMenuScreen::OnSize(const QSize& size) {
    const int head = HeadHeight(), foot = m_table.Footing ? MenuLineHeight : 0;
    int id = ButtonIds;
    const std::vector<QRect> places = LayoutButtons(size - QSize(0, head + foot), ButtonCount());
    for (const QRect& place : places)
        PlaceControl(++id, place.translated(0, head));
    PlaceHead({places.front().topLeft(), QSize(places.front().width(), head)});
    const QRect last = places.back().translated(0, head);
    PlaceControl(FootingId, {last.left(), last.bottom() + 3, last.width(), foot});
}

void CMenuScreen::OnCommand(int id) {
    if (id > ButtonIds)
        Press(id - ButtonIds);
    else if (id == IDCANCEL)
        OnCancel();
}

void CMenuScreen::OnKey(InstrumentKey key) {
    m_lastKeys.push_back(key);
    if (m_lastKeys.size() > m_table.ServiceKeys.size())
        m_lastKeys.pop_front();
    if (m_table.Service && m_lastKeys == m_table.ServiceKeys && !m_waiting)
        m_table.Service(*this);
    else if (key == InstrumentKey::Escape)
        OnCancel();
    else
        Press(int(key));
}

void CMenuScreen::Press(int number) {
    if (number < 1 || number > ButtonCount() || !FindControl(ButtonIds + number)->isEnabled())
        return;
    if (m_waiting)
        OnCancel();
    else
        m_table.Entries[size_t(number - 1)].Action(*this);
}

void CMenuScreen::SetWaiting(bool waiting) {
    const FocusGuard focus(*this);
    m_waiting = waiting;
    setCursor(waiting ? Qt::BusyCursor : Qt::ArrowCursor);
    Refresh();
}

void CMenuScreen::Calibrate(CalibrationKind kind, CalibrationFile file, std::function<void()> ready,
                            bool forAnyFile) {
    SetWaiting(true);
    const auto done = [=, this](CalibrationAnswer answer) {
        SetWaiting(false);
        if (answer == CalibrationAnswer::Ready)
            ready();
        else if (answer == CalibrationAnswer::NoLink)
            TellNotConnected(this);
        else if (answer != CalibrationAnswer::LinkLost)
            ModalMessageBox(this, LangText(Text::InstrumentNotReady));
    };
    m_exchange.Start(kind, file, done, {.ReadyForAny = forAnyFile});
}

void CMenuScreen::OnCancel() {
    if (m_waiting) {
        m_exchange.Cancel();
        return SetWaiting(false);
    }
    const auto back = std::ranges::find(m_table.Entries, Text::Back, &MenuChoice::Label);
    (back == m_table.Entries.end() ? m_table.Entries.back() : *back).Action(*this);
}
