#pragma once

#include "model/channel/pulrec_state.h"
#include "platform/serial_lines.h"

#include <QTimer>

#include <optional>

class CPulrec;

/// The GPS receiver on a serial port: finds it, and keeps the best recent fix. The application has
/// one, on the GUI thread; it reads while a screen wants it. A missing receiver is no trouble.
class CGPSReceiver : public QObject {
    Q_OBJECT
public:
    enum class State { NoPort = 0, Fix = 1, NoFix = 2 };
    struct Options {
        QString Port = {}; ///< empty: the one adapter of the usual kind
        std::chrono::milliseconds Search{1000};
        std::chrono::milliseconds Silence{7500};    ///< after which there is no fix
        std::chrono::milliseconds Keeping{240'000}; ///< of the last fix
    };
    explicit CGPSReceiver(const Options& options);

    /// It reads until each start has had its stop.
    void StartReader();
    void StopReader();

    State GetState() const { return m_state; }
    const std::optional<GpsPosition>& Position() const { return m_position; }
    /// A fix of the last seconds says that it still is there.
    bool IsPositionPresent() const { return m_position && m_silence.remainingTime() > 0; }

signals:
    void StateChanged();
    void PositionChanged();

private:
    void Search();
    void OnLine(const QByteArray& line);
    void SetState(State state);

    const Options m_options;
    int m_users = 0;
    State m_state = State::NoPort;
    std::optional<GpsPosition> m_position;
    QTimer m_search, m_silence, m_keeping;
    SerialLines m_port{[this](const QByteArray& line) { OnLine(line); }};
};

/// The one that the application provides, or null.
CGPSReceiver* GpsReceiver();

/// The operator's choice whether positions go into files.
bool SavesGpsPosition();
void SetSavesGpsPosition(bool on);

/// Where the receiver is now, if it has a signal.
std::optional<GpsPosition> PresentGpsPosition();

/// For a live channel that goes into a file: it gets this position, if the operator wants them
/// there, or loses the one that it had. A recorded channel keeps its own.
void PutGpsPosition(CPulrec& channel, const std::optional<GpsPosition>& position);
