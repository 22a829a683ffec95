#include "views/strips/fft/recorded_fdb.h"

#include "foundation/text.h"

static constexpr StripScreenKind FdbScanScreen = {.Format = FdbScanFormat,
                                                  .Extension = u"lfdb",
                                                  .Prefix = u"FDB",
                                                  .FileTypeName = Text::FdbScanInspection,
                                                  .Name = Text::FdbScan,
                                                  .Folder = ScanStage::FDBScanPP,
                                                  .FixedStrips = true,
                                                  .OneChannel = true};

CDLG_FDBScanPP::CDLG_FDBScanPP(QWidget* parent) : CDLG_MultiStripPP(FdbScanScreen, parent) {}
