#include "devtools/gallery/gallery.h"
#include "setup/devices/gps_dialog.h"
#include "setup/devices/trigger_dialog.h"
#include "setup/encoders/encoder_calibration.h"
#include "setup/encoders/encoder_settings.h"
#include "setup/encoders/encoder_test.h"
#include "setup/encoders/splitter_test.h"

static QWidget* MakeGpsDisplay() {
    return new CDLG_GPSDataDisp({.Latitude = 48.1173, .Longitude = 11 + 31 / 60.0, .FixQuality = 1},
                                CDLG_GPSDataDisp::Live, nullptr);
}

static const GalleryTable deviceEntries{
    {"encoder-settings", [] { return new CEncSettings; }},
    {"encoder-calibration", [] { return new CEncCalib(false, nullptr); }},
    {"encoder-test", [] { return new CEncTest(0.05f, false, false, nullptr); }},
    {"encoder-splitter", [] { return new CDLG_EncoderSplitterTest; }},
    {"external-trigger", [] { return new CDLG_ExternalTrigger; }},
    {"gps-position", MakeGpsDisplay},
};
