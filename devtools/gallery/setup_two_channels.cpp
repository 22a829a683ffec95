#include "devtools/gallery/gallery.h"
#include "devtools/samples/two_channel_sample.h"
#include "foundation/current.h"
#include "model/preferences.h"
#include "setup/two_channels/channel_pair.h"
#include "setup/two_channels/file_chooser.h"
#include "setup/two_channels/multi_channel_dialog.h"
#include "setup/two_channels/offset_dialog.h"

#include <QTemporaryDir>

namespace {

/// The channel list with the sample's two probes.
struct TwoProbes {
    TwoProbes() {
        Channels.Allocate(2, ChannelKind::Live);
        Channels.SetupFile = {WriteTwoChannelSample(Folder.path()), true};
        int activePanel = 0;
        LoadSetupFile(Channels.SetupFile.Path, Channels, activePanel);
        StoreChannelList(Channels);
        GetAppPreferences().SetDefaultFolder(ScanStage::Channel, Folder.path());
    }
    QTemporaryDir Folder;
    ChannelsSettingsManager Channels;
    Provide<ChannelsSettingsManager> Provided{Channels};
};

struct TwoChannelsSample : private TwoProbes, CDLG_MultiChannel {};

struct ChooserSample : private TwoProbes, CDLG_MultiChFileSel {
    void OnInitDialog() override {
        SetUp({.Scan = ScanStage::Channel});
        CDLG_MultiChFileSel::OnInitDialog();
        Control<CFileListCtrl>(IdFiles).selectRow(0);
    }
};

} // namespace

static const GalleryTable twoChannelEntries{
    {"channel-files", []() -> QWidget* { return new ChooserSample; }},
    {"two-channels", []() -> QWidget* { return new TwoChannelsSample; }},
    {"channel-offset", [] { return new CDLG_ChannelOffsetParam(2); }},
};
