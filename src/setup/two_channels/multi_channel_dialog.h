#pragma once

#include "setup/two_channels/channel_list_screen.h"
#include "setup/two_channels/channel_panel.h"

class CPrinter;

/// Channels 1 and 2 side by side on their live A-scans, with the firing mode, and the file and the
/// report of both. What it sets stays in the channel list, for the live strips.
class CDLG_MultiChannel : public CChannelListScreen {
    Q_OBJECT
public:
    enum { IdNext = 73, IdLoad = 1016, IdSave = 1023, IdFreeze = 1025, IdPrint = 1035 };
    enum { IdFiringMode = 1512, IdParallel = 1513, IdSequential = 1515 };

    CDLG_MultiChannel();
    ~CDLG_MultiChannel() override;

    /// Of channel 1 or 2.
    CCTL_ChannelSettings& Panel(int n) const { return *m_panels.at(size_t(n - 1)); }
    void WriteReport(CPrinter& printer) const;

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnPaint(QPainter& painter) override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    void ShowPulserAlarm(const QString& message) override;

private:
    void MakeControls();
    void RefreshPanels();
    void SelectActivePanel(int n);
    bool TellValues();
    void SendChannels();
    void SendFiringMode();
    bool IsFrozen() const;
    void KeepAScans(std::function<void()> command, QWidget* asksOver = nullptr);
    void SetFrozen(bool on);
    void OnLoad();
    void OnNext();
    void OnSave();

    std::array<std::unique_ptr<CCTL_ChannelSettings>, 2> m_panels;
    int m_activePanel = 1; ///< gets the keys
    QTimer m_sendAgain;
    AScanWait m_keepAScans;
};
