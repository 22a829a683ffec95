#include "ascan/ascan_logic_dialog.h"

#include "foundation/language.h"
#include "model/preferences.h"
#include "signal/trace_logic.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QLabel>
#include <QRadioButton>

namespace {

constexpr int LogicTitleId = 1067;

/// The choices from left to right; F1 to F4 choose them.
struct Choice {
    int Id;
    Text TextId;
    int Logic; ///< value of the preference
};
constexpr Choice Choices[] = {
    {1109, Text::Maximum, TraceLogic::Maximum},
    {1110, Text::Minimum, TraceLogic::Minimum},
    {1111, Text::AverageValue, TraceLogic::Average},
    {1112, Text::Off, TraceLogic::Off},
};

constexpr ControlLayout LogicControls[] = {
    {.Id = LogicTitleId, .Factory = Make<QLabel>, .TextId = Text::SelectAScanForming},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
constexpr DialogLayout LogicLayout = {
    .Controls = LogicControls, .CaptionId = Text::AScanForming, .Frame = DialogLayout::OwnFrame};
constexpr QSize ClientSize(440, 160);

} // namespace

CDLG_AScanLogic::CDLG_AScanLogic(QWidget* parent) : CBaseDialog(LogicLayout, parent) {
    ResizeClient(ClientSize);
    SetResizable(false);

    const QRect inner = QRect(QPoint(), ClientSize).adjusted(5, 5, -5, -5);
    PlaceControl(LogicTitleId, {15, 10, inner.width() - 30, 20});
    Control<QLabel>(LogicTitleId).setFont(UiFont(10));

    constexpr int RowHeight = 30;
    const int distance = (inner.width() - 20) / int(std::size(Choices));
    QRect place(inner.left() + 10, inner.center().y() - RowHeight / 2, distance - 10, RowHeight);
    for (const Choice& choice : Choices) {
        auto* button = new QRadioButton(LangText(choice.TextId));
        AddControl(button, choice.Id);
        button->setFont(UiFont(10));
        button->setGeometry(place);
        place.translate(distance, 0);
    }

    constexpr QSize ButtonSize(70, 30);
    const QPoint left((inner.width() - 2 * ButtonSize.width()) / 3,
                      inner.bottom() - 10 - ButtonSize.height());
    PlaceControl(IDOK, {left, ButtonSize});
    PlaceControl(IDCANCEL, {left + QPoint(left.x() + ButtonSize.width(), 0), ButtonSize});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 10);
}

void CDLG_AScanLogic::OnInitDialog() {
    CentreWindow();
    TakeKeys();
    m_logicBefore = GetAppPreferences().AScanLogic;
    for (const Choice& choice : Choices)
        Control<QRadioButton>(choice.Id).setChecked(choice.Logic == m_logicBefore);
}

void CDLG_AScanLogic::OnCommand(int id) {
    for (const Choice& choice : Choices) {
        if (choice.Id == id)
            GetAppPreferences().SetAScanLogic(choice.Logic);
    }
    CBaseDialog::OnCommand(id);
}

void CDLG_AScanLogic::OnKey(InstrumentKey key) {
    if (key >= InstrumentKey::F1 && key <= InstrumentKey::F4) {
        const Choice& choice = Choices[int(key) - int(InstrumentKey::F1)];
        Control<QRadioButton>(choice.Id).click();
    } else if (key == InstrumentKey::Enter) {
        OnCommand(IDOK);
    } else if (key == InstrumentKey::Escape) {
        OnCommand(IDCANCEL);
    }
}

void CDLG_AScanLogic::OnOK() {
    GetAppPreferences().Save();
    EndDialog(IDOK);
}

void CDLG_AScanLogic::OnCancel() {
    GetAppPreferences().SetAScanLogic(m_logicBefore);
    EndDialog(IDCANCEL);
}
