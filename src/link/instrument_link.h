#pragma once

#include "link/calibration_kinds.h"
#include "link/data_record.h"
#include "link/payload.h"
#include "link/tcp_socket.h"
#include "model/instrument.h"

#include <atomic>
#include <mutex>

class CPulrec;
class CPulrecParam;

/// Codes of the messages to the instrument. Where the meaning is the instrument's own business
/// the name is the number.
enum class Command : int32_t {
    KeepAlive = 2456,
    ParamValue = 4096,
    Calibration = 4097,
    RequestCalibration = 4098,
    DacTable = 4099,
    NextPacket = 4101,
    DataStreaming = 4102,
    ZeroCalibration = 4103,
    RequestEncoderList = 4104,
    PRFLock = 4113,
    GainZoneB = 4114,
    Command4115 = 4115,
    MultiAScanMode = 4116,
    AScanLogic = 4117,
    Command4118 = 4118,
    TofAccuracy = 4120,
    GainZoneA = 4121,
    FullChannel = 4122,
    Encoder = 4123,
    TrackingMode = 4124,
    FiringMode = 4127,
    DataRate = 4129,
    DataRateEx = 4130,
    Command4132 = 4132,
    Command4133 = 4133,
    Command4134 = 4134,
    Command4135 = 4135,
    EncoderMode = 4136,
    MarkZ = 4138,
    TransferProtocol = 4140,
    IEGate = 4141,
};

/// The commands to the instrument. They may come from any thread, and do nothing while there is no
/// socket; nothing is kept for later, so screens send their state again after a connection. The
/// socket itself belongs to this object and is opened and closed on the GUI thread.
class CInstrumentLink : public IInstrument {
public:
    static constexpr int32_t DataMessage = 4096; ///< the code of the instrument's records
    static constexpr uint16_t Port = 2035;
    /// Stands in the place of the channel in what is sent before any has been set up.
    static constexpr int NoChannelYet = 3;

    ~CInstrumentLink() override { CloseInstrumentSocket(); }

    /// Starts to connect, and to send a keep-alive every 10 s. Nothing while there is a socket.
    void OpenInstrumentSocket(ISocketOwner& owner, const QString& address, bool noDelay = true);
    /// Never waits for whoever handles the instrument's messages; may be called by them.
    void CloseInstrumentSocket();

    /// The command with its fields.
    template <class... Fields>
    void Send(Command command, const Fields&... fields) {
        SendPayload(command, MakePayload(fields...));
    }

    /// While set, commands are dropped: a screen works on stored settings. Gives the state before.
    bool SetSendBlocked(bool blocked) { return m_sendBlocked.exchange(blocked); }

    /// Gives a parameter the value that the instrument chose. It is not told its own value; what
    /// follows from it is.
    void TakeParamValue(CPulrecParam& param, float value);

    /// Whether the instrument sends data by itself; else it waits for a request for each message.
    bool IsStreaming() const { return m_streaming; }
    /// What has come so far is no longer heard; see HeardFor.
    void SetDataStreaming(bool on);
    void RequestNextPacket();
    /// Data messages that were received and not yet handled.
    int WaitingDataMessages() const;
    /// For each data message: asks for the next, if that leaves one request outstanding.
    void OnDataMessage();
    /// Whether anything else was sent since the last call, and may not have been heard: data
    /// messages have come after a pause.
    bool TakeUnheard();
    /// A-scans per second; 0 or less lifts the limit. `confirm` asks newer hardware for the answer
    /// that older hardware always gives.
    void SendDataRate(int32_t rate, bool confirm);
    void SendDataRateEx(uint8_t mode, uint16_t first, uint16_t rate, uint16_t second, uint8_t flag);

    void SendCalibrationKind(CalibrationKind kind) { Send(Command::Calibration, kind); }
    void SendCalibrationBlock(const QByteArray& block) { Send(Command::Calibration, block); }
    void RequestCalibration(CalibrationFile file) { Send(Command::RequestCalibration, file); }

    void SendCommand4115() { SendAbout(NoChannelYet, Command::Command4115); }
    void SendCommand4132() { Send(Command::Command4132); }
    void SendCommand4133(int32_t on) { Send(Command::Command4133, on); }
    void SendCommand4134() { Send(Command::Command4134); }
    void SendTransferProtocol(int32_t choice) { Send(Command::TransferProtocol, choice); }
    void SendTrackingMode(int32_t mode) { Send(Command::TrackingMode, mode); }
    /// Of channel 1.
    void SendMultiAScanMode(bool on, uint16_t sampleCount);
    void SendAScanLogic(int channel, int16_t logic) {
        SendAbout(channel, Command::AScanLogic, logic);
    }

    void RequestEncoderList() { Send(Command::RequestEncoderList); }
    /// A payload of the builders in encoder_list.h; nothing for an empty one.
    void SendEncoderCommand(const QByteArray& payload);
    void SendEncoderAxisMask(int32_t mask);
    void SendEncoderAdd(const QString& name, float scale);
    void SendEncoderDelete(const QString& name);
    void SendEncoderRename(const QString& oldName, const QString& newName);
    void SendEncoderCalibration(const QString& name, float scale);
    void SendEncoderSelect(const QString& name);
    /// 0 for one encoder, 1 for several. It also decides how data messages are read.
    void SendEncoderMode(int32_t mode);
    int32_t EncoderMode() const { return m_encoderMode; }

    bool IsConnected() const override;
    std::optional<std::chrono::milliseconds> HeardFor() const override;
    bool HandleWaitingData(std::chrono::milliseconds patience) override;
    void SendParamValue(int channel, int32_t index, float value) override;
    void SendDacTable(int channel, std::span<const float> table) override;
    void SendPRFLock(int channel, bool locked) override;
    void SendGainZoneA(int channel, std::span<const std::byte> zone) override;
    void SendGainZoneB(int channel, std::span<const std::byte> zone) override;
    void SendCommand4118(int32_t normalise) override;
    void SendIEGate(int32_t samples) override;
    void SendExtraTofAccuracy(int channel, int32_t accuracy) override;
    void SendFullChannel(int channel, std::span<const std::byte> payload) override;

private:
    /// A command about a channel begins with its number.
    template <class... Fields>
    void SendAbout(int channel, Command command, const Fields&... fields) {
        Send(command, int64_t(channel), fields...);
    }
    void SendPayload(Command command, const QByteArray& payload);

    /// Guards the pointer: whoever sends holds it, so that no socket is deleted under a sender.
    mutable std::mutex m_lock;
    std::unique_ptr<CTCPSocket> m_socket;
    std::atomic<bool> m_sendBlocked = false;
    std::atomic<bool> m_commanded = false;
    std::atomic<int32_t> m_takenParam = -1; ///< index of the one that is being taken over
    std::atomic<bool> m_streaming = false;
    std::atomic<int32_t> m_encoderMode = 0;
};

/// All that the instrument has to know of a channel. Set-up screens begin with it.
void SendWholeChannel(CPulrec& channel);

/// The link that the application provides; one that never connects where none was provided.
CInstrumentLink& InstrumentLink();
