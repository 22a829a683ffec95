#pragma once

#include "careful/road.h"
#include "careful/saved_set_ups.h"
#include "views/live/live_line_screen.h"

#include <QTemporaryDir>

/// An operator who goes from screen to screen as their buttons lead: he sets up the channel of a
/// B-scan, a TOFD or an FDB scan, goes on to the scan, opens a recording there, and comes back,
/// with another kind in between. What he has set for each has to be there whenever he sees it.
class LineRoadsWalk {
public:
    static std::span<const Habit> Habits();

    explicit LineRoadsWalk(const LiveCase& live);

    std::optional<Fault> Take(const Step& step);
    int StepsTaken() const { return m_taken; }
    int EchoesRead() const { return m_compared; }

private:
    /// What belongs to one kind of scan.
    struct Kind {
        Notes Channel;
        std::map<int, float> OnScreen = {}; ///< of the scan, by the numbers of their controls
        QString Recording = {};             ///< a file of somebody else
    };

    void WriteRecordings(bool inches);
    bool Enter(size_t kind);
    bool GoBack();
    bool GoOn();
    bool OpenRecording();
    bool Save(int number);
    bool Open(int number);
    bool Do(const Step& step);
    bool Set(Param param, double value);
    bool SetOnScreen(double number);
    bool DragGate();

    CLiveLineScreen* Scan() const { return m_road.Here<CLiveLineScreen>(); }
    std::map<int, float> ReadScreen() const;
    std::optional<Fault> CompareScreen(const QString& after);
    std::optional<Fault> Look(const QString& after);

    const LiveCase m_case;
    QTemporaryDir m_folder;
    Road m_road;
    std::array<Kind, 3> m_kinds;
    size_t m_at = 0;                   ///< the kind that he works on
    std::map<int, SavedSetUp> m_files; ///< for whichever kind
    KnownChannel m_channel;
    Sight m_sight{.IsBlurred = true}; ///< he reads live A-scans only
    int m_taken = 0, m_compared = 0;
};
