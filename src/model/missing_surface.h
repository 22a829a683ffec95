#pragma once

#include "model/traces.h"

#include <functional>
#include <vector>

class CPulrec;

/// Which of `count` recorded traces have no surface, so that nothing in them has a depth. Files do
/// not mark them. But with the interface gate on, a trace begins with the echo of its surface, or
/// with noise when none was seen. `recorded`: with the settings of the recording.
std::vector<bool> FindMissingSurfaces(const CPulrec& recorded, size_t count,
                                      const std::function<TraceRecord(size_t)>& trace);
