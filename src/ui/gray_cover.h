#pragma once

class CBaseDialog;
class QWidget;

/// Runs the dialog with DoModal while a dark veil covers the parent's window, and returns what it
/// returned.
int DoModalOverGrayCover(QWidget* parent, CBaseDialog& dialog);
