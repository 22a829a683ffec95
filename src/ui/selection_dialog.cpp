#include "ui/selection_dialog.h"

#include "foundation/round.h"
#include "ui/buttons.h"

static constexpr int FirstButtonId = 5321;
static constexpr int ChoiceGap = 5;
static constexpr int ChoiceMargin = 20; ///< above and below the buttons

static constexpr DialogLayout SelectionLayout = {.Frame = DialogLayout::OwnFrame};

CDLG_DynamicSelection::CDLG_DynamicSelection(QWidget* parent)
    : CBaseDialog(SelectionLayout, parent) {}

void CDLG_DynamicSelection::SetupButtons(const std::vector<Choice>& choices, const QSize& window,
                                         double fontSize) {
    ResizeClient(window.shrunkBy(FrameMargins()));
    for (const Choice& choice : choices) {
        auto* button = new CSmallButton(choice.Text);
        button->SetFontSize(fontSize);
        AddControl(button, FirstButtonId + int(m_values.size()));
        m_values.push_back(choice.Value);
    }
}

void CDLG_DynamicSelection::OnInitDialog() {
    CentreWindow();
    Client()->setFocus(); // Tab then begins with the first button
    TakeKeys();
}

void CDLG_DynamicSelection::OnSize(const QSize& size) {
    const int count = int(m_values.size());
    if (count == 0)
        return;
    const int half = RoundToInt(0.75 * size.width()) / 2;
    const int height =
        RoundToInt(double(size.height() - ChoiceGap * (count - 1) - 2 * ChoiceMargin) / count);
    for (int i = 0; i < count; ++i)
        PlaceControl(
            FirstButtonId + i,
            {size.width() / 2 - half, ChoiceMargin + i * (height + ChoiceGap), 2 * half, height});
}

void CDLG_DynamicSelection::OnCommand(int id) {
    const int index = id - FirstButtonId;
    if (index >= 0 && index < int(m_values.size()))
        emit Chosen(m_values[size_t(index)], index);
    else
        CBaseDialog::OnCommand(id);
}

void CDLG_DynamicSelection::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Escape)
        OnCommand(IDCANCEL);
}
