#pragma once

#include "careful/known_channel.h"
#include "careful/road.h"

#include <QTemporaryDir>

/// An operator who sets up the views of a multi-A-scan, on their three screens: the wide channel,
/// the views on it, and the inspection. What he sets in a view is the view's own; all else there
/// follows the wide channel.
class ViewsWalk {
public:
    static std::span<const Habit> Habits();

    explicit ViewsWalk(const LiveCase& live);

    std::optional<Fault> Take(const Step& step);
    int StepsTaken() const { return m_taken; }
    int EchoesRead() const { return m_compared; }

private:
    struct View {
        std::map<Param, float> Own;
        int Strip = 1; ///< the kind that he has chosen
        /// What was its own when he last came to it.
        std::map<Param, float> OwnBefore = {};
    };
    struct SetUp {
        Notes Wide;
        std::vector<View> Views = {{}, {}};
    };

    void Begin();
    bool Do(const Step& step);
    bool Set(Param param, double value);
    bool SetInView(Param param, float value);
    bool Measure(int echo);
    bool ChooseStrip(int type);
    bool ChooseCount(int count);
    bool DoSomethingElse(int scan);
    bool OpenChannel(int scan);
    QString PathOfChannel(int scan) const {
        return m_folder.filePath(QString("%1.prms").arg(scan));
    }
    bool Save();
    bool Open();

    size_t ViewsShown() const;
    CPulrec* ChannelOf(size_t view) const;
    int StripOf(size_t view) const;
    /// What a view has to be.
    Notes Expected(const View& view) const;
    bool IsAsInTheWide(Param param, float value) const;
    void ForgetWhatIsAsInTheWide(std::map<Param, float>& own) const;
    void ReadAnew();
    std::optional<Fault> Look(const QString& after);

    QTemporaryDir m_folder;
    std::map<int, Notes> m_channelFiles; ///< by the kind of scan that they were saved in
    Road m_road;
    KnownChannel m_wide;
    std::vector<View> m_views = {{}, {}};
    std::vector<View> m_switchedOff; ///< the next one is the last
    size_t m_active = 0;
    std::optional<SetUp> m_saved;
    Sight m_sight{.IsBlurred = true}; ///< he reads live A-scans only
    int m_taken = 0, m_compared = 0;
};
