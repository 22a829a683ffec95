#include "views/strips/multi/live_multi_ascan.h"

#include "foundation/language.h"
#include "link/data_record.h"
#include "model/multi_ascan.h"
#include "model/preferences.h"
#include "views/live/live_ascan.h"

/// That of the display settings, until the operator has chosen one here.
static const QString ViewLayoutName = QStringLiteral("Layout");

static void SetUpViewChannels(StripInspection& inspection) {
    const CPulrec& live = GetActivePulrec();
    inspection.Wide = std::make_unique<CPulrec>();
    inspection.Wide->CopyFrom(live);
    LoadViews(inspection.Channels, live);
}

static LiveStripKind MultiAScanStrips() {
    const LiveScanKind screen = {.Caption = Text::MultiAScan,
                                 .StatusCaption = LangText(Text::MultiAScan),
                                 .SettingsKey = QStringLiteral("MultiAScan"),
                                 .RateKey = QStringLiteral("MultiAScan"),
                                 .FileDescription = Text::MultiAScanInspection,
                                 .Extension = QStringLiteral("lmai"),
                                 .FilePrefix = QStringLiteral("MA"),
                                 .RateRounding = 0.5,
                                 .HoldsScan = true,
                                 .StillPicture = false,
                                 .OpenEndsCalibration = false};
    LineRules rules = RulesOf(screen);
    return {screen, rules, MultiAScanFormat, SetUpViewChannels, true};
}

// --- Its life

CDLG_MAInsp::CDLG_MAInsp(QWidget* parent) : CDLG_MultiStrip(MultiAScanStrips(), parent) {
    m_encoder.StoredName = "Encoder";
    m_chart.HorizontalInSight = 3;
    m_chart.VerticalInSight = 4;
    connect(&m_chart, &StripChart::Turned, this, &CDLG_MAInsp::LayoutControls);
    connect(&m_options.Vertical, &QCheckBox::clicked, this, [this](bool vertical) {
        CRegistry(GetAppPreferences().RegistryPath + m_stripKind.Screen.SettingsKey)
            .WriteInt(ViewLayoutName, vertical);
        EnableControls();
    });
}

CDLG_MAInsp::~CDLG_MAInsp() {
    LetGo();
}

std::vector<RateSetting> CDLG_MAInsp::RateSettings() const {
    const CPulrec& channel = GetActivePulrec();
    std::vector<RateSetting> settings = GateRateSettings(channel);
    for (const auto& [name, param] : {std::pair{"Angle", Param::Angle},
                                      {"DACMode", Param::DACMode},
                                      {"DisplayMode", Param::Display}})
        settings.push_back({name, int32_t(channel.GetParamInt(param))});
    settings.push_back({"PointsCount", int32_t(WideSampleCount(channel.GetDisplayWindow()))});
    return settings;
}

void CDLG_MAInsp::LoadSettings(const CRegistry& key) {
    CDLG_MultiStrip::LoadSettings(key);
    int32_t vertical = m_chart.Geometry().Vertical;
    key.ReadInt(ViewLayoutName, vertical);
    Inspection().Vertical = vertical != 0;
}

void CDLG_MAInsp::SaveSettings(CRegistry& key) {
    CDLG_MultiStrip::SaveSettings(key);
    for (const int strip : std::exchange(m_movedGates, {})) {
        CChannelSettingsEntry view;
        view.Settings = std::make_unique<CPulrec>();
        view.Channel = strip + 1;
        LoadView(view, GetActivePulrec());
        TakeGates(*view.Settings, Inspection().Strips[size_t(strip)].Settings());
        SaveView(view, GetActivePulrec());
    }
}

void CDLG_MAInsp::OpenChannels() {
    CDLG_MultiStrip::OpenChannels();
    m_mode.emplace(GetActivePulrec());
}

// --- The scan

void CDLG_MAInsp::SendStartRecord() {
    CDLG_MultiStrip::SendStartRecord();
    Inspection().Wide->CopyFrom(GetActivePulrec()); // an alarm resets its pulser
}

/// A scan that begins just after the switch to wide A-scans may begin with some of the length
/// before. All its columns have one length, so it has to do without those.
void CDLG_MAInsp::OnDataPacket(const CLinkDataRecord& record) {
    StripInspection& inspection = Inspection();
    const int kept = inspection.Strips.front().Columns->SampleCount();
    const int wanted = WideSampleCount(inspection.Wide->GetDisplayWindow());
    const CChannelAScans* item = ActiveChannelItem(record);
    if (item && kept > 0 && (IsAcquiring() || GetState() == State::Measuring) &&
        std::abs(item->scans.front()->SampleCount() - wanted) < std::abs(kept - wanted))
        ClearScan();
    CDLG_MultiStrip::OnDataPacket(record);
}

ColumnRange CDLG_MAInsp::PutAScans(const Strip& strip, std::span<const PlacedAScan> scans) {
    StripColumns& columns = *strip.Columns;
    const bool first = columns.SampleCount() == 0;
    ColumnRange changed;
    if (IsNewerHardware() || !IsAtRest()) // the record that ends a scan by time is behind it
        changed = m_processor.AddAScans(columns, Placement(), scans);
    if (first)
        for (Strip& view : Inspection().Strips)
            view.FitWindow();
    return changed;
}

CLiveLineScreen::FileJob CDLG_MAInsp::PrepareSaving(const QString& path,
                                                    const LiveCamera::ForFile& camera) {
    m_services.Gps.PutPlace(*Inspection().Wide);
    return CDLG_MultiStrip::PrepareSaving(path, camera);
}

// --- What it shows

void CDLG_MAInsp::ShowLiveAScan(int strip, const CPulrec& channel) {
    ExtractChannelWindow(channel, Inspection().Strips[size_t(strip)].Settings(),
                         channel.CurrentAScan().Traces(), m_window);
    Pane(strip).ShowLive(m_window, -1);
}

void CDLG_MAInsp::EnableControls() {
    CDLG_MultiStrip::EnableControls();
    m_options.Vertical.setEnabled(CanSetUp());
}

/// The calibration that the menu has sent serves both kinds of scan.
void CDLG_MAInsp::UpdateTimeModeControls() {
    CLiveLineScreen::UpdateTimeModeControls();
}

void CDLG_MAInsp::OnGateMoved(int strip) {
    CDLG_MultiStrip::OnGateMoved(strip);
    m_movedGates.insert(strip);
}

/// Up and down stop a scan, too. One that has ended they leave alone: a key that is held, or
/// pressed once more, must not erase it.
void CDLG_MAInsp::OnKey(InstrumentKey key) {
    const bool stops = IsAcquiring() && (key == InstrumentKey::Up || key == InstrumentKey::Down);
    CDLG_MultiStrip::OnKey(stops ? InstrumentKey::F8 : key);
}
