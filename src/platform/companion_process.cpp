#include "platform/companion_process.h"

#include <csignal>
#include <sys/prctl.h>

CompanionProcess::CompanionProcess() {
    setProcessChannelMode(ForwardedChannels);
    setStandardInputFile(nullDevice());
    setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
}

CompanionProcess::~CompanionProcess() {
    disconnect();
    if (state() == NotRunning)
        return;
    terminate();
    if (waitForFinished(1000))
        return;
    kill();
    waitForFinished();
}
