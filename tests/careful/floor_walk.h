#pragma once

#include "careful/scan_walk.h"
#include "support/hand_desk.h"
#include "support/live_case.h"

/// Floor maps of the simulated tank, whose pits have to lie where they are.
class FloorWalk : public ScanWalk {
public:
    static std::span<const Habit> Habits();

    explicit FloorWalk(const LiveCase& live);

private:
    void Order(const QString& order) override { m_desk.Order(order); }
    std::vector<CPulrec*> Channels() override { return {&GetActivePulrec()}; }
    void Begin() override;
    bool IsScanning() override { return m_scanning; }
    std::vector<Leg> Move(double way) override;
    void End() override;
    QString Save() override { return m_desk.Save(); }
    bool Open(const QString& path) override;
    void Leave() override { m_desk.Screen.reset(); }
    Finding SurfaceUnder(const ScanSettings& settings, const Leg& leg) const override;
    std::optional<Fault> Compare(const Recording& truth, bool opened) override;

    /// Which legs answer from a stretch of the floor.
    struct Passed {
        bool IsKnown = false;
        const Leg* Seen = nullptr;
    };
    Passed StretchAt(double from, double to, const Recording& truth) const;

    HandDesk m_desk;
    std::unique_ptr<CScanData> m_opened;
    double m_place = 0;
    bool m_scanning = false;
};
