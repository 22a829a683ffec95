#pragma once

#include "careful/answers.h"
#include "careful/scan_walk.h"
#include "pulser/pulser_test_support.h"

#include <QTemporaryDir>

#include <map>

/// Among EvaluationWindow::Choices: of the first channel.
inline const QString StandardLevelChoice = QStringLiteral("standardLevel");

/// Values of a channel, in its unit.
using ParamValues = std::map<Param, float>;

/// What somebody sees of one recording, and does with it: in the window in which its kind is
/// evaluated. Places are millimetres along the scan.
class EvaluationWindow {
public:
    virtual ~EvaluationWindow() = default;

    /// A file that can't be read leaves what is shown.
    virtual ResultCode Open(const QString& path) = 0;
    virtual void Save(const QString& path) = 0;

    /// What is to be changed: the settings of a whole channel, on the A-scan of this place, or with
    /// an end those of a new segment.
    /// In the dialog of curved surfaces, by its buttons.
    struct ChosenSurface {
        int Button = 0;
        double Size = 0; ///< of the wall or the tube, in the channel's unit
    };
    struct Change {
        size_t Channel = 0;
        double Place = 0;
        std::optional<double> End = {};
        ParamValues Wanted = {};
        std::optional<ChosenSurface> Surface = {};
        bool Approve = true;
    };
    /// Gives what was accepted of it; nothing when it could not be approved.
    virtual std::optional<ParamValues> Make(const Change& change, Answers& answers) = 0;
    /// Drags gate A on the A-scan of this place to the right. Gives by how much; nothing where it
    /// can't be taken.
    virtual std::optional<float> DragGate(double /*place*/) { return {}; }
    virtual void DeleteSegmentAt(size_t /*channel*/, double /*place*/) {}
    /// The settings of the whole channel begin with those that hold at the place.
    virtual bool TakesThoseOfThePlace() const { return true; }
    /// Back to the settings with which it was recorded. False where that isn't offered.
    virtual bool Restore(size_t /*channel*/) { return false; }
    virtual void Flip() {}

    /// A row in the table of the defects.
    struct Defect {
        double From = 0, To = 0; ///< along the scan
        double Depth = 0;        ///< the least
    };
    /// Searches for what is thinner than the limit, which becomes the one that is taken.
    virtual std::optional<std::vector<Defect>> FindDefects(double& /*limit*/, Answers&) {
        return {};
    }
    virtual void MoveCursors(double /*first*/, double /*second*/) {}
    virtual std::vector<double> Cursors() const { return {}; }
    /// Another gate takes them away.
    virtual bool DropsCursors() const { return false; }

    /// What else he has chosen there, by its name.
    using Choices = std::map<QString, double>;
    /// A step that only this kind knows. What has to stay is kept in `chosen`.
    virtual void Use(const Step& /*step*/, Choices& /*chosen*/, Answers&) {}
    virtual std::optional<Fault> Check(const Choices& /*chosen*/) const { return {}; }

    virtual std::vector<SeenPlace> LookAt() const = 0;
    /// As it leaves the window: in the table that is exported into this file, or in another view.
    virtual std::vector<SeenPlace> Export(const QString& /*path*/, Answers&) { return {}; }
    virtual const CPulrec& SettingsAt(const SeenPlace& place) const = 0;
    /// As its pane shows it; only where readouts are to be compared, too.
    virtual std::optional<CAScan> AScanAt(const SeenPlace& /*place*/) const { return {}; }
    /// The value changes only with the channel's settings.
    virtual bool IsSetting(Param /*param*/) const { return true; }

protected:
    /// In the pulser/receiver screen that `bringUp` brings up.
    static std::optional<ParamValues> TypeSettings(const Change& change, Answers& answers,
                                                   const std::function<void()>& bringUp);
};

/// An operator who evaluates recordings of a plate that he knows, in two windows side by side: he
/// changes settings, takes them back, saves and opens. He remembers what he has set, for the whole
/// scan and for each segment, and compares every place with that, and with the plate.
class EvaluationWalk {
public:
    static std::span<const Habit> Habits();

    virtual ~EvaluationWalk();

    std::optional<Fault> Take(const Step& step);
    int StepsTaken() const { return m_taken; }
    int EchoesRead() const { return m_compared; }

    /// A file, and what he knows of it.
    struct RecordedFile {
        Recording Known;
        QByteArray Bytes;
        EvaluationWindow::Choices Chosen = {}; ///< when it was recorded
    };

protected:
    EvaluationWalk(const LiveCase& live, std::vector<RecordedFile> files)
        : m_case(live), m_recorded(std::move(files)) {}
    /// What a live operator saves at the end of each way. That takes long, so it serves all walks.
    template <class Recorder>
    static const std::vector<RecordedFile>& RecordOnce(const LiveCase& live,
                                                       std::initializer_list<const char*> ways) {
        static std::map<std::pair<int, bool>, std::vector<RecordedFile>> all;
        std::vector<RecordedFile>& files = all[{live.Generation, live.Imperial}];
        if (files.empty())
            for (const char* way : ways) {
                Recorder recorder(live);
                for (const Step& step : WalkFrom(QLatin1String(way)))
                    if (const auto fault = recorder.Take(step))
                        ADD_FAILURE() << way << ": " << fault->Name.toStdString();
                QFile file(recorder.SavedPath());
                EXPECT_TRUE(file.open(QFile::ReadOnly)) << way;
                files.push_back({recorder.Saved().value(), file.readAll()});
            }
        return files;
    }
    virtual std::unique_ptr<EvaluationWindow> MakeWindow() = 0;
    /// Opens the recordings. To be called when the derived class is there.
    void Begin();

private:
    struct Piece {
        double From, To;
        ParamValues Set;
    };
    struct ChannelNotes {
        ParamValues AsRecorded, Whole;
        std::vector<Piece> Segments = {}; ///< an inner one stands behind the one around it
        bool WholeIsChanged = false;

        const ParamValues& SetAt(double place) const;
        ParamValues& SetAt(double place) {
            return const_cast<ParamValues&>(std::as_const(*this).SetAt(place));
        }
        double EndOfSegment(double start, double end) const;
        void ForgetSegmentAt(double place);
    };
    /// One evaluation, as he has it in his head.
    struct Notes {
        const Recording* Known = nullptr;
        std::vector<ChannelNotes> Channels;
        std::vector<double> Cursors;
        EvaluationWindow::Choices Chosen;
    };
    struct Shown {
        std::unique_ptr<EvaluationWindow> Window;
        Notes Has;
    };
    QString PathOf(int number) const;
    std::optional<Fault> Do(const Step& step);
    std::optional<Fault> Open(Shown& at, int number);
    void ChangeSettings(Shown& at, EvaluationWindow::Change change);
    std::optional<Fault> DragGate(Shown& at, size_t channel, double place);
    std::optional<Fault> CompareDefects(Shown& at, double limit);
    std::optional<Fault> Compare(const Shown& at);
    std::optional<Fault> ComparePlaces(const Shown& at, const std::vector<SeenPlace>& seen);
    std::optional<Fault> CompareReadouts(const Shown& at, const SeenPlace& place,
                                         const ParamValues& set, ScanSettings measured);

    const LiveCase m_case;
    const std::vector<RecordedFile> m_recorded;
    AppHouse m_house;
    KeyRouter m_router{qApp};
    Answers m_answers;
    QTemporaryDir m_folder;
    std::array<Shown, 2> m_shown;
    size_t m_at = 0, m_channel = 0; ///< the window and the channel in which he works
    std::map<int, Notes> m_files;
    ParamValues m_inMind; ///< what he is going to type
    std::optional<EvaluationWindow::ChosenSurface> m_surfaceInMind;
    int m_taken = 0, m_compared = 0;
};
