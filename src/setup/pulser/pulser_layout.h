#pragma once

#include <QRect>

/// The areas of the pulser/receiver screen, in its client area. Each part places its controls in
/// its own. In a larger window they all grow (ui/zoom.h).
namespace PulserLayout {

inline constexpr QSize Window(800, 600);
inline constexpr int Left = 5, Width = 778;

inline constexpr QRect AScan(Left, 10, 400, 210);
inline constexpr QRect Markings(405, 10, 50, 210);
inline constexpr int SlotHeight = 40;
inline constexpr QRect Slots(455, 10, 328, 5 * SlotHeight);
inline constexpr QRect PageMenu(Left, 220, Width, 32);
/// The second A-scan, or the module's name.
inline constexpr QRect Reference(Left, 257, 400, 164);
/// The readout and the lamps, and below them the side tools when there are any.
inline constexpr QRect Side(410, 257, 373, 164);
inline constexpr QRect OffsetRow(410, 368, 373, 53);
inline constexpr QRect ApiTools(410, 341, 373, 80);
inline constexpr QRect MotorHeight(410, 341, 373, 30);
inline constexpr QRect MotorRow(410, 376, 373, 45);
inline constexpr QRect ToolRow(Left, 426, Width, 45);
inline constexpr QRect BottomRow(Left, 484, Width, 80);
/// In place of everything below the page menu.
inline constexpr QRect DgsPanel(Left, 257, Width, 307);
inline constexpr QRect DgsRow(Left, 509, Width, 55);

/// One of `count` places of equal width, `gap` apart.
constexpr QRect Cell(const QRect& row, int index, int count, int gap = 5) {
    const int left = (row.width() + gap) * index / count;
    const int right = (row.width() + gap) * (index + 1) / count - gap;
    return {row.x() + left, row.y(), right - left, row.height()};
}

/// The button of an offset curve, or with 3 of the DAC lock, in the place of the fifth parameter.
constexpr QRect CurveButton(int index) {
    return Cell({460, 175, 323, 35}, index, 4, 6);
}

} // namespace PulserLayout
