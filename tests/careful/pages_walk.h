#pragma once

#include "app/motor_client_desk.h"
#include "app/navigation.h"
#include "careful/answers.h"
#include "careful/walk.h"
#include "pulser/pulser_test_support.h"
#include "support/live_case.h"

#include <map>

/// An operator who sets up C-scans by hand, by motor and on tank floors through their pages, with
/// other set-ups and the other unit in between. He remembers what he left on each page, and whether
/// the scan that follows has it.
class PagesWalk {
public:
    static std::span<const Habit> Habits();
    explicit PagesWalk(const LiveCase& live);
    ~PagesWalk();

    std::optional<Fault> Take(const Step& step);
    int StepsTaken() const { return m_taken; }
    int EchoesRead() const { return m_compared; }

private:
    /// What a page shows, by the numbers of its controls: values, choices and the marked corners.
    using Sheet = std::map<int, QString>;
    struct Page {
        bool Inches;
        ScreenCode Code;
        auto operator<=>(const Page&) const = default;
    };

    Page Here() const;
    Sheet Read() const;
    bool Press(int id);
    bool Go(QWidget* screen, ScreenCode from, int result);
    bool GoToMenu();
    bool StepBack();
    bool EnterRoad(int road);
    bool Do(const Step& step);
    std::optional<Fault> CompareScan() const;
    bool TakesRegionFromCorner() const;
    /// How large the motor's region has to be: the travel cuts it, and gives it back.
    std::optional<Fault> CompareRegion();

    const LiveCase m_case;
    AppHouse m_house;
    KeyRouter m_keys{qApp};
    ConnectedInstrument m_instrument;
    CMotorClient m_motor{{.Program = "MotionAgent"}};
    MotorClientDesk m_desk{m_motor};
    CNavigation m_navigation;
    Answers m_answers;
    std::map<Page, Sheet> m_left; ///< as he left them
    std::set<Page> m_setUp;       ///< whose channel is ready for its scan
    /// From one corner, as he has set it; millimetres.
    struct Region {
        MotorPlace Corner = {65, 84};
        std::optional<MotorPlace> Size = {}; ///< what the page shows first
    };
    std::map<bool, Region> m_regions; ///< in inches or not
    int m_taken = 0, m_compared = 0;
};
