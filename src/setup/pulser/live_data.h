#pragma once

#include "model/ascan.h"
#include "setup/microphone_signal.h"
#include "setup/pulser/measure_panel.h"
#include "setup/pulser/readiness.h"
#include "ui/progress.h"

#include <QElapsedTimer>
#include <QTimer>

#include <functional>
#include <vector>

struct CLinkDataRecord;

// A set-up screen begins with the first, SendWholeChannel and the other, in this order.
void RequestSetUpRate();
/// Streaming as the settings have it for set-ups; a scan has left it on.
void StreamForSetUp();

/// Brings the instrument's records into the channel that is being set up. It shows nothing: every
/// A-scan counts for peak hold and alarms, however few of them a screen has time to draw.
class LiveData {
public:
    explicit LiveData(CPulrec& channel) : m_channel(channel) {}

    /// Sends the channel and asks for its A-scans.
    void Start(unsigned conditions);
    /// False for a record without A-scans of the channel, or with those of earlier settings: where
    /// only such come, the screen must not go on showing the last good one.
    bool Take(const CLinkDataRecord& record);
    /// The peaks of that record alone; without samples when the channel did not take them.
    const CAScan& Envelope() const { return m_envelope; }
    /// An echo that stayed would be taken for what the probe sees now. A frozen one stays, and held
    /// peaks of the settings of now.
    void ForgetAScan();

    /// What the channel holds may be kept. Right after a change some A-scans from before it are
    /// still on their way, and would tell a false depth.
    bool IsSettled();

    /// The alarms of now, and those that came and went since the last call.
    GateAlarms TakeAlarms();
    bool HasProbeSignal() const { return m_microphones.Present; }

private:
    GateAlarms CurrentAlarms() const;
    void WatchSettings();
    float AveragingTime() const;
    bool HasHeardFor(float milliseconds) const;
    bool IsObeyedBy(const CAScan& scan) const;

    static constexpr float Latest = 500; ///< milliseconds until an instrument obeys

    CPulrec& m_channel;
    std::vector<CAScan*> m_batch;
    CAScan m_envelope;
    GateAlarms m_alarms{};
    MicrophoneSignal m_microphones{false};

    std::vector<float> m_settings; ///< with which A-scans are taken
    QElapsedTimer m_sinceRecord;
    float m_heard = 0;      ///< for so many milliseconds A-scans have come since, without pauses
    bool m_settled = false; ///< no A-scan of earlier ones is left
};

/// What freezes, saves or prints A-scans keeps them: it waits until they belong to the settings.
class AScanWait {
public:
    AScanWait();
    /// At once, or after a moment and after what waits already. If the command asks something over
    /// a window, that takes no input until then: the operator may have begun to answer.
    void Then(std::vector<LiveData*> channels, std::function<void()> command,
              QWidget* asksOver = nullptr);

private:
    void GoOn();

    std::vector<LiveData*> m_channels;
    std::function<void()> m_command;
    std::unique_ptr<CProgressDlg> m_display; ///< while a question waits
    QTimer m_next;
};
