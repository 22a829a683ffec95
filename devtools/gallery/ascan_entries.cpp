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
    {"ascan-small", [] { return new PainterSample(DisplayMode::FullWave); }},
    {"ascan-small-rf", [] { return new PainterSample(DisplayMode::RF); }},
    {"ascan-small-spectrum", [] { return new PainterSample(DisplayMode::Spectrum); }},
    {"ascan-trace-image", [] { return new TraceImageSample; }},
};
