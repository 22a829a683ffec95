#pragma once

#include "views/cscan/control/cscan_ctrl.h"

/// The steps in which picks move over a C-scan: its pixels, or its cells and slices where those are
/// finer. They count as the screen runs, to the right and down, over the whole plan.
struct CScanPickSteps {
    explicit CScanPickSteps(const CScanGeometry& geometry);

    /// Where a step begins; with `inside` 0.5 its middle.
    CScanPlace PlaceOf(QPoint step, double inside = 0) const;
    double DepthOf(QPoint step, double inside = 0) const;
    QPoint StepAt(CScanPlace place) const;
    QPoint StepAtDepth(double depth) const;

    CScanAxis Length, Width, Depth;
    double DepthStart;
    bool Flipped;
};

/// A pick on a C-scan control. It writes into the scan's View, and the control tells the screen.
class CScanPick : public PointerPick {
public:
    /// Null for a mode that the scan has nothing for.
    static std::unique_ptr<CScanPick> Make(CScanMouseMode mode, CCTLT_CScan& control);
    explicit CScanPick(CCTLT_CScan& control) : m_control(control), m_data(*control.m_data) {}

    /// In the middle of what is in sight, unless the pick knows better.
    virtual QPoint FirstStep() const;
    /// What is not in the View.
    virtual void Draw(QPainter& /*painter*/, const CScanGeometry& /*geometry*/) const {}

    QRect Bounds() const override;
    bool ScrollsAtEdge() const override { return !m_control.PicksDepth(); }
    void Move(QPoint step) final;
    bool Click() final;
    void Finish() final;
    void Cancel() final;

protected:
    virtual void MoveTo(QPoint step) = 0;
    /// True when that was the last click.
    virtual bool Take() { return true; }
    virtual void TakeBack() {}
    /// When the pick has ended with its last click.
    virtual void Tell() {}

    CScanPickSteps Steps() const { return CScanPickSteps(m_control.Geometry()); }
    CScanView& View() const { return m_data.View; }
    /// Shows its A-scan, unless a mark holds that.
    void PointAt(CScanPlace place);
    bool IsInSight(CScanPlace place) const;

    CCTLT_CScan& m_control;
    CScanData& m_data;
};
