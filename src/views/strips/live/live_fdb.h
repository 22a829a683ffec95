#pragma once

#include "views/strips/fft/frequency_axis.h"
#include "views/strips/live/live_strips.h"

/// The screen that records an FDB scan: the A-scans of one probe, as a map and as spectra.
class CDLG_FDBScan : public CDLG_MultiStrip {
    Q_OBJECT
public:
    explicit CDLG_FDBScan(QWidget* parent = nullptr);

private:
    FrequencyAxis m_axis{Chart()};
};
