#include "setup/multi_ascan/view_settings_dialog.h"

#include "model/multi_ascan.h"

CDLG_MAPulrecSettings::CDLG_MAPulrecSettings(QWidget* parent, CPulrec& view,
                                             const CPulrec& wideChannel, const TraceRecord& wide)
    : CPulrecDlg(parent), m_wideChannel(wideChannel), m_wide(wide.SampleCount()) {
    m_wide.SetData(wide.First, wide.Second, wide.FirstTimes, wide.SecondTimes);
    SetPostProcessingRecord(view);
    FollowWindow();
}

intptr_t CDLG_MAPulrecSettings::OnMessage(const Message& message) {
    if (message.id == MessageId::ParamValue)
        FollowWindow();
    return CPulrecDlg::OnMessage(message);
}

void CDLG_MAPulrecSettings::OnKey(InstrumentKey key) {
    CPulrecDlg::OnKey(key == InstrumentKey::Enter ? InstrumentKey::F8 : key);
}

void CDLG_MAPulrecSettings::FollowWindow() {
    CPulrec& view = Channel();
    OpenWindowParams(view);
    KeepWindowInside(view, m_wideChannel);
    if (std::exchange(m_cut, view.GetDisplayWindow()) != view.GetDisplayWindow())
        CutAnew(m_wideChannel, view, m_wide.Traces());
}
