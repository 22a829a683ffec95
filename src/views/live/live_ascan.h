#pragma once

#include "ascan/ctl_ascan_z8m1.h"

#include <QTimer>

struct CChannelAScans;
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
    /// Makes the envelope of the item's A-scans the channel's current one. Gives the A-scans as a
    /// scan keeps them, without the part of the interface echo; they last as long as the record.
    /// None when they were taken with other settings.
    std::span<CAScan* const> ProcessIncomingData(const CChannelAScans& item);
    /// For an instrument that sends nothing: an echo that stayed would be taken for what the probe
    /// sees now.
    void ForgetAScan();

signals:
    /// The channel's current A-scan is on the screen: the time for readouts.
    void Shown();

private:
    void FollowInterfaceEcho(const CChannelAScans& item);
    void ShowCurrent();

    std::vector<CAScan*> m_batch;
    CAScan m_envelope;
    QTimer m_nextPicture;
};
