#include "careful/pulser_walk.h"

#include "app/settings_menu.h"
#include "setup/curve_dialog.h"
#include "setup/measurement_tools.h"
#include "setup/param_popup.h"
#include "setup/two_point_calibration.h"
#include "support/dialog_script.h"

#include <cmath>

namespace {

/// Some show more samples of each A-scan.
struct KindOfSetUp {
    const char* Name;
    bool HasMoreSamples;
};
constexpr KindOfSetUp Kinds[] = {
    {"", false}, {"BScan", false}, {"XYSCAN", false}, {"FDBScan", true}, {"TOFD", true}};

/// What else a change is seen to change.
std::vector<Param> FollowersOf(Param param) {
    switch (param) {
    case Param::AGain:
        return {OwnGainA};
    case Param::BGain:
        return {OwnGainB};
    case Param::IEStart:
        return {Param::IEEnd};
    case Param::IEEnd:
        return {Param::IEStart};
    case Param::aSwitch:
    case Param::bSwitch:
    case Param::IEActive:
    case Param::Range:
    case Param::DisplayDelay:
    case Param::ProbeDelay:
    case Param::USVelocity: // they end the view of a gate
        return {ViewedGate};
    default:
        return {};
    }
}

/// What a probe's diagram decides, and what follows from DGS itself.
constexpr Param DecidedByProbe[] = {Param::Range,        Param::Angle,      Param::USVelocity,
                                    Param::DisplayDelay, Param::ProbeDelay, Param::Gain};
constexpr Param DecidedByDgs[] = {Param::aSwitch, Param::bSwitch, Param::IEActive,
                                  Param::DBMM,    Param::DACMode, Param::DACPoints,
                                  OwnGainA,       OwnGainB,       ViewedGate};
bool IsDecidedByDgs(Param param) {
    return std::ranges::count(DecidedByProbe, param) + std::ranges::count(DecidedByDgs, param) > 0;
}

/// How he sets up each channel that he has not worked with yet.
const Walk OnThePlate = {{"Velocity", 5920}, {"Range", 50},  {"DisplayDelay", 0}, {"aSwitch", 1},
                         {"aStart", 3},      {"aWidth", 12}, {"MeasMode", 1},     {"MeasValue", 2}};

} // namespace

std::span<const Habit> PulserWalk::Habits() {
    static const std::vector<double> files = WithSavedModes({1, 1, 1, 2, 2, 2, 3, 3, 3});
    static const Habit habits[] = {
        {"water", 8, {0, 3, 8, 10, 13}},
        {"probe", 6, {20, 50, 95, 180, 255}},
        {"wait", 2, {}},
        {"enter", 12, {0, 0, 0, 1, 2, 3, 4}},
        {"unit", 2, {0, 1}},
        {"restart", 4, {}},
        {"type", 2, {8, 9}},
        {"generation", 2, {1, 2}},
        {"longPulse", 1, {60, 500}},
        {"lockPrf", 1, {}},
        {"save", 5, {1, 2, 3}},
        {"open", 8, files},
        {"live", 8, {}},
        {"measure", 40, {0, 1, 1, 2, 3}},
        {"calibrate", 5, {}},
        {"spectrum", 5, {}},
        {"freeze", 4, {}},
        {"viewA", 6, {}},
        {"viewB", 3, {}},
        {"look", 8, {-0.4, 0.2, 0.5}},
        {"lookFarther", 3, {}},
        {"holdPeaks", 5, {}},
        {"size", 3, {0, 1}},
        {"seeInterfaceGate", 5, {}},
        {"ownGainOff", 3, {0, 1}},
        {"curve", 4, {}},
        {"slope", 3, {0, 0.05, 0.2, 1}},
        {"lockCurve", 3, {-6, 6}},
        {"raiseSlope", 2, {-2, 3}},
        {"besideCurve", 2, {-6, 0, 6}},
        {"DACMode", 4, {0, 1, 1, 2}},
        {"dgs", 4, {0, 2, 4, 8}},
        {"dgsLook", 2, {}},
        {"dgsEnd", 5, {0, 0, 1}},
        {"standardLevel", 2, {}},
        {"logarithmicTrace", 2, {}},
        {"spectrumInDecibels", 1, {}},
        {"flat", 1, {}},
        {"tube", 1, {60, 100, 600}},
        {"endless", 1, {}},
        {"wall", 1, {8, 12, 25}},

        {"Gain", 5, {24, 30, 30, 36}},
        {"Range", 6, {10, 20, 50, 100.5, 200}},
        {"Velocity", 4, {3240, 5920, 5920, 5920, 6100}},
        {"DisplayDelay", 4, {0, 1, 4.5}},
        {"ProbeDelay", 4, {0, 1.2, 4.1}},
        {"Reject", 3, {0, 0, 0, 5, 50}},
        {"PulseWidth", 1, {1, 12, 32}},
        {"PulseShape", 1, {0, 1}},
        {"Damping", 1, {0, 3}},
        {"PRF", 1, {200, 500, 1000}},
        {"Filter", 1, {0, 1}},
        {"LowCut", 1, {0.05, 0.5, 2}},
        {"HighCut", 1, {0.15, 8, 15}},
        {"Display", 14, {0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 5}},
        {"aSwitch", 10, {0, 1, 1, 1, 1, 1}},
        {"aStart", 6, {3, 8, 10.2, 17}},
        {"aWidth", 6, {4, 7, 12, 25}},
        {"aThreshold", 3, {15, 20, 35}},
        {"bSwitch", 5, {0, 1, 1}},
        {"bStart", 3, {5, 20, 30.5}},
        {"bWidth", 3, {5, 8, 12}},
        {"bThreshold", 1, {10, 40}},
        {"MeasValue", 2, {1, 2, 6}},
        {"MeasMode", 4, {0, 1, 1, 1, 1, 1, 3}},
        {"Angle", 2, {0, 0, 45, 60}},
        {"AlarmSwitchA", 1, {0, 1}},
        {"AlarmLogicA", 1, {0, 1}},
        {"AlarmSwitchB", 1, {0, 1}},
        {"AlarmLogicB", 1, {0, 1}},
        {"IEActive", 10, {0, 1, 1}},
        {"IEStart", 5, {5, 8, 12.5}},
        {"IEEnd", 5, {10, 15, 20, 22}},
        {"IEThreshold", 2, {10, 20, 50}},
        {"AGain", 3, {18, 30, 36}},
        {"BGain", 2, {24, 36}},
        {"Averaging", 1, {0, 4}},
        {"FiringLevel", 1, {5, 14}},
    };
    return habits;
}

/// Counts the records that it has heard.
struct PulserWalk::Screen : CPulrecDlg {
    intptr_t OnMessage(const Message& message) override {
        const intptr_t answer = CPulrecDlg::OnMessage(message);
        Records += message.id == MessageId::AScanData;
        return answer;
    }
    int Records = 0;
};

PulserWalk::PulserWalk(const LiveCase& live)
    : m_case(live), m_generation(live.Generation), m_channel(GetActivePulrec()) {
    if (live.Imperial) {
        GetAppPreferences().MeasUnit = LengthUnit::Inches;
        m_house.channels.Allocate(1, ChannelKind::Live);
    }
    Connect(8);
    Enter(0);
}

PulserWalk::~PulserWalk() = default;

// --- What he does

/// Each instrument sees the same plate.
void PulserWalk::Connect(int hardwareType) {
    m_instrument.reset();
    m_instrument.emplace(CSimulatedInstrument::Options{.Generation = int16_t(m_generation),
                                                       .HardwareType = int16_t(hardwareType)});
    const CSpecimen::Shape& plate = m_sight.Plate;
    for (const QString& order :
         {QStringLiteral("hurry on"), QString("water %1").arg(plate.WaterPath),
          QString("probe %1").arg(m_sight.Place)})
        m_instrument->Simulator.Order(order);
}

/// As the program does on the way to such a set-up, and back.
static void ShowMoreSamples(bool more) {
    GetActivePulrec().SetParamValue(Param::TofdMode, more);
    GetActivePulrec().UpdateFftLimits();
}

void PulserWalk::Enter(int kind) {
    m_kind = kind;
    LoadScanTypeSettings(QLatin1String(Kinds[kind].Name));
    if (Kinds[kind].HasMoreSamples)
        ShowMoreSamples(true);
    m_channel = KnownChannel(Channel());
    const Left& left = m_setUps[{kind, GetAppPreferences().MeasUnit}];
    m_channel.Known = left.Inside;
    m_traced = left.Traced;
    m_screen = std::make_unique<Screen>();
    m_hands.emplace(*m_screen);
    m_screen->SetUp({});
    m_screen->show();
    if (!m_channel.Known.Set.empty())
        return;
    for (const Step& step : OnThePlate)
        Do(step);
    Listen(4);
    m_channel.ReadAnew();
}

bool PulserWalk::Leave() {
    if (!m_hands->Press(PulserButton::Close) || m_screen->isVisible())
        return false;
    m_setUps[{m_kind, GetAppPreferences().MeasUnit}] = {m_channel.Known, m_traced};
    m_screen.reset();
    if (Kinds[m_kind].HasMoreSamples)
        ShowMoreSamples(false);
    return true;
}

bool PulserWalk::Listen(int records) {
    const bool heard =
        WaitUntil([&, enough = m_screen->Records + records] { return m_screen->Records >= enough; },
                  Patience);
    PulserOperator::Settle();
    return heard;
}

bool PulserWalk::Type(Param param, double value) {
    return m_hands->Type(param, float(value / m_channel.UnitOf(param)));
}

/// The third one is a template.
bool PulserWalk::Save(int number) {
    const QString path =
        m_folder.filePath(QString(number == 3 ? "%1.prmt" : "%1.prms").arg(number));
    m_answers.SavesTemplate = number == 3;
    m_files.erase(number);
    if (!m_answers.SaveAs(path, [&] { return m_hands->Press(PulserButton::Save); }))
        return false;
    m_files[number] = {m_channel.NotesForFile(), m_traced, GetAppPreferences().MeasUnit, path};
    return true;
}

bool PulserWalk::Open(int number) {
    if (const SavedSetUp* saved = SavedInMode(number, m_case))
        m_files[number] = *saved;
    const auto file = m_files.find(number);
    if (file == m_files.end())
        return false;
    m_answers.File = file->second.Path;
    if (!m_hands->Press(PulserButton::Open))
        return false;
    if (file->second.Unit == GetAppPreferences().MeasUnit) { // else he is told, and nothing changes
        m_channel.Known = file->second.Inside;
        m_traced = file->second.Traced;
    }
    return true;
}

// --- Curves

bool PulserWalk::GoToDacMode(DacMode mode) {
    for (int step = 0; step < 5 && Channel().GetDacMode() != mode; ++step)
        if (CParamControl* control = m_hands->Find(Param::DACMode))
            control->OnStepUp(), PulserOperator::Settle();
    if (m_channel.Known.Lock) // on the way lies the locked curve, which brings its gain back
        m_channel.Note(Param::Gain);
    return Channel().GetDacMode() == mode;
}

/// Through the first echoes of the back wall, whose level he knows.
bool PulserWalk::RecordCurve() {
    const PulserOperator at{m_screen.get()};
    const double surface = m_sight.Plate.WaterPath * 2000 / 1480;
    const bool follows = Choice(Param::IEActive) == 1;
    const bool usual = follows ? surface > m_channel.Shown(Param::IEStart) + 0.5 &&
                                     surface < m_channel.Shown(Param::IEEnd) - 0.5
                               : surface == 0;
    if (m_sight.Place != 20 || !usual || Channel().Freeze != FreezeMode::Live ||
        Channel().GetDisplayMode() != DisplayMode::FullWave || Choice(Param::DACMode) != 0 ||
        Choice(Param::aSwitch) == 0 || Real(Param::DBMM) > 0 || IsGateViewed(Channel(), 0) ||
        IsGateViewed(Channel(), 1) ||
        std::abs(Real(Param::USVelocity) - m_sight.Plate.Velocity) > 5 || Real(Param::Range) < 45 ||
        Real(Param::Reject) > 0)
        return false;
    if (!follows && (Real(Param::DisplayDelay) > 1 || Real(Param::ProbeDelay) > 0))
        return false;
    // Where he has only looked, the first echo may lie outside.
    if (!WaitUntil([&] { return !Channel().At(Param::DisplayDelay).IsPeek(); }, Patience) ||
        !Type(Param::aWidth, 6))
        return false;
    m_channel.Note(Param::aWidth);
    if (!GoToDacMode(DacMode::Recording))
        return false;
    while (Choice(Param::DACPoints) > 0)
        m_hands->Find(Param::DACPoints)->OnStepDown();
    for (const int echo : {1, 2, 3}) {
        Type(Param::aStart, 12 * echo - 3);
        Listen(3);
        m_hands->Find(Param::DACPoints)->OnStepUp();
        if (!at.ConfirmDacPoint()) {
            at.Keys({Qt::Key_Escape});
            return true;
        }
    }
    Type(Param::aStart, 9);
    if (!GoToDacMode(DacMode::Curve))
        return false;
    const bool gated = Channel().FollowsInterfaceEcho();
    m_channel.Known.Curve = {surface, {}, gated ? std::nullopt : std::optional(surface)};
    m_channel.Known.Dgs.reset();
    m_channel.Known.Lock.reset();
    m_channel.Known.Raised = 0;
    return true;
}

/// The curve stays where it is while he raises the gain by so many dB. He unlocks it with the next
/// press, which brings the gain back.
bool PulserWalk::LockCurve(double raise) {
    if (Channel().GetDacMode() == DacMode::Dgs || Channel().Freeze != FreezeMode::Live ||
        Choice(Param::DACPoints) < 2 || Real(Param::DBMM) > 0 || !GoToDacMode(DacMode::Recording))
        return false;
    Notes& known = m_channel.Known;
    const double gain = m_channel.Shown(Param::Gain);
    if (!m_hands->Press(PulserButton::DacLock))
        return true;
    if (known.Lock) {
        known.Raised -= *std::exchange(known.Lock, {});
    } else {
        Type(Param::Gain, gain + raise);
        known.Lock = m_channel.Shown(Param::Gain) - gain;
        known.Raised += *known.Lock;
    }
    m_channel.Note(Param::Gain);
    GoToDacMode(DacMode::Curve);
    return true;
}

/// 0 brings the recorded curve back.
bool PulserWalk::DrawSlope(double lossPerMillimetre) {
    Notes& known = m_channel.Known;
    if (Channel().GetDacMode() == DacMode::Dgs || Channel().Freeze != FreezeMode::Live ||
        !GoToDacMode(DacMode::Recording))
        return false;
    const double before = m_channel.Shown(Param::DBMM);
    const bool typed = Type(Param::DBMM, lossPerMillimetre);
    if (auto* popup = m_screen->findChild<CParamPopup*>())
        popup->Control<QAbstractButton>(lossPerMillimetre > 0 ? IDOK : CParamPopup::OffButton)
            .click();
    PulserOperator::Settle();
    const bool hasPoints = Choice(Param::DACPoints) > 1;
    GoToDacMode(hasPoints ? DacMode::Curve : DacMode::Off);
    if (!typed)
        return true;
    if (lossPerMillimetre == 0)
        known.Slope.reset();
    else if (before > 0 && known.Slope)
        known.Slope->LossPerMillimetre = lossPerMillimetre;
    else
        known.Slope = {lossPerMillimetre, Real(Param::Gain)};
    return true;
}

bool PulserWalk::RaiseSlope(double decibels) {
    constexpr double Step = 0.2;
    auto& slope = m_channel.Known.Slope;
    if (!slope || Channel().Freeze != FreezeMode::Live || !GoToDacMode(DacMode::Recording))
        return false;
    for (int press = 0; press < int(std::lround(std::abs(decibels) / Step)); ++press)
        if (m_hands->Press(decibels > 0 ? PulserButton::OffsetUp : PulserButton::OffsetDown))
            slope->Gain -= decibels > 0 ? Step : -Step;
    GoToDacMode(DacMode::Curve);
    return true;
}

/// The first of the curves that go along with it, so many dB higher.
bool PulserWalk::DrawBesideCurve(double decibels) {
    if (!m_hands->Press(PulserButton::Curve1))
        return false;
    for (int press = 0; press < 30 && m_channel.Shown(Param::Curve1) != float(decibels); ++press)
        PressKeys(*m_screen,
                  {decibels > double(m_channel.Shown(Param::Curve1)) ? InstrumentKey::Up
                                                                     : InstrumentKey::Down});
    return m_hands->Press(PulserButton::Curve1);
}

// --- The diagram of a probe's maker

bool PulserWalk::SetUpByDiagram(int probe) {
    if (!m_hands->Press(PulserButton::Dgs))
        return false;
    Notes& known = m_channel.Known;
    const bool isFirst = !Channel().DgsApplied;
    const bool isKnown = known.Dgs && known.Dgs->Before;
    const auto before = isFirst   ? std::make_shared<const Notes>(known)
                        : isKnown ? known.Dgs->Before
                                  : std::make_shared<const Notes>();
    m_hands->Press(PulserButton::DgsModify);
    const auto choose = [](QComboBox& list, int item) {
        list.setCurrentIndex(item);
        emit list.activated(item);
    };
    const int reflector = 3 + probe / 2;
    choose(m_screen->Control<QComboBox>(1041), probe);
    choose(m_screen->Control<QComboBox>(1043), reflector);
    const ProbeDiagram diagram{Channel().DgsData().Table(), probe, reflector};
    const double gain = std::trunc((m_channel.Shown(Param::DGSGain) + diagram.Gain()) * 2) / 2;
    m_hands->Press(PulserButton::DgsBackWallGain);
    const bool applied = m_hands->Press(PulserButton::DgsApply);
    m_hands->Press(PulserButton::DgsClose);
    if (!applied) { // there is no such gain, and he is back at what he had before
        known = *before;
        return true;
    }
    known.Dgs = {diagram, {diagram.Delay(), 0}, gain, before};
    known.Slope.reset();
    known.Lock.reset();
    known.Raised = 0;
    const DgsProbe& maker = diagram.Data();
    const double decided[] = {maker.Range,     maker.Angle,     maker.SoundVelocity,
                              diagram.Delay(), diagram.Delay(), gain};
    for (size_t i = 0; i < std::size(decided); ++i)
        m_channel.Note(DecidedByProbe[i], float(decided[i]));
    for (const Param param : DecidedByDgs)
        m_channel.Note(param);
    return true;
}

/// Back to what he had set before, or on with the curve as an ordinary one.
bool PulserWalk::EndDgs(bool keepCurve) {
    Notes& known = m_channel.Known;
    if (!known.Dgs || !known.Dgs->Before)
        return false;
    if (keepCurve) {
        CParamControl* mode = m_hands->Find(Param::DACMode);
        if (!mode)
            return false;
        QTest::mouseDClick(mode, Qt::LeftButton, {}, {5, 5});
        PulserOperator::Settle();
        m_channel.KeepDiagramAsCurve();
        return true;
    }
    if (!m_hands->Press(PulserButton::Dgs))
        return false;
    m_hands->Press(PulserButton::DgsModify);
    m_hands->Press(PulserButton::DgsClose);
    const auto comesBack = [&](Param param) {
        if (param == Param::aSwitch || param == Param::bSwitch) // unless he has it on again
            return !known.Set.contains(param) || known.Set.at(param) == 0;
        constexpr Param OfCurve[] = {Param::Curve1, Param::AGain, Param::BGain};
        return IsDecidedByDgs(param) || std::ranges::count(OfCurve, param) > 0;
    };
    const Notes& before = *known.Dgs->Before;
    Notes after = before;
    after.Set = known.Set;
    after.Hidden = known.Hidden;
    for (const KnownSetting& setting : KnownSettings()) {
        if (!comesBack(setting.Id))
            continue;
        after.Set.erase(setting.Id);
        after.Hidden.erase(setting.Id);
        if (const auto set = before.Set.find(setting.Id); set != before.Set.end())
            after.Set.insert(*set);
        if (const auto hidden = before.Hidden.find(setting.Id); hidden != before.Hidden.end())
            after.Hidden.insert(*hidden);
    }
    known = after;
    return true;
}

// --- Steps

bool PulserWalk::Do(const Step& step) {
    const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
    const auto order = [&](const QString& text) {
        m_instrument->Simulator.Order(text);
        return true;
    };
    const auto surface = [&](int choice) {
        m_answers.Surface = choice;
        m_answers.SurfaceSize = float(step.Value / m_channel.Unit());
        return m_hands->Press(PulserButton::MeasurementTools);
    };
    m_answers.File.clear();
    m_hands->ClosePopup();
    if (const KnownSetting* setting = SettingCalled(step.What))
        return Type(setting->Id, step.Value);
    if (is("water")) {
        m_sight.Plate.WaterPath = step.Value;
        return order(QString("water %1").arg(step.Value));
    }
    if (is("probe")) {
        m_sight.Place = step.Value;
        return order(QString("probe %1").arg(step.Value));
    }
    if (is("enter"))
        return Leave() && (Enter(int(step.Value)), true);
    if (is("restart")) {
        if (!Leave())
            return false;
        m_instrument->Reconnect();
        m_house.channels.Allocate(FewestChannelEntries, ChannelKind::Live);
        Enter(m_kind);
        return true;
    }
    if (is("unit")) {
        const auto unit = LengthUnit(int(step.Value));
        if (unit == GetAppPreferences().MeasUnit || !Leave())
            return false;
        ChangeUnit(unit);
        Enter(m_kind);
        return true;
    }
    if (is("type")) {
        if (CurrentInstrument().HardwareType == int(step.Value) || !Leave())
            return false;
        Connect(int(step.Value));
        m_house.channels.Allocate(FewestChannelEntries, ChannelKind::Live);
        Enter(m_kind);
        return true;
    }
    if (is("generation")) {
        if (m_generation == int(step.Value) || !Leave())
            return false;
        m_generation = int(step.Value);
        Connect(8);
        m_house.channels.Allocate(FewestChannelEntries, ChannelKind::Live);
        Enter(m_kind);
        return true;
    }
    if (is("longPulse")) {
        if (!Type(Param::PulseWidth, 2) || !Type(Param::PulseShape, 1)) // a spike has no shape
            return false;
        CParamControl* pulse = m_hands->Find(Param::PulseWidth);
        if (pulse)
            pulse->ChangeValue(float(step.Value)); // item by item it takes him minutes
        return pulse != nullptr;
    }
    if (is("lockPrf"))
        return m_hands->Press(PulserButton::PrfLock);
    if (is("standardLevel"))
        return m_hands->Press(PulserButton::StandardLevel);
    if (is("logarithmicTrace"))
        return m_hands->Press(PulserButton::Reference);
    if (is("spectrumInDecibels"))
        return m_hands->Press(PulserButton::SpectrumMode);
    if (is("save"))
        return Save(int(step.Value));
    if (is("open"))
        return Open(int(step.Value));
    if (is("live")) {
        if (Channel().Freeze == FreezeMode::Live)
            return false;
        return GoToFreezeMode(FreezeMode::Live);
    }
    if (is("measure"))
        return Measure(int(step.Value));
    if (is("calibrate"))
        return Calibrate();
    if (is("spectrum")) {
        if (!Measure(0) || !Type(Param::Display, double(DisplayMode::Spectrum)))
            return false;
        m_channel.Note(Param::Display);
        return true;
    }
    if (is("freeze"))
        return PressFreeze();
    if (is("viewA"))
        return m_hands->Press(PulserButton::ViewA);
    if (is("viewB"))
        return m_hands->Press(PulserButton::ViewB);
    if (is("look")) { // and he goes on with something else before the display is back
        if (!PulserOperator{m_screen.get()}.AScan().DelayDrag)
            return false;
        PulserOperator{m_screen.get()}.DragTrace(step.Value);
        return true;
    }
    if (is("lookFarther"))
        return m_hands->LookFarther(), true;
    if (is("holdPeaks"))
        return GoToFreezeMode(FreezeMode::PeakHold);
    if (is("size"))
        return MeasureSize(step.Value != 0);
    if (is("ownGainOff")) {
        if (!m_hands->Press(step.Value == 0 ? PulserButton::GainA : PulserButton::GainB))
            return false;
        auto* popup = m_screen->findChild<CParamPopup*>();
        popup->Control<QAbstractButton>(CParamPopup::OffButton).click();
        return true;
    }
    if (is("curve"))
        return RecordCurve();
    if (is("lockCurve"))
        return LockCurve(step.Value);
    if (is("raiseSlope"))
        return RaiseSlope(step.Value);
    if (is("besideCurve"))
        return DrawBesideCurve(step.Value);
    if (is("slope"))
        return DrawSlope(step.Value);
    if (is("dgs"))
        return SetUpByDiagram(int(step.Value));
    if (is("dgsLook"))
        return m_hands->Press(PulserButton::Dgs) && m_hands->Press(PulserButton::DgsClose);
    if (is("dgsEnd"))
        return EndDgs(step.Value == 1);
    if (is("flat"))
        return surface(CCurveDlg::Flat);
    if (is("tube"))
        return surface(CCurveDlg::Curved);
    if (is("endless"))
        return surface(CCurveDlg::Endless);
    if (is("wall"))
        return surface(CCurveDlg::Walled);
    if (is("seeInterfaceGate"))
        return m_hands->Press(PulserButton::InterfaceGate);
    return is("wait");
}

/// The screen obeys once it has an A-scan of its settings. Until then he leaves the probe alone.
bool PulserWalk::PressFreeze() {
    const FreezeMode before = Channel().Freeze;
    return m_hands->Press(PulserButton::Freeze) &&
           WaitUntil([&] { return Channel().Freeze != before; }, Patience);
}

bool PulserWalk::GoToFreezeMode(FreezeMode wanted) {
    for (int press = 0; press < 3 && Channel().Freeze != wanted; ++press)
        PressFreeze();
    return Channel().Freeze == wanted;
}

/// Of the highest echo in gate A, which is laid over it for that.
bool PulserWalk::MeasureSize(bool stay) {
    if (!m_hands->Press(PulserButton::Api))
        return false;
    m_hands->Press(PulserButton::Define);
    return stay || m_hands->Press(PulserButton::Api);
}

/// Of the back wall, as it is measured now; millimetres.
double PulserWalk::PathOfEcho(int echo) const {
    const double surface = Choice(Param::IEActive) == 1 ? m_sight.Plate.WaterPath * 2000 / 1480
                                                        : Real(Param::ProbeDelay);
    const CSpecimen plate(m_sight.Plate, 1);
    const double time = plate.TimeOf(echo * plate.Thickness(m_sight.Place)) - surface;
    return time * Real(Param::USVelocity) / 2000;
}

/// On the first two echoes of the back wall, at their peaks.
bool PulserWalk::Calibrate() {
    if (!Measure(1))
        return false;
    const std::pair<Param, double> overSecond[] = {{Param::MeasMode, 1},
                                                   {Param::bSwitch, 1},
                                                   {Param::bWidth, 5},
                                                   {Param::bStart, PathOfEcho(2) - 2.5}};
    for (const auto& [param, value] : overSecond) {
        if (!Type(param, value))
            return false;
        m_channel.Note(param);
    }
    Listen(4);
    const double wall = m_sight.Plate.Thickness / m_channel.Unit();
    bool applied = false;
    m_answers.Own = [&](QDialog& dialog) {
        const auto press = [](CBaseDialog& in, int id) {
            auto& button = in.Control<QAbstractButton>(id);
            return button.isEnabled() && (button.click(), true);
        };
        if (auto* tools = dynamic_cast<CMeasDialog*>(&dialog)) {
            if (!press(*tools, CMeasDialog::FirstButton + 1))
                tools->reject();
            return true;
        }
        if (auto* echoes = dynamic_cast<CAutoCalDlg*>(&dialog)) {
            for (const auto& [param, echo] : {std::pair(Param::MTDSA, 1), {Param::MTDSB, 2}}) {
                TypeInto(*ControlOf(*echoes, param), float(echo * wall));
                WaitUntil([] { return false; }, int(RecentReadings::Period) + 100);
                press(*echoes, CAutoCalDlg::Next);
            }
            return press(*echoes, CAutoCalDlg::Calculate);
        }
        if (auto* result = dynamic_cast<CAutoCalDlg2*>(&dialog))
            return applied = press(*result, CAutoCalDlg2::Apply);
        return false;
    };
    m_hands->Press(PulserButton::MeasurementTools);
    m_answers.Own = {};
    return applied;
}

/// He wants to read something: live echoes from behind water that the interface gate is set for, in
/// gate A, which he lays over an echo of the back wall; or all of it as it is, for 0.
bool PulserWalk::Measure(int echo) {
    Do({"live"});
    std::vector<Param> changed = {Param::Display, Param::aSwitch};
    if (Channel().GetDacMode() == DacMode::Recording && GoToDacMode(DacMode::Off))
        changed.push_back(Param::DACMode);
    if ((Choice(Param::Display) != 0 && !Type(Param::Display, 0)) || !Type(Param::aSwitch, 1))
        return false;
    if (Choice(Param::IEActive) == 1) {
        const double middle = (m_channel.Shown(Param::IEStart) + m_channel.Shown(Param::IEEnd)) / 2;
        Do({"water", std::round(middle * 1480 / 2000)});
    }
    if (echo > 0)
        Do({"probe", 20}); // where the plate is sound
    if (const double path = PathOfEcho(echo); echo > 0 && path > 4)
        for (const auto& [param, value] :
             {std::pair(Param::aStart, path - 3.5), {Param::aWidth, 7}})
            if (Type(param, value)) // the standard level has limits for both
                changed.push_back(param);
    for (const Param param : changed)
        m_channel.Note(param);
    return true;
}

/// What he has changed himself.
void PulserWalk::Note(const Step& step) {
    const auto note = [this](std::initializer_list<Param> params) {
        for (const Param param : params)
            m_channel.Note(param);
    };
    std::map<Param, float>& set = m_channel.Known.Set;
    if (const KnownSetting* setting = SettingCalled(step.What)) {
        // While points are recorded the readout is the program's; who knows what is meant then?
        const bool isReadout = setting->Id == Param::MeasValue || setting->Id == Param::MeasMode;
        if (auto& lock = m_channel.Known.Lock;
            lock && setting->Id == Param::Gain && Channel().GetDacMode() == DacMode::Recording) {
            const double raise = m_channel.Shown(Param::Gain) - set[Param::Gain];
            *lock += raise;
            m_channel.Known.Raised += raise;
        }
        if (isReadout && Channel().GetDacMode() == DacMode::Recording)
            set.erase(setting->Id);
        else
            note({setting->Id});
        for (const Param follower : FollowersOf(setting->Id))
            if (m_channel.IsHidden(follower))
                set.erase(follower);
            else
                note({follower});
    } else if (step.What == "calibrate") {
        note({Param::USVelocity, ViewedGate});
        if (!m_channel.IsHidden(Param::ProbeDelay))
            note({Param::ProbeDelay});
    } else if (step.What == "curve") {
        note({Param::DACMode, Param::DACPoints, Param::aStart, Param::aWidth, Param::Curve1});
    } else if (step.What == "besideCurve") {
        note({Param::Curve1});
    } else if (step.What == "lockCurve" || step.What == "raiseSlope") {
        note({Param::DACMode});
    } else if (step.What == "slope") {
        note({Param::DACMode, Param::DACPoints, Param::DBMM});
        if (Choice(Param::DACPoints) < 2) // what lay beside the curve goes with it
            set.erase(Param::Curve1);
    } else if (step.What == "longPulse") {
        note({Param::PulseWidth, Param::PulseShape});
    } else if (step.What == "lockPrf") {
        note({PrfLock});
    } else if (step.What == "standardLevel") {
        if (m_channel.IsHidden(StandardLevel)) // it waits for its gate to be seen
            set.erase(StandardLevel);
        else
            note({StandardLevel});
    } else if (step.What == "logarithmicTrace") {
        note({LogarithmicTrace});
    } else if (step.What == "spectrumInDecibels") {
        note({SpectrumInDecibels});
    } else if (step.What == "viewA" || step.What == "viewB") {
        note({ViewedGate});
    } else if (step.What == "ownGainOff") {
        note({step.Value == 0 ? OwnGainA : OwnGainB});
    } else if (const QStringList surface = {"flat", "tube", "endless", "wall"};
               surface.contains(step.What)) {
        note({Param::UseDiameter});
        if (step.What == "tube")
            note({Param::Diameter});
        else if (step.What != "flat")
            note({Param::UseThickness});
        if (step.What == "wall")
            note({Param::Thickness});
    }
}

// --- What he sees

void PulserWalk::FollowTrace(const Step& step, FreezeMode before) {
    const FreezeMode now = Channel().Freeze;
    constexpr const char* ComingBack[] = {"enter", "restart", "unit", "type", "generation"};
    const bool comesBack = std::ranges::count(ComingBack, step.What) != 0;
    const bool beginsAnew = now == FreezeMode::PeakHold && (before != now || comesBack);
    if (now == FreezeMode::Live || beginsAnew) {
        // Peaks are held from the A-scan on that stood still.
        const bool addsOthers = before == FreezeMode::Frozen && now == FreezeMode::PeakHold &&
                                (m_traced.Place != m_sight.Place ||
                                 m_traced.Plate.WaterPath != m_sight.Plate.WaterPath);
        m_traced = m_sight;
        m_traced.IsBlurred |= addsOthers;
        m_traced.Gain = Real(Param::Gain);
    } else if (step.What == "PulseWidth" || step.What == "longPulse") {
        m_traced.KnowsPulse = false;
    } else if (now == FreezeMode::PeakHold && (step.What == "water" || step.What == "probe")) {
        m_traced.IsBlurred = true;
    }
}

std::optional<Fault> PulserWalk::Take(const Step& step) {
    m_answers.TakeTold();
    const FreezeMode before = Channel().Freeze;
    const bool done = Do(step);
    FollowTrace(step, before);
    if (!done)
        return {};
    ++m_taken;
    Note(step);
    if (!Listen(4)) {
        m_channel.ReadAnew();
        return Fault{QString("no A-scan after %1").arg(step.What), {}};
    }
    if (qEnvironmentVariableIsSet("CAREFUL_TALK")) {
        QString shown;
        for (const KnownSetting& setting : KnownSettings())
            if (const float value = m_channel.Shown(setting.Id);
                std::exchange(m_shown[setting.Id], value) != value)
                shown += QString(" %1=%2").arg(QLatin1String(setting.Name)).arg(value);
        std::printf("   now%s\n", qUtf8Printable(shown));
    }
    m_channel.FollowSurface(m_sight);
    std::optional<Fault> fault = Look(step);
    for (int patience = 100; fault && patience > 0;
         --patience) { // records of before may be under way
        Listen(1);
        QThread::msleep(5);
        fault = Look(step);
    }
    if (Channel().Freeze == FreezeMode::Live)
        m_traced.KnowsPulse = m_channel.SeesEcho(m_sight);
    if (fault)
        m_channel.ReadAnew();
    else
        m_channel.LearnWhatAppears();
    return fault;
}

/// The plate's velocity, and the time to its surface, unless the interface gate tells that.
std::optional<Fault> PulserWalk::CompareCalibration() const {
    const double velocity = Real(Param::USVelocity), delay = m_channel.Shown(Param::ProbeDelay);
    const double sample = Real(Param::Range) / 400, right = m_sight.Plate.Velocity;
    const double surface = m_sight.Plate.WaterPath * 2000 / 1480;
    if (Choice(Param::PulseWidth) > 32) // the echoes of so long a pulse overlap
        return {};
    if (std::abs(velocity / right - 1) < (0.05 + 1.5 * sample) / 12 &&
        (m_channel.IsHidden(Param::ProbeDelay) ||
         std::abs(delay - surface) < (0.1 + 3 * sample) / 3))
        return {};
    return Fault{"a false calibration", QString("%1 m/s and %2 µs, and %3 and %4 are right")
                                            .arg(velocity)
                                            .arg(delay)
                                            .arg(right)
                                            .arg(surface)};
}

std::optional<Fault> PulserWalk::Look(const Step& step) {
    if (step.What == "calibrate")
        if (auto fault = CompareCalibration())
            return fault;
    if (auto fault = m_channel.CompareSettings(step.What))
        return fault;
    return m_channel.CompareReadouts(m_traced, m_compared);
}
