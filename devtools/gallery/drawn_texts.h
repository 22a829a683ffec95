#pragma once

#include <QRectF>
#include <QStringList>

#include <vector>

class QWidget;

/// A piece of text as a widget paints it, whether by a style or by its own code.
struct DrawnText {
    QString Text;
    QRectF Ink;   ///< in the window
    QRectF Shown; ///< what clipping leaves of the ink
    const QWidget* Widget;
};

/// Paints the window's visible widgets and notes their texts. What scrolls is left out.
std::vector<DrawnText> DrawnTextsOf(QWidget& window);

/// One line for each text that is cut off or runs into another, for each control that lies on
/// another or outside the window, and for each button that a screen reader has no name for.
QStringList FaultsOfLook(QWidget& window);
