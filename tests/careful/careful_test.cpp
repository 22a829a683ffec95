// The operator who knows the truth. CAREFUL_SEED=7 CAREFUL_STEPS=2000 test_careful gives him other
// ideas and more time, CAREFUL_WALK="water 8; IEActive 1" a way of yours. He passes over faults
// whose names begin as one in CAREFUL_PASS="s(A); Gain after" does. Steps whose names begin as one
// in CAREFUL_LIKES="dgs; view" does, he takes ten times as often. While he scans, his instrument
// has habits of real ones, which his seed draws, too ("habit", "still", "silence").

#include "careful/bscan_walk.h"
#include "careful/floor_walk.h"
#include "careful/line_roads_walk.h"
#include "careful/motor_walk.h"
#include "careful/pages_walk.h"
#include "careful/pair_walk.h"
#include "careful/pulser_walk.h"
#include "careful/recorded_bscan_walk.h"
#include "careful/recorded_cscan_walk.h"
#include "careful/recorded_strips_walk.h"
#include "careful/recorded_tofd_walk.h"
#include "careful/strips_walk.h"
#include "careful/tofd_walk.h"
#include "careful/views_scan_walk.h"
#include "careful/views_walk.h"
#include "careful/xy_walk.h"

#include <iostream>

namespace {

/// What is still to be mended. He passes over it; nothing else is let through.
struct KnownFault {
    const char* Name; ///< the beginning of Fault::Name
    const char* Reason;
};
const std::vector<KnownFault> KnownFaults{};

bool IsKnown(const Fault& fault) {
    for (const QString& name : qEnvironmentVariable("CAREFUL_PASS").split(u';', Qt::SkipEmptyParts))
        if (fault.Name.startsWith(name.trimmed()))
            return true;
    return !qEnvironmentVariableIsSet("CAREFUL_ALL") &&
           std::ranges::any_of(KnownFaults, [&](const KnownFault& known) {
               return fault.Name.startsWith(QLatin1String(known.Name));
           });
}

std::vector<Habit> HabitsToday(std::vector<Habit> habits) {
    for (const QString& name :
         qEnvironmentVariable("CAREFUL_LIKES").split(u';', Qt::SkipEmptyParts))
        for (Habit& habit : habits)
            if (QLatin1String(habit.What).startsWith(name.trimmed()))
                habit.Weight *= 10;
    return habits;
}

/// In scans, his instrument has some habits of a real one from the start, and others later.
template <class Operator>
Walk WalkOfSeed(uint32_t seed, int steps) {
    const std::span<const Habit> usual = Operator::Habits();
    std::vector<Habit> habits(usual.begin(), usual.end());
    Walk walk;
    if constexpr (std::derived_from<Operator, ScanWalk>) {
        const std::vector<Habit> real = ScanWalk::OfRealInstrument();
        habits.insert(habits.end(), real.begin(), real.end());
        walk = RandomWalk(real, seed, 3);
    }
    const Walk way = RandomWalk(HabitsToday(habits), seed, steps);
    walk.insert(walk.end(), way.begin(), way.end());
    return walk;
}

/// A fault that he met, and the walk up to there.
struct Met {
    Fault What;
    size_t Steps = 0;
};

/// The first of each kind that isn't known or, with a name, just that one.
template <class Operator>
std::vector<Met> Go(const LiveCase& live, const Walk& walk, const QString& name = {}) {
    SaveModesFor(walk, live);
    Operator operatorAtWork(live);
    std::vector<Met> all;
    for (size_t i = 0; i < walk.size() && (name.isEmpty() || all.empty()); ++i) {
        if (qEnvironmentVariableIsSet("CAREFUL_TALK"))
            std::cout << walk[i].Text().toStdString() << std::endl;
        const auto fault = operatorAtWork.Take(walk[i]);
        if (fault && qEnvironmentVariableIsSet("CAREFUL_TALK"))
            std::cout << "   but " << fault->Name.toStdString() << ": "
                      << fault->Details.toStdString() << std::endl;
        if (fault && (name.isEmpty() ? !IsKnown(*fault) : fault->Name == name) &&
            std::ranges::none_of(all,
                                 [&](const Met& met) { return met.What.Name == fault->Name; })) {
            all.push_back({*fault, i + 1});
            if (name.isEmpty()) // the shortest way takes a while
                std::cout << "step " << i + 1 << ": " << fault->Name.toStdString() << ", "
                          << fault->Details.toStdString() << std::endl;
        }
    }
    if (name.isEmpty())
        std::cout << "steps taken: " << operatorAtWork.StepsTaken()
                  << ", echoes read: " << operatorAtWork.EchoesRead() << '\n';
    return all;
}

std::string NameOfCase(const testing::TestParamInfo<LiveCase>& tested) {
    return QString("generation%1%2")
        .arg(tested.param.Generation)
        .arg(tested.param.Imperial ? "_in" : "_mm")
        .toStdString();
}
using Careful = testing::TestWithParam<LiveCase>;
INSTANTIATE_TEST_SUITE_P(, Careful,
                         testing::Values(LiveCase{1, false}, LiveCase{2, false}, LiveCase{1, true},
                                         LiveCase{2, true}),
                         NameOfCase);
/// What was recorded is evaluated without the hardware.
using CarefulAfterwards = testing::TestWithParam<LiveCase>;
INSTANTIATE_TEST_SUITE_P(, CarefulAfterwards,
                         testing::Values(LiveCase{1, false}, LiveCase{2, true}), NameOfCase);

template <class Operator>
void LetHimWork(int usualSteps, int usualSeed = 0) {
    const uint32_t seed = qEnvironmentVariable("CAREFUL_SEED", QString::number(usualSeed)).toUInt();
    const int steps = qEnvironmentVariable("CAREFUL_STEPS", QString::number(usualSteps)).toInt();
    const QString given = qEnvironmentVariable("CAREFUL_WALK");
    const LiveCase& live = testing::TestWithParam<LiveCase>::GetParam();
    const Walk walk = given.isEmpty() ? WalkOfSeed<Operator>(seed, steps) : WalkFrom(given);
    const std::vector<Met> all = Go<Operator>(live, walk);
    const QDeadlineTimer patience(120'000); // whoever has more goes on with CAREFUL_WALK
    for (const Met& met : all) {
        Fault fault = met.What;
        const auto leadsThere = [&](const Walk& shorter) {
            if (patience.hasExpired())
                return false;
            const std::vector<Met> found = Go<Operator>(live, shorter, met.What.Name);
            if (found.empty())
                return false;
            fault = found.front().What;
            if (shorter.size() < 100) // in case that somebody can't wait
                std::cout << "   " << TextOf(shorter).toStdString() << std::endl;
            return true;
        };
        const Walk way =
            ShortestWay({walk.begin(), walk.begin() + ptrdiff_t(met.Steps)}, leadsThere);
        ADD_FAILURE() << "seed " << seed << ": " << fault.Name.toStdString() << ", "
                      << fault.Details.toStdString() << "\nthe shortest way"
                      << (patience.hasExpired() ? " so far: " : ": ") << TextOf(way).toStdString();
    }
}

TEST_P(Careful, WhatWasSetOnThePulserScreenStaysAndReadsTrue) {
    LetHimWork<PulserWalk>(120);
}

TEST_P(Careful, EachViewOfAMultiAScanKeepsWhatWasSetInIt) {
    LetHimWork<ViewsWalk>(60);
}

TEST_P(Careful, EachOfTwoChannelsKeepsWhatWasSetInIt) {
    LetHimWork<PairWalk>(60);
}

TEST_P(Careful, EachKindOfLineScanKeepsWhatWasSetOnItsScreens) {
    LetHimWork<LineRoadsWalk>(15);
}

TEST_P(Careful, EachColumnOfABScanHasTheDepthOfThePlate) {
    LetHimWork<BScanWalk>(20);
}

TEST_P(Careful, EachColumnOfAStripHasTheDepthOfThePlate) {
    LetHimWork<StripsWalk>(30);
}

TEST_P(Careful, EachColumnOfAnFdbScanHasTheDepthOfThePlate) {
    LetHimWork<FdbWalk>(20, 8); // others find no echo in so short a time
}

TEST_P(Careful, EachColumnOfAMultiAScanHasTheDepthOfThePlate) {
    LetHimWork<ViewsScanWalk>(20);
}

TEST_P(Careful, EachCellOfAnXyScanHasTheDepthOfThePlate) {
    LetHimWork<XyWalk>(25);
}

TEST_P(Careful, EachCellOfAMotorisedScanHasTheDepthOfThePlate) {
    LetHimWork<MotorWalk>(20);
}

TEST_P(Careful, EachColumnOfATofdScanHasTheWeldsCrack) {
    LetHimWork<TofdWalk>(30);
}

TEST_P(Careful, AFloorMapHasThePitsInTheirPlaces) {
    LetHimWork<FloorWalk>(25);
}

TEST_P(Careful, TheScanHasWhatWasSetOnItsPages) {
    LetHimWork<PagesWalk>(20);
}

TEST_P(CarefulAfterwards, ARecordedBScanIsReadAsItIsSet) {
    LetHimWork<RecordedBScanWalk>(40);
}

TEST_P(CarefulAfterwards, ARecordedXyScanIsReadAsItIsSet) {
    LetHimWork<RecordedXyWalk>(60);
}

TEST_P(CarefulAfterwards, ARecordedMotorScanIsReadAsItIsSet) {
    LetHimWork<RecordedMotorWalk>(40);
}

TEST_P(CarefulAfterwards, ARecordedFloorMapKeepsItsPitInItsPlace) {
    LetHimWork<RecordedFloorWalk>(30);
}

TEST_P(CarefulAfterwards, ARecordedTofdScanIsReadAsItIsSet) {
    LetHimWork<RecordedTofdWalk>(40);
}

TEST_P(CarefulAfterwards, RecordedStripsAreReadAsTheyAreSet) {
    LetHimWork<RecordedStripsWalk>(40);
}

TEST_P(CarefulAfterwards, ARecordedFdbScanIsReadAsItIsSet) {
    LetHimWork<RecordedFdbWalk>(40);
}

TEST_P(CarefulAfterwards, ARecordedMultiAScanIsReadAsItIsSet) {
    LetHimWork<RecordedViewsWalk>(40);
}

} // namespace
