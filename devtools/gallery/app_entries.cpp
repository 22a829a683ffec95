#include "app/browser.h"
#include "app/settings_menu.h"
#include "devtools/gallery/gallery.h"

static const GalleryTable appEntries{
    {"browser", [] { return new CPPBrowser; }, GalleryEntry::WholeScreen},
    {"language", [] { return new CLangDlg; }},
    {"measurement-unit", [] { return new CMUDialog; }},
    {"settings-menu", [] { return new CDLG_PPSettings; }},
};
