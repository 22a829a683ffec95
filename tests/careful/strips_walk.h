#pragma once

#include "careful/scan_walk.h"
#include "support/strips_desk.h"

/// What each strip has in its columns.
std::vector<SeenPlace> PlacesOf(const StripInspection& scan, double unit);

/// The same in the B-scans that open from PE strips.
std::vector<SeenPlace> PlacesInBScans(const StripInspection& strips, double unit);

/// KnownCurveAt, as if it had been recorded on a block without water. `unit`: in millimetres.
void RecordKnownCurve(CPulrec& channel, double unit);

class StripsWalk : public ScanWalk {
public:
    static std::span<const Habit> Habits();

    explicit StripsWalk(const LiveCase& live) : StripsWalk("strip", live, MultiStripFormat) {}

protected:
    StripsWalk(const QString& kind, const LiveCase& live, const StripFileFormat& format);

    virtual void OpenScreen() { m_desk.Open(); }
    /// As it is proposed for the next one.
    virtual QString NameOf(int file) const { return QString::asprintf("MSS%05d.lmss", file); }
    std::vector<SeenPlace> LookAt(bool opened) override;
    bool SetOwn(const Step& step) override;
    std::optional<Fault> Compare(const Recording& truth, bool opened) override;
    const StripInspection& Shown(bool opened) const {
        return opened ? *m_opened : m_desk.Screen->Inspection();
    }

    StripsDesk m_desk;
    double m_placeInColumn = 0.5; ///< where he puts the probe

private:
    void Order(const QString& order) override { m_desk.Order(order); }
    std::vector<CPulrec*> Channels() override;
    void Begin() override;
    bool IsScanning() override;
    std::vector<Leg> Move(double way) override;
    void End() override { m_desk.Press(InstrumentKey::F8); }
    QString Save() override;
    bool Open(const QString& path) override;
    void Leave() override { m_desk.Screen.reset(); }

    const StripFileFormat& m_format;
    std::unique_ptr<StripInspection> m_opened;
    int m_column = 0, m_saved = 0;
};

/// Scans for spectra, with one probe.
class FdbWalk : public StripsWalk {
public:
    static std::span<const Habit> Habits() { return ScanWalk::Habits(); }

    explicit FdbWalk(const LiveCase& live);

private:
    std::vector<CPulrec*> Channels() override { return {&GetActivePulrec(), &GetActivePulrec()}; }
    void OpenScreen() override { m_desk.Open<CDLG_FDBScan>(); }
    void SetUpForKind() override {
        ViewGateA(false);
        m_desk.SetUpForSpectra();
    }
    QString NameOf(int file) const override { return QString::asprintf("FDB%05d.lfdb", file); }
    std::vector<SeenPlace> LookAt(bool opened) override;
    std::optional<Fault> Compare(const Recording& truth, bool opened) override;
    bool SeesEcho(const Recording& truth, const Leg& leg) const;
};
