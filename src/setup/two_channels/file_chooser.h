#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "link/silence_watch.h"
#include "platform/file_state.h"
#include "setup/two_channels/channel_list_screen.h"
#include "ui/file_list.h"
#include "ui/folder_tree.h"

#include <set>

/// Where the operator looks through settings files and gives one to each channel. The choice is
/// kept for the next time.
class CDLG_MultiChFileSel : public CChannelListScreen {
    Q_OBJECT
public:
    enum { IdNext = 1053, IdSplitter = 1166, IdPreview = 1187, IdClear = 1200 };
    enum { IdTree = 1487, IdFiles };
    /// Of a channel: these plus its number.
    enum { IdSetTo = 1600, IdLabel = 1610 };

    CDLG_MultiChFileSel();
    ~CDLG_MultiChFileSel() override;

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    void ShowPulserAlarm(const QString& message) override;

private:
    void MakeControls();
    void PreviewSelectedFile();
    void ShowPreview(std::unique_ptr<CPulrec> channel);
    void ReopenChannels(const std::vector<CChannelSettingsEntry*>& entries);
    void OnNext();
    void SetToChannel(int n);
    void OnClear();
    void UseChannels();
    void ShowChannels();

    FileState m_selected;                 ///< as it was read
    std::unique_ptr<CPulrec> m_previewed; ///< null: nothing is selected, or it cannot be loaded
    CFSTree m_tree;
    CFileListCtrl m_files;
    CCTL_AScanZ8M1 m_preview;
    SilenceWatch m_silence;   ///< after which the file's own A-scan is shown again
    std::set<int> m_unloaded; ///< channels whose stored file could not be loaded
};
