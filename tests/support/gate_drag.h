#pragma once

#include "ascan/ctl_ascan.h"
#include "support/wait_until.h"

#include <QTest>

/// Drags gate A by this part of the range. Gives how far it went; nothing where it isn't in sight.
inline std::optional<float> DragGateA(CCTL_AScan& view, float way) {
    if (!WaitUntil([&] { return !view.Drawing.Trace.empty(); })) // until then it can't be held
        return {};
    const ASCAN_GATE& gate = view.Drawing.Gates[AScanDrawing::GateA];
    const QRect plot = view.ClientRect();
    const float middle = gate.Start + gate.Width / 2;
    if (!gate.Visible || gate.Start < 0 || gate.Start + gate.Width + way > 1)
        return {};
    const auto at = [&](float along) {
        return plot.topLeft() + QPoint(int(along * float(plot.width())),
                                       int((1 - gate.Level) * float(plot.height())));
    };
    const QPoint from = at(middle), to = at(middle + way);
    QTest::mouseMove(&view, from);
    QTest::mousePress(&view, Qt::LeftButton, {}, from);
    QTest::mouseMove(&view, to);
    QTest::mouseRelease(&view, Qt::LeftButton, {}, to);
    return float(to.x() - from.x()) / float(plot.width());
}
