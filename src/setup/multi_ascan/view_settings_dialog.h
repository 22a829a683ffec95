#pragma once

#include "model/ascan.h"
#include "setup/pulser/pulrec_dlg.h"
#include "signal/ascan_window.h"

/// The pulser/receiver screen on one view of a recorded multi-A-scan. Range and DisplayDelay are
/// open here: the stored wide A-scan is cut anew as they change, and they stay inside its window.
/// The view is changed only when DoModal gives IDOK.
class CDLG_MAPulrecSettings : public CPulrecDlg {
    Q_OBJECT
public:
    /// Both channels outlive the screen. `wide`: the A-scan of the position that was picked.
    CDLG_MAPulrecSettings(QWidget* parent, CPulrec& view, const CPulrec& wideChannel,
                          const TraceRecord& wide);

    intptr_t OnMessage(const Message& message) override;

protected:
    void OnKey(InstrumentKey key) override;

private:
    void FollowWindow();

    const CPulrec& m_wideChannel;
    CAScan m_wide;
    std::optional<DisplayWindow> m_cut; ///< the window that the channel's A-scan shows
};
