#include "devtools/gallery/gallery.h"
#include "devtools/gallery/opened_screen.h"
#include "devtools/samples/view_package_sample.h"
#include "setup/multi_ascan/multi_ascan_dialog.h"
#include "setup/multi_ascan/view_settings_dialog.h"

#include <QTemporaryDir>

namespace {

CDLG_MultiAscan* ViewsOfPackage(int count) {
    const QTemporaryDir folder;
    auto* screen = OpenedScreen<CDLG_MultiAscan>({.Path = WriteViewPackageSample(folder.path())});
    screen->Grid().SetCount(count);
    return screen;
}

struct RecordedView {
    RecordedView() {
        const ViewPackage package = PlateViews();
        Wide.Recorded = View.Recorded = true;
        TakeRecord(Wide, package.WideChannel);
        TakeRecord(View, package.Panes[1].Channel);
    }
    CPulrec Wide, View;
};

class ViewSettingsSample : private RecordedView, public CDLG_MAPulrecSettings {
public:
    ViewSettingsSample()
        : CDLG_MAPulrecSettings(nullptr, View, Wide, Wide.CurrentAScan().Traces()) {}
};

} // namespace

static const GalleryTable multiAScanSetupEntries{
    {"multi-ascan-two-views", [] { return ViewsOfPackage(2); }},
    {"multi-ascan-four-views", [] { return ViewsOfPackage(4); }},
    {"multi-ascan-view-settings", [] { return new ViewSettingsSample; }},
};
