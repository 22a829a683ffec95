// DGS mode decides half of a channel's settings. What was set before comes back after it, whatever
// happens in between.

#include "foundation/current.h"
#include "model/channel/dgs_data.h"
#include "model/channel/pulrec.h"
#include "model/preferences.h"
#include "platform/settings_store.h"
#include "support/recording_instrument.h"
#include "support/set_params.h"
#include "support/synthetic_ascan.h"

#include <QTemporaryDir>

#include <functional>
#include <gmock/gmock.h>

using enum Param;

namespace {

class DgsMode : public testing::Test, public MessageTarget {
protected:
    DgsMode() {
        info.IEAvailable = true;
        channel->SetOwnerWindow(this);
    }
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::LeftByMode)
            told = *message.Data<std::vector<Param>>();
        return 0;
    }
    void Type(std::initializer_list<Setting> settings) {
        for (const auto& [param, value] : settings)
            channel->ChangeParamValue(param, value);
    }
    /// What somebody who has set so much sees on all pages and buttons.
    std::map<std::string, float> WhatWasSet() const {
        std::map<std::string, float> set;
        for (int i = 0; i < ParamCount; ++i) {
            const CPulrecParam& param = channel->At(Param(i));
            const bool rests = (Param(i) == AGain && !channel->AGainOn) ||
                               (Param(i) == BGain && !channel->BGainOn) || Param(i) == DGSGain;
            if (rests || param.Key().isEmpty())
                continue;
            set[param.Key().toStdString()] = param.OwnValue();
            set[param.Key().toStdString() + " in force"] = param.GetValue();
            set[param.Key().toStdString() + "'s step"] = float(param.StepIndex());
        }
        set["view A"] = channel->GateView.ShowsA();
        set["own gain A"] = channel->GetGainZoneA().On;
        set["own gain B"] = channel->GetGainZoneB().On;
        set["level"] = channel->StandardLevelOn;
        set["lock"] = channel->Curves.DACLock;
        set["threshold on curve"] = channel->Curves.DacThreshold;
        if (channel->GetParamInt(DACPoints) > 1)
            for (const size_t point : {100, 300})
                set["curve at " + std::to_string(point)] =
                    std::round(channel->Curves.DacTable[0][point] * 100);
        return set;
    }
    void Record(std::initializer_list<std::pair<float, int>> points) {
        std::vector<DacPoint> recorded;
        for (const auto& [time, sample] : points)
            recorded.push_back({.Time = time, .Gain = 30, .SampleLevel = sample});
        channel->At(DACPoints).SetMax(float(points.size()));
        channel->At(DACPoints).ForceValue(float(points.size()));
        channel->TakeStoredPoints(recorded);
        channel->RebuildDacTable();
    }
    void StepTo(Param param, float item) {
        for (int step = 0; step < 8 && channel->GetParamFloat(param) != item; ++step)
            channel->StepParamUp(param);
        ASSERT_EQ(channel->GetParamFloat(param), item);
    }
    void Compute() {
        channel->EnterDgsMode();
        channel->DgsData().SelectProbe(0);
        channel->DgsData().SelectDiameter(5);
        channel->RecomputeDgsCurves();
        ASSERT_TRUE(channel->SetGainFromDgs(false));
    }
    void Apply() {
        Compute();
        channel->DgsApplied = true;
        channel->CloseDgsPanel();
        ASSERT_EQ(channel->GetDacMode(), DacMode::Dgs);
    }

    struct Step {
        const char* Name;
        std::function<void()> Do;
    };
    const std::vector<Step> SetUps{
        {"gates with own gains",
         [this] {
             Type({{bSwitch, 1}, {Gain, 24}, {AGain, 36}, {BGain, 12}, {bThreshold, 35}});
         }},
        {"pulser and filter",
         [this] {
             Type({{Filter, 1},
                   {LowCut, 1},
                   {HighCut, 9},
                   {PRF, 700},
                   {PulseWidth, 9},
                   {PulseShape, 1},
                   {Damping, 3},
                   {Angle, 45},
                   {Thickness, 33},
                   {Averaging, 3},
                   {Reject, 12},
                   {AlarmLogicA, 1},
                   {AlarmSwitchB, 1},
                   {MeasValue, 3},
                   {MeasMode, 1},
                   {APIK, 0.7F}});
         }},
        {"water",
         [this] {
             Type({{IEStart, 5}, {IEEnd, 15}, {IEThreshold, 33}, {IEActive, 1}});
             channel->TrackInterfaceEcho(9);
         }},
        {"gate A's view", [this] { channel->SetGateAView(true); }},
        {"gate A's view behind water",
         [this] {
             Type({{IEStart, 5}, {IEEnd, 15}, {IEActive, 1}});
             channel->TrackInterfaceEcho(9);
             channel->SetGateAView(true);
             channel->OnInstrumentIEFlags();
         }},
        {"standard level", [this] { channel->EnableStandardLevel(true); }},
        {"DAC",
         [this] {
             Record({{5, 900'000}, {9, 500'000}, {12, 200'000}});
             StepTo(DACMode, ValueOf(DacMode::Curve));
             channel->SetDacCurveOffset(0, 3);
             channel->SetDacCurveOffset(1, -6);
             channel->Curves.DacThreshold = 6;
         }},
        {"TCG",
         [this] {
             Record({{5, 900'000}, {9, 500'000}});
             StepTo(DACMode, ValueOf(DacMode::Tcg));
         }},
        {"dB/mm",
         [this] {
             StepTo(DACMode, ValueOf(DacMode::Recording));
             Type({{DBMM, 0.1F}});
             StepTo(DACMode, ValueOf(DacMode::Curve));
         }},
    };
    const std::vector<Step> Meanwhile{
        {"nothing", [] {}},
        {"more gain and range",
         [this] {
             Type({{Gain, 50}, {Range, 70}});
         }},
        {"left and entered",
         [this] {
             channel->SaveToRegistry();
             channel->LoadFromRegistry("Other");
             Type({{Gain, 7}, {Range, 33}, {IEStart, 3}, {aStart, 1}});
             channel->SaveToRegistry();
             channel->LoadFromRegistry("Set-up");
         }},
        {"another set-up in DGS mode",
         [this] {
             channel->SaveToRegistry();
             channel->LoadFromRegistry("Other");
             Type({{Gain, 7}, {Range, 33}, {IEStart, 3}, {aStart, 1}});
             Apply();
             channel->SaveToRegistry();
             channel->LoadFromRegistry("Set-up");
         }},
        {"restart",
         [this] {
             channel->SaveToRegistry();
             channel = std::make_unique<CPulrec>(ChannelKind::Live);
             channel->SetOwnerWindow(this);
             channel->LoadFromRegistry("Set-up");
         }},
        {"file",
         [this] {
             const QString path = m_folder.filePath("set-up.prms");
             ASSERT_EQ(channel->SaveSettingsFile(path, {.IncludeDgs = true}), ResultCode::Ok);
             channel->LoadFromRegistry("Other");
             Type({{Gain, 7}, {Range, 33}, {IEStart, 3}, {aStart, 1}});
             Apply();
             ASSERT_EQ(channel->LoadSettingsFile(path), ResultCode::Ok);
             channel->Unfreeze();
         }},
        {"copy",
         [this] {
             auto copy = std::make_unique<CPulrec>(ChannelKind::Live);
             copy->CopyFrom(*channel);
             copy->ContextName = "Copy";
             copy->SetOwnerWindow(this);
             channel->LoadFromRegistry("Other");
             Apply();
             channel = std::move(copy);
         }},
        {"file of a scan, whose settings are saved again",
         [this] {
             const QString path = m_folder.filePath("scan.prms");
             CPulrec scan, recording, screen;
             scan.CopyFrom(*channel);
             ASSERT_EQ(scan.SaveSettingsFile(path, {.IncludeDgs = true}), ResultCode::Ok);
             recording.Recorded = true;
             ASSERT_EQ(recording.LoadSettingsFile(path), ResultCode::Ok);
             screen.CopyFrom(recording);
             ASSERT_EQ(screen.SaveSettingsFile(path, {.IncludeDgs = true}), ResultCode::Ok);
             channel->LoadFromRegistry("Other");
             ASSERT_EQ(channel->LoadSettingsFile(path), ResultCode::Ok);
             channel->Unfreeze();
         }},
        {"an instrument without interface gate",
         [this] {
             info.IEAvailable = false;
             channel->OnIEGateCapability();
             info.IEAvailable = true;
             channel->OnIEGateCapability();
         }},
    };
    void SetUp(const Step& setUp) {
        channel->LoadFromRegistry(QString("New %1").arg(setUp.Name));
        channel->ContextName = "Set-up";
        Type({{USVelocity, 5920},
              {Range, 40},
              {ProbeDelay, 4.1F},
              {DisplayDelay, 1},
              {aSwitch, 1},
              {aStart, 3},
              {aWidth, 12},
              {Gain, 30}});
        channel->At(Range).SetStepIndex(3);
        setUp.Do();
        told.clear();
    }

    SettingsStore store{QString()};
    Provide<SettingsStore> provide{store};
    InstrumentInfo info;
    Provide<InstrumentInfo> provideInfo{info};
    RecordingInstrument instrument;
    std::unique_ptr<CPulrec> channel = std::make_unique<CPulrec>(ChannelKind::Live);
    std::vector<Param> told;

private:
    QTemporaryDir m_folder;
};

/// What differs, to be read.
std::string Changed(const std::map<std::string, float>& before,
                    const std::map<std::string, float>& now) {
    std::ostringstream changed;
    for (const auto& [name, value] : before)
        if (const auto has = now.find(name); has == now.end())
            changed << name << ": " << value << " -> none; ";
        else if (std::abs(has->second - value) > 1e-4F)
            changed << name << ": " << value << " -> " << has->second << "; ";
    return changed.str();
}

TEST_F(DgsMode, LeavesNothingBehindWhereItsPanelWasOnlyLookedAt) {
    for (const Step& setUp : SetUps)
        for (const bool computes : {false, true}) {
            SetUp(setUp);
            const auto before = WhatWasSet();
            if (computes)
                Compute();
            else
                channel->EnterDgsMode();
            channel->CloseDgsPanel();
            EXPECT_EQ(Changed(before, WhatWasSet()), "") << setUp.Name;
        }
}

TEST_F(DgsMode, GivesAllBackWhenItIsEnded) {
    for (const Step& setUp : SetUps)
        for (const Step& meanwhile : Meanwhile) {
            SetUp(setUp);
            const auto before = WhatWasSet();
            Apply();
            meanwhile.Do();
            const auto foretold = channel->SettingsWithoutDgs();
            channel->EnterDgsMode();
            channel->BeginDgsModify();
            channel->CloseDgsPanel();
            SCOPED_TRACE(std::string(setUp.Name) + ", " + meanwhile.Name);
            EXPECT_EQ(Changed(before, WhatWasSet()), "");
            for (int i = 0; i < ParamCount; ++i) // else files would seem to lack them
                if (Param(i) != AGain && Param(i) != BGain && Param(i) != DGSGain) {
                    EXPECT_EQ(foretold->At(Param(i)).OwnValue(), channel->At(Param(i)).OwnValue())
                        << i;
                }
        }
}

TEST_F(DgsMode, HasItsWholeCurveAlsoWhenPointsWereToBeRecordedWithoutAGate) {
    StepTo(DACMode, ValueOf(DacMode::Recording));
    Type({{aSwitch, 0}});
    ShowEchoes(*channel, {}, 30);
    Apply();
    EXPECT_GT(channel->DgsData().PointCount(), 2);
    EXPECT_EQ(channel->GetParamInt(DACPoints), channel->DgsData().PointCount());
}

TEST_F(DgsMode, KeepsTheDisplayThatItsCurveIsMadeFor) {
    SetUp(SetUps.front());
    Apply();
    for (const FreezeMode mode : {FreezeMode::Live, FreezeMode::PeakHold}) {
        channel->SetFreezeMode(mode);
        channel->StepParamUp(Display);
        EXPECT_EQ(channel->GetDisplayMode(), DisplayMode::FullWave);
    }
    channel->LeaveDgsMode();
    channel->StepParamUp(Display);
    EXPECT_NE(channel->GetDisplayMode(), DisplayMode::FullWave);
}

/// Its echo falls by the square of the path, and by what the material takes there and back.
TEST_F(DgsMode, AFlatBottomedHoleReadsAsLargeHoweverFarAwayItIs) {
    constexpr double Nearest = 60, LossPerMillimetre = 0.1; // 7 near fields of this probe, and dB
    Compute();
    channel->BeginDgsModify();
    Type({{MatAtten, 1000 * float(LossPerMillimetre)}});
    ASSERT_TRUE(channel->SetGainFromDgs(false));
    channel->DgsApplied = true;
    channel->CloseDgsPanel();
    const auto read = [&](double path) {
        const double height = 0.5 * std::pow(Nearest / path, 2) *
                              std::pow(10, -2 * (path - Nearest) * LossPerMillimetre / 20);
        Type({{aSwitch, 1}, {aStart, float(path) - 5}, {aWidth, 10}, {aThreshold, 5}});
        ShowEchoes(*channel, {{path / double(channel->GetParamFloat(Range)), height}}, 40);
        return channel->FormatReadout(channel->CurrentAScan(), ReadoutKind::CurveLevelA)->Value;
    };
    const float size = read(Nearest);
    const auto expectAsLarge = [&] {
        for (double path = Nearest; path < 190; path += 7)
            EXPECT_NEAR(read(path), size, 0.6) << path << " mm away";
    };
    expectAsLarge();
    Type({{Gain, channel->GetParamFloat(Gain) + 30}});
    expectAsLarge();
    channel->LeaveDgsMode();
    expectAsLarge();

    Type({{Gain, 30}});
    channel->Curves.DacThreshold = 0;
    ShowEchoes(*channel, {}, 40);
    EXPECT_FALSE(HasFlank(channel->CurrentAScan().GateA)) << "silence, however low the curve";
}

/// The diagram is in millimetres.
TEST_F(DgsMode, EndsWhereInchesAreChosenAndGoesOnWithMillimetres) {
    SetUp(SetUps.front());
    const auto before = WhatWasSet();
    Apply();
    const auto chooseUnit = [this](LengthUnit unit) {
        channel->SaveToRegistry();
        GetAppPreferences().MeasUnit = unit;
        channel->ApplyAppSettings();
        channel->LoadFromRegistry(unit == LengthUnit::Inches ? "In inches" : "Set-up");
    };
    chooseUnit(LengthUnit::Inches);
    Type({{IEActive, 1}});
    channel->TrackInterfaceEcho(9);
    EXPECT_EQ(channel->GetParamFloat(ProbeDelay), 9);
    chooseUnit(LengthUnit::Millimetres);
    ASSERT_EQ(channel->GetDacMode(), DacMode::Dgs);
    channel->EnterDgsMode();
    channel->BeginDgsModify();
    channel->CloseDgsPanel();
    EXPECT_EQ(Changed(before, WhatWasSet()), "");
}

TEST_F(DgsMode, LeavesOnlyItsCurveAndWhatThatNeeds) {
    constexpr std::array OfCurve{DACMode, DACPoints, DacCurve, Curve1, Curve2, Curve3, DBMM, APIK};
    constexpr std::array OfProbe{Gain, Range, DisplayDelay, ProbeDelay, USVelocity, Angle};
    for (const Step& setUp : SetUps)
        for (const Step& meanwhile : Meanwhile) {
            SCOPED_TRACE(std::string(setUp.Name) + ", " + meanwhile.Name);
            SetUp(setUp);
            auto before = WhatWasSet();
            const bool behindWater = channel->FollowsInterfaceEcho();
            Apply();
            meanwhile.Do();
            channel->LeaveDgsMode();

            std::vector<Param> news; // he sees them, but hasn't set them, or DGS had them off
            for (const Param param : OfProbe)
                if (!(behindWater && (param == DisplayDelay || param == ProbeDelay)) &&
                    before.at(channel->At(param).Key().toStdString()) !=
                        channel->GetParamFloat(param))
                    news.push_back(param);
            for (const Param param : {aSwitch, bSwitch, IEActive})
                if (before.at(channel->At(param).Key().toStdString()) != 0)
                    news.push_back(param);
            for (const auto& [param, isOwn] :
                 {std::pair(AGain, channel->AGainOn), {BGain, channel->BGainOn}})
                if (isOwn)
                    news.push_back(param);
            EXPECT_THAT(told, testing::UnorderedElementsAreArray(news));

            channel->TrackInterfaceEcho(9);
            const auto forget = [&](std::span<const Param> params) {
                for (const Param param : params)
                    for (const char* part : {"", " in force", "'s step"})
                        before.erase(channel->At(param).Key().toStdString() + part);
            };
            forget(OfCurve);
            forget(std::span(OfProbe).first(behindWater ? 2 : OfProbe.size()));
            forget(std::span(OfProbe).last(2));
            if (before.at("view A")) // which ends, as the surface lies elsewhere now
                before.erase("DisplayDelay in force");
            for (const char* ofDisplay :
                 {"HighFFT in force", "view A", "curve at 100", "curve at 300"})
                before.erase(ofDisplay);
            EXPECT_EQ(Changed(before, WhatWasSet()), "");
        }
}

/// The mode decides its diagram's values, and switches a few things off. All else is the operator's
/// also within it.
TEST_F(DgsMode, LeavesWhatWasSetWithinIt) {
    const std::vector<Setting> set{
        {aSwitch, 1},      {aStart, 22},     {aWidth, 9},    {aThreshold, 35},  {bStart, 61},
        {bWidth, 14},      {bThreshold, 25}, {Reject, 15},   {AlarmSwitchA, 1}, {AlarmLogicA, 1},
        {AlarmSwitchB, 0}, {MeasMode, 3},    {MeasValue, 1}, {Averaging, 2}};
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"ended",
         [this] {
             channel->EnterDgsMode();
             channel->BeginDgsModify();
             channel->CloseDgsPanel();
         }},
        {"its curve kept", [this] { channel->LeaveDgsMode(); }}};
    for (const auto& [how, end] : ends)
        for (const Step& setUp : SetUps)
            for (const Step& meanwhile : Meanwhile) {
                SetUp(setUp);
                Apply();
                for (const auto& [param, value] : set)
                    channel->ChangeParamValue(param, value);
                channel->SetPRFEnabled(false);
                channel->EnableStandardLevel(true);
                channel->Curves.DacThreshold = 4;
                meanwhile.Do();
                end();
                SCOPED_TRACE(std::string(how) + ", " + setUp.Name + ", " + meanwhile.Name);
                for (const auto& [param, value] : set)
                    EXPECT_EQ(channel->At(param).OwnValue(), value)
                        << channel->At(param).Key().toStdString();
                EXPECT_FALSE(channel->PrfEnabled);
                EXPECT_TRUE(channel->StandardLevelOn);
                EXPECT_EQ(channel->Curves.DacThreshold, 4);
            }
}

/// Where an instrument without the interface gate opens the file.
TEST_F(DgsMode, TellsOfDelaysThatWereTheEchosBeforeIt) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("set-up.prms");
    for (const bool ofEarlierVersion : {false, true}) { // whose settings of before say less
        SetUp(SetUps[2]);
        ASSERT_TRUE(channel->FollowsInterfaceEcho());
        ASSERT_EQ(channel->SaveSettingsFile(path, {}), ResultCode::Ok); // without his own delays
        channel->LoadFromRegistry("Other");
        ASSERT_EQ(channel->LoadSettingsFile(path), ResultCode::Ok);
        channel->Unfreeze();
        channel->TrackInterfaceEcho(9);
        channel->CurrentAScan().Surface = SurfaceEcho{.Peak = ofEarlierVersion ? 0 : 0.1F};
        Apply();
        ASSERT_EQ(channel->SaveSettingsFile(path, {.IncludeDgs = true}), ResultCode::Ok);
        if (ofEarlierVersion) {
            QFile file(path);
            ASSERT_TRUE(file.open(QIODevice::ReadWrite));
            const QByteArray bytes = file.readAll();
            ASSERT_TRUE(bytes.contains("SavedInModes"));
            file.seek(bytes.indexOf("SavedInModes"));
            file.write("SomethingNew");
        }
        channel->LoadFromRegistry("Other");
        info.IEAvailable = false;
        ASSERT_EQ(channel->LoadSettingsFile(path), ResultCode::Ok);
        channel->Unfreeze();
        told.clear();
        channel->EnterDgsMode();
        channel->BeginDgsModify();
        channel->CloseDgsPanel();
        EXPECT_THAT(told, testing::ElementsAre(IEActive, ProbeDelay, DisplayDelay));
        EXPECT_FLOAT_EQ(channel->GetParamFloat(ProbeDelay), ofEarlierVersion ? 9 : 9.1F)
            << "the surface's peak";
        info.IEAvailable = true;
        channel->OnIEGateCapability();
    }
}

} // namespace
