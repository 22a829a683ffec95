#pragma once

#include "views/scan/scan_overlay.h"

#include <QPoint>
#include <QRect>

class CCTLT_BaseScan;

/// Something that the operator is choosing on a scan, click by click. The view tells it where the
/// pointer is; mouse, finger and keys are all the same to it. Places are columns of the scan (x)
/// and rows of the picture (y).
class ScanPick {
public:
    explicit ScanPick(CCTLT_BaseScan& view) : m_view(view) {}
    virtual ~ScanPick() = default;

    /// The view has taken it; the pick before it has ended.
    virtual void Begin() {}
    /// The places that the pointer can reach now.
    virtual QRect Bounds() const;
    /// At the left and right edge of the picture a long scan moves on.
    virtual bool ScrollsAtEdge() const { return false; }

    virtual void Move(QPoint place) = 0;
    /// Takes the place that Move was told last. True when that was the last click.
    virtual bool Click() = 0;
    /// After the last click, when the view is free for the next pick.
    virtual void Finish() {}
    /// Takes back what was chosen so far.
    virtual void Cancel() = 0;
    /// The operator has gone to another window, or begun another pick.
    virtual void Leave() { Cancel(); }

    virtual void Draw(QPainter&, const ScanGeometry&) const {}

protected:
    CCTLT_BaseScan& m_view;
};

/// The A-scan of the column under the pointer is shown; there is no last click.
class AScanRecoveryPick : public ScanPick {
public:
    using ScanPick::ScanPick;
    void Move(QPoint place) override;
    bool Click() override { return false; }
    void Cancel() override;
    void Leave() override {} // the A-scan stays
};

/// A column whose A-scan the operator wants to see while the settings of the scan are changed.
class MapSettingsPick : public AScanRecoveryPick {
public:
    using AScanRecoveryPick::AScanRecoveryPick;
    bool Click() override;
    void Finish() override;
    void Leave() override { Cancel(); }
};

/// A new segment: its start, its end, and a column inside it for the settings.
class SegmentPick : public ScanPick {
public:
    using ScanPick::ScanPick;
    void Begin() override;
    QRect Bounds() const override { return m_bounds; }
    void Move(QPoint place) override;
    bool Click() override;
    void Finish() override;
    void Cancel() override;
    void Draw(QPainter& painter, const ScanGeometry& geometry) const override;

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
class DefectPick : public ScanPick {
public:
    using ScanPick::ScanPick;
    void Begin() override;
    void Move(QPoint place) override;
    bool Click() override;
    void Finish() override;
    void Cancel() override;
    void Draw(QPainter& painter, const ScanGeometry& geometry) const override;

private:
    bool m_startTaken = false;
    int m_start = 0, m_end = -1; ///< columns
};
