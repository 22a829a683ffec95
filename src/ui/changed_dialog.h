#pragma once

#include "ui/base_dialog.h"

/// For Esc and the cross of a dialog, which are hit by accident, too: cancels it, but asks first
/// whether to apply what the operator has changed in it, which is what the `apply` button does.
/// Every dialog in which several values are typed, or something is worked out, does so; one that
/// has a single value or a few choices, or asks for what a command needs, is just cancelled.
void CancelOrAsk(CBaseDialog& dialog, bool changed, int apply = IDOK);
