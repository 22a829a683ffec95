#pragma once

#include "devtools/samples/view_package_sample.h"
#include "model/channel/channel_list.h"
#include "model/multi_ascan.h"
#include "model/preferences.h"

/// The three views of the sample, as the set-up screen leaves them for a multi-A-scan.
inline void StorePlateViews() {
    CPulrec& wide = GetActivePulrec();
    wide.ApplyAppSettings();
    LoadScanTypeSettings("MultiAScan");
    const ViewPackage package = PlateViews();
    TakeRecord(wide, package.WideChannel);
    ChannelsSettingsManager views;
    SaveNumOfViews(views.Allocate(3, ChannelKind::Offline));
    for (int n = 1; const ViewPackage::Pane& pane : package.Panes) {
        CChannelSettingsEntry& view = *views.GetChannel(n++);
        TakeRecord(*view.Settings, pane.Channel);
        view.StripType = pane.Choices->ScanType;
        SaveView(view, wide);
    }
}
