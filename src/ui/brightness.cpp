#include "ui/brightness.h"

#include "foundation/current.h"
#include "foundation/language.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QGroupBox>
#include <QLabel>

static Backlight CurrentBacklight() {
    const Backlight* provided = Provide<Backlight>::Current();
    return provided ? *provided : Backlight();
}

CBrightnessSliderCtrl::CBrightnessSliderCtrl(QWidget* parent)
    : QSlider(Qt::Horizontal, parent), m_backlight(CurrentBacklight()) {
    setRange(0, std::max(m_backlight.LevelCount() - 1, 0));
    setPageStep(1);
    setValue(m_backlight.Level());
    setEnabled(IsSupported());
    connect(this, &QSlider::valueChanged, this, [this](int level) { m_backlight.SetLevel(level); });
}

void StepBrightness(bool up) {
    Backlight backlight = CurrentBacklight();
    backlight.SetLevel(backlight.Level() + (up ? 1 : -1));
}

static constexpr int SliderId = 1170;
static constexpr int GroupId = 1192;
static constexpr int NoteId = 1193;

static constexpr ControlLayout BrightnessControls[] = {
    {.Id = GroupId, .Factory = Make<QGroupBox>, .TextId = Text::Brightness},
    {.Id = SliderId, .Factory = Make<CBrightnessSliderCtrl>},
    {.Id = NoteId, .Factory = Make<QLabel>, .TextId = Text::NoBrightnessControl},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
static constexpr DialogLayout BrightnessLayout = {
    .Controls = BrightnessControls, .CaptionId = Text::DisplayBrightness, .CloseButton = false};

CDLG_BrightnessAdjuster::CDLG_BrightnessAdjuster(QWidget* parent)
    : CDialogNC(BrightnessLayout, parent) {}

void CDLG_BrightnessAdjuster::OnInitDialog() {
    const auto& slider = Control<CBrightnessSliderCtrl>(SliderId);
    m_positionAtOpen = slider.value();
    FindControl(SliderId)->setVisible(slider.IsSupported());
    auto& note = Control<QLabel>(NoteId);
    note.setVisible(!slider.IsSupported());
    note.setWordWrap(true);
    note.setAlignment(Qt::AlignCenter);
    ResizeClient({220, 200});
    CentreWindow();
    SetResizable(false);
    TakeKeys({.ArrowCapture = true}); // left and right are for F10, not for the slider
}

void CDLG_BrightnessAdjuster::OnSize(const QSize& size) {
    const bool slides = Control<CBrightnessSliderCtrl>(SliderId).IsSupported();
    PlaceControl(GroupId, {30, 15, size.width() - 60, slides ? 60 : 90});
    PlaceControl(SliderId, {35, 34, size.width() - 70, 40}); // in the middle of the frame
    PlaceControl(NoteId, {40, 40, size.width() - 80, 60});
    const int left = (size.width() - 145) / 2;
    PlaceControl(IDOK, {left, size.height() - 45, 70, 40});
    PlaceControl(IDCANCEL, {left + 80, size.height() - 45, 70, 40});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 12);
}

void CDLG_BrightnessAdjuster::OnCancel() {
    Control<CBrightnessSliderCtrl>(SliderId).setValue(m_positionAtOpen);
    EndDialog(IDCANCEL);
}

void CDLG_BrightnessAdjuster::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Enter)
        OnCommand(IDOK);
    else if (key == InstrumentKey::Escape)
        OnCommand(IDCANCEL);
}
