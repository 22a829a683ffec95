#pragma once

#include "careful/scan_walk.h"
#include "support/line_scan_desk.h"
#include "support/operated_screen.h"
#include "views/bscan/recorded_bscan.h"

/// How deep the scan is in some of its columns.
std::vector<SeenPlace> PlacesOf(const BScanData& scan, double unit);

class BScanWalk : public ScanWalk {
public:
    explicit BScanWalk(const LiveCase& live);

private:
    void Order(const QString& order) override { m_desk.Order(order); }
    std::vector<CPulrec*> Channels() override { return {&GetActivePulrec()}; }
    void Begin() override;
    bool IsScanning() override;
    std::vector<Leg> Move(double way) override;
    void End() override { m_desk.Press(InstrumentKey::F8); }
    QString Save() override;
    bool Open(const QString& path) override;
    void Flip() override { m_opened->Choose(CmdFlip); }
    std::vector<SeenPlace> LookAt(bool opened) override;
    void Leave() override { m_opened.reset(); }

    BScanDesk m_desk;
    std::unique_ptr<Operated<CBScanPPDlg>> m_opened;
    double m_place = 0;
};
