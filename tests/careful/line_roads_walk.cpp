#include "careful/line_roads_walk.h"

#include "devtools/samples/strips_samples.h"
#include "devtools/samples/tofd_samples.h"
#include "setup/pulser/readiness.h"
#include "support/gate_drag.h"
#include "support/line_scan_desk.h"
#include "views/bscan/bscan_file.h"
#include "views/strips/live/live_fdb.h"
#include "views/tofd/screen/live_tofd.h"

namespace {

struct ScanRoad {
    const char* Name;
    int Choice;          ///< in the menu of scans
    DisplayMode Display; ///< that the scan asks for
    /// The scan's screen shows its own there.
    std::vector<Param> Borrowed;
};
const ScanRoad ScanRoads[] = {
    {"B-scan", ScansResult::BScan, DisplayMode::FullWave, {Param::MeasValue, Param::MeasMode}},
    {"TOFD", ScansResult::Tofd, DisplayMode::RF, {Param::MeasValue, Param::Averaging}},
    {"FDB scan", ScansResult::FDBScan, DisplayMode::Spectrum, {}},
};

} // namespace

std::span<const Habit> LineRoadsWalk::Habits() {
    static const std::vector<double> files = WithSavedModes({1, 1, 1, 1, 1, 2, 2, 2, 2, 2});
    static const Habit habits[] = {
        {"road", 6, {0, 0, 1, 2}},
        {"next", 30, {}},
        {"back", 14, {}},
        {"recording", 10, {}},
        {"restart", 2, {}},
        {"save", 5, {1, 2}},
        {"open", 8, files},
        {"onScreen", 8, {0.2, 0.7, 1.3, 2.4, 3.1, 4.6}},
        {"drag", 5, {}},
        {"water", 4, {0, 8, 10}},
        {"probe", 3, {20, 50, 180}},
        {"lookFarther", 2, {}},
        {"look", 2, {-0.4, 0.2}},
        {"freeze", 2, {}},
        {"viewA", 6, {}},
        {"viewB", 2, {}},

        {"Gain", 3, {24, 30, 36}},
        {"Range", 3, {20, 50, 100}},
        {"DisplayDelay", 3, {0, 1, 4.5}},
        {"ProbeDelay", 2, {0, 1.2}},
        {"Reject", 2, {0, 5}},
        {"PRF", 1, {200, 500}},
        {"Averaging", 3, {0, 4, 8}},
        {"Display", 4, {0, 2, 3, 4, 5}},
        {"aSwitch", 2, {0, 1, 1}},
        {"aStart", 3, {3, 8, 10.2}},
        {"aWidth", 2, {4, 7, 12}},
        {"aThreshold", 2, {15, 20, 35}},
        {"bSwitch", 1, {0, 1}},
        {"MeasValue", 2, {1, 2, 6}},
        {"MeasMode", 2, {0, 1, 1}},
        {"Angle", 1, {0, 45}},
        {"AGain", 2, {18, 36}},
        {"IEActive", 4, {0, 1, 1}},
        {"IEStart", 1, {5, 8}},
        {"IEEnd", 2, {15, 20}},
    };
    return habits;
}

LineRoadsWalk::LineRoadsWalk(const LiveCase& live)
    : m_case(live), m_road(live), m_channel(GetActivePulrec()) {
    m_road.Order("specimen plate"); // whatever kind of scan there is
    WriteRecordings(live.Imperial);
    m_road.Leave(OperateResult::Scans);
    Enter(0);
}

void LineRoadsWalk::WriteRecordings(bool inches) {
    SampleInspection plate = SampleInspections().front();
    plate.Setup.Imperial = inches;
    if (inches)
        plate.Setup.Length /= 25.4F;
    CPulrec channel;
    JobContext job;
    m_kinds[0].Recording = m_folder.filePath(QStringLiteral("plate.lbsi"));
    EXPECT_EQ(PrepareSave(*Record(plate, channel), m_kinds[0].Recording)(job).Code, ResultCode::Ok);
    TofdSample weld;
    weld.Imperial = inches;
    weld.Length = inches ? 8 : 200;
    m_kinds[1].Recording = WriteTofdSample(weld, m_folder.path());
    StripSample spectra = FdbScanSample();
    spectra.Imperial = inches;
    if (inches)
        spectra.Length /= 25.4F;
    m_kinds[2].Recording = WriteStripSample(spectra, m_folder.path());
}

// --- What he does

bool LineRoadsWalk::Enter(size_t kind) {
    while (Scan() || m_road.Here<CPulrecDlg>() || m_road.Here<CRecordedScreen>())
        if (!GoBack())
            return false;
    m_at = kind;
    if (!m_road.Leave(ScanRoads[kind].Choice))
        return false;
    m_channel = KnownChannel(GetActivePulrec());
    m_channel.Known = m_kinds[kind].Channel;
    if (!m_channel.Known.Set.empty())
        return true;
    for (const Step& step : Walk{{"Velocity", 5920},
                                 {"Range", 50},
                                 {"DisplayDelay", 0},
                                 {"aSwitch", 1},
                                 {"aStart", 3},
                                 {"aWidth", 12},
                                 {"MeasMode", 1},
                                 {"MeasValue", 2},
                                 {"Display", double(ScanRoads[kind].Display)}})
        Do(step);
    m_channel.ReadAnew();
    return true;
}

bool LineRoadsWalk::GoBack() {
    m_kinds[m_at].Channel = m_channel.Known;
    if (Scan())
        return m_road.LeaveBy(CLiveLineScreen::IdBack);
    const bool isSomewhere = m_road.Here<CPulrecDlg>() || m_road.Here<CRecordedScreen>();
    return isSomewhere && m_road.LeaveBy(InstrumentKey::Escape);
}

/// To the scan, once the channel is as that asks.
bool LineRoadsWalk::GoOn() {
    auto* screen = m_road.Here<CPulrecDlg>();
    if (!screen)
        return false;
    const auto isReady = [&] {
        return UnmetConditions(screen->Setup().Mask, screen->Channel(), {}).empty();
    };
    for (const auto& [param, value] : {std::pair{Param::Display, double(ScanRoads[m_at].Display)},
                                       {Param::Angle, 0},
                                       {Param::aSwitch, 1},
                                       {Param::DisplayDelay, 0},
                                       {Param::Range, 50}})
        if (!isReady())
            Set(param, value);
    return isReady() && m_road.LeaveBy(int(PulserButton::Next));
}

/// It may still measure how fast the instrument is.
static bool IsAtRest(const CLiveLineScreen* scan) {
    return scan && WaitUntil([=] { return scan->GetState() == CLiveLineScreen::State::Idle; });
}

bool LineRoadsWalk::OpenRecording() {
    if (!IsAtRest(Scan()))
        return false;
    m_road.Told.File = m_kinds[m_at].Recording;
    return m_road.LeaveBy(InstrumentKey::F11);
}

bool LineRoadsWalk::Save(int number) {
    auto* screen = m_road.Here<CPulrecDlg>();
    const QString path = m_folder.filePath(QString("%1.prms").arg(number));
    m_files.erase(number);
    const auto press = [&] { return screen && PulserHands{*screen}.Press(PulserButton::Save); };
    if (!m_road.Told.SaveAs(path, press))
        return false;
    m_files[number] = {m_channel.NotesForFile(), m_sight, GetAppPreferences().MeasUnit, path};
    return true;
}

bool LineRoadsWalk::Open(int number) {
    auto* screen = m_road.Here<CPulrecDlg>();
    if (const SavedSetUp* saved = SavedInMode(number, m_case))
        m_files[number] = *saved;
    const auto file = m_files.find(number);
    if (!screen || file == m_files.end())
        return false;
    m_road.Told.File = file->second.Path;
    if (!PulserHands{*screen}.Press(PulserButton::Open))
        return false;
    m_channel.Known = file->second.Inside;
    const auto& diagram = m_channel.Known.Dgs; // some kinds allow none
    if (diagram && diagram->Before && m_channel.Choice(Param::DACMode) != int(DacMode::Dgs))
        m_channel.KeepDiagramAsCurve();
    return true;
}

bool LineRoadsWalk::Set(Param param, double value) {
    auto* screen = m_road.Here<CPulrecDlg>();
    if (!screen || !PulserHands{*screen}.Type(param, float(value / m_channel.UnitOf(param))))
        return false;
    for (const Param changed : {param, ViewedGate, // most of them end it
                                param == Param::IEStart ? Param::IEEnd
                                : param == Param::IEEnd ? Param::IEStart
                                : param == Param::AGain ? OwnGainA
                                                        : param})
        if (m_channel.IsHidden(changed))
            m_channel.Known.Set.erase(changed);
        else
            m_channel.Note(changed);
    return true;
}

/// One of the numbers beside the scan, by its place in the row; the decimals tell how much.
bool LineRoadsWalk::SetOnScreen(double number) {
    if (!IsAtRest(Scan()))
        return false;
    std::vector<CParamControl*> numbers;
    for (auto* control : Scan()->findChildren<CParamControl*>())
        if (control->isVisible() && control->isEnabled() && control->GetParam())
            numbers.push_back(control);
    const auto place = size_t(number);
    if (place >= numbers.size())
        return false;
    const CPulrecParam& param = *numbers[place]->GetParam();
    const double part = number - double(place);
    numbers[place]->ChangeValue(
        param.RoundTyped(float(param.Min() + part * (param.Max() - param.Min()))));
    PulserOperator::Settle();
    m_kinds[m_at].OnScreen = ReadScreen();
    return true;
}

/// On the scan's own A-scan.
bool LineRoadsWalk::DragGate() {
    auto* scan = m_road.Here<CDLGT_BaseScan>();
    if (!scan || !IsAtRest(scan) ||
        !DragGateA(scan->Control<CCTL_AScan>(CDLGT_BaseScan::IdAScan), 0.05F))
        return false;
    PulserOperator::Settle();
    m_channel.Note(Param::aStart);
    m_channel.Note(Param::aThreshold);
    return true;
}

bool LineRoadsWalk::Do(const Step& step) {
    const auto is = [&](const char* what) { return step.What == QLatin1String(what); };
    auto* screen = m_road.Here<CPulrecDlg>();
    if (screen)
        PulserHands{*screen}.ClosePopup();
    if (const KnownSetting* setting = SettingCalled(step.What))
        return Set(setting->Id, step.Value);
    if (is("road"))
        return Enter(size_t(step.Value));
    if (is("next"))
        return GoOn();
    if (is("back"))
        return screen ? Enter(m_at) : GoBack(); // out of the kind, and in again
    if (is("recording"))
        return OpenRecording();
    if (is("restart")) {
        while (m_road.Here<CPulrecDlg>() || Scan() || m_road.Here<CRecordedScreen>())
            if (!GoBack())
                return false;
        m_road.Restart();
        m_road.Leave(OperateResult::Scans);
        return Enter(m_at);
    }
    if (is("save"))
        return Save(int(step.Value));
    if (is("open"))
        return Open(int(step.Value));
    if (is("onScreen"))
        return SetOnScreen(step.Value);
    if (is("drag"))
        return DragGate();
    if (is("water") || is("probe")) {
        (is("water") ? m_sight.Plate.WaterPath : m_sight.Place) = step.Value;
        m_road.Order(step.Text());
        return true;
    }
    if (!screen)
        return false;
    if (is("lookFarther"))
        PulserHands{*screen}.LookFarther();
    else if (is("look") && PulserOperator{screen}.AScan().DelayDrag)
        PulserOperator{screen}.DragTrace(step.Value);
    else if (is("viewA") || is("viewB")) {
        const bool pressed =
            PulserHands{*screen}.Press(is("viewA") ? PulserButton::ViewA : PulserButton::ViewB);
        m_channel.Note(ViewedGate);
        return pressed;
    } else
        return is("freeze") && PulserHands{*screen}.Press(PulserButton::Freeze);
    return true;
}

// --- What he sees

std::map<int, float> LineRoadsWalk::ReadScreen() const {
    std::map<int, float> shown;
    for (const auto* control : Scan()->findChildren<CParamControl*>())
        if (control->isVisible() && control->GetParam())
            shown[ControlId(control)] = control->GetParam()->GetValue();
    return shown;
}

std::optional<Fault> LineRoadsWalk::CompareScreen(const QString& after) {
    auto& known = m_kinds[m_at].OnScreen;
    const auto shown = ReadScreen();
    const auto before = std::exchange(known, shown);
    for (const auto& [id, value] : before)
        if (const auto now = shown.find(id);
            now != shown.end() && std::abs(now->second - value) > 0.002F)
            return Fault{QString("control %1 of a live %2 after %3")
                             .arg(id)
                             .arg(QLatin1String(ScanRoads[m_at].Name), after),
                         QString("it was %1, and is %2").arg(value).arg(now->second)};
    return {};
}

std::optional<Fault> LineRoadsWalk::Look(const QString& after) {
    const bool isScan = Scan();
    if (!isScan && !m_road.Here<CPulrecDlg>())
        return {};
    KnownChannel seen = m_channel;
    if (isScan) {
        if (auto fault = CompareScreen(after))
            return fault;
        for (const Param param : ScanRoads[m_at].Borrowed) {
            seen.Known.Set.erase(param);
            seen.Known.Hidden.erase(param);
        }
    }
    auto fault = seen.CompareSettings(after);
    if (!fault && !isScan)
        fault = seen.CompareReadouts(m_sight, m_compared);
    if (fault)
        fault->Name += QString(isScan ? " in a live %1" : " in the channel of a %1")
                           .arg(QLatin1String(ScanRoads[m_at].Name));
    return fault;
}

std::optional<Fault> LineRoadsWalk::Take(const Step& step) {
    if (!Do(step))
        return {};
    ++m_taken;
    if (!m_road.Here<CRecordedScreen>())
        m_road.Listen(4);
    if (m_road.Here<CPulrecDlg>())
        m_channel.FollowSurface(m_sight);
    std::optional<Fault> fault = Look(step.What);
    for (int patience = 100; fault && patience > 0; --patience) { // records of before may come yet
        m_road.Listen(1);
        QThread::msleep(5);
        fault = Look(step.What);
    }
    if (fault)
        m_channel.ReadAnew();
    else if (m_road.Here<CPulrecDlg>())
        m_channel.LearnWhatAppears();
    return fault;
}
