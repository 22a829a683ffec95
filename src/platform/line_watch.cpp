#include "platform/line_watch.h"

#include <algorithm>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

void WatchLine(int socket) {
    const auto set = [socket](int level, int option, int value) {
        setsockopt(socket, level, option, &value, sizeof(value));
    };
    set(IPPROTO_TCP, TCP_KEEPIDLE, 1);
    set(IPPROTO_TCP, TCP_KEEPINTVL, 1);
    set(IPPROTO_TCP, TCP_KEEPCNT, 30); // the system's own verdict comes later than ours
    set(SOL_SOCKET, SO_KEEPALIVE, 1);
}

bool IsLineDead(int socket, std::chrono::milliseconds patience) {
    tcp_info info{};
    socklen_t size = sizeof(info);
    if (getsockopt(socket, IPPROTO_TCP, TCP_INFO, &info, &size) != 0)
        return false;
    const int unanswered = std::max(info.tcpi_probes, info.tcpi_retransmits);
    const std::chrono::milliseconds silence(
        std::min(info.tcpi_last_ack_recv, info.tcpi_last_data_recv));
    return unanswered >= 2 && silence >= patience;
}
