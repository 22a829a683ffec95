#include "devtools/careless/careless_operator.h"

#include "app/screens.h"
#include "platform/paths.h"
#include "ui/modal.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDirIterator>
#include <QLabel>
#include <QTimer>
#include <QWindow>

#include <csignal>
#include <cstdio>

using namespace std::chrono_literals;

static constexpr char StepsHere[] = "carelessSteps"; ///< a property of each window

CarelessOperator::CarelessOperator(uint32_t seed, int steps, Work work)
    : m_random(seed), m_stepsLeft(steps),
      m_work(work), m_hardware{.Generation =
                                   int16_t(work == Work::Scanning && seed % 2 == 0 ? 1 : 2),
                               .ChannelCount = 2},
      m_goal(seed / 2), m_stepsPerScreen(std::clamp(steps / int(LiveScreens().size()), 1, 80)) {
    m_instrument.emplace(m_hardware);
    QTimer::singleShot(0ms, [this] { Tick(); });
}

void CarelessOperator::Say(const QString& what) const {
    std::printf("%5d %s\n", m_stepsLeft, qUtf8Printable(what));
    std::fflush(stdout); // the next move may be the last
}

void CarelessOperator::Fail(const QString& trouble) const {
    Say("FAILED: " + trouble);
    std::_Exit(1);
}

void CarelessOperator::PrintVisits() const {
    for (const auto& [window, steps] : m_visits.asKeyValueRange())
        std::printf("visited %-28s %d\n", qUtf8Printable(window), steps);
}

// --- The course

/// In steps: the longer, the more there is to try.
static int StayIn(const QWidget* window) {
    const auto things = int(window->findChildren<QAbstractButton*>().size() +
                            window->findChildren<QAction*>().size());
    return std::min(window->isModal() ? things / 8 : things * things / 12, 250);
}

void CarelessOperator::Tick() {
    // Before the move, which may begin a dialog and not return. The pause between two steps is
    // now shorter, now longer than the navigation takes.
    const auto pause = m_hands.IsIdle() ? 4ms : 0ms;
    QTimer::singleShot(pause, [this] { Tick(); });
    m_unsaved.SeeQuestions();
    if (!m_hands.IsIdle())
        m_hands.Move();
    else if (!m_pause.hasExpired() || MustWait())
        return;
    else if (const QString loss = m_endedBySignal ? QString() : m_unsaved.FindLoss();
             !loss.isEmpty())
        Fail(loss);
    else if (m_errand)
        RunErrand();
    else
        Step();
}

bool CarelessOperator::MustWait() {
    if (!IsAtWork())
        m_longestWork.setRemainingTime(60s);
    const QString trouble = m_stepsLeft < 0 ? QStringLiteral("The program does not end")
                            : m_longestWork.hasExpired() ? QStringLiteral("The work does not end")
                                                         : Trouble();
    if (trouble.isEmpty()) {
        m_patience.reset();
        return IsAtWork() &&
               std::rand() % 40 != 0; // not with the seeded choices: it takes its time
    }
    if (!m_patience)
        m_patience.emplace(30s);
    if (m_patience->hasExpired())
        Fail(trouble);
    return true;
}

void CarelessOperator::Step() {
    if (m_stepsLeft-- == 0)
        return EndBySignal();
    const int scanning = m_work == Work::Scanning;
    if (scanning && BeginsErrand())
        return;
    using Self = CarelessOperator;
    const struct {
        int Weight;
        std::function<void(Self&, QWidget*)> Do;
    } habits[] = {
        {90, [](Self& self, QWidget* window) { self.Press(window, true); }},
        {30, [](Self& self, QWidget* window) { self.Press(window, false); }},
        {16, &Self::Overshoot},
        {8, &Self::Scroll},
        {36, &Self::HitKey},
        {8, &Self::Type},
        {7, &Self::Close},
        {2, &Self::Resize},
        {1, &Self::Mishap},
        {8 * scanning, &Self::Watch},
        {5 * scanning, &Self::TroubleInstrument},
    };
    if (m_acted && (!m_actedIn || !m_actedIn->isVisible()))
        m_waysOut << *m_acted;
    m_acted.reset();
    QWidget* window = ChooseWindow();
    window->setProperty(StepsHere, window->property(StepsHere).toInt() + 1);
    ++m_visits[QLatin1String(window->metaObject()->className())];
    if (window->windowType() == Qt::Popup && !OneIn(6))
        return Press(window, window->inherits("QMenu"));
    if (window->acceptDrops() && m_known.size() < 4 && OneIn(4))
        return DropFile(window);
    if (window->isModal() && window->property(StepsHere).toInt() > 4 + StayIn(window) && OneIn(4)) {
        Say(QStringLiteral("has enough of ") + window->metaObject()->className());
        return m_hands.Key(OneIn(3) ? Qt::Key_Escape : Qt::Key_Return);
    }
    int draw = Below(std::transform_reduce(std::begin(habits), std::end(habits), 0, std::plus(),
                                           [](const auto& habit) { return habit.Weight; }));
    for (const auto& habit : habits)
        if ((draw -= habit.Weight) < 0)
            return habit.Do(*this, window);
}

// --- Errands

static constexpr auto TimeForTheRoad = 12s;

/// To the next screen when its turn has come, or back to this one when he has strayed.
bool CarelessOperator::BeginsErrand() {
    constexpr int LongestDetour = 12;
    const bool turn = m_stepsOnErrands++ % m_stepsPerScreen == 0;
    m_goal += turn;
    const LiveScreen& goal = LiveScreens()[m_goal % LiveScreens().size()];
    m_stepsAstray = turn || IsAt(goal.Code) ? 0 : m_stepsAstray + 1;
    if (!turn && m_stepsAstray != LongestDetour)
        return false;
    if (!OneIn(5)) // he lets the instrument recover
        m_pause = m_recovery;
    m_errand = {goal, QDeadlineTimer(m_pause.remainingTimeAsDuration() + TimeForTheRoad)};
    Say(QStringLiteral("sets out for ") + goal.Name);
    return true;
}

/// What he has set, or the instrument has missed, may well close a road. Then he begins again at
/// the main menu: the way there must always be open.
void CarelessOperator::RunErrand() {
    constexpr auto Settling = 800ms;
    using Stage = Errand::Stage;
    Errand& errand = *m_errand;
    const auto enter = [&](Stage stage, std::chrono::milliseconds patience) {
        errand.Now = stage;
        errand.Patience.setRemainingTime(patience);
    };
    m_pause.setRemainingTime(40ms);
    const bool late = errand.Patience.hasExpired() && !IsAtWork();
    QWidget* next =
        NextOnRoadTo(errand.Now == Stage::Retreating ? ScreenCode::MainMenu : errand.Goal.Code);
    switch (errand.Now) {
    case Stage::Going:
        if (IsAt(errand.Goal.Code)) {
            Say(QStringLiteral("arrives at ") + errand.Goal.Name);
            m_window = NavigationScreen();
            enter(Stage::Starting, Settling);
        } else if (late) {
            Say(QStringLiteral("finds no way to ") + errand.Goal.Name);
            enter(Stage::Retreating, 60s);
        }
        break;
    case Stage::Retreating:
        if (late)
            Fail(QStringLiteral("There is no way back"));
        if (IsAt(ScreenCode::MainMenu) && --errand.Tries == 0)
            return m_errand.reset();
        if (IsAt(ScreenCode::MainMenu))
            enter(Stage::Going, 2 * TimeForTheRoad);
        break;
    case Stage::Starting:
        if (IsAtWork())
            enter(Stage::Starting, Settling);
        else if (!next && IsAt(errand.Goal.Code) && (next = StartButtonOf(NavigationScreen())))
            enter(Stage::Started, Settling);
        [[fallthrough]];
    case Stage::Started:
        if (late && errand.Patience.hasExpired())
            return m_errand.reset();
    }
    Approach(next);
}

void CarelessOperator::Approach(QWidget* buttonOrWindow) {
    if (!buttonOrWindow)
        return;
    const QWidget* window = buttonOrWindow->window();
    QString told;
    if (window->inherits("CNoticeBox") || window->inherits("CDLG_MessageBox"))
        for (const QLabel* label : window->findChildren<QLabel*>())
            told += u' ' + label->text();
    Say(QStringLiteral("on his way: %1 %2 %3")
            .arg(QLatin1String(window->metaObject()->className()),
                 buttonOrWindow->property("text").toString(), told.simplified()));
    m_hands.Then([aim = QPointer(buttonOrWindow)] { Use(aim); });
    // Where nothing happened he waits a moment: no screen is left by hammering at it.
    if (std::exchange(m_approached, buttonOrWindow) == buttonOrWindow)
        m_pause.setRemainingTime(QApplication::doubleClickInterval() + 100);
}

// --- His choices

/// Mostly the one that he is in, or one that has just come up.
QWidget* CarelessOperator::ChooseWindow() {
    const QWidgetList windows = ShownWindows();
    const QWidgetList known = std::exchange(m_known, windows);
    if (QWidget* popup = QApplication::activePopupWidget())
        return popup;
    QWidgetList usable = windows;
    if (!OneIn(10))
        usable.removeIf(IsBlocked);
    if (usable.isEmpty())
        usable = windows;
    if (!known.contains(windows.last()))
        m_window = windows.last();
    if (!usable.contains(m_window) || OneIn(8))
        m_window = usable[Below(usable.size())];
    if (m_window->isMinimized())
        m_window->showNormal();
    if (!IsBlocked(m_window) && QApplication::activeWindow() != m_window)
        m_window->activateWindow(); // as the desktop does at a click
    return m_window;
}

/// Now and then he forgets himself.
bool CarelessOperator::WantsToStay(QWidget* window) {
    return window->property(StepsHere).toInt() < StayIn(window) && !OneIn(12);
}

/// False when it is known to close a window in which he wants to stay.
bool CarelessOperator::Dares(QWidget* window, const QString& action) {
    if (window->windowType() == Qt::Popup && window->parentWidget())
        return Dares(window->parentWidget()->window(), action);
    if (m_waysOut.contains(action) && WantsToStay(window))
        return false;
    m_acted = action;
    m_actedIn = window;
    return true;
}

/// The least tried of a few.
std::optional<Aim> CarelessOperator::ChooseAim(QWidget* window, bool command) {
    std::vector<Aim> aims = AimsIn(window);
    std::erase_if(aims, [=](const Aim& aim) { return aim.Commands != command; });
    if (aims.empty())
        return {};
    const Aim* best = nullptr;
    for (int looks = 1 + Below(3); looks > 0; --looks) {
        const Aim& aim = aims[size_t(Below(std::ssize(aims)))];
        if (!best || m_tries[aim.Name] < m_tries[best->Name])
            best = &aim;
    }
    ++m_tries[best->Name];
    return *best;
}

QPoint CarelessOperator::PointIn(const Aim& aim) {
    const int x = Below(aim.Place.width()), y = Below(aim.Place.height());
    return aim.Widget->mapToGlobal(aim.Place.topLeft() + QPoint(x, y));
}

// --- His habits

void CarelessOperator::Press(QWidget* window, bool command) {
    const std::optional<Aim> aim = ChooseAim(window, command);
    if (!aim)
        return HitKey(window);
    if (command && !Dares(window, aim->Name))
        return;
    const int times = OneIn(command ? 12 : 3) ? 2 : 1;
    Say((times == 2 ? "double-clicks " : "clicks ") + aim->Name);
    m_hands.Click(window, PointIn(*aim), times);
}

void CarelessOperator::Overshoot(QWidget* window) {
    const std::optional<Aim> aim = ChooseAim(window, false);
    if (!aim)
        return;
    const QPoint from = PointIn(*aim);
    const int reach = OneIn(2) ? 60 : 1500;
    const int x = Below(2 * reach) - reach, y = Below(2 * reach) - reach;
    Say(QStringLiteral("drags %1 by %2, %3").arg(aim->Name).arg(x).arg(y));
    m_hands.Drag(window, from, from + QPoint(x, y), OneIn(5) ? Qt::RightButton : Qt::LeftButton);
}

void CarelessOperator::Scroll(QWidget* window) {
    const std::optional<Aim> aim = ChooseAim(window, OneIn(4));
    if (!aim)
        return;
    const int notches = Below(9) - 4;
    Say(QStringLiteral("turns the wheel by %1 over %2").arg(notches).arg(aim->Name));
    m_hands.Wheel(aim->Widget->window(), PointIn(*aim), notches);
}

void CarelessOperator::HitKey(QWidget* window) {
    static constexpr Qt::Key keys[] = {
        Qt::Key_Escape, Qt::Key_Return, Qt::Key_Return, Qt::Key_F11,      Qt::Key_F12,
        Qt::Key_Left,   Qt::Key_Right,  Qt::Key_Up,     Qt::Key_Down,     Qt::Key_Tab,
        Qt::Key_Space,  Qt::Key_Alt,    Qt::Key_Delete, Qt::Key_Backspace};
    const int key = OneIn(3) ? Qt::Key_F1 + Below(12) : keys[Below(std::ssize(keys))];
    if (!Dares(window, window->metaObject()->className() + QString::number(key)))
        return;
    const int repeats = OneIn(4) ? Below(12) : 0;
    Say(QStringLiteral("presses %1, %2 repeats").arg(QKeySequence(key).toString()).arg(repeats));
    m_hands.Key(key, repeats);
}

void CarelessOperator::Type(QWidget*) {
    static const QString texts[] = {"0",         "7",    "-1",     "2.5",
                                    "999999999", "weld", "ä %1 &", "\"a\" \"b\""};
    const QString& text = texts[Below(std::ssize(texts))];
    Say("types " + text);
    for (const QChar letter : text)
        m_hands.Key(letter.toUpper().unicode(), 0, letter);
    if (OneIn(2))
        m_hands.Key(Qt::Key_Return);
}

void CarelessOperator::Close(QWidget* window) {
    if (WantsToStay(window))
        return;
    Say(QStringLiteral("closes ") + window->metaObject()->className());
    m_hands.Then([window = QPointer(window)] {
        if (window && !IsBlocked(window)) // Qt keeps the desktop's request from a blocked one
            window->close();
    });
}

void CarelessOperator::Resize(QWidget* window) {
    const int width = Below(1600), height = Below(1200);
    Say(QStringLiteral("resizes %1").arg(window->metaObject()->className()));
    window->resize(width, height);
}

/// Any of the results: samples, and whatever he has saved.
void CarelessOperator::DropFile(QWidget* window) {
    QStringList files;
    for (QDirIterator all(Paths::ResultsRoot(), QDir::Files, QDirIterator::Subdirectories);
         all.hasNext();)
        files << all.next();
    files.sort();
    const QString file = files.value(Below(files.size()));
    Say("drops " + file);
    m_hands.Drop(window, file);
}

void CarelessOperator::Mishap(QWidget*) {
    if (OneIn(m_work == Work::Scanning ? 20 : 5))
        return EndBySignal();
    Say("switches the instrument off and on");
    m_instrument.emplace(m_hardware);
}

void CarelessOperator::EndBySignal() {
    Say("SIGTERM");
    m_endedBySignal = true;
    std::raise(SIGTERM);
}

void CarelessOperator::OnProgramEnded() {
    if (std::exchange(m_endedBySignal, false))
        m_unsaved = {}; // nobody could be asked: the program has saved it by itself
    else if (const QString loss = m_unsaved.FindLoss(); !loss.isEmpty())
        Fail(loss);
}

void CarelessOperator::Watch(QWidget*) {
    Say("watches");
    m_pause.setRemainingTime(Below(OneIn(8) ? 4000 : 300));
}

/// Each trouble passes, some before the program has noticed and some after it has given up.
void CarelessOperator::TroubleInstrument(QWidget*) {
    using Orders = std::pair<const char*, const char*>;
    static constexpr Orders others[] = {
        {"encoder off", "encoder on"}, {"airborne off", "airborne on"},
        {"motor off", "motor on"},     {"alarm 1", "alarm 0"},
        {"slow 20000", "slow 0"},      {"answer hold", "answer 0"},
        {"refuse on", "refuse off"},   {"damage message", "status"},
        {"sweep 300", "pass 60"},      {"lose", "status"}};
    const auto [trouble, remedy] =
        OneIn(2) ? Orders{"silence on", "silence off"} : others[Below(std::ssize(others))];
    const int milliseconds = Below(OneIn(4) ? 11'000 : 4'000);
    Say(QStringLiteral("the instrument: %1 for %2 ms").arg(trouble).arg(milliseconds));
    m_instrument->Order(trouble);
    m_recovery = std::max(m_recovery, QDeadlineTimer(milliseconds + 100));
    QTimer::singleShot(milliseconds, [this, order = remedy] { m_instrument->Order(order); });
}
