#include "link/instrument_startup.h"

#include "link/devices/trigger_box.h"
#include "link/instrument_connection.h"
#include "model/preferences.h"
#include "platform/station.h"

CInstrumentStartup::CInstrumentStartup(CInstrumentConnection& connection)
    : m_connection(connection) {
    connect(&connection, &CInstrumentConnection::Connected, this, &CInstrumentStartup::OnConnected);
}

void CInstrumentStartup::Begin(const DiscoveryReply& instrument, const QString& address,
                               Purpose purpose) {
    Abort();
    ApplyInstrumentInfo(instrument); // first: it decides how the instrument's data is read
    CCalibrationFiles::KeepOnlyFilesOf(
        QStringList{instrument.Name, instrument.ModuleName, address}.join(u'|'));
    m_awaited = purpose;
    m_connection.Connect(address);
}

void CInstrumentStartup::Abort() {
    m_awaited.reset();
    if (TriggerBox())
        TriggerBox()->Stop();
    m_exchange.Cancel();
    m_connection.Disconnect();
}

void CInstrumentStartup::OnConnected() {
    const std::optional<Purpose> purpose = std::exchange(m_awaited, std::nullopt);
    if (purpose == Purpose::Settings) {
        m_connection.CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::AScans,
                                                                    CalibrationFile::Main);
        m_connection.Link().SendAScanLogic(CInstrumentLink::NoChannelYet,
                                           GetAppPreferences().AScanLogic);
    } else if (purpose && CurrentStation().IsInstrument && ReadExternalTriggerActive()) {
        m_exchange.Start(CalibrationKind::Trigger, CalibrationFile::Trigger,
                         [this](CalibrationAnswer answer) { OnTriggerAnswer(answer); },
                         {.ReadyForAny = true});
    } else if (purpose) {
        SendMainCalibration();
    }
}

/// An instrument that will not have the trigger is operated without it.
void CInstrumentStartup::OnTriggerAnswer(CalibrationAnswer answer) {
    const bool isReady = answer == CalibrationAnswer::Ready;
    if (isReady && TriggerBox())
        TriggerBox()->Start();
    if (isReady || answer == CalibrationAnswer::Refused || answer == CalibrationAnswer::Warning)
        SendMainCalibration();
    else
        End(answer);
}

void CInstrumentStartup::SendMainCalibration() {
    m_exchange.Start(CalibrationKind::AScans, CalibrationFile::Main,
                     [this](CalibrationAnswer answer) { End(answer); },
                     {.ReadyForAny = true, .IgnoreWarnings = true});
    m_connection.Link().SendAScanLogic(CInstrumentLink::NoChannelYet,
                                       GetAppPreferences().AScanLogic);
}

void CInstrumentStartup::End(CalibrationAnswer answer) {
    if (answer != CalibrationAnswer::Ready)
        Abort();
    emit Ended(answer);
}
