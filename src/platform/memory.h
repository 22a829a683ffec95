#pragma once

#include <cstddef>
#include <optional>

/// What programs could still take without swapping. Nothing when the system does not tell.
std::optional<double> AvailableMegabytes();

/// For a large array that is about to be written all over: the system hands it out faster.
void AskForLargePages(void* array, size_t bytes);
