#include "setup/preference_dialogs.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/round.h"
#include "model/preferences.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QGroupBox>
#include <QRadioButton>

static void SavePreferences() {
    GetAppPreferences().Validate();
    GetAppPreferences().Save();
}

// --- A choice

static constexpr ControlLayout ChoiceButtons[] = {
    {.Id = CChoiceDialog::Save, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};

CChoiceDialog::CChoiceDialog(QWidget* parent, Text caption, const QStringList& choices,
                             uint32_t& preference)
    : CChoiceDialog(parent, caption, choices, int(preference),
                    [&preference](int index) { preference = uint32_t(index); }) {}

CChoiceDialog::CChoiceDialog(QWidget* parent, Text caption, const QStringList& choices, int chosen,
                             std::function<void(int)> store)
    : CDialogNC({.Controls = ChoiceButtons, .CaptionId = caption}, parent),
      m_store(std::move(store)), m_count(int(choices.size())) {
    constexpr int Width = 260, Top = 21;
    for (int i = 0; i < m_count; ++i) {
        auto* choice = new QRadioButton(choices[i]);
        AddControl(choice, FirstChoice + i);
        choice->setFont(UiFont(12));
        choice->setFocusPolicy(Qt::NoFocus);
        choice->setGeometry(70, Top + Row * i, Width - 80, Row);
    }
    const int bottom = Top + 14 + Row * m_count;
    ResizeClient({Width, bottom + 50});
    PlaceControl(Save, {15, bottom, 110, 40});
    PlaceControl(IDCANCEL, {135, bottom, 110, 40});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(Save), &Control<CSmallButton>(IDCANCEL)}, 12);
    Choose(chosen);
}

void CChoiceDialog::AddFrame(int id, Text title) {
    auto* frame = new QGroupBox(LangText(title));
    AddControl(frame, id);
    frame->setFont(UiFont(9));
    frame->setGeometry(50, 3, 160, 23 + Row * m_count);
    frame->lower();
}

void CChoiceDialog::OnInitDialog() {
    CentreWindow();
    TakeKeys({.ArrowCapture = true});
}

void CChoiceDialog::Choose(int index) {
    m_chosen = std::clamp(index, 0, m_count - 1);
    Control<QRadioButton>(FirstChoice + m_chosen).setChecked(true);
}

void CChoiceDialog::OnCommand(int id) {
    if (id >= FirstChoice)
        return Choose(id - FirstChoice);
    if (id == IDCANCEL)
        return EndDialog(IDCANCEL);
    m_store(m_chosen);
    SavePreferences();
    EndDialog(IDOK);
}

void CChoiceDialog::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Up || key == InstrumentKey::Left)
        Choose(m_chosen - 1);
    else if (key == InstrumentKey::Down || key == InstrumentKey::Right)
        Choose(m_chosen + 1);
    else
        CDialogNC::OnKey(key);
}

static QStringList UpToEach(std::initializer_list<double> values, Text unit) {
    QStringList texts;
    for (const double value : values)
        texts << QStringLiteral("<= %1 %2").arg(TrimmedNumber(value, 2), LangText(unit));
    return texts;
}

CDLG_GainStep::CDLG_GainStep(QWidget* parent)
    : CChoiceDialog(parent, Text::GainStep, UpToEach({0.5, 1, 2, 3, 6}, Text::Decibel),
                    GetAppPreferences().GainStepIndex) {
    SetText(Save, LangText(Text::Ok));
    AddFrame(1191, Text::Gain);
}

static QStringList IncrementChoices() {
    return QStringList(LangText(Text::DefaultChoice)) +
           (GetAppPreferences().InInches() ? UpToEach({0.02, 0.04, 0.08, 0.16, 0.32}, Text::Inch)
                                           : UpToEach({0.5, 1, 2, 4, 8}, Text::Millimetre));
}

CIncrementDlg::CIncrementDlg(QWidget* parent)
    : CChoiceDialog(parent, Text::Increment, IncrementChoices(), GetAppPreferences().Increment) {}

static constexpr std::array<int, 3> FftLogRanges = {-20, -40, -100}; // dB

static QStringList FftLogChoices() {
    QStringList texts;
    for (const int range : FftLogRanges)
        texts << QStringLiteral("%1dB").arg(range);
    return texts;
}

static int FftLogChoice() {
    const auto found = std::ranges::find(FftLogRanges, GetAppPreferences().FFTLogDB);
    return found == FftLogRanges.end() ? 1 : int(found - FftLogRanges.begin());
}

CDLG_FFTLog_Settings::CDLG_FFTLog_Settings(QWidget* parent)
    : CChoiceDialog(parent, Text::FftLogRange, FftLogChoices(), FftLogChoice(), [](int index) {
          GetAppPreferences().SetFFTLogDB(FftLogRanges[size_t(index)]);
      }) {
    SetText(Save, LangText(Text::Ok));
    AddFrame(1455, Text::FftLogRange);
}

CDLG_StripsOrentationSettings::CDLG_StripsOrentationSettings(QWidget* parent)
    : CChoiceDialog(parent, Text::StripsOrientationTitle,
                    {LangText(Text::Vertical), LangText(Text::Horizontal)},
                    GetAppPreferences().StripsOrientation == 1 ? 0 : 1,
                    [](int index) { GetAppPreferences().StripsOrientation = index == 0; }) {}

// --- The standard level

CDLG_PeakSettings::CDLG_PeakSettings(QWidget* parent) : CDLGT_SingleParam(parent) {
    setWindowTitle(LangText(Text::StandardLevel));
}

CPulrecParamDesc CDLG_PeakSettings::GetParamSpec() {
    CPulrecParamDesc level;
    level.Id = Param::StandardLevel;
    level.Key = QStringLiteral("PeakCorrectionPercent");
    level.LabelTextId = Text::StandardLevel;
    level.UnitTextId = Text::Percent;
    level.Min = 50;
    level.Max = 400;
    level.Steps = {10};
    level.Value = GetAppPreferences().PeakCorrectionPercent;
    return level;
}

void CDLG_PeakSettings::OnSave() {
    GetAppPreferences().PeakCorrectionPercent = int16_t(RoundToInt(double(m_param.GetValue())));
    SavePreferences();
}

// --- Times of flight

CDLG_TOFSettings::CDLG_TOFSettings(QWidget* parent)
    : CDialogNC({.CaptionId = Text::TimeOfFlightDecimals}, parent) {
    ResizeClient({300, 150});
    for (const int id : {TwoDecimals, ThreeDecimals}) {
        const bool extra = id == ThreeDecimals;
        auto* button = new CSmallButton(QLatin1String(extra ? "x.xxx" : "x.xx"));
        AddControl(button, id);
        button->setGeometry(extra ? 167 : 33, 50, 100, 50);
        button->SetFontSize(12);
        button->SetPressed(extra == (GetAppPreferences().ExtraTOFAccuracy != 0));
    }
}

void CDLG_TOFSettings::OnInitDialog() {
    CentreWindow();
    TakeKeys();
}

void CDLG_TOFSettings::OnCommand(int id) {
    if (id != TwoDecimals && id != ThreeDecimals)
        return CDialogNC::OnCommand(id);
    GetAppPreferences().SetExtraTOFAccuracy(id == ThreeDecimals);
    SavePreferences();
    EndDialog(IDOK);
}

void CDLG_TOFSettings::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F1 || key == InstrumentKey::F2)
        OnCommand(key == InstrumentKey::F1 ? TwoDecimals : ThreeDecimals);
    else if (key == InstrumentKey::Escape)
        OnCommand(IDCANCEL);
}
