#pragma once

#include "careful/scan_walk.h"
#include "support/live_case.h"
#include "support/motor_desk.h"

/// What the motor has met in each cell. Its lines run where the cells begin; at their ends it goes
/// from one to the next, so that nobody knows just what the outer cells have.
std::vector<SeenPlace> PlacesOfMotorScan(const CScanData& scan, bool withEmpty = true);

class MotorWalk : public ScanWalk {
public:
    explicit MotorWalk(const LiveCase& live);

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

    /// Where the probe is.
    struct Spot {
        double X = 0;
        int Line = 0;
    };
    Spot Where();

    MotorDesk m_desk;
    const CMotorXYScanSettings m_setup;
    const double m_unit;
    std::unique_ptr<CScanData> m_opened;
    bool m_scanning = false;
};
