#pragma once

class CBaseDialog;

/// For Esc and the cross of a dialog, which are hit by accident, too: cancels it, but asks first
/// whether to apply what the operator has changed in it.
void CancelOrAsk(CBaseDialog& dialog, bool changed);
