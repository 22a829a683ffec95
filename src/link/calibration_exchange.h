#pragma once

#include "link/active_screen.h"
#include "link/calibration_kinds.h"

#include <QTimer>

#include <functional>
#include <optional>

enum class CalibrationAnswer {
    Ready,
    Refused,
    Warning,
    NoLink,
    LinkLost, ///< the application tells the operator about this one
};

/// Sends a calibration and waits for what the instrument says to it, however long that takes;
/// meanwhile it is the active screen, and works with channel 1 alone. The answer comes once, from
/// the event loop and never inside the link's handler, so whoever gets it may open a dialog, start
/// anew or delete this object.
class CalibrationExchange : private MessageTarget {
public:
    struct Options {
        /// The instrument may name any file, or none. Else one that it names may be that of a
        /// calibration that was cancelled.
        bool ReadyForAny = false;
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
    QTimer m_timer; ///< runs out at once with an answer
    QMetaObject::Connection m_loss;
};
