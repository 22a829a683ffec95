// The same work over and over, in the whole program: it must not grow.
// LONG_DAY_ROUNDS=200 test_long_day does a day's worth. LONG_DAY_KINDS=lbsi,ltfd takes only these
// files, and LONG_DAY_TRACE=1 prints what is held after every round.

#include "app/application.h"
#include "app/file_types.h"
#include "devtools/careless/roads.h"
#include "devtools/samples/two_channel_sample.h"
#include "foundation/parallel.h"
#include "foundation/registry.h"
#include "long_day/holdings.h"
#include "simulator/running_simulator.h"
#include "ui/modal.h"
#include "ui/progress.h"
#include "views/bscan/live_bscan.h"
#include "views/cscan/live/live_cscan.h"
#include "views/strips/live/live_strips.h"

#include <QDropEvent>
#include <QMimeData>
#include <QProcess>

#include <gtest/gtest.h>
#include <iostream>
#include <latch>

static void PrintTo(const LiveScreen& screen, std::ostream* out) {
    *out << screen.Name;
}

namespace {

/// Parallel loops start their workers when they first need them, and keep them.
void StartAllWorkers() {
    const int cores = tbb::this_task_arena::max_concurrency();
    std::latch all(cores);
    const QDeadlineTimer deadline(10'000);
    ParallelFor(size_t(cores), [&](size_t) {
        for (all.count_down(); !all.try_wait() && !deadline.hasExpired();)
            QThread::msleep(1);
    });
}

/// The program runs on the GUI thread as it always does; the work is told on another.
class LongDay : public testing::Test {
protected:
    explicit LongDay(int16_t generation = 2)
        : Instrument({.Generation = generation, .ChannelCount = 2}) {
        // Or each thread's heap keeps up to twice the largest block that it ever gave back.
        mallopt(M_TRIM_THRESHOLD, 128 << 10);
    }
    void RunProgram(const std::function<void()>& work) {
        const std::unique_ptr<QThread> inspector(QThread::create([&] {
            try {
                Until("the browser is there", [] { return IsAt(ScreenCode::Browser); });
                work();
            } catch (const std::runtime_error& error) {
                ADD_FAILURE() << error.what();
            }
            Later([] { AfterAllDialogs([] { QApplication::exit(); }); });
        }));
        qputenv("MOTOR_CLIENT_PACE", "20");
        StartAllWorkers();
        inspector->start();
        EXPECT_EQ(CApplication().Run(), 0);
        inspector->wait();
    }

    /// The first rounds fill caches; what is held after them has to do for the rest.
    void ExpectNoGrowth(const std::string& name, const std::function<void()>& round) {
        const int rounds = std::max(qEnvironmentVariableIntValue("LONG_DAY_ROUNDS"), 4);
        const int first = std::min(rounds / 2, 10);
        for (int i = 0; i < first; ++i)
            round();
        const Holdings before = Settled();
        for (int i = first; i < rounds; ++i) {
            round();
            if (qEnvironmentVariableIsSet("LONG_DAY_TRACE"))
                std::cout << name << ' ' << i + 1 << ": " << Settled() << std::endl;
        }
        Holdings after = Settled();
        // Of parallel loops there is a spare worker now and then; a leak is one in every round,
        // also in those that follow.
        constexpr int SpareWorkers = 8;
        int most = std::min(rounds - first, SpareWorkers);
        for (; after.Threads >= before.Threads + most && most < SpareWorkers; ++most) {
            round();
            after = Settled();
        }
        std::cout << name << "\n  round " << first << ": " << before << "\n  round " << rounds
                  << ": " << after << std::endl;
        // Kilobytes: each worker gets its own tables, and the socket keeps up to 2 MB of buffers.
        constexpr long HeapNoise = 4000;
        EXPECT_LE(after.HeapKilobytes, before.HeapKilobytes + HeapNoise) << name;
#ifndef __SANITIZE_ADDRESS__ // which keeps what was freed
        constexpr long KeptByAllocator = 15'000;
        EXPECT_LE(after.ResidentKilobytes, before.ResidentKilobytes + KeptByAllocator) << name;
#endif
        EXPECT_LT(after.Threads, before.Threads + most) << name;
        EXPECT_LE(after.Handles, before.Handles) << name;
        EXPECT_LE(after.TemporaryFiles, before.TemporaryFiles) << name;
        EXPECT_LE(after.Widgets, before.Widgets) << name;
    }

    /// The condition is asked on the GUI thread.
    static void Until(const std::string& what, const std::function<bool()>& condition) {
        const QDeadlineTimer deadline(60'000);
        for (bool reached = false;; QThread::msleep(15)) {
            Ask([&] { reached = condition(); });
            if (reached)
                return;
            if (deadline.hasExpired())
                throw std::runtime_error("It never happens that " + what + ShownNow());
        }
    }
    static void Ask(const std::function<void()>& question) {
        QMetaObject::invokeMethod(qApp, question, Qt::BlockingQueuedConnection);
    }
    /// For what may wait for a dialog.
    static void Later(const std::function<void()>& deed) {
        QMetaObject::invokeMethod(qApp, deed, Qt::QueuedConnection);
    }
    static void UseLater(QWidget* aim) {
        Later([aim = QPointer(aim)] { Use(aim); });
    }
    static void GoTo(ScreenCode goal) {
        Until("he reaches screen " + std::to_string(int(goal)), [goal] {
            UseLater(NextOnRoadTo(goal));
            return IsAt(goal);
        });
    }

    static void PrepareScans() {
        Ask([] {
            WriteTwoChannelSample(Paths::ResultsRoot());
            CMotorXYScanSettings{.ScanSpeed = 200}.SaveToRegistry();
        });
    }
    /// Goes to this live screen and waits until something is recorded. A scan by hand begins by
    /// itself.
    static void ScanAt(ScreenCode place) {
        GoTo(place);
        Until("something is recorded", [place] {
            CBaseDialog* screen = NavigationScreen();
            if (QWidget* answer = NextOnRoadTo(place); answer || !IsAt(place)) {
                UseLater(answer);
                return false;
            }
            if (const auto* line = qobject_cast<CLiveLineScreen*>(screen)) {
                if (line->GetState() == CLiveLineScreen::State::Idle)
                    UseLater(StartButtonOf(screen));
                return line->GetState() == CLiveLineScreen::State::Scanning;
            }
            UseLater(StartButtonOf(screen));
            return dynamic_cast<CDLGT_CScan&>(*screen).Plan().Data()->Records().Count() > 0;
        });
    }

    RunningSimulator Instrument;

private:
    Holdings Settled() {
        Instrument.Order("forget");
        Holdings held;
        for (int turn = 0; turn < 3; ++turn) // of the event loop, for what is deleted later
            Ask([&] {
                Provide<SettingsStore>::Current()->Flush(); // else it may be writing, now and then
                held = Holdings::Now();
            });
        return held;
    }
    static std::string ShownNow() {
        std::string names = "; shown:";
        Ask([&] {
            for (const QWidget* window : QApplication::topLevelWidgets())
                if (window->isVisible())
                    names += std::string(" ") + window->metaObject()->className();
        });
        return names;
    }

    SearchRange m_range{{QHostAddress(Instrument.Address())}};
    Provide<SearchRange> m_provideRange{m_range};
};

// --- Files

void DropOnBrowser(const QString& path) {
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(path)});
    QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(NavigationScreen(), &enter);
    QDropEvent drop({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(NavigationScreen(), &drop);
}

bool ShowsAFile() {
    const auto windows = FileWindows();
    return !windows.empty() && !windows[0]->testAttribute(Qt::WA_DontShowOnScreen) &&
           !qobject_cast<CProgressDlg*>(QApplication::activeModalWidget());
}

TEST_F(LongDay, FilesOfEachKindAreOpenedAndClosed) {
    const QDir folder(Paths::ResultsRoot());
    ASSERT_EQ(QProcess::execute(Paths::Program() + "/pelvista-samples", {folder.path()}), 0);
    std::map<QString, QString> largest; // of each kind: it has the camera's pictures
    for (const QFileInfo& file : folder.entryInfoList(QDir::Files, QDir::Size))
        if (FindFileType(file.filePath()))
            largest.emplace(file.suffix(), file.filePath());
    ASSERT_GE(largest.size(), 12u);
    if (const QString only = qEnvironmentVariable("LONG_DAY_KINDS"); !only.isEmpty())
        std::erase_if(largest, [&](const auto& file) { return !only.contains(file.first); });
    RunProgram([&] {
        for (const auto& [kind, file] : largest)
            ExpectNoGrowth(kind.toStdString(), [path = file] {
                Later([=] { DropOnBrowser(path); });
                Until("the file is shown", ShowsAFile);
                Ask([] { FileWindows().at(0)->grab(); });
                Until("the file is closed", [] {
                    const auto windows = FileWindows();
                    QWidget* dialog = QApplication::activeModalWidget();
                    if (!windows.empty())
                        UseLater(dialog ? dialog : windows[0]);
                    return windows.empty();
                });
            });
    });
}

// --- Live screens

class LongDayOnScreen : public LongDay, public testing::WithParamInterface<LiveScreen> {};

TEST_P(LongDayOnScreen, ItIsEnteredAndLeft) {
    RunProgram([&] {
        PrepareScans();
        ExpectNoGrowth(GetParam().Name, [] {
            ScanAt(GetParam().Code);
            GoTo(ScreenCode::MainMenu);
            GoTo(ScreenCode::OperateMenu);
        });
    });
}

INSTANTIATE_TEST_SUITE_P(Each, LongDayOnScreen,
                         testing::ValuesIn(LiveScreens().begin(), LiveScreens().end()),
                         [](const auto& test) { return test.param.Name; });

// --- An instrument that is slow, and does nothing that it wasn't told to

/// Whether this depth was found so far along a line, or anywhere in an area; millimetres.
bool HasFound(CBaseDialog* screen, double depth, double along) {
    const auto fits = [&](double place, double found) {
        return std::abs(place - along) < 1 && std::abs(found - depth) < 0.5;
    };
    if (const auto* plate = dynamic_cast<CBScanDialog*>(screen)) {
        const BScanData& scan = plate->Scan();
        for (int i = 0; i < scan.GetAScanCount(); ++i)
            if (fits(scan.IndexToPosition(float(i)), scan.GetDepth(i)))
                return true;
    } else if (auto* chart = dynamic_cast<CDLG_MultiStrip*>(screen)) {
        const Strip& strip = chart->Inspection().Strips[0];
        const std::vector<ColumnResult> columns = strip.EvaluateAllSamples();
        for (int i = 0; i < std::ssize(columns); ++i)
            if (columns[size_t(i)].Echo && fits(strip.MiddleOf(i), columns[size_t(i)].Depth))
                return true;
    } else if (const auto* plan = dynamic_cast<CDLGT_CScan*>(screen)) {
        const CScanData& scan = *plan->Plan().Data();
        for (int column = 0; column < scan.Grid().Columns; ++column)
            for (int row = 0; row < scan.Grid().Rows; ++row)
                if (fits(along, scan.Distance({row, column}).value_or(0)))
                    return true;
    }
    return false;
}

class StrictInstrument : public LongDay,
                         public testing::WithParamInterface<std::tuple<LiveScreen, int>> {
protected:
    StrictInstrument() : LongDay(int16_t(std::get<int>(GetParam()))) {}
};

TEST_P(StrictInstrument, TheMenusLeadToEachScanAndItReadsTrue) {
    for (const char* habit : {"ready 7000", "parts 1", "gate 1", "chosen 1", "anew 1", "zero 2000"})
        ASSERT_EQ(Instrument.Order(QString("habit ") + habit), "ok\n");
    RunProgram([] {
        PrepareScans();
        Ask([] {
            for (const char* kind : {"MultiStrip", "FDBScan", "MultiAScan"})
                CRegistry(QString("KAVORN\\PELVISTA\\") + kind).WriteInt("IsTimeMode", 0);
            CMotorXYScanSettings{.ScanSpeed = 200, .UsingEncoder = true, .SingleEncoder = false}
                .SaveToRegistry();
        });
        const ScreenCode code = std::get<LiveScreen>(GetParam()).Code;
        ScanAt(code);
        if (code == ScreenCode::Tofd || code == ScreenCode::FloorMap) // they have no such depths
            return;
        if (code != ScreenCode::MultiStrip) // whose gate ends before the wall
            Until("the wall is 12 mm thick", [] { return HasFound(NavigationScreen(), 12, 30); });
        if (code != ScreenCode::XY && code != ScreenCode::MotorXY)
            Until("the flaw is at 50 mm", [] { return HasFound(NavigationScreen(), 5, 50); });
    });
}

INSTANTIATE_TEST_SUITE_P(Generation, StrictInstrument,
                         testing::Combine(testing::ValuesIn(LiveScreens().begin(),
                                                            LiveScreens().end()),
                                          testing::Values(1, 2)),
                         [](const auto& test) {
                             return std::get<0>(test.param).Name +
                                    std::to_string(std::get<1>(test.param));
                         });

} // namespace
