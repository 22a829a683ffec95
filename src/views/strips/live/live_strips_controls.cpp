// What the screen that records strips shows, and what the operator does with it.

#include "foundation/language.h"
#include "link/instrument_connection.h"
#include "ui/display_services.h"
#include "ui/pictures.h"
#include "ui/screen_tools.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/strips/live/live_strips.h"

#include <cmath>

void CDLG_MultiStrip::MakeStripControls() {
    constexpr int PanePeriod = 50; // ms, as on the other live screens
    for (const auto& [id, text, icon] : {std::tuple{OpenButton, Text::Open, PictureId::Open},
                                         {SaveButton, Text::Save, PictureId::Save}}) {
        AddControl(new CSmallButton, id);
        Control<CSmallButton>(id).SetIcon(PictureIcon(icon), 24, 24);
        FindControl(id)->setToolTip(LangText(text));
    }
    m_options.setParent(Client());
    m_options.setFont(UiFont(9));
    FindControl(IdTimeBased)->setFont(UiFont(10));
    m_nextPanes.setSingleShot(true);
    m_nextPanes.setInterval(PanePeriod);
    m_nextPanes.callOnTimeout(this, &CDLG_MultiStrip::ShowPanes);
    connect(&m_chart, &StripChart::Hovered, this, &CDLG_MultiStrip::OnHovered);
    connect(&m_chart, &StripChart::ActiveStripChanged, this, [this] { EnableControls(); });
}

void CDLG_MultiStrip::CreatePanes() {
    for (int i = 0; i < std::ssize(Inspection().Strips); ++i) {
        LiveStripPane* pane = m_panes.emplace_back(new LiveStripPane(StripAt(i).Settings()));
        pane->StandardLevel.setVisible(StripAt(i).Type() != StripType::Fft && !StripAt(i).Wide());
        if (Inspection().NamesItsStrips())
            pane->SetCaption(StripName(StripAt(i)));
        connect(&pane->AScan, &CCTL_AScan::GateMoved, this, [this, i] { OnGateMoved(i); });
        connect(&pane->StandardLevel, &QCheckBox::clicked, this,
                [this, i](bool on) { OnStandardLevel(i, on); });
    }
    for (int i = 0; LiveStripPane * pane : m_panes)
        m_chart.SetSideWidget(i++, pane, LiveStripPane::Footer);
}

/// The controls stand in a row above horizontal strips, in a column beside vertical ones.
void CDLG_MultiStrip::LayoutControls() {
    constexpr int Top = 33, Row = 36, Width = 300, Buttons = 258;
    const bool vertical = m_chart.Geometry().Vertical;
    const int left = vertical ? 5 : 525, top = vertical ? 434 : Top;
    const int width = vertical ? Width : Buttons, half = (width - 5) / 2, third = (width - 10) / 3;
    const std::pair<int, QRect> places[] = {
        {IdScanLength, {5, Top, Width, Row}},
        {IdScanTime, {5, Top + Row, Width, Row}},
        {IdTimeOut, {5, Top + 2 * Row, Width, Row}},
        {IdEncoderLabel, {5, Top + Row + 8, Width, 22}},
        {IdEncoder, {5, Top + Row + 32, Width, 32}},
        {IdTimeBased, {5, Top + 3 * Row + 2, Width, 22}},
        {IdLength, {left, top, width, 26}},
        {IdStartStop, {left, top + 31, half, 52}},
        {IdBack, {left + width - half, top + 31, half, 52}},
        {OpenButton, {left, top + 88, third, 42}},
        {SaveButton, {left + (width - third) / 2, top + 88, third, 42}},
        {IdGps, {left + width - third, top + 88, third, 42}},
    };
    for (const auto& [id, place] : places)
        PlaceZoomed(*FindControl(id), place);
    PlaceZoomed(m_options, vertical ? QRect(5, 180, Width, StripOptions::Height)
                                    : QRect(Width + 15, Top, 200, StripOptions::Height));
    PlaceZoomed(m_chart, vertical ? QRect(Width + 10, Top, 473, 531) : QRect(5, 168, 778, 396));
}

void CDLG_MultiStrip::UpdateTimeModeControls() {
    CLiveLineScreen::UpdateTimeModeControls();
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->CalibrationFiles().SendCalibrationToInstrument(
            m_parameters.IsTimeBased() ? CalibrationKind::ScanByTime : CalibrationKind::LineScan,
            CalibrationFile::Main);
}

void CDLG_MultiStrip::EnableControls() {
    LogOperationMode(); // every change of it comes by here
    const FocusGuard focus(*this);
    m_options.Refresh();
    m_options.setEnabled(IsAtRest());
    m_options.Align.setEnabled(IsHolding() && m_panes.size() > 1);
    // A scan by this computer's own clock is left alone.
    const bool byOwnClock = IsAcquiring() && m_parameters.IsTimeBased() && !IsNewerHardware();
    const bool canLevel = GetState() != State::Measuring && !byOwnClock;
    for (LiveStripPane* pane : m_panes) {
        const CPulrec& settings = *pane->AScan.Channel();
        pane->StandardLevel.setEnabled(canLevel && settings.CanUseStandardLevel());
        pane->StandardLevel.setChecked(settings.HasStandardLevel());
    }
    EnableControl(OpenButton, CanOpen());
    EnableControl(SaveButton, CanSave());
    CLiveLineScreen::EnableControls();
}

// --- Pictures

void CDLG_MultiStrip::ShowReadouts() {
    const StripInspection& inspection = Inspection();
    if (const std::optional<float> seconds = Acquisition().Countdown())
        return SetText(IdLength, LangText(Text::SecondsToScan).arg(*seconds, 0, 'f', 2));
    if (const QString missing = WhatIsMissing(); !missing.isEmpty())
        return SetText(IdLength, missing);
    const float steps = std::trunc(m_position / inspection.Step + std::copysign(0.01F, m_position));
    SetText(IdLength, LangText(Text::PositionLabel) + QStringLiteral(": ") +
                          FormatLengthWithUnit(steps == 0 ? 0 : steps * inspection.Step,
                                               inspection.Imperial));
}

void CDLG_MultiStrip::ShowPanes() {
    if (IsHolding()) // they show the scan
        return;
    for (const Probe& probe : m_probes)
        for (const int strip : probe.Strips)
            ShowLiveAScan(strip, probe.Feed.Channel());
    ShowReadouts();
}

void CDLG_MultiStrip::ShowLiveAScan(int strip, const CPulrec& channel) {
    const bool follows = channel.GetParamInt(Param::IEActive) == 1;
    Pane(strip).ShowLive(channel.CurrentAScan(),
                         follows ? channel.GetParamFloat(Param::DisplayDelay) : -1);
}

void CDLG_MultiStrip::ShowProbe(std::optional<float> position) {
    for (Probe& probe : m_probes) {
        for (const int strip : probe.Strips)
            m_chart.StripAt(strip).RedrawColumns(probe.Changed);
        probe.Changed = {};
    }
    m_chart.ShowMarker(position && !Inspection().TimeBased ? std::optional(m_position)
                                                           : std::nullopt);
    if (position)
        FollowScanPosition();
    else
        m_chart.ScrollStripsTo(0);
    ShowReadouts();
}

/// Every probe stays in sight, as far as the strips are long enough for that; the active one
/// always.
void CDLG_MultiStrip::FollowScanPosition() {
    const StripPlacement placement = Placement();
    const int column = std::clamp(placement.ColumnOf(m_position), 0, placement.Columns - 1);
    const int active = StripAt(Inspection().ActiveStrip).Lead();
    const int reach = m_chart.Geometry().ViewLength * 3 / 4;
    for (const Strip& strip : Inspection().Strips)
        if (std::abs(strip.Lead() - active) < reach)
            m_chart.ScrollToSlot(strip.Lead() + column, 0);
}

// --- The operator

void CDLG_MultiStrip::OnHovered(int strip, int slot) {
    if (!IsHolding())
        return;
    for (int i = 0; i < std::ssize(m_panes); ++i) {
        const bool marked = i == strip || (strip >= 0 && Inspection().AlignMarkers);
        m_chart.StripAt(i).Passing.Pointer =
            marked ? std::optional(m_chart.Geometry().PositionOf(slot)) : std::nullopt;
        if (marked)
            Pane(i).AScan.ShowAScan(StripAt(i).GetAScan(slot - StripAt(i).Lead()));
    }
    if (strip >= 0)
        m_position = m_chart.Geometry().PositionOf(slot);
    ShowReadouts();
    m_chart.UpdateStrips();
}

void TakeGates(CPulrec& channel, const CPulrec& strip) {
    using enum Param;
    for (const Param param : {aStart, aWidth, bStart, bWidth})
        channel.SetParamValue(param, strip.GetParamFloat(param));
    for (const Param param : {aThreshold, bThreshold}) // of a lower half wave, too
        channel.At(param).TakeOwnValue(strip.At(param).OwnValue());
    channel.Settle();
    channel.UpdateGates(CPulrec::BitGateA | CPulrec::BitGateB);
}

void CDLG_MultiStrip::OnGateMoved(int strip) {
    if (CPulrec* channel = OwnChannelOf(strip)) { // its gates make the alarms
        TakeGates(*channel, StripAt(strip).Settings());
        channel->ApplyParamChanges();
    }
    m_chart.StripAt(strip).RedrawStrip();
    EnableControls();
}

void CDLG_MultiStrip::OnStandardLevel(int strip, bool on) {
    CPulrec& settings = StripAt(strip).Settings();
    settings.EnableStandardLevel(on && settings.CanUseStandardLevel());
    if (CPulrec* channel = OwnChannelOf(strip))
        channel->EnableStandardLevel(settings.StandardLevelOn);
    Pane(strip).StandardLevel.setChecked(settings.StandardLevelOn);
    Pane(strip).AScan.AScan.Invalidate();
    Pane(strip).AScan.ProcessAndShow();
    m_chart.StripAt(strip).RedrawStrip();
}

void CDLG_MultiStrip::OnCommand(int id) {
    CLiveLineScreen::OnCommand(id == OpenButton ? CmdOpen : id == SaveButton ? CmdSave : id);
}

void CDLG_MultiStrip::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F7 && CanSetUp())
        m_selection.Select((m_selection.Selected() + 1) % int(KeyedControls().size()));
    else
        CLiveLineScreen::OnKey(key);
}
