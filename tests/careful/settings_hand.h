#pragma once

#include "model/channel/param_id.h"

class CParamControl;
class CPulrecDlg;

// How the operator changes one parameter of a pulser/receiver screen that shows a recording.

/// The control that shows it; its page is opened for that. Null where there is none to work with.
CParamControl* FindControl(CPulrecDlg& screen, Param param);
/// False, and nothing changed, for a value that the screen refuses. Lengths are in its unit.
bool Type(CPulrecDlg& screen, Param param, float value);
