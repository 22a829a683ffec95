#pragma once

#include "foundation/messages.h"

#include <QColor>

/// The places in an A-scan colour scheme. Templates keep theirs in files.
enum AScanColorIndex {
    AScanCurve = 0, ///< 3 colours: curves 1 to 3
    AScanBackground = 3,
    AScanGrid = 4,
    AScanTrace = 5,
    AScanTemplate = 6, ///< 6 colours; the index that a template's curve names is this one
    AScanGate = 12,    ///< 3 colours: gates A, B and the interface echo's
    AScanSegment = 15, ///< 6 colours: the scan views' segments by nesting level
    AScanColorCount = 21
};

constexpr int AScanSchemeCount = 4;
constexpr int AScanPrintScheme = 3; ///< the one with a white background

/// The scheme that the operator chose.
int CurrentAScanScheme();
/// A colour of a scheme; those that do not exist are black.
QColor AScanColor(int scheme, int index);

/// `target` gets MessageId::ColorSchemeChanged after each choice, for as long as it lives.
void RegisterColorSchemeWindow(const TargetRef& target);
/// Tells them that the operator's choice has changed.
void BroadcastColorScheme();
