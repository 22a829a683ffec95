#pragma once

#include "ui/key_target.h"

#include <QComboBox>

/// Up and Down go to the window that has taken the keys, so it walks its list itself. False for
/// any other key.
inline bool StepList(QComboBox& list, InstrumentKey key) {
    if (key != InstrumentKey::Up && key != InstrumentKey::Down)
        return false;
    const int index = list.currentIndex() + (key == InstrumentKey::Up ? -1 : 1);
    if (index >= 0 && index < list.count())
        list.setCurrentIndex(index);
    return true;
}
