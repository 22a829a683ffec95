#pragma once

#include "careful/strips_walk.h"
#include "views/strips/multi/live_multi_ascan.h"

/// Scans with a multi-A-scan: three views of one probe, each with its window, gain and gate.
class ViewsScanWalk : public StripsWalk {
public:
    static std::span<const Habit> Habits();

    explicit ViewsScanWalk(const LiveCase& live);

private:
    std::vector<CPulrec*> Channels() override;
    void OpenScreen() override { m_desk.Open<CDLG_MAInsp>(); }
    QString NameOf(int file) const override;
    void SetUpForKind() override;
};
