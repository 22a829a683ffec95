#pragma once

#include <QString>

/// Captions of file dialogs and message boxes.
inline QString MakeProductCaption(const QString& text) {
    return QLatin1String("KAVORN Pelvista ") + text;
}
