#include "views/strips/fft/recorded_fft.h"

#include "foundation/language.h"
#include "report/print_report.h"
#include "ui/buttons.h"
#include "ui/display_services.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/strips/fft/fft_file.h"
#include "views/strips/fft/fft_marks.h"
#include "views/strips/fft/fft_report.h"

#include <QLabel>

static constexpr ControlLayout FftControls[] = {
    {CDLG_FFTStripPP::PositionReadout, Make<QLabel>},
    {CDLG_FFTStripPP::MainReadout, Make<QLabel>},
    {CDLG_FFTStripPP::RangeReadout, Make<QLabel>},
    {CDLG_FFTStripPP::ModeHint, Make<QLabel>},
    {.Id = CDLG_FFTStripPP::NarrowBandButton, .Factory = Make<CSmallButton>, .Visible = false},
    {.Id = CDLG_FFTStripPP::WideBandButton, .Factory = Make<CSmallButton>, .Visible = false},
};

CDLG_FFTStripPP::CDLG_FFTStripPP(QWidget* parent)
    : CRecordedScreen({.Controls = FftControls, .SizeButtons = true}, parent) {
    m_ascan.setParent(Client());
    m_ascan.ExtendOnDoubleClick = false;
    m_chart.setParent(Client());
    SetText(NarrowBandButton, QStringLiteral("-3 DB"));
    SetText(WideBandButton, QStringLiteral("-20 DB"));
    for (const int id : {PositionReadout, MainReadout, RangeReadout})
        FindControl(id)->setFont(UiFont(10));
    StyleAsHint(*FindControl(ModeHint), 10);
    Control<QLabel>(ModeHint).setWordWrap(true);

    connect(&m_chart, &StripChart::HintChanged, this,
            [this](Text hint) { SetText(ModeHint, LangText(hint)); });
    connect(&m_chart, &StripChart::Hovered, this, [this](int strip, int slot) {
        m_hovered = strip < 0 ? -1 : std::min(slot, m_inspection->Spectra().Count() - 1);
        ShowState();
    });
    connect(&m_ascan, &CCTL_AScan::GateMoved, this, [this] {
        m_inspection->Spectra().SettingsEdited = true;
        RefreshMenuState();
    });
}

CDLG_FFTStripPP::~CDLG_FFTStripPP() {
    m_work.Abandon(); // it reads the inspection
    m_chart.SetInspection(nullptr);
    m_chart.disconnect(this);
}

std::vector<MenuEntry> CDLG_FFTStripPP::Menu() const {
    const auto onOff = [](int on, int off) {
        return std::vector<MenuEntry>{{Text::On, on}, {Text::Off, off}};
    };
    return {
        FileMenu(),
        {Text::View,
         0,
         {{Text::Instrument, CmdInstrument}, {}, {Text::Pxvu, CmdCamera}, {Text::Gps, CmdGps}}},
        {Text::Edit,
         0,
         {{Text::ChangeSettings, 0, onOff(CmdMapSettingsOn, CmdMapSettingsOff)},
          {},
          {Text::FlipHorizontal, CmdFlip}}},
        {Text::Measurements,
         0,
         {{Text::MainFrequency, 0, onOff(CmdMainFrequencyOn, CmdMainFrequencyOff)},
          {Text::FrequencyRange, 0, onOff(CmdFrequencyRangeOn, CmdFrequencyRangeOff)}}},
        {Text::AScanRecoveryItem, 0, onOff(CmdRecoveryOn, CmdRecoveryOff)},
    };
}

// --- Layout

void CDLG_FFTStripPP::OnSize(const QSize& size) {
    // A larger window gives half of its height to the spectrum, and half to the strip.
    constexpr int DesignHeight = 569, Margin = 5, Line = 30;
    const int top = PlaceMenu() + 10;
    const QRect spectrum(Margin, top, std::max(size.width() / 2, 400),
                         221 + std::max(size.height() - DesignHeight, 0) / 2);
    PlaceZoomed(m_ascan, spectrum);
    const int below = spectrum.bottom() + 1 + Margin, beside = spectrum.right() + 16;
    PlaceControl(PositionReadout, {Margin, below, 95, Line});
    PlaceControl(MainReadout, {105, below, 185, Line});
    PlaceControl(NarrowBandButton, {spectrum.right() - 109, below, 50, Line});
    PlaceControl(WideBandButton, {spectrum.right() - 49, below, 50, Line});
    PlaceControl(RangeReadout, {beside, top, size.width() - beside - Margin, Line});
    PlaceControl(ModeHint, {beside, below, size.width() - beside - Margin, Line});
    const int chartTop = below + Line + Margin;
    PlaceZoomed(m_chart,
                {Margin, chartTop, size.width() - 2 * Margin, size.height() - chartTop - Margin});
    m_banner = {size.width() - Margin - BannerSize.width(),
                spectrum.bottom() + 1 - BannerSize.height()};
}

void CDLG_FFTStripPP::OnPaint(QPainter& painter) {
    if (IsLoaded())
        PaintBanner(painter, m_banner, LangText(Text::FftStrip));
}

// --- What is shown

int CDLG_FFTStripPP::ShownColumn() const {
    if (m_mode != Mode::Browse)
        return m_choice.Column;
    const int recovered = m_inspection->RecoveredColumn();
    return recovered >= 0 ? recovered : m_hovered;
}

void CDLG_FFTStripPP::RefreshTexts() {
    ShowState();
    RefreshMenuState();
    Client()->update();
}

void CDLG_FFTStripPP::RefreshMenuState() {
    CRecordedScreen::RefreshMenuState();
    const FftInspection* is = m_inspection.get();
    const struct {
        int On, Off;
        bool State;
    } pairs[] = {
        {CmdMapSettingsOn, CmdMapSettingsOff, is && is->SettingsChanged()},
        {CmdMainFrequencyOn, CmdMainFrequencyOff, is && !is->Frequencies.empty()},
        {CmdFrequencyRangeOn, CmdFrequencyRangeOff, is && is->Range},
        {CmdRecoveryOn, CmdRecoveryOff, is && is->RecoveredColumn() >= 0},
    };
    for (const auto& pair : pairs) {
        m_menu.EnableItem(pair.On, is && is->Spectra().Count() > 0);
        m_menu.EnableItem(pair.Off, is);
        m_menu.CheckItem(pair.On, pair.State);
        m_menu.CheckItem(pair.Off, !pair.State);
    }
    for (const int id : {CmdInstrument, CmdFlip})
        m_menu.EnableItem(id, is);
}

void CDLG_FFTStripPP::ShowState() {
    if (!m_chart.Inspection())
        return;
    const FftInspection& is = *m_inspection;
    const std::vector<int>& picked = m_choice.Rows;
    std::vector<int> range;
    if (m_mode == Mode::Range)
        range = picked;
    else if (is.Range)
        range = {is.Range->Row1, is.Range->Row2};
    SetText(RangeReadout, DescribeFrequencyRange(is, range));
    SetText(MainReadout, m_mode == Mode::MainFrequency ? is.DescribeRows(picked) : QString());
    for (const auto& [id, depth] : {std::pair(NarrowBandButton, BandDepth::Narrow),
                                    std::pair(WideBandButton, BandDepth::Wide)}) {
        FindControl(id)->setVisible(!is.Frequencies.empty());
        Control<CSmallButton>(id).SetPressed(is.Band() == depth);
    }

    m_ascan.Drawing.Cursors.clear();
    for (int id = 0; const int row : picked)
        m_ascan.Drawing.Cursors[id++] = {true, float(row) / (FftInspection::Rows - 1)};
    const int column = ShownColumn();
    ShowSampleAScan(column);
    m_chart.StripAt(0).Passing.Pointer =
        column >= 0 ? std::optional(is.Spectra().PositionOf(column)) : std::nullopt;
    m_chart.UpdateStrips();
}

void CDLG_FFTStripPP::ShowSampleAScan(int column) {
    constexpr int ViewHeight = 190; // of a spectrum in the A-scan view
    const Strip& strip = m_inspection->Spectra();
    std::ranges::transform(m_inspection->GetSampleFrequencies(column), m_ascan.FftMarkers.begin(),
                           [](const SpectrumPeak& peak) {
                               return CFFTMenu::Marker{peak.Frequency, peak.Amplitude * ViewHeight /
                                                                           StripSpectra::Height};
                           });
    m_ascan.ShowAScan(strip.GetAScan(column));
    SetText(PositionReadout,
            strip.HasSampleData(column)
                ? FormatLengthWithUnit(strip.PositionOf(column), m_inspection->Chart.Imperial)
                : QString());
    if (column >= 0)
        m_camera.ShowRecordedFrame(column);
}

void CDLG_FFTStripPP::DrawOverStrip(QPainter& painter) const {
    const int thickness = m_chart.StripAt(0).GetStripThickness();
    DrawFrequencyMarks(painter, *m_inspection, m_chart.Geometry(), thickness);
    for (const int row : m_choice.Rows)
        DrawLevelLine(painter, row, m_chart.Geometry(), thickness);
}

// --- The file

FileKind CDLG_FFTStripPP::InspectionKind() const {
    return {LangText(Text::FftStripView), QStringLiteral("lfft")};
}

const CPulrec* CDLG_FFTStripPP::RecordedChannel() const {
    return m_inspection ? &m_inspection->Current() : nullptr;
}

void CDLG_FFTStripPP::SetInput(std::unique_ptr<FftInspection> inspection, const QString& path) {
    SetUp({.Scan = ScanStage::FFTStripPP});
    setWindowTitle(path + QStringLiteral(" - ") + LangText(Text::FftStrip));
    m_sourcePath = path;
    SetInspection(std::move(inspection));
}

QString CDLG_FFTStripPP::FilePath() const {
    const QString own = CRecordedScreen::FilePath();
    return own.isEmpty() ? m_sourcePath : own;
}

void CDLG_FFTStripPP::SetInspection(std::unique_ptr<FftInspection> inspection) {
    m_chart.SetInspection(nullptr);
    m_ascan.AttachPulrec(&inspection->Current());
    m_inspection = std::move(inspection);
    m_hovered = -1;
    m_chart.SetInspection(&m_inspection->Chart);
    m_chart.StripAt(0).DrawExtra = [this](QPainter& painter) { DrawOverStrip(painter); };
    m_camera.Open(FilePath(), {}, m_inspection->Chart.Pictures, m_inspection->Spectra().Count());
    if (const int recovered = m_inspection->RecoveredColumn(); recovered >= 0)
        m_chart.ScrollToSlot(recovered);
    RefreshTexts();
}

void CDLG_FFTStripPP::LoadInspection(const QString& path, const FileOpened& done) {
    LoadInJob(
        path, done, [path](JobContext& job) { return OpenFftStripFile(path, job); },
        [this](std::unique_ptr<FftInspection> inspection) { SetInspection(std::move(inspection)); },
        [this] {
            CheckLogic([this] { return m_inspection->Chart.HasTwoTraces(); },
                       [this](int16_t logic) {
                           m_inspection->Chart.SetLogic(logic);
                           m_inspection->MeasureAgain();
                           ShowNewSettings();
                       });
        });
}

CDLG_FFTStripPP::FileJob CDLG_FFTStripPP::PrepareFile(const QString& path) {
    m_chart.CancelPick();
    return [path, inspection = m_inspection.get()](JobContext& job) {
        return SaveFftStripFile(path, *inspection, job);
    };
}

QByteArray CDLG_FFTStripPP::Evaluation() const {
    return EvaluationOf(*m_inspection);
}

void CDLG_FFTStripPP::PrintScan() {
    PrintReport(this, [this](CPrinter& report) {
        WriteFftReport(*m_inspection, FilePath(), {&m_ascan, ShownColumn()}, report);
    });
}
