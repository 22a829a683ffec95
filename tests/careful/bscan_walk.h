#pragma once

#include "careful/line_walk.h"
#include "support/operated_screen.h"
#include "views/bscan/recorded_bscan.h"

/// How deep the scan is in some of its columns.
std::vector<SeenPlace> PlacesOf(const BScanData& scan, double unit);

class BScanWalk : public LineWalk<BScanDesk> {
public:
    static std::span<const Habit> Habits();

    explicit BScanWalk(const LiveCase& live) : LineWalk("B-scan", live) {}

private:
    bool Open(const QString& path) override;
    void Flip() override { m_opened->Choose(CmdFlip); }
    std::vector<SeenPlace> LookAt(bool opened) override;
    void Leave() override {
        m_opened.reset();
        m_desk.Close();
    }

    std::unique_ptr<Operated<CBScanPPDlg>> m_opened;
};
