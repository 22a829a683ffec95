#include "views/tofd/screen/live_tofd.h"

#include "foundation/language.h"
#include "foundation/registry.h"
#include "foundation/round.h"
#include "foundation/value_texts.h"
#include "ui/modal.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/tofd/screen/display_dialog.h"
#include "views/tofd/tofd_file.h"

#include <QLabel>

static LiveScanKind LiveTofdKind() {
    return {.Caption = Text::TofdScan,
            .StatusCaption = LangText(Text::TofdScanStatus),
            .SettingsKey = QStringLiteral("TOFD"),
            .RateKey = QStringLiteral("TOFDInit"),
            .FileDescription = Text::TofdInspection,
            .Extension = QStringLiteral("ltfd"),
            .FilePrefix = QStringLiteral("LTFD"),
            .Lengths = {.Millimetres = {.Min = 50,
                                        .Default = 100,
                                        .MaxByTime = 1000,
                                        .MaxByEncoder = {200, 5000, 10000, 20000},
                                        .Steps = {1, 2, 5, 10, 20, 50, 100, 200, 500},
                                        .StepIndex = 3,
                                        .StepsByTime = 6},
                        .Inches = {.Min = 2,
                                   .Default = 4,
                                   .MaxByTime = 40,
                                   .MaxByEncoder = {8, 200, 400, 800},
                                   .Steps = {1, 2, 5, 10, 20, 50},
                                   .StepsByTime = 4}},
            .RateRounding = 0.5};
}

static CPulrecParamDesc SeparationParam(bool imperial) {
    CPulrecParamDesc desc;
    desc.Id = Param::ProbeSeparation;
    desc.Key = QStringLiteral("Base");
    desc.LabelTextId = Text::Base;
    desc.UnitTextId = LengthUnitTextId(imperial);
    desc.Decimals = imperial ? 2 : 1;
    desc.IsMeasure = true;
    desc.Min = imperial ? 1 : 25;
    desc.Max = imperial ? 80 : 2000;
    desc.Value = imperial ? 4 : 100;
    desc.Steps = {1, 2, 5, 10, 20, 50};
    if (imperial)
        desc.Steps = {0.1F, 0.2F, 0.5F, 1, 2, 5};
    desc.StepIndex = 3;
    return desc;
}

CTOFDDlg::CTOFDDlg(QWidget* parent)
    : CDLGT_BaseScan(LiveTofdKind(), parent), m_display(LoadDisplaySettings()) {
    // The stored rate and the map go by the length that the A-scans will have.
    m_channel.At(Param::TofdMode).ForceValue(1);

    m_base.Setup(SeparationParam(m_channel.InInches()));
    AddControl(&m_baseRow, IdBase);
    m_baseRow.Bind(m_base);
    connect(&m_baseRow, &CParamControl::ValueChanged, this, &CTOFDDlg::OnBaseChanged);
    AddControl(&m_averagingRow, IdAveraging);
    m_averagingRow.SetChannel(&m_channel);
    m_averagingRow.Bind(m_channel.At(Param::Averaging));

    AddControl(new QLabel(LangText(Text::TofdMapping) + u':'), IdMappingLabel);
    AddControl(&m_mapping, IdMapping);
    for (const Text item : {Text::Grayscale, Text::Thermal, Text::Customize})
        m_mapping.addItem(LangText(item));
    m_mapping.setFocusPolicy(Qt::NoFocus); // the arrow keys belong to the parameters
    connect(&m_mapping, &QComboBox::activated, this, &CTOFDDlg::OnMappingSelected,
            Qt::QueuedConnection);
    for (const int id : {IdMappingLabel, IdMapping})
        FindControl(id)->setFont(UiFont(12));

    AddControl(&m_picture, IdPicture);
    m_picture.setFocusPolicy(Qt::NoFocus);
    // The gates have gains of their own, and gate A gives the standard level.
    connect(&m_ascan, &CCTL_AScan::GateMoved, this, [this] {
        m_picture.ApplyScanSettings();
        EnableControls();
    });
}

CTOFDDlg::~CTOFDDlg() {
    LetGo();
}

// --- Settings

std::vector<RateSetting> CTOFDDlg::RateSettings() const {
    return {{"PRF", int32_t(m_channel.GetParamInt(Param::PRF))},
            {"Range", m_channel.GetParamFloat(Param::Range)},
            {"DACMode", int32_t(m_channel.GetParamInt(Param::DACMode))},
            {"PointsCount", int32_t(m_channel.ExpectedAScan().Shown)}};
}

void CTOFDDlg::PrepareChannel() {
    m_channel.SetParamValue(Param::TofdMode, 1);
    m_channel.At(Param::MeasValue).Cover(ValueOf(ReadoutKind::Off));
}

void CTOFDDlg::LoadSettings(const CRegistry& key) {
    CDLGT_BaseScan::LoadSettings(key);
    if (m_parameters.HasSameUnit(key))
        m_base.LoadFromRegistry(key);
    CPulrecParam& averaging = m_channel.At(Param::Averaging);
    CPulrecParam own = averaging.InForce(); // at first that of the set-up
    if (float stored; key.ReadFloat(own.Key(), stored) == RegistryResult::Ok)
        own.LoadFromRegistry(key);
    averaging.Cover(own.GetValue());
    averaging.SetStepIndex(own.StepIndex());
    averaging.Notify(CPulrecParam::StepBit);
    auto palette = int32_t(m_display.Palette);
    key.ReadInt("ColorPaletteNum", palette);
    m_display.Palette = ToTofdPalette(palette);
    m_mapping.setCurrentIndex(int(m_display.Palette));
}

void CTOFDDlg::SaveSettings(CRegistry& key) {
    m_base.SaveToRegistry(key);
    m_channel.At(Param::Averaging).InForce().SaveToRegistry(key);
    key.WriteInt("ColorPaletteNum", int32_t(m_display.Palette));
    CDLGT_BaseScan::SaveSettings(key);
    if (FilePath().isEmpty()) // else it comes back from the recorded scan
        m_channel.SendValue(Param::TofdMode, 0);
}

// --- The scan

std::unique_ptr<TofdData> CTOFDDlg::PrepareMap() const {
    const LineSetup setup = m_parameters.Setup();
    auto scan = TofdData::CreateMap({.Imperial = setup.Imperial,
                                     .Separation = m_base.GetValue(),
                                     .Length = RoundToInt(setup.Length),
                                     .SampleCount = std::max(m_channel.ShownSamples(), 1),
                                     .AScanLogic = m_channel.AScanLogic},
                                    m_channel, m_display);
    Q_ASSERT(scan); // the parameters' limits lie within those of a map
    scan->ScanTime = int16_t(setup.TimeBased ? RoundToInt(setup.ScanTime) : 0);
    scan->StartDelay = int16_t(RoundToInt(setup.StartDelay));
    scan->InspectionName = m_encoder.Name();
    return scan;
}

void CTOFDDlg::SendStartRecord() {
    m_measuring = GetState() == State::Measuring ? PrepareMap() : nullptr;
    m_picture.SetData(PrepareMap());
}

void CTOFDDlg::ShowProbe(std::optional<float> position) {
    m_picture.ShowLiveColumns();
    if (!position)
        m_picture.Data()->ForgetHead();
}

CTOFDDlg::FileJob CTOFDDlg::PrepareFile(const QString& path) const {
    return PrepareSave(Scan(), path);
}

CTOFDDlg::FileTrial CTOFDDlg::PrepareTrial(const QString& path) const {
    return [path](JobContext& job) { return OpenTofd(path, job).Code; };
}

// --- What the operator asks for

void CTOFDDlg::OnCommand(int id) {
    if (id != CmdStandardLevel)
        return CDLGT_BaseScan::OnCommand(id);
    if (IsAtRest() && m_channel.CanUseStandardLevel())
        m_picture.Change([](TofdData& scan) { scan.SetStandardLevel(!scan.IsStandardLevelOn()); });
    EnableControls();
}

void CTOFDDlg::OnMappingSelected(int item) {
    if (item != CustomizeItem) {
        m_display.Palette = ToTofdPalette(item);
    } else if (IsAtRest() && !HasModalDialog(this)) {
        const QString key = CTFDDisplay::TofdKey();
        TofdDisplay preset = m_display;
        preset.Rectified = CTFDDisplay::LoadSettings(key).Rectified; // that is the strips' choice
        CTFDDisplay dialog({.RegistryPath = key, .Preset = preset}, this);
        if (dialog.DoModal() == IDOK) {
            m_display.Logic = dialog.Choice().Logic;
            m_display.Contrast = dialog.Choice().Contrast;
            SaveDisplaySettings(m_display);
        }
    }
    m_mapping.setCurrentIndex(int(m_display.Palette));
    m_picture.Change([this](TofdData& scan) { scan.SetDisplay(m_display); });
}

/// Who corrects a slip after the scan would think that its file has it.
void CTOFDDlg::OnBaseChanged() {
    if (!SaveQuestion().isEmpty())
        m_notice.Say(Scan().ProbeSeparation == m_base.GetValue() ? QString()
                                                                 : LangText(Text::BaseOfNextScan));
}

// --- What it shows

std::vector<MenuEntry> CTOFDDlg::Menu() const {
    std::vector<MenuEntry> menu = CDLGT_BaseScan::Menu();
    menu.push_back({Text::Edit, 0, {{Text::StandardLevelItem, CmdStandardLevel}}});
    return menu;
}

std::vector<CParamControl*> CTOFDDlg::KeyedControls() {
    std::vector<CParamControl*> rows = CDLGT_BaseScan::KeyedControls();
    rows.insert(rows.end(), {&m_baseRow, &m_averagingRow});
    return rows;
}

void CTOFDDlg::LayoutControls() {
    constexpr int Top = 28, Left = 3, Width = 198, Row = 38, RowsTop = 196;
    for (int y = RowsTop; CParamControl * row : KeyedControls())
        PlaceZoomed(*row, {Left, std::exchange(y, y + Row), Width, Row});
    const std::pair<int, QRect> places[] = {
        {IdAScan, {Left, Top, Width, 146}},       {IdLength, {Left, 174, Width, 22}},
        {IdEncoderLabel, {Left, 324, Width, 22}}, {IdEncoder, {Left, 346, Width, 32}},
        {IdMappingLabel, {Left, 392, Width, 22}}, {IdMapping, {Left, 414, Width, 32}},
        {IdTimeBased, {Left, 464, Width, 28}},    {IdBack, {Left, 506, 68, 60}},
        {IdStartStop, {Left + 70, 506, 68, 60}},  {IdGps, {Left + 140, 506, 58, 60}},
        {IdPicture, {204, Top, 581, 538}}, // a pixel for each column and row of a short scan
    };
    for (const auto& [id, place] : places)
        PlaceZoomed(*FindControl(id), place);
}

void CTOFDDlg::EnableControls() {
    for (const int id : {IdMappingLabel, IdMapping})
        EnableControl(id, IsAtRest());
    m_menu.EnableItem(CmdStandardLevel, IsAtRest() && m_channel.CanUseStandardLevel());
    m_menu.CheckItem(CmdStandardLevel, m_channel.HasStandardLevel());
    m_picture.SetFollowing(IsAcquiring());
    CDLGT_BaseScan::EnableControls();
}
