#pragma once

#include "foundation/current.h"
#include "foundation/messages.h"
#include "foundation/rate_meter.h"
#include "link/calibration_files.h"
#include "link/data_record.h"
#include "link/encoder_list.h"
#include "link/instrument_link.h"
#include "platform/awake.h"

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

#include <optional>

/// Keeps the program connected to the instrument that the operator chose, and hands what the
/// instrument sends to the active screen: one message at a time, in order, the next one only when
/// the screen has dealt with it. While it lives, InstrumentLink(), EncoderList() and Instrument()
/// are its own. The application makes one, on the GUI thread, where everything here happens.
class CInstrumentConnection : public QObject, private ISocketOwner {
    Q_OBJECT
public:
    struct Options {
        bool NoDelay = true;    ///< small commands leave at once
        bool ShowRates = false; ///< measure what arrives and tell it with RatesMeasured
    };
    explicit CInstrumentConnection(const Options& options);
    CInstrumentConnection() : CInstrumentConnection(Options()) {}

    /// Leaves whatever instrument there is and connects to this one. A failed attempt is repeated
    /// every second; a connection that is lost later stays down until this is called again.
    void Connect(const QString& address);
    void Disconnect();
    bool IsConnected() const { return m_link.IsConnected(); }
    const QString& Address() const { return m_address; }

    /// Who hears the instrument; data records are dropped while there is none. Screens use an
    /// ActiveScreenScope.
    void SetActiveScreen(const TargetRef& screen);
    const TargetRef& ActiveScreen() const { return m_activeScreen; }

    CInstrumentLink& Link() { return m_link; }
    CCalibrationFiles& CalibrationFiles() { return m_calibrationFiles; }

signals:
    void Connected();
    /// With the words for the operator.
    void ConnectionLost(const QString& message);
    void RatesMeasured(const QString& text);
    /// Of a pulser alarm that no screen dealt with. The pulses are safe by now.
    void PulserReset();

private:
    void Open();
    void OnSocketState(SocketStatus status, SocketError error) override;
    void OnFrame(int32_t code, std::span<const std::byte> payload) override;
    void DispatchInstrumentMessage(int32_t code, FileReader& payload);
    void OnDataMessage(std::span<const std::byte> payload);
    bool TellAgainAfterSilence();
    PacketResult Parse(std::span<const std::byte> payload);
    void CountRates(bool parsed);
    void OnCalibrationFile(FileReader& payload);
    bool SettlePulserAlarm();
    void Forward(MessageId id, int code = 0);
    /// The same trouble comes with every message of a second.
    void WarnOncePerSecond(const QString& text);

    const Options m_options;
    CEncoderList m_encoders;
    CInstrumentLink m_link;
    CCalibrationFiles m_calibrationFiles{m_link};
    CDataPacketParser m_parser{m_encoders};
    CLinkDataRecord m_record;

    QString m_address;
    QTimer m_retry;
    std::optional<KeepAwake> m_awake; ///< while it is connected
    TargetRef m_activeScreen;

    int m_pulserAlarm = 0;      ///< as the instrument told it last; 0 for none
    TargetRef m_alarmSettledBy; ///< the screen that has dealt with one, and not heard of its end

    QElapsedTimer m_lastWarning;
    std::optional<CRateMeter> m_packets; ///< from the first one on
    int m_ascanCount = 0;

    Provide<IInstrument> m_provideInstrument{m_link};
    Provide<CInstrumentLink> m_provideLink{m_link};
    Provide<CEncoderList> m_provideEncoders{m_encoders};
    Provide<CInstrumentConnection> m_provideThis{*this};
};

/// The connection that the application provides, or null.
CInstrumentConnection* InstrumentConnection();
