#include "platform/end_conversation.h"

#include <QDeadlineTimer>

#include <array>
#include <poll.h>
#include <sys/socket.h>

void EndConversation(int socket) {
    constexpr int longest = 200, silence = 20; // milliseconds
    if (shutdown(socket, SHUT_WR) != 0)
        return;
    std::array<char, 64 << 10> dropped;
    pollfd peer{socket, POLLIN, 0};
    const QDeadlineTimer deadline(longest);
    while (!deadline.hasExpired() && poll(&peer, 1, silence) > 0 &&
           recv(socket, dropped.data(), dropped.size(), MSG_DONTWAIT) > 0) {
    }
}
