#pragma once

#include "link/active_screen.h"
#include "link/calibration_kinds.h"

#include <QTimer>

#include <chrono>
#include <functional>
#include <optional>

enum class CalibrationAnswer {
    Ready,
    ReadyForOther, ///< the instrument named another file, or none
    Refused,
    Warning,
    Silence,
    NoLink,
    LinkLost, ///< the application tells the operator about this one
};

/// For those to whom the file that the instrument names does not matter.
inline bool IsReady(CalibrationAnswer answer) {
    return answer == CalibrationAnswer::Ready || answer == CalibrationAnswer::ReadyForOther;
}

/// Sends a calibration and waits for what the instrument says to it; meanwhile it is the active
/// screen. The answer comes once, from the event loop and never inside the link's handler, so
/// whoever gets it may open a dialog, start anew or delete this object.
class CalibrationExchange : private MessageTarget {
public:
    struct Options {
        std::chrono::milliseconds Patience{5000}; ///< 0 waits for ever
        bool IgnoreWarnings = false;
    };
    using Done = std::function<void(CalibrationAnswer)>;

    CalibrationExchange();
    ~CalibrationExchange() override { Cancel(); }

    /// An exchange that is under way is cancelled.
    void Start(CalibrationKind kind, CalibrationFile file, Done done, const Options& options);
    void Start(CalibrationKind kind, CalibrationFile file, Done done) {
        Start(kind, file, std::move(done), Options());
    }
    /// No answer will come, and a calibration whose file is still on its way stays here.
    void Cancel();

private:
    intptr_t OnMessage(const Message& message) override;
    void Settle(CalibrationAnswer answer);
    void Tell();

    CalibrationFile m_file = {};
    Options m_options;
    Done m_done;
    std::optional<CalibrationAnswer> m_answer; ///< the first one holds
    std::optional<ActiveScreenScope> m_listening;
    QTimer m_timer; ///< runs out of patience, or at once with an answer
    QMetaObject::Connection m_loss;
};
