#include "setup/cscan/probe_monitor_page.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "link/instrument_link.h"
#include "ui/picture_id.h"

CDLG_ProbeLocationMonitor::CDLG_ProbeLocationMonitor()
    : CSetupPage(LangText(Text::ProbeLocationMonitor), {331, 293}) {
    AddReadout(Readout, {95, 5, 140, RowHeight}, 16);
    AddButton(SetZeroLine, Text::SetZeroLine, {95, 50, 140, RowHeight});
    AddPicture(1185, PictureId::ZeroLine, {5, 95});
    AddBackAndNext();
}

CDLG_ProbeLocationMonitor::~CDLG_ProbeLocationMonitor() {
    InstrumentLink().SendTrackingMode(1);
}

void CDLG_ProbeLocationMonitor::OnInitDialog() {
    InstrumentLink().SendTrackingMode(2);
}

void CDLG_ProbeLocationMonitor::ShowState() {
    const bool found = m_signal.Present && HearsInstrument() && m_fromBar >= 0;
    const double offset = IsFloorMap() ? m_floorMap.GetZeroLineOffset() : m_xy.ZeroLineOffset;
    const int decimals = InInches() ? 2 : 0;
    // The sum makes 0 of -0.
    const double distance =
        RoundToDecimals((offset + Direction() * m_fromBar) / m_factor, decimals) + 0.0;
    SetText(Readout, found ? QString::number(distance, 'f', decimals) + u' ' + UnitText()
                           : QStringLiteral("---"));
    EnableControl(SetZeroLine, found);
    EnableControl(Next, m_signal.Present);
}

void CDLG_ProbeLocationMonitor::OnButton(int id) {
    if (id != SetZeroLine)
        return;
    const double offset = -Direction() * m_fromBar;
    if (IsFloorMap()) {
        m_floorMap.SetZeroLineOffset(offset);
        m_floorMap.SaveToRegistry();
    } else {
        m_xy.ZeroLineOffset = offset;
        m_xy.SaveToRegistry();
    }
}

void CDLG_ProbeLocationMonitor::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Enter)
        Control<QAbstractButton>(SetZeroLine).click();
    else
        CSetupPage::OnKey(key);
}

void CDLG_ProbeLocationMonitor::OnDataPacket(const CLinkDataRecord& record) {
    if (m_signal.Take(record, record.airborneStatus == 1 && record.HasHeard(1)))
        ShowProbePopup(m_signal.Present);
    const auto times = m_signal.Times();
    const double base = double(IsFloorMap() ? m_floorMap.base : m_xy.BaseWidth) * m_factor;
    const bool curved = !IsFloorMap() && m_xy.IsCurvatureDiameterOn;
    const double diameter = curved ? m_xy.CurvatureDiameter * m_factor : 0;
    m_fromBar =
        SurfacePosition(m_calc.Distance(times[1]), m_calc.Distance(times[0]), base, diameter).Y;
    Refresh();
}
