#pragma once

#include "ascan/ctl_ascan_z8m1.h"
#include "views/live/channel_feed.h"

#include <QTimer>

struct CLinkDataRecord;

/// What the first active channel sent in this record; null when it has no A-scans there.
const CChannelAScans* ActiveChannelItem(const CLinkDataRecord& record);

/// The A-scan of a live screen. Every record goes into the channel; the picture follows at its own
/// rate, and the last one is always drawn.
class LiveAScan : public CCTL_AScanZ8M1 {
    Q_OBJECT
public:
    explicit LiveAScan(QWidget* parent = nullptr);

    void SetChannel(CPulrec& channel);
    /// These two as ChannelFeed has them, with a picture.
    std::span<CAScan* const> ProcessIncomingData(const CChannelAScans& item);
    void ForgetAScan();

signals:
    /// The channel's current A-scan is on the screen: the time for readouts.
    void Shown();

private:
    void ShowCurrent();

    std::optional<ChannelFeed> m_feed;
    QTimer m_nextPicture;
};
