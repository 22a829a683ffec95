#include "views/tofd/screen/probe_dialog.h"

#include "foundation/text.h"
#include "ui/param_control.h"

namespace probe_settings {
constexpr ControlLayout Controls[] = {
    {.Id = CTOFDSettings::FirstRowId, .Factory = Make<CParamControl>},
    {.Id = CTOFDSettings::FirstRowId + 1, .Factory = Make<CParamControl>},
    {.Id = CTOFDSettings::FirstRowId + 2, .Factory = Make<CParamControl>},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Ok},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
constexpr DialogLayout Layout = {.Controls = Controls, .CaptionId = Text::ProbeSettings};

/// What a parameter is in one unit of length.
struct Scale {
    Text Unit;
    int Decimals;
    float Min, Max;
    std::vector<float> Steps;
    int StepIndex;
};
struct Definition {
    Param Id;
    Text Label;
    Scale Metric, Imperial;
};
const Scale Delay = {
    Text::Microsecond, 2, 0, 70, {0.01F, 0.02F, 0.05F, 0.1F, 0.2F, 0.5F, 1, 2, 5, 10}, 0};
const Definition Rows[CTOFDSettings::RowCount] = {
    {Param::USVelocity,
     Text::Velocity,
     {Text::MetresPerSecond, 0, 300, 20000, {1, 2, 5, 10, 20, 50, 100, 200, 500, 1000}, 3},
     {Text::InchesPerMs, 1, 11.8F, 787.4F, {0.1F, 0.2F, 0.5F, 1, 2, 5, 10, 20, 50}, 3}},
    // With more decimals than its steps: a scan brings them along, and shallow depths hang on them.
    {Param::ProbeSeparation,
     Text::Base,
     {Text::Millimetre, 1, 25, 2000, {1, 2, 5, 10, 20, 50}, 3},
     {Text::Inch, 2, 1, 80, {0.1F, 0.2F, 0.5F, 1, 2, 5}, 3}},
    {Param::ProbeDelay, Text::ProbeDelay, Delay, Delay},
};

CPulrecParamDesc Describe(const Definition& row, bool inches, float value) {
    const Scale& scale = inches ? row.Imperial : row.Metric;
    CPulrecParamDesc param;
    param.Id = row.Id;
    param.LabelTextId = row.Label;
    param.UnitTextId = scale.Unit;
    param.Decimals = scale.Decimals;
    param.IsMeasure = row.Label == Text::Base;
    param.Min = std::min(scale.Min, value); // a scan may bring along what nobody could set
    param.Max = std::max(scale.Max, value);
    param.Value = value;
    param.Steps = scale.Steps;
    param.StepIndex = scale.StepIndex;
    return param;
}
} // namespace probe_settings

CTOFDSettings::CTOFDSettings(const TofdData::ProbeSettings& values, bool inches, QWidget* parent)
    : CDialogNC(probe_settings::Layout, parent) {
    constexpr int Margin = 10;
    constexpr QSize RowSize(260, 40), Button(100, 34);
    const float start[RowCount] = {values.Velocity, values.Separation, values.ProbeDelay};
    std::vector<CParamControl*> controls;
    for (int row = 0; row < RowCount; ++row) {
        CPulrecParam& param = m_params[size_t(row)];
        param.Setup(probe_settings::Describe(probe_settings::Rows[row], inches, start[row]));
        auto& control = Control<CParamControl>(FirstRowId + row);
        control.setGeometry({{Margin, Margin + row * RowSize.height()}, RowSize});
        control.SetTopLine(row == 0);
        control.Bind(param);
        controls.push_back(&control);
    }
    m_first = Values();
    m_selection.SetControls(std::move(controls));
    m_selection.Select(Velocity);

    const int middle = Margin + RowSize.width() / 2, top = 3 * Margin + RowCount * RowSize.height();
    ResizeClient({2 * middle, top + Button.height() + Margin});
    SetResizable(false);
    PlaceControl(IDOK, {{middle - Margin - Button.width(), top}, Button});
    PlaceControl(IDCANCEL, {{middle + Margin, top}, Button});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 10);
}

TofdData::ProbeSettings CTOFDSettings::Values() const {
    return {.Velocity = m_params[Velocity].GetValue(),
            .ProbeDelay = m_params[ProbeDelay].GetValue(),
            .Separation = m_params[Base].GetValue()};
}

void CTOFDSettings::OnInitDialog() {
    CentreWindow();
    TakeKeys({.ArrowsOnPress = true, .ArrowCapture = true});
}

void CTOFDSettings::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Enter || key == InstrumentKey::Escape)
        CDialogNC::OnKey(key);
    else
        m_selection.OnKey(key);
}
