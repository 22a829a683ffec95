#include "foundation/language.h"
#include "model/channel/channel_mask.h"
#include "setup/instrument_dialog.h"
#include "setup/pulser/pulrec_dlg.h"
#include "ui/message_box.h"
#include "views/scan/evaluation.h"
#include "views/scan/settings_edit.h"
#include "views/strips/fft/recorded_fft.h"

void CDLG_FFTStripPP::OnCommand(int id) {
    if (m_inspection && OnInspectionCommand(id))
        RefreshTexts();
    else
        CRecordedScreen::OnCommand(id);
}

bool CDLG_FFTStripPP::OnInspectionCommand(int id) {
    FftInspection& inspection = *m_inspection;
    m_chart.CancelPick();
    switch (id) {
    case CmdInstrument:
        CInstrumentDlg(this, inspection.Current()).DoModal();
        break;
    case CmdFlip:
        inspection.Chart.Flip = !inspection.Chart.Flip;
        m_chart.RelayoutStrips();
        m_chart.ScrollStripsTo(0);
        break;
    case CmdMapSettingsOn:
        BeginPick(Mode::Settings);
        break;
    case CmdMapSettingsOff:
        if (!inspection.SettingsChanged() || !Agrees(Text::LoseSettingsQuestion))
            break;
        inspection.RestoreSettings();
        ShowNewSettings();
        break;
    case CmdRecoveryOn:
    case CmdRecoveryOff:
        inspection.Spectra().Cursor.reset();
        BeginPick(id == CmdRecoveryOn ? Mode::Recovery : Mode::Browse);
        break;
    case CmdMainFrequencyOn: // what was measured stays until something else is
        BeginPick(Mode::MainFrequency);
        break;
    case CmdMainFrequencyOff:
        inspection.EndMainFrequency();
        break;
    case CmdFrequencyRangeOn:
        BeginPick(Mode::Range);
        break;
    case CmdFrequencyRangeOff:
        inspection.Range.reset();
        break;
    case NarrowBandButton:
    case WideBandButton: {
        const BandDepth depth = id == NarrowBandButton ? BandDepth::Narrow : BandDepth::Wide;
        inspection.ShowBand(inspection.Band() == depth ? std::nullopt : std::optional(depth));
        break;
    }
    default:
        return false;
    }
    return true;
}

void CDLG_FFTStripPP::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F9)
        OpenScan();
    else
        CRecordedScreen::OnKey(key);
}

void CDLG_FFTStripPP::Leave() {
    LeaveScreen(this, StageResult::Back);
}

// --- Picks

void CDLG_FFTStripPP::BeginPick(Mode mode) {
    if (mode == Mode::Browse || m_inspection->Spectra().Count() == 0)
        return;
    m_mode = mode;
    const size_t frequencies = mode == Mode::Range || mode == Mode::MainFrequency ? 2 : 0;
    const auto changed = [this](const FftChoice& choice) {
        m_choice = choice;
        ShowState();
    };
    const auto ended = [this](std::optional<FftChoice> choice) { OnPickEnded(std::move(choice)); };
    m_chart.BeginPick(
        std::make_unique<FftPick>(m_chart, frequencies, FftPick::Listener{changed, ended}), {0});
}

void CDLG_FFTStripPP::OnPickEnded(std::optional<FftChoice> choice) {
    const Mode mode = std::exchange(m_mode, Mode::Browse);
    m_choice = {};
    m_hovered = -1;
    Strip& strip = m_inspection->Spectra();
    if (choice && (mode == Mode::Recovery || (mode == Mode::MainFrequency && strip.Cursor)))
        strip.Cursor = strip.PositionOf(choice->Column);
    if (choice && mode == Mode::Range)
        m_inspection->Range = {choice->Column, choice->Rows[0], choice->Rows[1]};
    RefreshTexts();
    if (choice && mode == Mode::MainFrequency)
        MeasureMainFrequency(*choice);
    else if (choice && mode == Mode::Settings)
        EditSettings(choice->Column);
}

void CDLG_FFTStripPP::MeasureMainFrequency(const FftChoice& choice) {
    FftStripLook& look = m_inspection->Spectra().Fft;
    const FftStripLook before = look;
    look.FirstCursor = m_inspection->FrequencyAt(choice.Rows[0]);
    look.SecondCursor = m_inspection->FrequencyAt(choice.Rows[1]);
    using Results = std::vector<ColumnFrequencies>;
    m_work.Start(
        this, {.MayCancel = true},
        [inspection = m_inspection.get()](JobContext& job) {
            Results results;
            const ResultCode code = GuardFileOperation([&] {
                results = inspection->CalcMainFrequency(job);
                return ResultCode::Ok;
            });
            return std::pair(code, std::move(results));
        },
        [this, before](std::future<std::pair<ResultCode, Results>>& outcome) {
            auto [code, results] = outcome.get();
            if (code == ResultCode::Ok) {
                m_inspection->EndMainFrequency();
                m_inspection->Frequencies = std::move(results);
            } else {
                m_inspection->Spectra().Fft = before;
            }
            RefreshTexts();
            TellFailure(this, LangText(Text::MainFrequency), {}, code);
        });
}

// --- Settings

void CDLG_FFTStripPP::EditSettings(int column) {
    CPulrec settings;
    settings.CopyFrom(m_inspection->Current());
    CAScan shown = m_inspection->Spectra().GetAScan(column);
    settings.ProcessAScan(shown);
    PrepareForEditing(settings, m_inspection->Current(), shown);
    const QByteArray before = SettingsToCompare(settings);
    CPulrecDlg screen(this);
    screen.SetUp({.Mask = Needs::Spectrum, .Scan = ScanStage::FDBScanChannel});
    screen.SetPostProcessingRecord(settings);
    screen.CentreWindow();
    connect(&screen, &CPulrecDlg::Applied, this, [&] {
        if (SettingsToCompare(settings) == before)
            return; // all measurements stay
        m_inspection->SetSettings(settings);
        ShowNewSettings();
    });
    screen.DoModal();
}

void CDLG_FFTStripPP::ShowNewSettings() {
    m_ascan.UpdateAll();
    m_chart.RedrawAllStrips();
    RefreshTexts();
}
