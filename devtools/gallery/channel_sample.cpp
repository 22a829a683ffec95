#include "devtools/gallery/channel_sample.h"

#include "foundation/language.h"
#include "ui/zoom.h"
#include "ui/zoom_label.h"

static constexpr int FreezeId = 103;
static constexpr int MillisecondsPerAScan = 40;

ChannelSample::ChannelSample() : CDialogNC({.Size = {520, 340}, .SizeButtons = true}) {
    SetGrowth(Growth::WithWindow);
    setWindowTitle(QStringLiteral("Channel"));
    m_pages.SetChannel(&Channel());
    AddControl(&m_pages, -1);
    for (int slot = 0; slot < int(m_controls.size()); ++slot) {
        CParamControl& control = m_controls[size_t(slot)];
        control.SetChannel(&Channel());
        control.SetKeyIndex(slot);
        control.SetTopLine(slot == 0);
        connect(&control, &CParamControl::Clicked, this, &ChannelSample::SelectControl);
        AddControl(&control, -1);
    }
    Channel().PageView = this;
    m_freeze.setText(LangText(Text::Freeze));
    m_freeze.SetFontSize(12);
    AddControl(&m_freeze, FreezeId);
    m_view.Presenter.PeakMarks = true;
    m_view.AttachPulrec(&Channel());
    m_view.ShowZoomLabel(true);
    AddControl(&m_view, -1);
}

void ChannelSample::ShowSlots(int first, int end) {
    ShowPageSlots(Channel(), m_controls, first, end);
}

void ChannelSample::OnInitDialog() {
    TakeKeys({.ArrowCapture = true});
    Channel().SetOwnerWindow(this);
    m_pages.SelectPage(0);
    SelectControl(0);
    TakeAScan();
    startTimer(MillisecondsPerAScan);
}

void ChannelSample::OnSize(const QSize& size) {
    constexpr int gap = 10, tabs = 40, column = 290, row = 48;
    PlaceZoomed(m_pages, {0, 0, size.width(), tabs});
    for (int slot = 0; slot < int(m_controls.size()); ++slot)
        PlaceZoomed(m_controls[size_t(slot)], {gap, tabs + gap + slot * row, column, row});
    PlaceZoomed(m_freeze, {gap, tabs + 2 * gap + row * int(m_controls.size()), column, 40});
    PlaceZoomed(m_view, {column + 2 * gap, tabs + gap, size.width() - column - 3 * gap,
                         size.height() - tabs - 2 * gap});
}

void ChannelSample::SelectControl(int slot) {
    m_selected = slot;
    for (int i = 0; i < int(m_controls.size()); ++i)
        m_controls[size_t(i)].SetSelected(i == slot);
}

void ChannelSample::OnCommand(int id) {
    if (id != FreezeId)
        return CDialogNC::OnCommand(id);
    Channel().SetFreezeMode(Channel().Freeze == FreezeMode::Live ? FreezeMode::Frozen
                                                                 : FreezeMode::Live);
}

void ChannelSample::OnKey(InstrumentKey key) {
    CParamControl& control = m_controls[size_t(m_selected)];
    if (key >= InstrumentKey::F1 && key <= InstrumentKey::F5)
        SelectControl(int(key) - int(InstrumentKey::F1));
    else if (key == InstrumentKey::F6)
        OnCommand(FreezeId);
    else if (key == InstrumentKey::Right || key == InstrumentKey::Up)
        control.OnStepUp();
    else if (key == InstrumentKey::Left || key == InstrumentKey::Down)
        control.OnStepDown();
    else if (key == InstrumentKey::Escape)
        OnCommand(IDCANCEL);
}

/// The channel tells its owner what has changed.
intptr_t ChannelSample::OnMessage(const Message& message) {
    if (message.id != MessageId::ParamValue)
        return CDialogNC::OnMessage(message);
    m_freeze.SetPressed(Channel().Freeze != FreezeMode::Live);
    m_view.UpdateAll();
    m_view.RefreshFromPulrec();
    ShowReadouts();
    return 0;
}

void ChannelSample::timerEvent(QTimerEvent*) {
    m_time += MillisecondsPerAScan / 1000.0;
    if (Channel().Freeze != FreezeMode::Frozen)
        TakeAScan();
}

void ChannelSample::TakeAScan() {
    m_block.Measure(m_time);
    m_view.RefreshFromPulrec();
    ShowReadouts();
}

void ChannelSample::ShowReadouts() {
    CZoomLabel& label = *m_view.ZoomLabel();
    label.SetGates({.A = Channel().GateA().On, .B = Channel().GateB().On});
    label.HeadlineText = Channel().At(Param::Gain).GetValueText();
    const auto measured = Channel().FormatReadout(Channel().CurrentAScan());
    label.ValueText = measured ? measured->Text : QString();
    label.SetTitle(Channel().At(Param::MeasValue).GetValueText());
    label.SetReadouts(Channel().ReadoutTexts());
}
