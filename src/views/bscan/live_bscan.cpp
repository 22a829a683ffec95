#include "views/bscan/live_bscan.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "ui/zoom.h"
#include "views/bscan/bscan_file.h"

#include <QLabel>

static LiveScanKind LiveBScanKind() {
    return {.Caption = Text::BScan,
            .StatusCaption = LangText(Text::BScanShortName),
            .SettingsKey = QStringLiteral("BScan"),
            .RateKey = QStringLiteral("BScanInit"),
            .FileDescription = Text::BScanInspection,
            .Extension = QStringLiteral("lbsi"),
            .FilePrefix = QStringLiteral("BS"),
            .Lengths = {.Millimetres = {.Min = 50,
                                        .Default = 100,
                                        .MaxByTime = 1000,
                                        .MaxByEncoder = {300, 600, 5000, 10000, 20000},
                                        .Steps = {1, 2, 5, 10, 20, 50, 100, 200, 500},
                                        .StepIndex = 3,
                                        .StepsByTime = 9},
                        .Inches = {.Decimals = 2,
                                   .Min = 2,
                                   .Default = 4,
                                   .MaxByTime = 40,
                                   .MaxByEncoder = {12, 24, 200, 400, 800},
                                   .Steps = {0.01F, 0.05F, 0.1F, 0.5F, 1, 5, 10, 50},
                                   .StepIndex = 3,
                                   .StepsByTime = 6}}};
}

CBScanDialog::CBScanDialog(QWidget* parent) : CDLGT_BaseScan(LiveBScanKind(), parent) {
    AddControl(&m_picture, IdPicture);
    AddReadout(IdDepth);
    m_picture.setFocusPolicy(Qt::NoFocus);
    // The picture shows gate A from top to bottom.
    connect(&m_ascan, &CCTL_AScan::GateMoved, &m_picture, &CBScanCtrl::ApplyScanSettings);
}

CBScanDialog::~CBScanDialog() {
    LetGo();
}

std::vector<RateSetting> CBScanDialog::RateSettings() const {
    return GateRateSettings(m_channel);
}

void CBScanDialog::PrepareChannel() {
    m_channel.At(Param::MeasValue).Cover(ValueOf(ReadoutKind::SoundPathA));
    m_channel.At(Param::MeasMode).Cover(ValueOf(MeasuringMode::Flank));
}

// --- The scan

void CBScanDialog::SendStartRecord() {
    const LineSetup setup = m_parameters.Setup();
    auto fresh = m_picture.Data() ? nullptr : std::make_unique<BScanData>();
    BScanData& scan = fresh ? *fresh : Scan();
    scan.BeginScan({.Imperial = setup.Imperial,
                    .Length = setup.Length,
                    .ScanTime = int16_t(setup.TimeBased ? RoundToInt(setup.ScanTime) : 0)},
                   m_channel);
    scan.StartDelay = int16_t(RoundToInt(setup.StartDelay));
    scan.InspectionName = m_encoder.Name();
    if (fresh)
        m_picture.SetData(std::move(fresh));
    m_picture.ScrollTo(0);
    m_picture.update();
}

void CBScanDialog::ShowProbe(std::optional<float> position) {
    if (position)
        m_picture.ShowProbe(*position);
    else
        m_picture.HideProbe();
}

std::function<ScanSaved(JobContext&)> CBScanDialog::PrepareFile(const QString& path) const {
    return PrepareSave(Scan(), path);
}

CBScanDialog::FileTrial CBScanDialog::PrepareTrial(const QString& path) const {
    return [path](JobContext& job) { return OpenInspection(path, job).Code; };
}

// --- What it shows

void CBScanDialog::LayoutControls() {
    constexpr int Top = 33, Side = 410, Width = 373, Row = 45;
    const std::pair<int, QRect> places[] = {
        {IdAScan, {5, Top, 400, 204}},
        {IdLength, {205, 237, 200, 22}},
        {IdScanLength, {Side, Top, Width, Row}},
        {IdScanTime, {Side, Top + Row, Width, Row}},
        {IdTimeOut, {Side, Top + 2 * Row, Width, Row}},
        {IdEncoderLabel, {Side + 50, Top + 60, Width - 100, 22}},
        {IdEncoder, {Side + 50, Top + 84, Width - 100, 32}},
        {IdTimeBased, {Side + 50, 174, Width - 100, 28}},
        {IdStartStop, {Side, 207, 121, 52}},
        {IdGps, {Side + 126, 207, 121, 52}},
        {IdBack, {Side + 252, 207, 121, 52}},
        {IdPicture, {5, 264, 778, 300}},
    };
    for (const auto& [id, place] : places)
        PlaceZoomed(*FindControl(id), place);
}

void CBScanDialog::ShowReadouts() {
    CDLGT_BaseScan::ShowReadouts();
    auto& length = Control<QLabel>(IdLength);
    length.setVisible(!length.text().isEmpty());
    PlaceZoomed(*FindControl(IdDepth), {5, 237, length.isHidden() ? 400 : 200, 22});

    const CAScan& shown = m_channel.CurrentAScan();
    if (!shown.HasSamples())
        return SetText(IdDepth, {});
    const std::optional<Readout> depth = m_channel.FormatReadout(shown);
    const bool hasEcho = depth && depth->Value > -0.0001F;
    SetText(IdDepth, QStringLiteral("D = ") + (hasEcho ? depth->Text : QStringLiteral("##")));
}
