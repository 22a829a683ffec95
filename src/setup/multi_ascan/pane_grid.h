#pragma once

#include "setup/multi_ascan/pane.h"

#include <memory>

/// Two to four panes in two columns, with the list of their channels. They are frozen and released
/// together with the wide channel, which outlives the grid.
class CCTL_MGPRAScan : public QWidget {
    Q_OBJECT
public:
    CCTL_MGPRAScan(QWidget* parent, CPulrec& wideChannel);

    // --- The views. Those of a file (a recorded wide channel) never touch the settings store.
    /// Those that were there last; at first two, set up like the wide channel.
    void LoadSettings();
    void SaveSettings() const;
    /// A view that was switched off comes back as it was. New ones are set up like the last one.
    void SetCount(int count);
    int Count() const { return int(m_panes.size()); }
    CCTL_MASinglePRAScan& Pane(int index) const { return *m_panes[size_t(index)]; }
    CCTL_MASinglePRAScan& ActivePane() const { return Pane(m_active); }

    ViewPackage MakePackage() const;
    /// The wide channel too; all is frozen on the package's A-scans.
    void TakePackage(const ViewPackage& package);

    // --- A-scans
    /// Every view takes its window; nothing is drawn.
    void TakeAScan(const CAScan& wide);
    void ShowAScans();
    /// For an instrument that sends nothing.
    void ForgetAScans();

    void SetFreezeMode(FreezeMode mode);
    /// Where the freeze key leads: peaks are held only while no view shows RF.
    FreezeMode NextFreeze() const;

signals:
    /// For the active pane.
    void ZoomAsked();
    /// NextFreeze may have another answer.
    void ViewChanged();

protected:
    void resizeEvent(QResizeEvent*) override { Layout(); }

private:
    bool IsOfFile() const { return m_wideChannel.Recorded; }
    /// For the entries of the list that have none yet.
    void CreatePanes();
    void Activate(int index);
    void Layout();

    CPulrec& m_wideChannel;
    ChannelsSettingsManager m_views;
    std::vector<std::unique_ptr<CCTL_MASinglePRAScan>> m_panes;
    struct SwitchedOff {
        std::unique_ptr<CPulrec> Channel;
        PaneChoices Choices;
    };
    std::vector<SwitchedOff> m_switchedOff; ///< of a file; the next one is the last
    int m_active = 0;
};
