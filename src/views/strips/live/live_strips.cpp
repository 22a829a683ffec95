#include "views/strips/live/live_strips.h"

#include "foundation/language.h"
#include "foundation/logger.h"
#include "link/encoder_list.h"
#include "link/instrument_link.h"
#include "model/echo_curve.h"
#include "model/preferences.h"
#include "ui/screen_tools.h"
#include "views/strips/strip_tofd_display.h"

#include <cmath>

static const QString TofdLogicName = QStringLiteral("TOFDLogic");
static const QString TofdContrastName = QStringLiteral("TOFDContrast");
static const QString TofdRectifiedName = QStringLiteral("TOFDRectified");

static void CopyActiveChannels(StripInspection& inspection) {
    ChannelsSettingsManager& live = *ChannelList();
    inspection.Channels.Allocate(live.Count(), ChannelKind::Offline);
    inspection.Channels.ParallelFiring = live.FiresInParallel();
    for (const CChannelSettingsEntry* entry : live.CollectActiveChannels())
        inspection.Channels.SetChannel(entry->Channel, *entry);
}

LiveStripKind MultiChannelStrips() {
    using namespace std::chrono_literals;
    const LiveScanKind screen = {.Caption = Text::MultiChannelStripInspection,
                                 .StatusCaption = LangText(Text::MultiChannelScan),
                                 .SettingsKey = QStringLiteral("MultiStrip"),
                                 .RateKey = QStringLiteral("MultiStripInit"),
                                 .FileDescription = Text::MultiStripInspectionFile,
                                 .Extension = QStringLiteral("lmss"),
                                 .FilePrefix = QStringLiteral("MSS"),
                                 .RateRounding = 0,
                                 .HoldsScan = true,
                                 .StillPicture = false,
                                 .F10SkipsMeasurement = true,
                                 .OpenEndsCalibration = false,
                                 .RestoresRate = false};
    LineRules rules = RulesOf(screen);
    rules.Rate = {.Settling = 500ms, .Patience = 4s, .AnswerPatience = 5s};
    rules.LiftsRateLimit = false;
    rules.ScansWithoutRate = true;
    rules.EncoderRatio = rules.TimeRatio;
    return {screen, rules, MultiStripFormat, CopyActiveChannels};
}

// --- Its life

CDLG_MultiStrip::CDLG_MultiStrip(const LiveStripKind& kind, QWidget* parent)
    : CLiveLineScreen(kind.Screen, kind.Rules, GetAppPreferences().InInches(), parent),
      m_stripKind(kind), m_inspection(std::make_shared<StripInspection>()),
      m_chart(GetAppPreferences().StripsOrientation == 1, Client()) {
    m_parameters.TimeBasedName = "IsTimeMode";
    m_encoder.StoredName = "EncoderName";
    MakeStripControls();
}

CDLG_MultiStrip::~CDLG_MultiStrip() {
    LetGo();
    hide();
}

void CDLG_MultiStrip::OnInitDialog() {
    StripInspection& inspection = Inspection();
    inspection.Imperial = GetAppPreferences().InInches();
    inspection.Step = float(GetAppPreferences().IncrementLength());
    m_stripKind.SetUpChannels(inspection);
    inspection.DefineScanParams();
    inspection.CreateStrips();
    for (int i = 0; i < std::ssize(inspection.Strips); ++i) {
        CPulrec& settings = StripAt(i).Settings();
        settings.LeaveFreeze();
        settings.ApplyParamChanges();
        const int number = m_stripKind.OneProbe ? 1 : StripAt(i).Entry().Channel;
        if (m_probes.empty() || m_probes.back().Number != number)
            m_probes.push_back({number, ChannelFeed(*ChannelList()->GetChannelSettings(number))});
        m_probes.back().Strips.push_back(i);
    }
    CLiveLineScreen::OnInitDialog();
}

std::vector<int> CDLG_MultiStrip::Entries() const {
    std::vector<int> entries;
    std::ranges::transform(m_probes, std::back_inserter(entries), &Probe::Number);
    return entries;
}

CPulrec* CDLG_MultiStrip::OwnChannelOf(int strip) const {
    if (!m_stripKind.OneProbe)
        return &m_probes[size_t(strip)].Feed.Channel();
    const bool shares = StripAt(strip).Type() == StripType::Map && !StripAt(strip).Wide();
    return shares ? &m_probes.front().Feed.Channel() : nullptr;
}

std::vector<RateSetting> CDLG_MultiStrip::RateSettings() const {
    std::vector<RateSetting> settings = {
        {"ChannelCount", int32_t(Inspection().Strips.size())},
        {"ParallelFiring", int32_t(Inspection().Channels.ParallelFiring)}};
    for (int i = 0; i < std::ssize(Inspection().Strips); ++i) {
        const CPulrec& channel = StripAt(i).Settings();
        const auto named = [i](const char* name) { return QString::asprintf("%s %d", name, i); };
        settings.push_back({named("Range"), channel.GetParamFloat(Param::Range)});
        for (const auto& [name, param] : {std::pair{"PRF", Param::PRF},
                                          {"Angle", Param::Angle},
                                          {"DACMode", Param::DACMode},
                                          {"DisplayMode", Param::Display}})
            settings.push_back({named(name), int32_t(channel.GetParamInt(param))});
    }
    return settings;
}

void CDLG_MultiStrip::LoadSettings(const CRegistry& key) {
    StripInspection& inspection = Inspection();
    m_parameters.TakeScanLength(inspection.ScanLength);
    m_parameters.ScanTime.SetMax(inspection.ScanTime.Max());
    m_parameters.SetTimeBased(inspection.TimeBased);
    CLiveLineScreen::LoadSettings(key);
    inspection.LoadViewSettings(key);
    const auto stored = [&key](const QString& name, auto choice) {
        auto number = int32_t(choice);
        key.ReadInt(name, number);
        return number;
    };
    TofdDisplay tofd = DisplayOf(inspection.Strips.front().Tofd); // all strips look alike
    tofd.Logic = ToTofdLogic(stored(TofdLogicName, tofd.Logic));
    tofd.Contrast = ToTofdContrast(stored(TofdContrastName, tofd.Contrast));
    tofd.Rectified = stored(TofdRectifiedName, tofd.Rectified) != 0;
    for (Strip& strip : inspection.Strips)
        strip.Tofd = StripLookOf(tofd);
    inspection.SetTofdThermal(inspection.Coloring.TofdThermal);
}

void CDLG_MultiStrip::SaveSettings(CRegistry& key) {
    Inspection().SaveViewSettings(key);
    const TofdDisplay tofd = DisplayOf(Inspection().Strips.front().Tofd);
    key.WriteInt(TofdLogicName, int32_t(tofd.Logic));
    key.WriteInt(TofdContrastName, int32_t(tofd.Contrast));
    key.WriteInt(TofdRectifiedName, tofd.Rectified);
    CLiveLineScreen::SaveSettings(key); // the parameters of now, not those of the last scan
    if (m_stripKind.OneProbe)           // it is loaded again from there, also after a pulser alarm
        GetActivePulrec().SaveToRegistry();
}

void CDLG_MultiStrip::OpenChannels() {
    for (Probe& probe : m_probes) {
        probe.Feed.Channel().LeaveFreeze();
        probe.Feed.Channel().SendAllParams();
        probe.Feed.Forget(); // what it holds is of another time
    }
    m_chart.SetInspection(&Inspection());
    CreatePanes();
}

// --- The scan

void CDLG_MultiStrip::LogOperationMode() {
    const char* const mode = GetState() == State::Scanning ? "Scan"
                             : IsAcquiring()               ? "PreScan"
                             : IsHolding()                 ? "PostScan"
                                                           : "Stop";
    if (std::exchange(m_loggedMode, mode) != mode)
        Logger().Info("Operation mode changed to OPMode%s", mode);
}

void CDLG_MultiStrip::SendStartRecord() {
    StripInspection& inspection = Inspection();
    inspection.ScanLength.CopyFrom(m_parameters.ScanLength);
    inspection.ScanTime.CopyFrom(m_parameters.ScanTime);
    inspection.TimeOut.CopyFrom(m_parameters.TimeOut);
    inspection.TimeBased = m_parameters.IsTimeBased();
    inspection.EncoderName = m_encoder.Name();
    inspection.DistancePerCount = EncoderList().GetAxis(0)->scale;
    inspection.SetInspectionDateNow();
    inspection.Pictures = {};
    inspection.FirstSlot = 0;
    m_position = 0;
    for (Probe& probe : m_probes) {
        const CPulrec& channel = probe.Feed.Channel();
        const auto columns =
            std::make_shared<StripColumns>(channel.GetTOFAccuracy() != 0, Placement().Columns);
        for (const int i : probe.Strips) {
            StripAt(i).Columns = columns;
            m_chart.StripAt(i).Passing = {};
            for (const Param pulse : {Param::PRF, Param::PulseWidth, Param::PulseShape})
                StripAt(i).Settings().At(pulse).CopyFrom(channel.At(pulse)); // an alarm resets them
        }
        probe.Changed = {};
        probe.Way = {};
    }
    m_chart.RedrawAllStrips();
    m_chart.RelayoutStrips();
    ShowPanes(); // until now they may have shown the scan
}

StripPlacement CDLG_MultiStrip::Placement() const {
    const StripInspection& inspection = Inspection();
    return {inspection.Step, inspection.ColumnsOf(inspection.ScanLength.GetValue())};
}

bool CDLG_MultiStrip::HasScanData() const {
    return std::ranges::any_of(Inspection().Strips, &Strip::Count);
}

/// Gives the A-scans of the first probe that has any. Items without a strip are dropped.
std::span<CAScan* const> CDLG_MultiStrip::ProcessChannelItems(const CLinkDataRecord& record) {
    std::span<CAScan* const> first;
    for (Probe& probe : m_probes) {
        const auto item = size_t(probe.Number - 1);
        probe.Received = item < record.channels.size()
                             ? probe.Feed.ProcessChannelItem(record.channels[item])
                             : std::span<CAScan* const>();
        if (!probe.Received.empty())
            probe.Patience.setRemainingTime(3000);
        else if (probe.Patience.hasExpired()) // while others go on
            probe.Feed.Forget();
        if (first.empty())
            first = probe.Received;
    }
    return first;
}

void CDLG_MultiStrip::OnDataPacket(const CLinkDataRecord& record) {
    const std::span<CAScan* const> first = ProcessChannelItems(record);
    if (first.empty())
        return;
    if (!m_nextPanes.isActive())
        m_nextPanes.start();
    // The instrument sends time stamps only when it has heard that the scan goes by time.
    if (IsAcquiring() && m_parameters.IsTimeBased() && IsNewerHardware() &&
        record.timeStamps.empty())
        return;
    if (const LinePlace place = TakeRecord(record, int(first.size()));
        place.What != LinePlace::Nowhere)
        PlaceAScans(place, Acquisition().PositionsOf(place, first.size(), record.positions,
                                                     record.timeStamps));
}

void CDLG_MultiStrip::PlaceAScans(const LinePlace& place, std::span<const float> positions) {
    if (const float last = positions.back();
        place.What != LinePlace::Counted && std::isfinite(last))
        m_position =
            Inspection().TimeBased ? std::min(last, Inspection().ScanLength.GetValue()) : last;

    for (Probe& probe : m_probes) {
        const size_t count = std::min(positions.size(), probe.Received.size());
        StripColumns& columns = *StripAt(probe.Strips.front()).Columns;
        if (columns.Count() == 0 && !std::ranges::all_of(probe.Received, &CAScan::SurfaceMissing))
            for (const int strip : probe.Strips)
                TakeSurface(StripAt(strip).Settings(), probe.Feed.Channel());
        if (place.AfterGap)
            probe.Way.Break();
        probe.Changed |= PutAScans(
            StripAt(probe.Strips.front()),
            probe.Way.Follow(probe.Received.first(count), positions, Inspection().Imperial));
    }
    const StripPlacement placement = Placement();
    FollowPlace(place, std::clamp(placement.ColumnOf(m_position), -1, placement.Columns),
                placement.Columns);
}

ColumnRange CDLG_MultiStrip::PutAScans(const Strip& strip, std::span<const PlacedAScan> scans) {
    StripPlacement placement = Placement();
    placement.Ahead = strip.Entry().Offset - strip.PositionOf(0);
    return placement.PutAScans(*strip.Columns, scans, NextInColumnOf(strip));
}

// --- What goes wrong

void CDLG_MultiStrip::OnInstrumentAlarm(bool on) {
    std::vector<CPulrec*> channels;
    for (const Probe& probe : m_probes)
        channels.push_back(&probe.Feed.Channel());
    m_services.Alarm.Take(on, channels, *this);
    for (LiveStripPane* pane : m_panes)
        pane->AScan.ShowBlinkingMessage(m_services.Alarm.Message());
}

void CDLG_MultiStrip::ForgetAScans() {
    for (Probe& probe : m_probes)
        probe.Feed.Forget();
    ShowPanes();
}

// --- The file

CLiveLineScreen::FileJob CDLG_MultiStrip::PrepareSaving(const QString& path,
                                                        const LiveCamera::ForFile& camera) {
    for (const Strip& strip : Inspection().Strips)
        m_services.Gps.PutPlace(strip.Settings());
    Inspection().Pictures = camera.Recording;
    return [path, format = m_stripKind.Format.AsRecorded(), inspection = m_inspection](
               JobContext& job) { return SaveStripFile(path, format, *inspection, job); };
}

CLiveLineScreen::FileTrial CDLG_MultiStrip::PrepareTrial(const QString& path) const {
    return [path, format = m_stripKind.Format](JobContext& job) {
        return OpenStripFile(path, format, job).Code;
    };
}
