#pragma once

#include "careful/line_walk.h"
#include "support/operated_screen.h"
#include "support/tofd_desk.h"
#include "views/tofd/screen/recorded_tofd.h"

/// TOFD scans of the simulated weld, with a crack that has its upper tip at 12 mm.
class TofdWalk : public LineWalk<TofdDesk> {
public:
    static std::span<const Habit> Habits();

    explicit TofdWalk(const LiveCase& live);

private:
    void SetUpForKind() override;
    bool SetOwn(const Step& step) override;
    QString Save() override;
    bool Open(const QString& path) override;
    void Flip() override { m_opened->Choose(CmdFlip); }
    void Leave() override {
        m_opened.reset();
        m_desk.Close();
    }
    Finding SurfaceUnder(const ScanSettings& settings, const Leg& leg) const override;
    std::optional<Fault> Compare(const Recording& truth, bool opened) override;

    struct Column {
        bool IsKnown = false;
        const Leg* Seen = nullptr; ///< behind whose water; none leaves it empty
    };
    Column ColumnAt(double place, const Recording& truth) const;

    std::unique_ptr<Operated<CTOFDPPDlg>> m_opened;
    double m_base, m_baseOfFile = 0; ///< as he has set it; millimetres
};
