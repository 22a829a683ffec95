#pragma once

#include <any>
#include <cstdint>
#include <memory>

/// The numbered messages that objects send one another when they must not know each other's
/// class. One line each; the comment says what `code` is.
enum class MessageId : uint32_t {
    RedrawControl = 0x8000,
    InstrumentKey = 0x8101,      ///< code: InstrumentKey
    ParamValue = 0x8102,         ///< code: parameter index; 100 for the freeze state
    ParamStep = 0x8103,          ///< code: parameter index
    ParamState = 0x8104,         ///< code: parameter index; enabled, or a limit reached or left
    AScanData = 0x8106,          ///< data: const CLinkDataRecord*, valid only during the call
    InstrumentReady = 0x8107,    ///< code: 0 or the instrument's byte
    CalibrationRefused = 0x8108, ///< code: the instrument's byte
    EncoderList = 0x810D,
    InstrumentWarning = 0x810F, ///< code: the instrument's byte
    PRFReleased = 0x8119,       ///< the pulse rate may be set again
    IeAvailable = 0x8132,
    NumericPadRequested = 0x8139,
    TemplateMode = 0x813F, ///< code: on or off
    ColorSchemeChanged = 0x8142,
    MessageBoxAnswer = 0x8143, ///< code: button
    F10Key = 0x814B,           ///< code: InstrumentKey, pressed while F10 is held
    DacRequest = 0x815F,       ///< code: DacRequest
    KeyRepeat = 0x8176,        ///< code: InstrumentKey that is held down
    RateAcknowledged = 0x8179,
    ConnectedResults = 0x817D, ///< code: count in the low four bits
    MotorController = 0x8180,  ///< code: 0 when it is gone
    MotorStep = 0x8182,        ///< code: index of the step
    MotorScanDone = 0x8183,
    EncodersZeroed = 0x8189,
    MotorZPosition = 0x8193, ///< data: double
    MotorPositionsRead = 0x8194,
    DefaultEncoders = 0x819C,
    ArrowReleased = 0x819E, ///< code: InstrumentKey
    /// Code: the state of the pulser's alarm, 0 for none. Answer: whether the pulser was made safe.
    Alarm = 0x2004,
    IeFlagsTaken = 0x8201,
    RangeReapplied = 0x8202,
    LeftByMode = 0x8203,          ///< data: std::vector<Param>; see CPulrec::TellWhatModesLeft
    LimitedByInstrument = 0x8204, ///< data: std::vector<Param>; others were set
};

struct Message {
    MessageId id;
    int code = 0;
    std::any data = {}; ///< a typed object or a pointer to one, never an address in an integer

    template <class T>
    const T* Data() const {
        return std::any_cast<T>(&data);
    }
};

/// Receives messages. References to it stay harmless when it is gone.
class MessageTarget {
public:
    MessageTarget() : m_self(std::make_shared<MessageTarget*>(this)) {}
    virtual ~MessageTarget() { *m_self = nullptr; }
    MessageTarget(const MessageTarget&) = delete;
    MessageTarget& operator=(const MessageTarget&) = delete;

    virtual intptr_t OnMessage(const Message& message) = 0;

private:
    friend class TargetRef;
    std::shared_ptr<MessageTarget*> m_self;
};

/// A way to a target that may no longer exist; used on the GUI thread, where all targets live.
class TargetRef {
public:
    TargetRef() = default;
    TargetRef(MessageTarget* target) { // NOLINT: a target is its own reference
        if (target)
            m_target = target->m_self;
    }
    MessageTarget* Get() const { return m_target ? *m_target : nullptr; }
    explicit operator bool() const { return Get() != nullptr; }
    bool operator==(const TargetRef& other) const { return Get() == other.Get(); }

private:
    std::shared_ptr<MessageTarget*> m_target;
};

/// Calls the target and returns its answer; 0 when it is gone.
intptr_t Send(const TargetRef& target, const Message& message);
/// Delivers the message on the next turn of the event loop; from any thread.
void Post(const TargetRef& target, Message message);
