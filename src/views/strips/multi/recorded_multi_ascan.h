#pragma once

#include "views/strips/screen/recorded_strips.h"

/// The screen of a recorded multi-A-scan: a strip for each view, whose window on the wide A-scans
/// can still be moved.
class CDLG_MultiAScanPP : public CDLG_MultiStripPP {
    Q_OBJECT
public:
    explicit CDLG_MultiAScanPP(QWidget* parent = nullptr);

protected:
    /// Its code says where back is.
    void Leave() override { LeaveScreen(this, StageResult::Back); }
};
