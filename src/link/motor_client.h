#pragma once

#include "foundation/current.h"
#include "signal/motor_path.h"

#include <QObject>
#include <QTimer>

#include <chrono>
#include <memory>
#include <optional>

class CMailslotClient;
class CMailslotServer;
class CompanionProcess;
enum class Text : int;

/// What is sent as a code alone. Where the meaning is the client's own business the name is the
/// number.
enum class MotorCode : int16_t {
    Go = 1, ///< run the point list
    Pause = 2,
    Stop = 3,  ///< also when the instrument has said that a move has ended
    Code7 = 7, ///< a page has opened, or a file dialog has ended
    Resume = 10,
    Code13 = 13,    ///< the motor was seen on its point, and the scan records
    Confirmed = 19, ///< the operator's Yes to its question
};

/// What the client says of a scan.
enum class MotorReport : int16_t { Paused = 8, Report9 = 9, Stopped = 11, Ready = 12 };

/// The words for why the motor gets no such order; nothing when all is well.
using MotorRefusal = std::optional<Text>;

/// The check that every point list has to pass: it has points, and the scanner reaches them.
[[nodiscard]] MotorRefusal CheckMotorPath(std::span<const MOTOR_POINT> points);

/// The motor-control client: the separate program that drives a motorised scanner. This object owns
/// its process and the two mailslots. The application has one, on the GUI thread; screens come and
/// go, the client stays until the program ends.
class CMotorClient : public QObject {
    Q_OBJECT
public:
    struct Options {
        QString Program = {}; ///< a relative path begins beside this program
        std::chrono::milliseconds Patience{35'000};
        std::chrono::milliseconds PatienceToStop{2'000}; ///< see AwaitLastStop
    };
    explicit CMotorClient(Options options);
    ~CMotorClient() override;

    /// Starts it for the connected instrument, unless it is connected or awaited for that one.
    /// Ready, Silent, NotStarted or Ended follows, from the event loop.
    void Start();
    bool IsWaiting() const { return m_patience.isActive(); }
    /// It has said that it is ready, and has not ended since.
    bool IsConnected() const { return m_connected; }

    /// Speeds in mm/s. The motor waits for Go.
    [[nodiscard]] MotorRefusal SendMotorPointList(std::span<const MOTOR_POINT> points,
                                                  int32_t speedX, int32_t speedY);
    /// Runs along the points at once, at the speed for positioning.
    [[nodiscard]] MotorRefusal Move(std::span<const MOTOR_POINT> points);
    /// From Move until the client was told to stop, which also ends a move that has arrived.
    bool IsMoving() const { return m_moving; }
    /// Whoever has called Move does this before he goes: the next screen has no way to.
    void EndMove();
    [[nodiscard]] MotorRefusal SendMotorZPosition(double z);
    /// False when it did not go out, as without a client.
    bool SendMotorCode(MotorCode code);
    /// On while no scan records with two encoders; what for is the client's own business.
    void SendMotorIpcFlag(bool on);
    /// The operator has finished setting the channel up.
    void NotifyMotionAgentOnApply();
    /// Until the client has answered the last stop, as it ends together with this program.
    void AwaitLastStop();

signals:
    /// IsWaiting or IsConnected may have another answer now.
    void StateChanged();
    void Ready();
    /// The patience is over. It may still become ready.
    void Silent();
    void NotStarted(const QString& program, const QString& why);
    void Ended();

    /// The number of a MotorReport.
    void Reported(int type);
    void FrontWanted();
    /// An instrument key, by its number, was pressed in the client's window.
    void KeyPressed(int key);
    /// It waits for MotorCode::Confirmed; No is not answered.
    void Asked();

private:
    /// The reason, where it cannot be done.
    std::optional<QString> Launch(const QString& program);
    void OnIpcMessage(const QByteArray& message);
    void OnInstrumentLost();
    void OnFinished(int exitCode, bool crashed);
    bool Write(const QByteArray& message);
    void Stop();

    const Options m_options;
    QString m_address;    ///< of the instrument that it was started for; empty once that is lost
    QString m_clientName; ///< of the mailslot that it reads
    std::unique_ptr<CMailslotServer> m_server;
    std::unique_ptr<CMailslotClient> m_client; ///< once it has announced itself
    std::unique_ptr<CompanionProcess> m_process;
    QTimer m_patience;
    bool m_connected = false;
    bool m_moving = false;
    bool m_stopUnanswered = false;
    Provide<CMotorClient> m_provide{*this};
};

/// The one that the application provides; one without a program where none was provided.
CMotorClient& MotorClient();
