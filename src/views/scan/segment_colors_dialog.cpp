#include "views/scan/segment_colors_dialog.h"

#include "ascan/ascan_colors.h"
#include "foundation/text.h"
#include "model/preferences.h"
#include "tools/color_palette.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QComboBox>
#include <QLabel>

namespace segment_colors {
enum { Palette = 1178, LevelLabel = 1578, Levels = 1579 };
constexpr ControlLayout Controls[] = {
    {.Id = LevelLabel, .Factory = Make<QLabel>, .TextId = Text::SegmentLevel},
    {.Id = Levels, .Factory = Make<QComboBox>},
    {.Id = Palette, .Factory = Make<CCTL_ColorPalette>},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
constexpr DialogLayout Layout = {
    .Size = {190, 172}, .Controls = Controls, .CaptionId = Text::SegmentColors};
} // namespace segment_colors

CDLG_SegmentColorsManager::CDLG_SegmentColorsManager(QWidget* parent)
    : CDialogNC(segment_colors::Layout, parent) {
    using namespace segment_colors;
    const CAppPreferences& preferences = GetAppPreferences();
    m_colors = {preferences.ScanSettingsColorIndex1, preferences.ScanSettingsColorIndex2,
                preferences.ScanSettingsColorIndex3};
    m_first = m_colors;
    auto& levels = Control<QComboBox>(Levels);
    auto& swatches = Control<CCTL_ColorPalette>(Palette);
    swatches.SetSchemeColors(AScanSegment);
    connect(&levels, &QComboBox::currentIndexChanged, this,
            [this, &swatches](int level) { swatches.SetSelected(m_colors[size_t(level)]); });
    connect(&swatches, &CCTL_ColorPalette::Picked, this,
            [this, &levels](int color) { m_colors[size_t(levels.currentIndex())] = color; });
    levels.addItems({QStringLiteral("1"), QStringLiteral("2"), QStringLiteral("3")});
    for (const int id : {LevelLabel, Levels})
        FindControl(id)->setFont(UiFont(10));
    SetResizable(false);
    TakeKeys();
}

void CDLG_SegmentColorsManager::OnSize(const QSize& size) {
    using namespace segment_colors;
    constexpr QSize Field(130, 26), Swatches(170, 170), Button(100, 40);
    constexpr int Margin = 10;
    const int middle = size.width() / 2, bottom = size.height() - Margin - Button.height();
    PlaceControl(LevelLabel, {{middle - Field.width(), Margin}, Field});
    PlaceControl(Levels, {{middle, Margin}, Field});
    PlaceControl(Palette, {{middle - Swatches.width() / 2, 2 * Margin + Field.height()}, Swatches});
    PlaceControl(IDOK, {{middle - Field.width(), bottom}, Button});
    PlaceControl(IDCANCEL, {{middle + Field.width() - Button.width(), bottom}, Button});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 11);
}

void CDLG_SegmentColorsManager::OnOK() {
    CAppPreferences& preferences = GetAppPreferences();
    preferences.ScanSettingsColorIndex1 = m_colors[0];
    preferences.ScanSettingsColorIndex2 = m_colors[1];
    preferences.ScanSettingsColorIndex3 = m_colors[2];
    BroadcastColorScheme();
    CDialogNC::OnOK();
}
