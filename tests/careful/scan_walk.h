#pragma once

#include "careful/saved_set_ups.h"
#include "careful/scan_truth.h"
#include "careful/walk.h"
#include "model/channel/pulrec.h"

#include <QDeadlineTimer>

#include <functional>

/// With what a channel measures that has these values. `unit`: of its lengths, in millimetres.
ScanSettings SettingsFrom(const std::function<float(Param)>& value, double unit);

/// An operator who records scans of a specimen that he knows, behind water that changes, saves and
/// opens them, and compares each place with the specimen. Each kind of scan says how that is done;
/// unless it says more, the specimen is a plate.
class ScanWalk {
public:
    static std::span<const Habit> Habits();
    /// "habit": what real instruments do and perfect ones don't; "still", "silence": ms in which
    /// nothing comes, and all comes afterwards or is lost.
    static std::vector<Habit> OfRealInstrument();

    virtual ~ScanWalk() = default;

    std::optional<Fault> Take(const Step& step);
    int StepsTaken() const { return m_taken; }
    /// How many places were compared.
    int EchoesRead() const { return m_compared; }
    /// What the file holds that was saved last.
    const std::optional<Recording>& Saved() const { return m_saved; }
    const QString& SavedPath() const { return m_path; }

protected:
    ScanWalk(const QString& kind, const CSpecimen::Shape& plate, const LiveCase& live)
        : m_kind(kind), m_plate(plate), m_case(live), m_unit(live.Imperial ? 25.4 : 1) {}

    bool m_alwaysAtFlank = false;
    bool m_mayViewGate = false; ///< while it records
    double m_halfWave = 0;
    std::vector<double> m_probeOffsets = {0}; ///< of each channel
    int m_silentAtStart = 0;                  ///< ms from the moment when he presses Start

    virtual void Order(const QString& order) = 0;
    virtual std::vector<CPulrec*> Channels() = 0;
    virtual void Begin() = 0;
    /// What a screen sends when it opens is in force soon.
    void WaitForSettings() const;
    virtual bool IsScanning() = 0;
    /// From the last place, by so many millimetres. Gives the legs, whose water is filled in.
    virtual std::vector<Leg> Move(double way) = 0;
    virtual void End() = 0;
    /// Gives the file's path.
    virtual QString Save() = 0;
    virtual bool Open(const QString& path) = 0;
    virtual void Flip() {}
    virtual std::vector<SeenPlace> LookAt(bool /*opened*/) { return {}; }
    /// A setting that only this kind has.
    virtual bool SetOwn(const Step& /*step*/) { return false; }
    /// What the interface gate finds first.
    virtual Finding SurfaceUnder(const ScanSettings& settings, const Leg& leg) const;
    /// What the live or the opened scan shows, against what it has to.
    virtual std::optional<Fault> Compare(const Recording& truth, bool opened);
    /// Whether the interface gate will find none behind this water.
    bool LacksSurface();
    /// Before anything is set for another scan.
    virtual void Leave() = 0;

    /// On the pulser/receiver screen before the scan. Off: no view of any gate.
    static bool ViewGateA(bool on);
    /// "settings": files that were saved in each mode of the pulser screen.
    static Habit OpensSettings();
    /// For scans that need more than a plain channel, after such a file.
    virtual void SetUpForKind() {}

    int m_compared = 0;
    double m_wayFactor = 1;       ///< what the encoder makes of a millimetre
    std::optional<Fault> m_found; ///< while he was at work

private:
    bool Do(const Step& step);
    bool HasPlacedAny(const Recording& scan) const;
    bool Set(const QString& name, double value);
    ScanSettings SettingsOf(const CPulrec& channel) const;
    bool OpenSettings(int file);

    const QString m_kind;
    const CSpecimen::Shape m_plate;
    const LiveCase m_case;
    const double m_unit; ///< millimetres
    std::optional<Recording> m_live, m_saved;
    QString m_path;
    bool m_opened = false;
    bool m_hasWorked = false; ///< with this instrument
    double m_water = 0, m_waterAtStart = 0;
    double m_cycles = 1, m_noise = 0; ///< of probe and receiver, as View has them at 30 dB
    QDeadlineTimer m_stillFor;        ///< the network
    int m_taken = 0;
};
