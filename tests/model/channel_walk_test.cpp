// Somebody works at a channel at random, thousands of steps in a second. What he has set stays set,
// whatever he shows, switches, opens and leaves meanwhile, the instrument has what the screen
// shows, and an echo is read where it lies. CHANNEL_WALKS=20000 looks for longer.

#include "foundation/current.h"
#include "model/channel/channel_fields.h"
#include "model/channel/dgs_data.h"
#include "model/channel/pulrec.h"
#include "platform/settings_store.h"
#include "support/recording_instrument.h"
#include "support/set_params.h"
#include "support/synthetic_ascan.h"

#include <functional>
#include <gmock/gmock.h>
#include <random>

using enum Param;

namespace {

using SetByHim = std::map<Param, float>;

/// What he types, and from which values he chooses.
const std::vector<std::pair<Param, std::vector<float>>> Typed{
    {Gain, {12, 30, 55}},      {Range, {9, 40, 130}},   {USVelocity, {3240, 5920}},
    {DisplayDelay, {0, 2.5F}}, {ProbeDelay, {1.5F, 6}}, {Reject, {0, 20}},
    {aSwitch, {0, 1, 1}},      {aStart, {0, 7, 33}},    {aWidth, {4, 18}},
    {aThreshold, {20, 60}},    {bSwitch, {0, 1}},       {bStart, {5, 28}},
    {bWidth, {3, 15}},         {bThreshold, {30, 70}},  {MeasValue, {0, 1, 2, 5, 8, 15, 18}},
    {MeasMode, {0, 1, 3}},     {Angle, {0, 45}},        {Averaging, {0, 4}},
    {IEStart, {2, 6}},         {IEEnd, {11, 22}},       {IEThreshold, {15, 40}},
    {AlarmLogicA, {0, 1}},     {PRF, {300, 700}},       {Damping, {0, 3}},
    {LowFFT, {0, 1}},          {AGain, {20, 42}},       {BGain, {10, 36}},
    {Filter, {0, 1, 1}},       {LowCut, {0.5F, 4, 8}},  {HighCut, {2, 9, 15}},
    {PulseWidth, {0, 3, 150}}, {PulseShape, {0, 1, 2}}, {HighFFT, {5, 12}},
    {Thickness, {12, 30}},     {PulserMode, {0, 1}},    {FiringLevel, {0, 1}},
};

/// What the instrument has to know. The program does the rest.
constexpr Param Sent[] = {Tuning,       Damping,     PulseWidth, PRF,         Gain,    PulserMode,
                          Filter,       HighCut,     LowCut,     Frequency,   Range,   USVelocity,
                          DisplayDelay, Reject,      Display,    FiringLevel, IEStart, IEEnd,
                          IEActive,     IEThreshold, PulseShape, Averaging,   DACMode};

class ChannelWalk : public MessageTarget {
public:
    explicit ChannelWalk(unsigned seed) : m_random(seed) {
        m_info.IEAvailable = true;
        m_info.HardwareType = seed % 4 < 2 ? 9 : 10;
        m_info.HardwareGeneration = seed % 4 < 2 ? 1 : 2;
        m_channel->DefineParams(); // of this instrument
        m_channel->SetOwnerWindow(this);
        Enter("Set-up");
        for (const auto& [param, value] : {std::pair(USVelocity, 5920.0F),
                                           {Range, 40},
                                           {ProbeDelay, 4.1F},
                                           {aSwitch, 1},
                                           {aStart, 3},
                                           {aWidth, 12},
                                           {AGain, 36},
                                           {Filter, 1}})
            m_channel->ChangeParamValue(param, value);
        for (const auto& [param, values] : Typed)
            m_set[param] = m_channel->At(param).OwnValue();
    }
    /// What isn't as he has set it, and how he came there; nothing while all is well.
    std::string Walk(int steps) {
        for (int step = 0; step < steps; ++step) {
            const Habit& habit = m_habits[Choose(m_habits.size())];
            m_way += std::string(habit.Name) + "; ";
            habit.Do();
            for (const Param known : std::exchange(m_told, {}))
                m_set.erase(known);
            if (const std::string wrong = Lost(false) + Untold(); !wrong.empty())
                return wrong + "after " + m_way;
        }
        return {};
    }

    /// The same where no mode is left in which something else could be in force.
    std::string GoHome() {
        EndAllModes();
        const std::string lost = Lost(true);
        return lost.empty() ? lost : lost + "at the end of " + m_way;
    }

    /// What the channel shows in a set-up that one without a past does not.
    std::string Leftovers(const char* context) {
        m_channel->SaveToRegistry();
        m_channel->CurrentAScan().Reset(); // the next one tells where a curve in dB/mm begins
        Enter(context);
        return Past();
    }

    /// The same of the set-up that he has open, as he would find it after a restart.
    std::string LeftoversHere() {
        m_channel->Unfreeze(); // peaks are held anew, and a moment's look is over
        m_channel->SetExtendedView(false);
        m_channel->OnInstrumentIEFlags(); // it confirms any view
        if (m_channel->HasDbmm()) // a curve in dB/mm begins at the surface, once that is seen
            ViewGate(false);
        if (m_channel->GetDacMode() == DacMode::Recording && m_channel->GetParamInt(DACPoints) == 0)
            m_channel->StepParamUp(DACMode); // the store has none without a point
        m_channel->SaveToRegistry();
        return Past();
    }

    /// Freezes an A-scan, works at it and at recordings of it, and opens those with an instrument.
    /// What none of that may change is where the echo lies; nothing while it is read there.
    std::string MisreadEcho() {
        CPulrec& live = *m_channel;
        live.Unfreeze();
        live.SetExtendedView(false);
        live.OnInstrumentIEFlags(); // it confirms any view
        while (live.GetDacMode() == DacMode::Recording)
            live.StepParamUp(DACMode);
        const double place = live.GateA().Start + live.GateA().Width / 2;
        if (!live.GateA().On || live.GateA().Width < 0.05 || place < 0.05 || place > 0.95)
            return {};
        KnownEcho echo;
        if (live.FollowsInterfaceEcho()) {
            echo.Surface = live.GetParamFloat(IEStart) + 1;
            live.TrackInterfaceEcho(*echo.Surface +
                                    (live.InGateView() ? live.GateView.GVIEOffset : 0));
        }
        const DisplayWindow window = live.GetDisplayWindow();
        echo.Time = window.TimeAt(place);
        echo.Width = 6 * window.Duration() / 400;
        if (echo.Surface && echo.Time - *echo.Surface < 1) // microsecond: in the surface's own echo
            return {};
        ShowEchoes(live, {{place, 0.5}}, live.GetParamFloat(Gain));
        live.CurrentAScan().Surface = SurfaceEcho{};
        live.SetFreezeMode(FreezeMode::Frozen);

        std::string wrong;
        for (int round = 0; round < 5 && wrong.empty(); ++round) {
            ChangeSomething(live);
            if (live.Freeze != FreezeMode::Frozen)
                break;
            CPulrec recording, instrument(ChannelKind::Live);
            recording.Recorded = true;
            Reopen(live, recording);
            m_way += "recording: ";
            for (int change = 0; change < 3; ++change)
                ChangeSomething(recording);
            Reopen(recording, instrument);
            for (CPulrec* channel : {&live, &recording, &instrument})
                wrong += echo.Misread(*channel);
        }
        return wrong.empty() ? wrong : wrong + "after " + m_way;
    }

private:
    struct KnownEcho {
        double Time = 0, Width = 0;    ///< microseconds, from the pulse
        std::optional<double> Surface; ///< likewise, behind water

        std::string Misread(CPulrec& channel) const {
            if (!IsLinearTrace(channel.GetDisplayMode()))
                return {};
            channel.CurrentAScan().Invalidate();
            channel.EvaluateGates(channel.CurrentAScan());
            const auto read = [&channel](ReadoutKind kind) {
                return channel.FormatReadout(channel.CurrentAScan(), kind)
                    .value_or(Readout())
                    .Value;
            };
            const float depth = read(ReadoutKind::SoundPathA);
            if (depth < 0 || read(ReadoutKind::HeightA) < 5) // the gate misses it, or the gain does
                return {};
            const double velocity = channel.GetParamFloat(USVelocity) / 2000;
            const double truth =
                (Time - Surface.value_or(channel.GetParamFloat(ProbeDelay))) * velocity;
            if (std::abs(depth - truth) < Width * velocity + 0.02)
                return {};
            return "it reads " + std::to_string(depth) + " for " + std::to_string(truth) + ' ';
        }
    };
    static void Reopen(const CPulrec& from, CPulrec& to) {
        FileWriter file;
        from.WriteRecord(file, {.IncludeDgs = true});
        FileReader record(file.Bytes());
        ASSERT_EQ(to.ReadRecord(record, {.ApplyFreeze = true}), ResultCode::Ok);
    }
    void ChangeSomething(CPulrec& channel) {
        const auto& [typed, values] = Typed[Choose(Typed.size())];
        const Param param = Choose(4) ? typed : Display;
        if (!channel.At(param).IsEnabled())
            return;
        if (param == Display)
            channel.StepParamUp(param);
        else
            channel.ChangeParamValue(param, values[Choose(values.size())]);
        m_way += channel.At(param).Key().toStdString() + ' ' +
                 channel.At(param).FormatValue().toStdString() + "; ";
    }

    std::string Past() {
        const auto told = m_instrument.Values;
        const std::tuple curves(m_instrument.DacTable, m_instrument.GainZoneA,
                                m_instrument.GainZoneB);
        CPulrec fresh(ChannelKind::Live);
        fresh.SetOwnerWindow(this);
        fresh.LoadFromRegistry(m_channel->ContextName);
        for (CPulrec* channel : {m_channel.get(), &fresh}) // the next A-scan sets some limits
            ShowEchoes(*channel, {{0.5, 0.6}}, 30);
        std::ostringstream left;
        for (int i = 0; i < ParamCount; ++i) {
            const auto state = [i](const CPulrec& channel) {
                const CPulrecParam& param = channel.At(Param(i));
                return std::tuple(param.GetValue(), param.OwnValue(), param.IsCovered(),
                                  param.IsEnabled(), param.Min(), param.Max());
            };
            if (state(*m_channel) != state(fresh))
                left << fresh.At(Param(i)).Key().toStdString() << ' '
                     << testing::PrintToString(state(*m_channel)) << " in place of "
                     << testing::PrintToString(state(fresh)) << ' ';
        }
        const auto record = [](CPulrec& channel) {
            channel.CurrentAScan().Resize(0);
            channel.Spectrum.FFTAPC = 0;
            channel.Spectrum.FFT.clear();
            channel.FftMarkers = {};
            FileWriter file;
            channel.WriteRecord(file, {.IncludeDgs = true});
            return file.Bytes();
        };
        if (left.str().empty() && record(*m_channel) != record(fresh))
            left << "another record ";
        for (const auto& [param, value] : m_instrument.Values)
            if (const auto known = told.find(param); known != told.end() && known->second != value)
                left << "the instrument has " << known->second << " in place of " << value
                     << " for " << param << ' ';
        if (curves !=
            std::tuple(m_instrument.DacTable, m_instrument.GainZoneA, m_instrument.GainZoneB))
            left << "the instrument has other gains ";
        return left.str().empty()
                   ? ""
                   : left.str() + "in " + m_channel->ContextName.toStdString() + " after " + m_way;
    }

    struct Habit {
        const char* Name;
        std::function<void()> Do;
    };
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::LeftByMode || message.id == MessageId::LimitedByInstrument)
            m_told = *message.Data<std::vector<Param>>();
        return 0;
    }
    size_t Choose(size_t count) { return m_random() % count; }
    bool IsDgs() const { return m_channel->DgsApplied; }
    void Enter(const char* context) {
        m_channel->LoadFromRegistry(context);
        m_channel->SendAllParams(); // as a screen does that opens
    }

    /// Types a value, or holds a key that steps it.
    void Type() {
        const auto& [param, values] = Typed[Choose(Typed.size())];
        const bool isLocked = (param == AGain && !m_channel->CanUseGateGain(CPulrec::BitGateA)) ||
                              (param == BGain && !m_channel->CanUseGateGain(CPulrec::BitGateB)) ||
                              !m_channel->At(param).IsEnabled();
        if (isLocked)
            return;
        if (Choose(3))
            m_channel->ChangeParamValue(param, values[Choose(values.size())]);
        else
            for (size_t steps = 1 + Choose(20), up = Choose(2); steps > 0; --steps)
                up ? m_channel->StepParamUp(param) : m_channel->StepParamDown(param);
        m_way += m_channel->At(param).Key().toStdString() + ' ' +
                 m_channel->At(param).FormatValue().toStdString() + "; ";
        m_set[param] = m_channel->At(param).OwnValue(); // which may wait for the end of a mode
        if (param == IEStart || param == IEEnd) // the other end of a gate stays where it is seen
            for (const Param end : {IEStart, IEEnd})
                m_set[end] = m_channel->GetParamFloat(end);
    }
    void TypeSome() {
        for (size_t count = 1 + Choose(5); count > 0; --count)
            Type();
    }
    void DragGate() {
        const bool isA = Choose(2);
        if (m_channel->InGateView() || !m_channel->GetParamInt(isA ? aSwitch : bSwitch))
            return;
        m_channel->SetGateFromScreen(isA ? CPulrec::BitGateA : CPulrec::BitGateB,
                                     0.1F * float(Choose(6)), 0.2F, int16_t(10 + Choose(40)));
        for (const Param param : {aStart, aWidth, aThreshold, bStart, bWidth, bThreshold})
            m_set[param] = m_channel->At(param).OwnValue();
    }
    void SeeEcho() { ShowEchoes(*m_channel, {{0.1 * double(1 + Choose(8)), 0.6}}, 30); }
    void RecordPoint() {
        if (m_channel->GetDacMode() != DacMode::Recording || m_channel->FollowsInterfaceEcho())
            return;
        SeeEcho();
        if (m_channel->CanAddDacPoint())
            m_channel->AddDacPointAtPeak();
    }
    void LookAtWidth() {
        m_channel->SetFreezeMode(FreezeMode::PeakHold);
        if (Choose(2))
            m_channel->DefineFromHalfAmplitudeWidth();
        else
            m_channel->EvaluateHalfAmplitudeWidth();
    }
    void Show(DisplayMode display) {
        for (int step = 0; step < 6 && !IsDgs() && m_channel->GetDisplayMode() != display; ++step)
            m_channel->StepParamUp(Display);
    }
    void ViewGate(bool on) {
        const DisplayMode display = m_channel->GetDisplayMode();
        if (!on || (m_channel->GetParamInt(aSwitch) && IsLinearTrace(display)))
            m_channel->SetGateAView(on);
        m_channel->OnInstrumentIEFlags(); // it confirms a view at once
    }
    void FollowSurface(bool on) {
        if (!IsDgs() && m_info.IEAvailable &&
            m_channel->GetDisplayMode() != DisplayMode::Logarithmic)
            m_channel->ChangeParamValue(IEActive, on);
    }
    void WorkAtAnotherSetUp() {
        Enter("Other");
        Type();
        Type();
        m_channel->SaveToRegistry();
    }
    void UseFile() {
        FileWriter file;
        m_channel->WriteRecord(file, {.IncludeDgs = true});
        // It doesn't hold the delays that the interface echo covers, and says so when they come
        // back.
        if (m_channel->At(IEActive).OwnValue() != 0)
            m_set.erase(DisplayDelay), m_set.erase(ProbeDelay);
        m_set[LowCut] = m_channel->GetParamFloat(LowCut); // as the high cut has limited it
        const SetByHim set = m_set;
        WorkAtAnotherSetUp();
        FileReader record(file.Bytes());
        ASSERT_EQ(m_channel->ReadRecord(record, {}), ResultCode::Ok);
        m_channel->SendAllParams(); // as who opens a file does
        m_channel->ContextName = "Set-up";
        m_set = set;
    }
    void UseDiagram() {
        if (m_channel->GetDisplayMode() != DisplayMode::FullWave ||
            m_channel->GetDacMode() == DacMode::Recording)
            return;
        if (IsDgs())
            return Choose(2) ? EndDgs() : KeepCurveOfDiagram();
        m_channel->EnterDgsMode();
        if (Choose(2)) {
            m_channel->DgsData().SelectProbe(int(Choose(3)));
            m_channel->DgsData().SelectDiameter(5);
            m_channel->RecomputeDgsCurves();
            m_channel->DgsApplied = m_channel->SetGainFromDgs(false);
            m_channel->DgsData().SaveToRegistry(m_channel->ContextName); // as the panel does
        }
        m_channel->CloseDgsPanel();
        if (IsDgs()) {
            m_setBeforeDgs = m_set;
            for (auto& [param, value] : m_set)
                value = m_channel->At(param).OwnValue();
        }
    }
    /// What the diagram has decided is as before. All else he has set himself, also within DGS.
    void EndDgs() {
        m_channel->EnterDgsMode();
        m_channel->BeginDgsModify();
        m_channel->CloseDgsPanel();
        BringBack({Gain, Range, USVelocity, Angle, DisplayDelay, ProbeDelay});
        BringBackGates();
    }
    void KeepCurveOfDiagram() {
        m_channel->LeaveDgsMode();
        if (m_channel->FollowsInterfaceEcho())
            BringBack({DisplayDelay, ProbeDelay}); // they wait for its end
        BringBackGates();
    }
    void BringBack(std::initializer_list<Param> params) {
        for (const Param param : params) {
            m_set.erase(param);
            if (const auto before = m_setBeforeDgs.find(param); before != m_setBeforeDgs.end())
                m_set.insert(*before);
        }
    }
    void BringBackGates() {
        BringBack({AGain, BGain});
        for (const Param gate : {aSwitch, bSwitch})
            if (m_set[gate] == 0)
                BringBack({gate});
    }
    void EndAllModes() {
        m_channel->Unfreeze();
        m_channel->SetExtendedView(false);
        m_info.IEAvailable = true;
        m_channel->OnIEGateCapability();
        ViewGate(false);
        Show(DisplayMode::FullWave);
        FollowSurface(false);
        while (m_channel->GetDacMode() == DacMode::Recording)
            m_channel->StepParamUp(DACMode);
    }
    std::string Lost(bool atHome) const {
        std::ostringstream lost;
        for (const auto& [id, set] : m_set) {
            const CPulrecParam& param = m_channel->At(id);
            const bool rests = (id == AGain && !m_channel->HasGateGain(CPulrec::BitGateA)) ||
                               (id == BGain && !m_channel->HasGateGain(CPulrec::BitGateB));
            // Others are limited by what is set besides, or wait for their gate.
            const bool isInForce = atHome && (id == Gain || id == DisplayDelay || id == Reject ||
                                              id == aSwitch || id == aStart || id == bSwitch);
            const float now = isInForce ? param.GetValue() : param.OwnValue();
            // RF alone has lower half waves.
            if (!rests && std::abs(std::abs(now) - std::abs(set)) > 1e-3F)
                lost << param.Key().toStdString() << " was set to " << set << " and is " << now
                     << ' ';
        }
        return lost.str();
    }

    /// What the instrument has, where the screen shows something else.
    std::string Untold() const {
        std::ostringstream untold;
        for (const Param param : Sent) {
            const bool rests =
                (param == LowCut || param == HighCut) && !m_channel->GetParamInt(Filter);
            const float shown = NearestOfInstrument(param, m_channel->GetParamFloat(param));
            const float known = m_instrument.Values.at(int(param));
            if (!rests && std::abs(known - shown) > 0.011F) // the least cut of some is 0.01
                untold << "the instrument has " << known << " in place of " << shown << " for "
                       << m_channel->At(param).Key().toStdString() << ' ';
        }
        const auto differ = [](const auto& known, const auto& zone) {
            return known.at(0) != zone[0] ||
                   (zone[0] != std::byte() && !std::ranges::equal(known, zone));
        };
        if (differ(m_instrument.GainZoneA, m_channel->PackGainZoneA()) ||
            differ(m_instrument.GainZoneB, m_channel->PackGainZoneB()))
            untold << "the instrument has other gains in the gates ";
        if (m_channel->GetDacMode() == DacMode::Tcg && m_channel->GetParamInt(IEActive) &&
            !std::ranges::equal(m_instrument.DacTable, m_channel->Curves.TcgTable))
            untold << "the instrument has another curve ";
        return untold.str();
    }

    std::mt19937 m_random;
    SettingsStore m_store;
    Provide<SettingsStore> m_provideStore{m_store};
    InstrumentInfo m_info;
    Provide<InstrumentInfo> m_provideInfo{m_info};
    RecordingInstrument m_instrument;
    std::unique_ptr<CPulrec> m_channel = std::make_unique<CPulrec>(ChannelKind::Live);
    SetByHim m_set, m_setBeforeDgs;
    std::vector<Param> m_told;
    std::string m_way;
    const std::vector<Habit> m_habits{
        {"types", [this] { TypeSome(); }},
        {"types", [this] { TypeSome(); }},
        {"types", [this] { TypeSome(); }},
        {"display", [this] { Show(DisplayMode(Choose(6))); }},
        {"gate view", [this] { ViewGate(Choose(3)); }},
        {"interface gate", [this] { FollowSurface(Choose(2)); }},
        {"echo",
         [this] {
             const auto water = float(Choose(20));
             const float toGate = m_channel->InGateView() ? m_channel->GateView.GVIEOffset : 0;
             m_channel->TrackInterfaceEcho(
                 water == 0 ? 0 : m_channel->GetParamFloat(IEStart) + water + toGate);
             m_channel->CurrentAScan().Surface = SurfaceEcho{.Peak = 0.14F};
         }},
        {"switches",
         [this] {
             m_channel->EnableStandardLevel(Choose(2));
             m_channel->SetPRFEnabled(Choose(2));
             m_channel->SetInstrumentFlag4118(Choose(2));
             m_channel->LogSignalEnabled = Choose(2);
             m_channel->SetUseDiameter(Choose(2));
             m_channel->SetUseThickness(Choose(2));
             m_channel->Curves.DacThreshold = -float(Choose(3));
             m_channel->Curves.DACLock = Choose(2);
             m_channel->Curves.DACLockOriginalGain = m_channel->GetParamFloat(Gain);
             m_channel->Curves.DACLockOffsetGain = 0;
             m_channel->Settle();
         }},
        {"drags a gate", [this] { DragGate(); }},
        {"A-scan", [this] { m_channel->FollowsInterfaceEcho() ? void() : SeeEcho(); }},
        {"DAC point", [this] { RecordPoint(); }},
        {"peak width", [this] { LookAtWidth(); }},
        {"dB/mm",
         [this] {
             if (m_channel->GetDacMode() == DacMode::Recording)
                 m_channel->ChangeParamValue(DBMM, float(Choose(2)));
         }},
        {"freeze", [this] { m_channel->SetFreezeMode(FreezeMode(Choose(3))); }},
        {"extended view", [this] { m_channel->SetExtendedView(Choose(2)); }},
        {"DAC mode",
         [this] {
             if (IsDgs())
                 return;
             m_channel->StepParamUp(DACMode);
             if (m_channel->Curves.DACLock && m_channel->GetDacMode() == DacMode::Recording)
                 m_set[Gain] = m_channel->GetParamFloat(Gain); // the locked curve's is back
         }},
        {"diagram", [this] { UseDiagram(); }},
        {"file", [this] { UseFile(); }},
        {"another set-up",
         [this] {
             const SetByHim set = m_set;
             m_channel->SaveToRegistry();
             WorkAtAnotherSetUp();
             Enter("Set-up");
             m_set = set;
         }},
        {"restart",
         [this] {
             m_channel->SaveToRegistry();
             m_channel = std::make_unique<CPulrec>(ChannelKind::Live);
             m_channel->SetOwnerWindow(this);
             Enter("Set-up");
         }},
        {"another instrument",
         [this] {
             m_info.IEAvailable = Choose(2);
             m_channel->OnIEGateCapability();
             m_channel->SendAllParams(); // as to every new one
         }},
    };
};

TEST(ChannelWalks, LoseNothingThatWasSet) {
    const int walks = std::max(qEnvironmentVariableIntValue("CHANNEL_WALKS"), 300);
    for (int seed = 0; seed < walks; ++seed) {
        ChannelWalk walk{unsigned(seed)};
        ASSERT_EQ(walk.Walk(20) + walk.GoHome(), "") << "seed " << seed;
    }
}

TEST(ChannelWalks, LeaveNothingInTheNextSetUp) {
    const int walks = std::max(qEnvironmentVariableIntValue("CHANNEL_WALKS"), 300);
    for (int seed = 0; seed < walks; ++seed) {
        constexpr const char* Contexts[] = {"Never used", "Other", "Set-up"};
        ChannelWalk walk{unsigned(seed)};
        walk.Walk(20);
        ASSERT_EQ(walk.Leftovers(Contexts[seed % 3]), "") << "seed " << seed;
    }
}

TEST(ChannelWalks, EndInTheSetUpThatARestartMakesOfWhatWasSet) {
    const int walks = std::max(qEnvironmentVariableIntValue("CHANNEL_WALKS"), 300);
    int differing = 0;
    std::string first;
    for (int seed = 0; seed < walks; ++seed) {
        ChannelWalk walk{unsigned(seed)};
        walk.Walk(seed % 20);
        if (seed % 2)
            walk.GoHome();
        const std::string left = walk.LeftoversHere();
        if (!left.empty() && differing++ == 0)
            first = "seed " + std::to_string(seed) + ": " + left;
    }
    EXPECT_EQ(differing, 0) << "of " << walks << " walks, as " << first;
}

TEST(ChannelWalks, ReadAnEchoWhereItLiesHoweverItsRecordingIsUsed) {
    const int walks = std::max(qEnvironmentVariableIntValue("CHANNEL_WALKS"), 300);
    for (int seed = 0; seed < walks; ++seed) {
        ChannelWalk walk{unsigned(seed)};
        walk.Walk(seed % 20);
        ASSERT_EQ(walk.MisreadEcho(), "") << "seed " << seed;
    }
}

} // namespace
