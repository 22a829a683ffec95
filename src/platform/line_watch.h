#pragma once

#include <chrono>

// A pulled cable closes no connection: packets just go unanswered, for a quarter of an hour.

/// Has the system ask the peer of a connected TCP socket for a sign of life in each quiet second.
void WatchLine(int socket);

/// Whether the peer's system was asked again and again, and has said nothing for so long. A peer
/// that is only too busy to read is never taken for dead, as it would be with TCP_USER_TIMEOUT.
bool IsLineDead(int socket, std::chrono::milliseconds patience);
