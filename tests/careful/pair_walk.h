#pragma once

#include "careful/road.h"
#include "careful/saved_set_ups.h"
#include "careful/scan_truth.h"
#include "views/strips/live/live_strips.h"

#include <QTemporaryDir>

/// An operator with two probes, the second 20 mm ahead, who sets their channels up side by side: by
/// the settings files that he has, and by hand. He goes on to the live strips and back.
class PairWalk {
public:
    static std::span<const Habit> Habits();

    explicit PairWalk(const LiveCase& live);

    std::optional<Fault> Take(const Step& step);
    int StepsTaken() const { return m_taken; }
    int EchoesRead() const { return m_compared; }

private:
    struct Channel {
        Notes Known;
        int Strip = 1; ///< the kind that he has chosen
    };
    using Pair = std::array<Channel, 2>;

    QString WriteSettings(int file);
    bool Begin();
    bool Do(const Step& step);
    bool Set(Param param, double value);
    bool GoBackToFiles();
    bool Give(size_t channel, int file);
    bool ChooseStrip(int type);
    bool Record();
    bool DoSomethingElse(int scan);
    bool Save();
    bool Open();

    CPulrec& ChannelOf(size_t i) { return *m_road.House.channels.GetChannelSettings(int(i) + 1); }
    KnownChannel Known(size_t i);
    void Note(Param param);
    std::optional<Fault> Look(const QString& after);
    std::optional<Fault> LookAtStrips(CDLG_MultiStrip& screen);
    std::optional<ScanSettings> SettingsOfStrip(size_t i);
    std::optional<Fault> CompareScan(const StripInspection& scan, double end);
    std::optional<Fault> CompareChannel(size_t i, CPulrec& channel, const QString& after);

    const LiveCase m_case;
    QTemporaryDir m_folder;
    Road m_road;
    Pair m_channels;
    std::map<int, Notes> m_files;
    std::optional<Pair> m_saved;
    bool m_overCurve = false;                              ///< how he wants to see the strips
    bool m_inSequence = false, m_inSequenceOfFile = false; ///< the probes fire
    size_t m_active = 0;                                   ///< of the panels
    Sight m_sight{.IsBlurred = true};                      ///< he reads live A-scans only
    std::optional<Fault> m_found;                          ///< while he recorded
    int m_taken = 0, m_compared = 0;
};
