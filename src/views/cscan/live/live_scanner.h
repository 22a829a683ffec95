#pragma once

#include "foundation/messages.h"
#include "views/live/rate_measurement.h"

#include <span>

class CAScan;
struct CLinkDataRecord;

/// What the screen lets the operator do, as its scanner sees it.
struct ScannerState {
    bool Files = true, Back = true, Clear = true;
    /// The Clear button stops the scanner.
    bool Stop = false;
    /// The picture shows where the probe is.
    bool Recording = false;
    /// From 0 to 1 while the operator has to wait; the window takes no input then.
    std::optional<double> Waiting = {};
    bool operator==(const ScannerState&) const = default;
};

/// How the probe of a live C-scan is moved and found: by hand, or by the motor. It decides which
/// A-scans are recorded, and where. Its screen owns it, and asks for State after each of these
/// calls; what it hears from elsewhere it follows with CDLGT_CScan::FollowState.
class LiveScanner {
public:
    virtual ~LiveScanner() = default;

    virtual ScannerState State() const = 0;
    /// For the controls that only its kind has; after the screen has set the others.
    virtual void ShowControls() {}
    /// What the operator has to know of the scanner while he looks at the picture.
    virtual QString Notice() const { return {}; }

    /// Once, when the screen has its controls and an empty scan.
    virtual void OnOpened() = 0;
    /// The screen gives way to a recorded scan and hears nothing, until it is shown again.
    virtual void OnHidden() {}
    virtual void OnShownAgain() {}
    /// The operator will be asked whether to save, and may stay. Nothing moves meanwhile, and a
    /// scan can go on afterwards. False takes the question back, for a warning.
    virtual bool OnQuestion() { return true; }
    /// The operator goes back, and OnClosed follows. False keeps the screen this once, for a
    /// warning that would go with it.
    virtual bool OnBack() { return true; }
    /// Once, however the screen ends, while it is still whole.
    virtual void OnClosed() = 0;

    /// `scans` are those of the active channel, at least one; they are on the screen already.
    virtual void OnRecord(const CLinkDataRecord& record, std::span<CAScan* const> scans) = 0;
    /// What the instrument and the screen's boxes say besides. False for what is not its business.
    virtual bool OnMessage(const Message&) { return false; }
    /// Ten times a second.
    virtual void OnTick() {}
    /// No more records come. True when the scanner has told the operator what follows; else he is
    /// told that there are none.
    virtual bool OnSilence() { return false; }
    /// Nor will there be any more on this screen. The operator is told.
    virtual void OnConnectionLost() {}
    /// The pulser has fallen back to safe values. The operator is told.
    virtual void OnAlarm() {}
    /// The scan takes no more records before it is cleared. The operator is told.
    virtual void OnMemoryFull() {}

    /// Comes before the screen's own handling; true when that is to be left out.
    virtual bool OnCommand(int /*id*/) { return false; }
    /// The screen has carried this command out.
    virtual void AfterCommand(int /*id*/) {}
};
