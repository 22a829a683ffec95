#pragma once

#include "devtools/careless/hands.h"
#include "devtools/careless/roads.h"
#include "devtools/careless/windows.h"
#include "devtools/careless/work_watch.h"
#include "simulator/running_simulator.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QSet>

#include <optional>
#include <random>

/// Works whatever windows there are at random, and prints each step. He prefers what he has tried
/// least, so he finds his way into every screen. When his steps are done he ends the program as
/// the system would; when a Trouble lasts, or work of his vanishes without a question, he ends the
/// process with an error.
///
/// The seed decides all his choices, but not when a file has been read or an instrument answers.
class CarelessOperator {
public:
    enum class Work {
        Anywhere,
        /// Every so often he goes on to the next live screen and starts its scan. The instrument,
        /// an older one for even seeds, has its troubles.
        Scanning,
    };
    CarelessOperator(uint32_t seed, int steps, Work work);

    void OnProgramEnded();
    bool IsDone() const { return m_stepsLeft <= 0 && !m_errand; }
    void PrintVisits() const;

private:
    void Tick();
    bool MustWait();
    void Step();
    bool BeginsErrand();
    void RunErrand();
    void Approach(QWidget* buttonOrWindow);
    QWidget* ChooseWindow();
    bool WantsToStay(QWidget* window);
    bool Dares(QWidget* window, const QString& action);
    std::optional<Aim> ChooseAim(QWidget* window, bool command);

    void Press(QWidget* window, bool command);
    void Overshoot(QWidget* window);
    void Scroll(QWidget* window);
    void HitKey(QWidget* window);
    void Type(QWidget* window);
    void Close(QWidget* window);
    void Resize(QWidget* window);
    void DropFile(QWidget* window);
    void Mishap(QWidget* window);
    void EndBySignal();
    void Watch(QWidget* window);
    void TroubleInstrument(QWidget* window);

    int Below(qsizetype limit) { return int(m_random() % uint32_t(std::max<qsizetype>(limit, 1))); }
    bool OneIn(int times) { return Below(times) == 0; }
    QPoint PointIn(const Aim& aim);
    void Say(const QString& what) const;
    [[noreturn]] void Fail(const QString& trouble) const;

    struct Errand {
        enum class Stage { Going, Retreating, Starting, Started };
        LiveScreen Goal;
        QDeadlineTimer Patience; ///< for this stage
        Stage Now = Stage::Going;
        int Tries = 3;
    };

    std::mt19937 m_random;
    int m_stepsLeft;
    const Work m_work;
    const CSimulatedInstrument::Options m_hardware;
    std::optional<Errand> m_errand;
    size_t m_goal; ///< counts through the live screens
    const int m_stepsPerScreen;
    int m_stepsOnErrands = 0, m_stepsAstray = 0;
    QDeadlineTimer m_pause;
    QDeadlineTimer m_recovery; ///< of the instrument, from all its troubles
    QDeadlineTimer m_longestWork{QDeadlineTimer::Forever};
    Hands m_hands;
    WorkWatch m_unsaved;
    bool m_endedBySignal = false;
    QPointer<QWidget> m_window;
    QPointer<QWidget> m_approached; ///< last on his way
    QWidgetList m_known;            ///< the windows of the last step
    QHash<QString, int> m_tries;    ///< by the name of the aim
    QMap<QString, int> m_visits;    ///< steps by the class of the window
    std::optional<QString> m_acted; ///< in the last step
    QPointer<QWidget> m_actedIn;
    QSet<QString> m_waysOut;                  ///< actions after which a window was gone
    std::optional<QDeadlineTimer> m_patience; ///< while he waits
    std::optional<RunningSimulator> m_instrument;
};
