#pragma once

#include "ui/picker.h"
#include "views/scan/scan_overlay.h"

class CCTLT_BaseScan;

/// A pick on a scan along one line. Places are columns of the scan (x) and rows of the picture (y).
class LineScanPick : public PointerPick {
public:
    explicit LineScanPick(CCTLT_BaseScan& view) : m_view(view) {}

    /// All columns, and the rows that are in sight.
    QRect Bounds() const override;
    virtual void Draw(QPainter&, const LineScanGeometry&) const {}

protected:
    CCTLT_BaseScan& m_view;
};

/// The A-scan of the column under the pointer is shown; a click keeps it.
class AScanRecoveryPick : public LineScanPick {
public:
    using LineScanPick::LineScanPick;
    Text Hint() const override;
    void Move(QPoint place) override;
    bool Click() override { return true; }
    void Cancel() override;
    void Leave() override {} // the A-scan stays
    bool OutlastsOtherWindows() const override { return false; }
};

/// A column whose A-scan the operator wants to see while the settings of the scan are changed.
class MapSettingsPick : public AScanRecoveryPick {
public:
    using AScanRecoveryPick::AScanRecoveryPick;
    Text Hint() const override;
    bool Click() override;
    void Finish() override;
    void Leave() override { Cancel(); }
};

/// A new segment: its start, its end, and a column inside it for the settings.
class SegmentPick : public LineScanPick {
public:
    using LineScanPick::LineScanPick;
    void Begin() override;
    Text Hint() const override;
    QRect Bounds() const override { return m_bounds; }
    void Move(QPoint place) override;
    bool Click() override;
    void Finish() override;
    void Cancel() override;
    void Draw(QPainter& painter, const LineScanGeometry& geometry) const override;

private:
    enum Step { Start, End, Column };
    bool TakeStart();
    bool TakeEnd();
    void Confine(float from, float to);

    Step m_step = Start;
    QRect m_bounds;
    int m_place = 0;
};

/// A defect that detection didn't find: its two ends, from left to right.
class DefectPick : public LineScanPick {
public:
    using LineScanPick::LineScanPick;
    void Begin() override;
    Text Hint() const override;
    void Move(QPoint place) override;
    bool Click() override;
    void Finish() override;
    void Cancel() override;
    void Draw(QPainter& painter, const LineScanGeometry& geometry) const override;

private:
    bool m_startTaken = false;
    int m_start = 0, m_end = -1; ///< columns
};
