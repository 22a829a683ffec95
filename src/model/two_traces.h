#pragma once

#include "model/traces.h"

/// Whether the A-scan hangs on the TraceLogic. All make the same one of two equal traces, as newer
/// hardware sends them while the logic is Off.
bool HasTwoTraces(const TraceRecord& traces);
