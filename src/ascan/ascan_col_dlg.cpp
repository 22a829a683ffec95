#include "ascan/ascan_col_dlg.h"

#include "ascan/ascan_colors.h"
#include "foundation/language.h"
#include "model/preferences.h"
#include "ui/buttons.h"
#include "ui/list_keys.h"
#include "ui/theme.h"

#include <QComboBox>
#include <QLabel>

static constexpr int SchemesId = 1041, ColorsTitleId = 1067;
static constexpr ControlLayout ColorsControls[] = {
    {.Id = ColorsTitleId,
     .Factory = Make<QLabel>,
     .Place = {7, 7, 163, 10},
     .TextId = Text::SelectAScanColors},
    {.Id = SchemesId, .Factory = Make<QComboBox>, .Place = {7, 19, 163, 16}},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .Place = {7, 44, 72, 18}, .TextId = Text::Save},
    {.Id = IDCANCEL,
     .Factory = Make<CSmallButton>,
     .Place = {98, 44, 72, 18},
     .TextId = Text::Cancel},
};
static constexpr DialogLayout ColorsLayout = {.Size = {177, 68},
                                              .Controls = ColorsControls,
                                              .CaptionId = Text::AScanColors,
                                              .Frame = DialogLayout::OwnFrame};

CAscanColDlg::CAscanColDlg(QWidget* parent) : CBaseDialog(ColorsLayout, parent) {}

void CAscanColDlg::OnInitDialog() {
    SetResizable(false);
    CentreWindow();
    TakeKeys();
    auto& schemes = Control<QComboBox>(SchemesId);
    for (const Text text : {Text::Black, Text::Gray, Text::Blue, Text::White})
        schemes.addItem(LangText(text));
    schemes.setCurrentIndex(CurrentAScanScheme());
    schemes.setFont(UiFont(10));
    Control<QLabel>(ColorsTitleId).setFont(UiFont(10));
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 12);
    schemes.setFocus();
}

void CAscanColDlg::OnKey(InstrumentKey key) {
    if (!StepList(Control<QComboBox>(SchemesId), key))
        CBaseDialog::OnKey(key);
}

void CAscanColDlg::OnOK() {
    CAppPreferences& preferences = GetAppPreferences();
    preferences.AScanColor = Control<QComboBox>(SchemesId).currentIndex();
    preferences.Validate();
    BroadcastColorScheme();
    EndDialog(IDOK);
}
