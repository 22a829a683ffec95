#pragma once

#include <QWidget>

class CCTLT_CScan;
struct CScanGeometry;

/// The scan of a C-scan control seen from its end: the width downwards as in the plan, the depth
/// from right to left. It follows that control by itself, and is level with its plan when both
/// have the same top. Designed for 200 x 350 pixels.
class CCTL_EndView : public QWidget {
public:
    explicit CCTL_EndView(CCTLT_CScan& plan, QWidget* parent = nullptr);

    QRect ImageRect() const;
    /// Beside this plan.
    static int HeightFor(const CScanGeometry& plan);
    /// On white, to stand beside the plan's snapshot with this geometry. Only with a scan.
    QImage CreateSnapshotBitmap(const CScanGeometry& plan) const;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void Draw(QPainter& painter, const CScanGeometry& g, const QRect& image,
              const QColor& ink) const;

    CCTLT_CScan& m_plan;
    QPixmap m_kept; ///< while the plan is suspended
};
