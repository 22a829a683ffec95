#pragma once

#include "views/strips/fft/frequency_axis.h"
#include "views/strips/screen/recorded_strips.h"

/// The screen of a recorded FDB scan: the A-scans of one probe, as a map and as spectra.
class CDLG_FDBScanPP : public CDLG_MultiStripPP {
    Q_OBJECT
public:
    explicit CDLG_FDBScanPP(QWidget* parent = nullptr);

private:
    FrequencyAxis m_axis{Chart()};
};
