#include "careful/pair_walk.h"

#include "careful/strips_walk.h"
#include "setup/two_channels/channel_pair.h"
#include "setup/two_channels/file_chooser.h"
#include "setup/two_channels/multi_channel_dialog.h"
#include "support/set_params.h"
#include "support/start_scan.h"
#include "views/strips/screen/strip_options.h"

using Chooser = CDLG_MultiChFileSel;
using Both = CDLG_MultiChannel;
using Half = CCTL_ChannelSettings;

static constexpr double ProbeOffsets[] = {0, 20}; // millimetres
static const QString OverCurve = QStringLiteral("strips over their curve");
static const QString InSequence = QStringLiteral("probes that fire one after the other");

std::span<const Habit> PairWalk::Habits() {
    static const std::vector<double> files = [] {
        constexpr double BehindWater[] = {2, 3, GateAViewedBehindWater, GateBViewedBehindWater};
        std::vector<double> all = WithSavedModes({1, 2, 3, 4, 5, 10, 30, 80});
        for (int time = 0; time < 3; ++time) // there is most to go wrong
            all.insert(all.end(), std::begin(BehindWater), std::end(BehindWater));
        return all;
    }();
    static const Habit habits[] = {
        {"water", 10, {0, 8, 10, 13}},
        {"probe", 8, {20, 50, 95, 180, 255}},
        {"measure", 25, {}},
        {"next", 12, {}},
        {"back", 8, {}},
        {"other", 3, {ScansResult::BScan, ScansResult::Tofd, ScansResult::FDBScan}},
        {"restart", 2, {}},
        {"give1", 14, files},
        {"give2", 14, files},
        {"clear", 2, {}},
        {"overCurve", 5, {}},
        {"inSequence", 3, {0, 1, 1}},
        {"panel", 8, {0, 1}},
        {"strip", 4, {1, 2}},
        {"standardLevel", 2, {}},
        {"save", 3, {}},
        {"open", 3, {}},
        {"record", 10, {}},
        {"live", 6, {}},
        {"freeze", 1, {}},

        {"Gain", 6, {24, 30, 36}},
        {"aSwitch", 4, {0, 1, 1}},
        {"aStart", 6, {3, 8, 10, 20}},
        {"aWidth", 5, {4, 7, 12}},
        {"aThreshold", 3, {10, 20}},
    };
    return habits;
}

PairWalk::PairWalk(const LiveCase& live)
    : m_case(live), m_road(live, {.ChannelCount = 2, .ProbeOffsets = {{2, int(ProbeOffsets[1])}}}) {
    for (const ScanStage kind : {ScanStage::Channel, ScanStage::MultiChannelSettings})
        GetAppPreferences().SetDefaultFolder(kind, m_folder.path());
    for (const int file : {1, 2, 3, 4, 5})
        WriteSettings(file);
    CRegistry(QStringLiteral("KAVORN\\PELVISTA\\MultiStrip")).WriteInt("IsTimeMode", 0);
    Begin();
    Give(0, 1);
    Give(1, 2);
}

/// He has set them up before: in contact, two for water, one with a curve, and one whose gate A has
/// a gain of its own.
QString PairWalk::WriteSettings(int file) {
    CPulrec channel;
    const bool wet = file == 2 || file == 3;
    const auto length = [&](double millimetres) {
        return float(millimetres / (channel.InInches() ? 25.4 : 1));
    };
    ::Set(channel, {{Param::USVelocity, length(5920)},
                    {Param::Range, length(file == 3 ? 25 : 50)},
                    {Param::DisplayDelay, 0},
                    {Param::ProbeDelay, 0},
                    {Param::PRF, 500},
                    {Param::Gain, file == 3 ? 36.0F : 30},
                    {Param::IEStart, 5},
                    {Param::IEEnd, file == 3 ? 15.0F : 20},
                    {Param::IEActive, float(wet)},
                    {Param::aSwitch, 1},
                    {Param::aStart, length(3)},
                    {Param::aWidth, length(12)},
                    {Param::MeasMode, 1},
                    {Param::MeasValue, 2}});
    if (file == 4)
        RecordKnownCurve(channel, channel.InInches() ? 25.4 : 1);
    if (file == 5) {
        channel.AGainOn = true;
        channel.EnableStandardLevel(true); // which the two channels may have, too
        ::Set(channel, {{Param::Gain, 24},
                        {Param::AGain, 33},
                        {Param::bSwitch, 1},
                        {Param::bStart, length(20.5)},
                        {Param::bWidth, length(7)}});
    }
    const QString path = m_folder.filePath(QString("%1.prms").arg(file));
    EXPECT_EQ(channel.SaveSettingsFile(path, {}), ResultCode::Ok);
    KnownChannel known(channel);
    known.ReadAnew();
    m_files[file] = known.NotesForFile();
    return path;
}

bool PairWalk::Begin() {
    return m_road.Leave(OperateResult::TwoChannels);
}

// --- What he does

KnownChannel PairWalk::Known(size_t i) {
    KnownChannel known(ChannelOf(i));
    known.Known = m_channels[i].Known;
    return known;
}

void PairWalk::Note(Param param) {
    KnownChannel known = Known(m_active);
    known.Note(param);
    m_channels[m_active].Known = known.Known;
}

bool PairWalk::Set(Param param, double value) {
    auto* screen = m_road.Here<Both>();
    CParamControl* control = screen ? ControlOf(screen->Panel(int(m_active) + 1), param) : nullptr;
    if (!control || !TypeInto(*control, float(value / Known(m_active).UnitOf(param))))
        return false;
    Note(param);
    if (param == Param::aSwitch) // which ends its view
        Note(ViewedGate);
    return true;
}

/// Wherever he is.
bool PairWalk::GoBackToFiles() {
    while (!m_road.Here<Chooser>())
        if (!Do({"back"}))
            return false;
    return true;
}

bool PairWalk::Give(size_t channel, int file) {
    const QString name = QString("%1.prms").arg(file);
    if (const SavedSetUp* saved = SavedInMode(file, m_case); saved && !m_files.contains(file)) {
        QFile::copy(saved->Path, m_folder.filePath(name));
        m_files[file] = saved->Inside;
    }
    if (!m_files.contains(file) || !GoBackToFiles())
        return false;
    auto* screen = m_road.Here<Chooser>();
    auto& list = screen->Control<CFileListCtrl>(Chooser::IdFiles);
    list.ListFolder(m_folder.path());
    const QAbstractItemModel& files = *list.model();
    list.setCurrentIndex(files.match(files.index(0, 0), Qt::DisplayRole, name).value(0));
    PulserOperator::Settle();
    screen->Control<QAbstractButton>(Chooser::IdSetTo + int(channel) + 1).click();
    m_channels[channel].Known = m_files[file];
    m_active = channel;
    return true;
}

bool PairWalk::ChooseStrip(int type) {
    auto* screen = m_road.Here<Both>();
    if (!screen)
        return false;
    for (auto* button : screen->Panel(int(m_active) + 1).findChildren<QRadioButton*>())
        if (ControlId(button) == (type == 1 ? Half::IdMap : Half::IdPe) && button->isEnabled()) {
            button->click();
            m_channels[m_active].Strip = type;
            return true;
        }
    return false;
}

/// A scan over the plate, which he looks at and doesn't keep.
bool PairWalk::Record() {
    if (m_road.Here<Chooser>())
        Do({"next"});
    if (m_road.Here<Both>())
        Do({"next"});
    auto* screen = m_road.Here<CDLG_MultiStrip>();
    constexpr int Patience = 30'000;
    const auto reaches = [&](CLiveLineScreen::State state) {
        return WaitUntil([&] { return screen->GetState() == state; }, Patience);
    };
    if (!screen || !reaches(CLiveLineScreen::State::Idle))
        return false;
    m_road.Order(QStringLiteral("probe 0"));
    EXPECT_TRUE(m_road.Instrument.IsHeardOut()); // the scan counts from where he was heard last
    EXPECT_TRUE(StartScan(*screen));
    EXPECT_TRUE(reaches(CLiveLineScreen::State::Scanning));

    const double unit = ChannelOf(0).InInches() ? 25.4 : 1;
    const double step = screen->Inspection().Step * unit;
    QString places;
    for (int column = 1; column < 70 / step; ++column)
        places += QString(" %1").arg(m_sight.Place = (column + 0.5) * step);
    m_road.Order("record" + places);
    const auto hasSeenTheLast = [&] {
        static const QRegularExpression number("[0-9.]+");
        const QString place = screen->Control<QLabel>(CLiveLineScreen::IdLength).text();
        return number.match(place).captured().toDouble() * unit > m_sight.Place - step;
    };
    EXPECT_TRUE(WaitUntil(hasSeenTheLast, Patience));
    PressKeys(*screen, {InstrumentKey::F8});
    m_found = CompareScan(screen->Inspection(), m_sight.Place);
    return Do({"back"});
}

/// Channel 1 serves a scan of another kind in between, whose settings he saves for the others.
bool PairWalk::DoSomethingElse(int scan) {
    if (!GoBackToFiles() || !m_road.LeaveBy(InstrumentKey::Escape))
        return false;
    m_road.Leave(OperateResult::Scans);
    m_road.Leave(scan);
    const PulserHands hands{*m_road.Here<CPulrecDlg>()};
    const DisplayMode display = scan == ScansResult::Tofd      ? DisplayMode::RF
                                : scan == ScansResult::FDBScan ? DisplayMode::Spectrum
                                                               : DisplayMode::FullWave;
    for (const auto& [param, value] : {std::pair(Param::Gain, 24.0F),
                                       {Param::aThreshold, 15},
                                       {Param::IEActive, scan == ScansResult::FDBScan},
                                       {Param::Display, float(display)}})
        hands.Type(param, value);
    hands.ClosePopup();
    const int file = 10 * scan;
    if (!m_files.contains(file) &&
        m_road.Told.SaveAs(m_folder.filePath(QString("%1.prms").arg(file)),
                           [&] { return hands.Press(PulserButton::Save); })) {
        KnownChannel known(GetActivePulrec());
        known.ReadAnew();
        m_files[file] = known.NotesForFile();
    }
    if (scan == ScansResult::BScan && hands.Type(Param::IEActive, 1)) {
        hands.ClosePopup();
        hands.Press(PulserButton::ViewA); // and he leaves it so
    }
    m_road.LeaveBy(InstrumentKey::Escape);
    m_road.Leave(ScansResult::Back);
    return Begin();
}

bool PairWalk::Save() {
    auto* screen = m_road.Here<Both>();
    if (!screen)
        return false;
    const auto press = [&] {
        screen->Control<QAbstractButton>(Both::IdSave).click();
        return true;
    };
    if (!m_road.Told.SaveAs(m_folder.filePath("both.lmcs"), press))
        return false;
    m_saved = m_channels;
    m_inSequenceOfFile = m_inSequence;
    for (size_t i = 0; i < m_channels.size(); ++i)
        (*m_saved)[i].Known = Known(i).NotesForFile();
    return true;
}

bool PairWalk::Open() {
    auto* screen = m_road.Here<Both>();
    if (!screen || !m_saved)
        return false;
    m_road.Told.File = m_folder.filePath("both.lmcs");
    screen->Control<QAbstractButton>(Both::IdLoad).click();
    m_channels = *m_saved;
    m_inSequence = m_inSequenceOfFile;
    return true;
}

static bool HasCurve(const CDLG_MultiStrip& screen) {
    return std::ranges::any_of(screen.Inspection().Strips, [](const Strip& strip) {
        return strip.Settings().GetDacMode() == DacMode::Curve;
    });
}

bool PairWalk::Do(const Step& step) {
    const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
    auto* both = m_road.Here<Both>();
    const auto touch = [&](int id) {
        both->Control<QAbstractButton>(id).click();
        return true;
    };
    if (const KnownSetting* setting = SettingCalled(step.What))
        return Set(setting->Id, step.Value);
    if (is("water")) {
        m_sight.Plate.WaterPath = step.Value;
        m_road.Order(QString("water %1").arg(step.Value));
        return true;
    }
    if (is("probe")) {
        m_sight.Place = step.Value;
        m_road.Order(QString("probe %1").arg(step.Value));
        return true;
    }
    if (is("measure")) { // the back wall, in the active panel
        if (m_road.Here<Chooser>())
            Do({"next"});
        if (!m_road.Here<Both>())
            return false;
        Do({"water", m_channels[m_active].Known.Set[Param::IEActive] == 1 ? 8.0 : 0.0});
        Do({"probe", 20});
        for (const Step& part :
             Walk{{"aSwitch", 1}, {"Gain", 30}, {"aThreshold", 20}, {"aStart", 8.5}, {"aWidth", 7}})
            Do(part); // as far as a gate view leaves it to him
        return true;
    }
    if (is("next")) {
        if (m_road.Here<CDLG_MultiStrip>() || !m_road.LeaveBy(InstrumentKey::F8))
            return false;
        for (const size_t i : {0, 1})
            if (Known(i).Choice(Param::IEActive) == 1) // strips have no use for a gate's view then
                m_channels[i].Known.Set[ViewedGate] = 0;
        return true;
    }
    if (is("back"))
        return m_road.Here<CDLG_MultiStrip>() ? m_road.LeaveBy(CLiveLineScreen::IdBack)
                                              : both && m_road.LeaveBy(InstrumentKey::Escape);
    if (is("other"))
        return DoSomethingElse(int(step.Value));
    if (is("restart")) {
        m_road.Restart();
        return Begin();
    }
    if (is("give1") || is("give2"))
        return Give(is("give2"), int(step.Value));
    if (is("clear")) { // and he begins anew
        if (!GoBackToFiles())
            return false;
        m_road.Here<Chooser>()->Control<QAbstractButton>(Chooser::IdClear).click();
        m_channels = {};
        return Give(1, 2) && Give(0, 1);
    }
    if (is("panel")) {
        if (!both)
            return false;
        m_active = size_t(step.Value);
        QTest::mouseClick(&both->Panel(int(m_active) + 1), Qt::LeftButton, {}, {2, 2});
        return true;
    }
    if (is("overCurve")) {
        auto* strips = m_road.Here<CDLG_MultiStrip>();
        QCheckBox* box =
            strips && HasCurve(*strips) ? &strips->findChild<StripOptions*>()->Normalize : nullptr;
        // The screen may still measure how fast the instrument is.
        if (!box || !WaitUntil([&] { return box->isEnabled(); }, 10000))
            return false;
        box->click();
        m_overCurve = !m_overCurve;
        return true;
    }
    if (is("record"))
        return Record();
    if (is("inSequence")) {
        m_inSequence = both ? step.Value != 0 : m_inSequence;
        return both && touch(m_inSequence ? Both::IdSequential : Both::IdParallel);
    }
    if (is("strip"))
        return ChooseStrip(int(step.Value));
    if (is("standardLevel")) {
        QCheckBox* box = both ? both->Panel(int(m_active) + 1).findChild<QCheckBox*>() : nullptr;
        if (!box || !box->isEnabled())
            return false;
        box->click();
        Note(StandardLevel);
        return true;
    }
    if (is("save"))
        return Save();
    if (is("open"))
        return Open();
    const bool frozen = ChannelOf(0).Freeze != FreezeMode::Live;
    return both && (is("freeze") || (is("live") && frozen)) && touch(Both::IdFreeze);
}

// --- What he sees

std::optional<Fault> PairWalk::CompareChannel(size_t i, CPulrec& channel, const QString& after) {
    KnownChannel known(channel);
    known.Known = m_channels[i].Known;
    known.FollowSurface(m_sight);
    Sight sight = m_sight;
    sight.Place += ProbeOffsets[i];
    auto fault = known.CompareSettings(after);
    if (!fault)
        fault = known.CompareReadouts(sight, m_compared);
    if (!fault)
        known.LearnWhatAppears();
    m_channels[i].Known = known.Known;
    return fault;
}

std::optional<Fault> PairWalk::LookAtStrips(CDLG_MultiStrip& screen) {
    const bool isOverCurve = screen.findChild<StripOptions*>()->Normalize.isChecked();
    if (isOverCurve == (m_overCurve && HasCurve(screen)))
        return {};
    return Fault{OverCurve, QString("it is %1").arg(isOverCurve)};
}

/// Nothing where a strip measures otherwise than gate A does at an echo's flank.
std::optional<ScanSettings> PairWalk::SettingsOfStrip(size_t i) {
    const CPulrec& channel = ChannelOf(i);
    const KnownChannel known = Known(i);
    if (channel.GetDisplayMode() != DisplayMode::FullWave || known.Shown(StandardLevel) != 0 ||
        known.Choice(Param::aSwitch) == 0 || known.Real(Param::Reject) > 0 ||
        channel.GetDacMode() == DacMode::Tcg || known.Shown(OwnGainB) != 0 ||
        IsGateViewed(channel, 1))
        return {};
    ScanSettings settings = SettingsFrom(
        [&](Param param) {
            const auto set = known.Known.Set.find(param);
            return set == known.Known.Set.end() ? known.Shown(param) : set->second;
        },
        known.Unit());
    settings.AtFlank = true;
    settings.OnlyGate = channel.InGateView();
    if (known.Shown(OwnGainA) != 0)
        settings.GateGain = known.Real(Param::AGain);
    return settings;
}

std::optional<Fault> PairWalk::CompareScan(const StripInspection& scan, double end) {
    const double unit = ChannelOf(0).InInches() ? 25.4 : 1;
    Recording recording{.Kind = "a strip of two channels",
                        .Plate = m_sight.Plate,
                        .ProbeOffsets = {0, 0},
                        .AlwaysAtFlank = true};
    recording.Plate.WaterPath = 0;
    const double step = scan.Step * unit;
    for (double place = 1.5 * step; place < end + step / 2; place += step)
        recording.Way.push_back({.From = place, .To = place, .Water = m_sight.Plate.WaterPath});
    for (const SeenPlace& seen : PlacesOf(scan, unit)) {
        const std::optional<ScanSettings> settings = SettingsOfStrip(seen.Channel);
        if (!settings)
            continue;
        const View& shown = settings->Shown;
        recording.Sample = shown.PathOf(shown.To - shown.From) / 400;
        recording.ProbeOffsets[seen.Channel] = ProbeOffsets[seen.Channel];
        SeenPlace there = seen; // he has told nobody how far the second probe is ahead
        there.Where.Along += ProbeOffsets[seen.Channel];
        const Verdict verdict = Judge(there, recording, *settings);
        m_compared += verdict.IsCertain;
        if (verdict.Wrong)
            return verdict.Wrong;
    }
    return {};
}

std::optional<Fault> PairWalk::Look(const QString& after) {
    auto* strips = m_road.Here<CDLG_MultiStrip>();
    if (!m_road.Here<Both>() && !strips)
        return {};
    if (strips)
        if (auto fault = LookAtStrips(*strips))
            return fault;
    if (m_road.House.channels.ParallelFiring == m_inSequence)
        return Fault{InSequence, QString("it was %1").arg(m_inSequence)};
    for (size_t i = 0; i < m_channels.size(); ++i) {
        const auto named = [&](Fault fault, const char* where) {
            fault.Name += QLatin1String(where);
            fault.Details += QString(", in channel %1").arg(i + 1);
            return fault;
        };
        if (const auto fault = CompareChannel(i, ChannelOf(i), after))
            return named(*fault, " of two");
        const int strip = m_channels[i].Strip;
        const bool possible = strip == 1 || ChannelOf(i).IsGateInRange(0);
        if (const int kind = m_road.House.channels.GetChannel(int(i) + 1)->StripType;
            kind != (possible ? strip : 1))
            return named({QString("the kind of strip after %1").arg(after),
                          QString("it was %1, and is %2").arg(strip).arg(kind)},
                         " of two");
        if (strips)
            if (const auto fault =
                    CompareChannel(i, strips->Inspection().Strips[i].Settings(), after))
                return named(*fault, " in a strip of two");
    }
    return {};
}

std::optional<Fault> PairWalk::Take(const Step& step) {
    if (!Do(step))
        return {};
    ++m_taken;
    if (m_found)
        return std::exchange(m_found, {});
    m_road.Listen(4);
    std::optional<Fault> fault = Look(step.What);
    // Records of before may come yet. And where two half waves are as high, noise decides which one
    // is the peak; the screen shows only some of the records.
    for (int patience = 100; fault && patience > 0; --patience) {
        m_road.Listen(4);
        QThread::msleep(5);
        fault = Look(step.What);
    }
    m_inSequence = !m_road.House.channels.ParallelFiring;
    if (fault && fault->Name == OverCurve)
        m_overCurve = !m_overCurve;
    for (size_t i = 0; fault && i < m_channels.size(); ++i) {
        KnownChannel known = Known(i);
        known.ReadAnew();
        m_channels[i] = {known.Known, m_road.House.channels.GetChannel(int(i) + 1)->StripType};
    }
    return fault;
}
