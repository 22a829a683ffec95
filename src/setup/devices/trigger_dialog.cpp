#include "setup/devices/trigger_dialog.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "link/devices/trigger_box.h"
#include "ui/param_control.h"
#include "ui/theme.h"

#include <QCheckBox>
#include <QLabel>
#include <QTimer>

static constexpr ControlLayout TriggerControls[] = {
    {CDLG_ExternalTrigger::Logic, Make<CParamControl>},
    {CDLG_ExternalTrigger::Duration, Make<CParamControl>},
    {CDLG_ExternalTrigger::Active, Make<QCheckBox>, {}, Text::Active},
    {CDLG_ExternalTrigger::Connection, Make<QLabel>},
    {CDLG_ExternalTrigger::Input, Make<QLabel>},
    {CDLG_ExternalTrigger::Events, Make<QLabel>},
    {CDLG_ExternalTrigger::ResetCounter, Make<CSmallButton>, {}, Text::ResetCounter},
    {IDOK, Make<CSmallButton>, {}, Text::Ok},
};

static CPulrecParamDesc TriggerLogicParam() {
    CPulrecParamDesc logic;
    logic.Id = Param::TriggerLogic;
    logic.IsList = true;
    logic.Key = QStringLiteral("TriggerLogic");
    logic.LabelTextId = Text::TriggerLogic;
    logic.Items = {LangText(Text::TriggerLowHighLow), LangText(Text::TriggerHighLowHigh)};
    logic.Max = 1;
    logic.Value = ReadTriggerLogic() != 0;
    logic.Enabled = false;
    return logic;
}

static CPulrecParamDesc TriggerDurationParam() {
    CPulrecParamDesc duration;
    duration.Id = Param::TriggerDuration;
    duration.Key = QStringLiteral("TriggerMinDuration");
    duration.LabelTextId = Text::MinimumDuration;
    duration.UnitTextId = Text::Millisecond;
    duration.Min = TriggerConfig::ShortestDuration;
    duration.Max = TriggerConfig::LongestDuration;
    duration.Value = float(TriggerConfig().MinDuration);
    duration.Steps = {1, 10, 50, 100};
    return duration;
}

CDLG_ExternalTrigger::CDLG_ExternalTrigger(QWidget* parent)
    : CDialogNC({.Controls = TriggerControls, .CaptionId = Text::ExternalTrigger}, parent) {
    ResizeClient({400, 340});
    PlaceControl(Logic, {20, 20, 360, 50});
    PlaceControl(Duration, {20, 85, 360, 50});
    PlaceControl(Active, {20, 150, 150, 30});
    PlaceControl(Connection, {20, 195, 215, 20});
    PlaceControl(Input, {20, 230, 200, 20});
    PlaceControl(Events, {235, 195, 145, 20});
    PlaceControl(ResetCounter, {235, 225, 145, 30});
    PlaceControl(IDOK, {155, 285, 90, 40});
    for (const int id : {Active, Connection, Input, Events})
        FindControl(id)->setFont(UiFont(10));
    Control<CSmallButton>(ResetCounter).SetFontSize(10);
    Control<CSmallButton>(IDOK).SetFontSize(12);

    m_logic.Setup(TriggerLogicParam());
    m_duration.Setup(TriggerDurationParam());
    m_duration.LoadFromRegistry(TriggerSettingsKey());
    for (const auto& [id, param] : {std::pair{Logic, &m_logic}, {Duration, &m_duration}})
        Control<CParamControl>(id).Bind(*param);
    Control<CParamControl>(Duration).SetKeyIndex(1);
    Control<CParamControl>(Duration).SetSelected(true);
    Control<QCheckBox>(Active).setChecked(ReadExternalTriggerActive());
    ShowBox();
}

void CDLG_ExternalTrigger::OnInitDialog() {
    CentreWindow();
    SetResizable(false);
    TakeKeys({.ArrowsOnPress = true, .ArrowCapture = true});
    CTriggerBoxPoller* box = TriggerBox();
    if (!box)
        return;
    box->Start();
    connect(&Control<CParamControl>(Duration), &CParamControl::ValueChanged, box, [this, box] {
        box->SendConfig({ReadTriggerLogic(), RoundToInt(double(m_duration.GetValue()))});
    });
    connect(box, &CTriggerBoxPoller::Triggered, this, [this] {
        ++m_events;
        ShowBox();
    });
    auto* timer = new QTimer(this);
    timer->callOnTimeout(this, &CDLG_ExternalTrigger::ShowBox);
    timer->start(200);
}

void CDLG_ExternalTrigger::ShowBox() {
    const bool connected = TriggerBox() && TriggerBox()->IsConnected();
    const bool high = connected && TriggerBox()->InputHigh();
    SetText(Connection,
            LangText(connected ? Text::TriggerBoxConnected : Text::TriggerBoxNotConnected));
    SetText(Input,
            LangText(Text::Input) + QLatin1String(": ") + LangText(high ? Text::High : Text::Low));
    SetText(Events, LangText(Text::Events) + QStringLiteral(": %1").arg(m_events));
}

void CDLG_ExternalTrigger::OnCommand(int id) {
    if (id != ResetCounter)
        return CDialogNC::OnCommand(id);
    m_events = 0;
    ShowBox();
}

void CDLG_ExternalTrigger::OnKey(InstrumentKey key) {
    using enum InstrumentKey;
    if (key == F2)
        Control<CParamControl>(Duration).OnNextStepSize();
    else if (key == Left)
        Control<CParamControl>(Duration).OnStepDown();
    else if (key == Right)
        Control<CParamControl>(Duration).OnStepUp();
    else if (key == F8 || key == Escape || key == Enter)
        EndDialog(IDOK);
}

void CDLG_ExternalTrigger::done(int) {
    CRegistry key = TriggerSettingsKey();
    m_logic.SaveToRegistry(key);
    m_duration.SaveToRegistry(key);
    key.WriteInt(QStringLiteral("ExternalTriggerActive"), Control<QCheckBox>(Active).isChecked());
    if (TriggerBox())
        TriggerBox()->Stop();
    CDialogNC::done(IDOK);
}
