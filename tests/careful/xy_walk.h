#pragma once

#include "careful/scan_walk.h"
#include "support/hand_desk.h"
#include "support/live_case.h"

/// What each cell has.
std::vector<SeenPlace> PlacesOf(const CScanData& scan);

class XyWalk : public ScanWalk {
public:
    explicit XyWalk(const LiveCase& live) : XyWalk(live, false) {}

protected:
    XyWalk(const LiveCase& live, bool overCurve);

private:
    void Order(const QString& order) override { m_desk.Order(order); }
    std::vector<CPulrec*> Channels() override { return {&GetActivePulrec()}; }
    void Begin() override;
    bool IsScanning() override { return m_scanning; }
    std::vector<Leg> Move(double way) override;
    void End() override;
    QString Save() override { return m_desk.Save(); }
    bool Open(const QString& path) override;
    std::vector<SeenPlace> LookAt(bool opened) override;
    void Leave() override { m_desk.Screen.reset(); }

    HandDesk m_desk;
    const double m_cell; ///< millimetres
    std::unique_ptr<CScanData> m_opened;
    CScanCell m_place; ///< the last one
    bool m_scanning = false;
};

/// Shows how far echoes are over KnownCurveAt.
struct CurvedXyWalk : XyWalk {
    explicit CurvedXyWalk(const LiveCase& live) : XyWalk(live, true) {}
};
