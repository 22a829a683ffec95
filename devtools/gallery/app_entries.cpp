#include "app/browser.h"
#include "app/main_menu.h"
#include "app/menus.h"
#include "app/protocol_dialog.h"
#include "app/settings_menu.h"
#include "devtools/gallery/gallery.h"
#include "devtools/samples/sample_inspections.h"
#include "link/instrument_connection.h"
#include "model/preferences.h"
#include "views/bscan/bscan_file.h"

#include <QTemporaryDir>

namespace {

struct LinkToNowhere {
    SearchRange Range;
    Provide<SearchRange> ProvideRange{Range};
    CInstrumentConnection Connection;
    CInstrumentStartup Startup{Connection};
};

struct SampleMainMenu : LinkToNowhere, CMainMenu {
    void OnAfterInitDialog() override {
        Control<CInstrumentList>(ListId).AddInstrument("SIMULATOR", QHostAddress("192.0.2.1"));
    }
};

template <MenuTable (&Table)()>
GalleryEntry EntryOfMenu(const char* name) {
    return {name, [] { return new CMenuScreen(Table()); }, GalleryEntry::WholeScreen};
}

} // namespace

static QWidget* BrowserWithSamples() {
    static const QTemporaryDir folder;
    CPulrec channel;
    const auto scan = Record(SampleInspections().front(), channel);
    for (const SampleInspection& sample : SampleInspections()) { // only their names are seen
        JobContext context;
        PrepareSave(*scan, folder.filePath(sample.FileName))(context);
    }
    GetAppPreferences().SetDefaultFolder(ScanStage::Browser, folder.path());
    auto* browser = new CPPBrowser;
    browser->setWindowState(Qt::WindowNoState); // the gallery gives it its size
    return browser;
}

static const GalleryTable appEntries{
    {"browser", BrowserWithSamples, GalleryEntry::WholeScreen},
    {"language", [] { return new CLangDlg; }},
    {"measurement-unit", [] { return new CMUDialog; }},
    {"menu-main", [] { return new SampleMainMenu; }, GalleryEntry::WholeScreen},
    EntryOfMenu<Menus::Operate>("menu-operate"),
    EntryOfMenu<Menus::Scans>("menu-scans"),
    EntryOfMenu<Menus::CScans>("menu-cscans"),
    EntryOfMenu<Menus::Settings>("menu-settings"),
    EntryOfMenu<Menus::Encoders>("menu-encoders"),
    EntryOfMenu<Menus::Operation>("menu-operation"),
    EntryOfMenu<Menus::Display>("menu-display"),
    EntryOfMenu<Menus::Colors>("menu-colors"),
    EntryOfMenu<Menus::Interface>("menu-interface"),
    {"protocol", [] { return new CDLG_ProtocolSelect; }},
    {"settings-menu", [] { return new CDLG_PPSettings; }},
};
