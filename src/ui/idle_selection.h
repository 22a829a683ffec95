#pragma once

#include <QStyleOptionViewItem>
#include <QWidget>

/// Of two lists side by side one has the keys. In the other, the selection is pale.
inline void PaleWithoutFocus(const QWidget& list, QStyleOptionViewItem& option) {
    if (list.hasFocus())
        return;
    const QColor full = option.palette.color(QPalette::Highlight),
                 base = option.palette.color(QPalette::Base);
    const auto mixed = [&](int (QColor::*part)() const) {
        return ((full.*part)() + 3 * (base.*part)()) / 4;
    };
    option.palette.setColor(QPalette::Highlight,
                            {mixed(&QColor::red), mixed(&QColor::green), mixed(&QColor::blue)});
    option.palette.setColor(QPalette::HighlightedText, option.palette.color(QPalette::Text));
}
