#include "ui/single_param_dialog.h"

#include "foundation/text.h"
#include "ui/buttons.h"
#include "ui/param_control.h"

static constexpr int ParamId = 1201;
static constexpr ControlLayout SingleParamControls[] = {
    {.Id = ParamId, .Factory = Make<CParamControl>},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
static constexpr DialogLayout SingleParamLayout = {.Size = {188, 75},
                                                   .Controls = SingleParamControls};

CDLGT_SingleParam::CDLGT_SingleParam(QWidget* parent) : CDialogNC(SingleParamLayout, parent) {}

void CDLGT_SingleParam::OnInitDialog() {
    TakeKeys({.ArrowCapture = true});
    m_param.Setup(GetParamSpec());
    auto& control = Control<CParamControl>(ParamId);
    control.SetKeyIndex(5, 5);
    control.SetSelected(true);
    control.Bind(m_param);
}

void CDLGT_SingleParam::OnSize(const QSize& size) {
    constexpr int margin = 30;
    const int buttonWidth = (size.width() - 3 * margin) / 2;
    PlaceControl(ParamId, {margin, 20, size.width() - 2 * margin, 40});
    PlaceControl(IDOK, {margin, size.height() - 40, buttonWidth, 30});
    PlaceControl(IDCANCEL, {2 * margin + buttonWidth, size.height() - 40, buttonWidth, 30});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 12);
}

void CDLGT_SingleParam::OnOK() {
    OnSave();
    EndDialog(IDOK);
}

void CDLGT_SingleParam::OnKey(InstrumentKey key) {
    switch (key) {
    case InstrumentKey::Left:
    case InstrumentKey::Down:
        return m_param.StepDown();
    case InstrumentKey::Right:
    case InstrumentKey::Up:
        return m_param.StepUp();
    case InstrumentKey::Escape:
        return reject();
    case InstrumentKey::Enter:
        return OnCommand(IDOK);
    default:
        return;
    }
}
