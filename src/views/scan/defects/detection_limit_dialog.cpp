#include "views/scan/defects/detection_limit_dialog.h"

#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "ui/param_control.h"
#include "ui/theme.h"

#include <QLabel>

#include <algorithm>

static constexpr int LimitControl = 1201, LimitHeading = 1537;

DetectionLimitDialog::DetectionLimitDialog(Text heading, CPulrecParamDesc limit, QWidget* parent)
    : CDLGT_SingleParam(parent), m_limit(std::move(limit)) {
    auto* label = new QLabel(LangText(heading));
    label->setFont(UiFont(11, QFont::Normal));
    label->setWordWrap(true);
    AddControl(label, LimitHeading);
    SetText(IDOK, LangText(Text::Next));
    setWindowTitle(LangText(m_limit.LabelTextId));
    ResizeClient({350, 150});
    SetResizable(false);
}

void DetectionLimitDialog::OnSize(const QSize& size) {
    constexpr int Margin = 30;
    constexpr QSize Button(100, 35);
    const int width = size.width() - 2 * Margin, top = size.height() - 10 - Button.height();
    PlaceControl(LimitHeading, {Margin, 5, width, 40});
    PlaceControl(LimitControl, {Margin, 50, width, 40});
    PlaceControl(IDCANCEL, {{Margin, top}, Button});
    PlaceControl(IDOK, {{Margin + width - Button.width(), top}, Button});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 11);
    Control<CParamControl>(LimitControl).SetKeyIndex(0);
}

void DetectionLimitDialog::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F1)
        m_param.NextStep();
    else
        CDLGT_SingleParam::OnKey(key);
}

static CPulrecParamDesc ThicknessLimitParam(float gateStart, float gateEnd, bool imperial,
                                            std::optional<float> last) {
    CPulrecParamDesc limit;
    limit.Id = Param::ThicknessLimit;
    limit.LabelTextId = Text::ThicknessLimit;
    limit.UnitTextId = LengthUnitTextId(imperial);
    limit.Decimals = imperial ? 3 : 1;
    if (imperial)
        limit.Steps = {0.001F, 0.002F, 0.005F, 0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F, 1, 2, 5};
    else
        limit.Steps = {0.1F, 0.2F, 0.5F, 1, 2, 5, 10, 20, 50, 100};
    limit.StepIndex = 4;
    const float margin = limit.Steps.front();
    limit.Min = gateStart + margin;
    limit.Max = gateEnd - margin;
    if (limit.Min > limit.Max)
        limit.Min = limit.Max = gateEnd;
    limit.Value = std::clamp(last.value_or(limit.Max), limit.Min, limit.Max);
    return limit;
}

CDLG_ThicknessLimitSetup::CDLG_ThicknessLimitSetup(float gateStart, float gateEnd, bool imperial,
                                                   std::optional<float> last, QWidget* parent)
    : DetectionLimitDialog(Text::EnterThicknessLimit,
                           ThicknessLimitParam(gateStart, gateEnd, imperial, last), parent) {}

static CPulrecParamDesc GateOffsetParam() {
    CPulrecParamDesc offset;
    offset.Id = Param::GateOffset;
    offset.LabelTextId = Text::GateOffset;
    offset.UnitTextId = Text::Decibel;
    offset.Decimals = 1;
    offset.Min = -12;
    offset.Max = 12;
    offset.Steps = {0.5F, 1, 2};
    offset.StepIndex = 1;
    return offset;
}

CDLG_GateOffset::CDLG_GateOffset(QWidget* parent)
    : DetectionLimitDialog(Text::EnterGateOffset, GateOffsetParam(), parent) {}
