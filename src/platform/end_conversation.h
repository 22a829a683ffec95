#pragma once

/// Prepares a connected TCP socket for closing. A system that closes over bytes that nobody read
/// breaks the connection off, and the peer loses what was sent last. So the peer hears that nothing
/// more comes, and what it still sends is dropped until it closes too or falls silent; that takes
/// a fifth of a second at most.
void EndConversation(int socket);
