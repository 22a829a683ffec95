#pragma once

#include "foundation/text.h"
#include "views/scan/line_scan_pick.h"
#include "views/tofd/screen/readouts.h"
#include "views/tofd/screen/tofd_ctrl.h"

struct TofdSight;

/// A pick on a TOFD picture. Each click fixes one more thing; until then that follows the pointer.
class TofdPick : public LineScanPick {
public:
    explicit TofdPick(CTOFDPPCtrl& view);

    /// What the screen shows beside the picture meanwhile.
    virtual Text Title() const { return Text::NoText; }
    virtual ReadoutRows Readouts() const { return {}; }

    void Move(QPoint place) final;
    bool Click() final;
    void Finish() final;
    void Cancel() override;
    void Draw(QPainter& painter, const LineScanGeometry& geometry) const final;

protected:
    enum class Taken { No, Step, All };
    virtual void Follow(QPoint place) = 0;
    /// What a click is worth. Nothing of the scan changes before Apply.
    virtual Taken Take() = 0;
    virtual void Apply() = 0;
    /// Columns and rows, as far as they are picked.
    virtual void DrawLines(QPainter& painter, const TofdSight& sight) const;

    /// Bounds for a step that picks a row: the picture doesn't move sideways meanwhile.
    QRect RowsDownTo(int last) const;
    /// For one that picks a column.
    QRect ColumnsBetween(int first, int last) const;
    int LastColumn() const { return m_scan.GetAScanCount() - 1; }
    int LastRow() const { return m_scan.ImageRows() - 1; }

    CTOFDPPCtrl& m_ctrl;
    TofdData& m_scan;
    int m_step = 0;
    int m_column = -1; ///< whose A-scan is shown
    std::optional<int> m_row1, m_row2, m_column1, m_column2;

private:
    QPoint m_place;
};

/// A column, and the two tips of a crack in it.
class HeightPick : public TofdPick {
public:
    using TofdPick::TofdPick;
    Text Title() const override { return Text::Height; }
    Text Hint() const override;
    ReadoutRows Readouts() const override;
    QRect Bounds() const override;

private:
    enum Step { Column, FirstRow, SecondRow };
    void Follow(QPoint place) override;
    Taken Take() override;
    void Apply() override;
};

/// The two ends of an indication on the time axis. The pointer trails the arc that a point there
/// would leave, to be laid over the arc of the real end: first the left one, then the right one.
class ArcLengthPick : public TofdPick {
public:
    using TofdPick::TofdPick;
    Text Title() const override { return Text::Length; }
    Text Hint() const override {
        return m_step == LeftEnd ? Text::PickLeftArc : Text::PickRightArc;
    }
    ReadoutRows Readouts() const override;
    QRect Bounds() const override;
    QCursor Pointer() const override;

private:
    enum Step { LeftEnd, RightEnd };
    void Follow(QPoint place) override;
    Taken Take() override;
    void Apply() override;
    void DrawLines(QPainter& painter, const TofdSight& sight) const override;
};

/// A length at one depth: a row, and two columns.
class RowLengthPick : public TofdPick {
public:
    using TofdPick::TofdPick;
    Text Title() const override { return Text::Length; }
    Text Hint() const override;
    ReadoutRows Readouts() const override;
    QRect Bounds() const override;

private:
    enum Step { Row, LeftEnd, RightEnd };
    void Follow(QPoint place) override;
    Taken Take() override;
    void Apply() override;
};

/// The window around the lateral wave, and the column by which the others are to go. A
/// straightening is off meanwhile, and comes back when the pick leads to nothing.
class WindowPick : public TofdPick {
public:
    using Tool = CTOFDPPCtrl::WaveTool;
    WindowPick(CTOFDPPCtrl& view, Tool tool);
    Text Hint() const override;
    QRect Bounds() const override;
    void Cancel() override;

private:
    enum Step { Reference, FirstRow, SecondRow, LeftEnd, RightEnd };
    void Follow(QPoint place) override;
    Taken Take() override;
    void Apply() override;

    void BringBack();

    const Tool m_tool;
    const bool m_wasStraightened;
};

/// A column, and the lateral wave in it: from that follows the probe delay.
class ZeroLinePick : public TofdPick {
public:
    using TofdPick::TofdPick;
    Text Hint() const override;
    QRect Bounds() const override;

private:
    enum Step { Column, Row };
    void Follow(QPoint place) override;
    Taken Take() override { return m_step == Row ? Taken::All : Taken::Step; }
    void Apply() override;
};

/// The row at which a point at `apex` is seen from `distance` columns away.
double DiffractionRow(const TofdData& scan, int apexRow, int distance);
