#include "ascan/ascan_col_dlg.h"
#include "ascan/ascan_logic_dialog.h"
#include "devtools/gallery/gallery.h"
#include "devtools/gallery/painter_samples.h"
#include "devtools/gallery/trace_samples.h"

static const GalleryTable ascanEntries{
    {"ascan", [] { return new TraceSample; }, GalleryEntry::WholeScreen},
    {"ascan-colors", [] { return new CAscanColDlg; }},
    {"ascan-displays", [] { return new TraceVariants(TraceVariants::Displays); }},
    {"ascan-floating", [] { return MakeFloatingAScan(); }},
    {"ascan-forming", [] { return new CDLG_AScanLogic; }},
    {"ascan-readouts", [] { return new MeasSample; }},
    {"ascan-recorded", [] { return new RecordedTraceSample; }},
    {"ascan-region", [] { return MakeRegionPicker(); }},
    {"ascan-schemes", [] { return new TraceVariants(TraceVariants::Schemes); }},
    {"ascan-small", [] { return new PainterSample(DisplayFullWave); }},
    {"ascan-small-rf", [] { return new PainterSample(DisplayRF); }},
    {"ascan-small-spectrum", [] { return new PainterSample(DisplaySpectrum); }},
    {"ascan-trace-image", [] { return new TraceImageSample; }},
};
