#pragma once

class CBaseDialog;
class QWidget;

/// Lays a dark veil over the window, which owns it. Deleting it lifts it.
QWidget* CoverWithGray(QWidget* window);

/// Runs the dialog with DoModal while a dark veil covers the parent's window, and returns what it
/// returned.
int DoModalOverGrayCover(QWidget* parent, CBaseDialog& dialog);
