#include "link/devices/gps_receiver.h"

#include "foundation/current.h"
#include "foundation/registry.h"
#include "link/devices/nmea.h"
#include "model/channel/pulrec.h"

CGPSReceiver::CGPSReceiver(const Options& options) : m_options(options) {
    m_silence.setSingleShot(true);
    m_keeping.setSingleShot(true);
    connect(&m_search, &QTimer::timeout, this, &CGPSReceiver::Search);
    connect(&m_silence, &QTimer::timeout, this, [this] {
        if (m_state == State::Fix)
            SetState(State::NoFix);
    });
    connect(&m_keeping, &QTimer::timeout, this, [this] {
        m_position.reset();
        emit PositionChanged();
    });
}

void CGPSReceiver::StartReader() {
    if (m_users++ > 0)
        return;
    m_search.start(m_options.Search);
    Search();
}

void CGPSReceiver::StopReader() {
    if (--m_users > 0)
        return;
    m_search.stop();
    m_port.Close();
    SetState(State::NoPort);
}

static QString FindGpsComPort() {
    const QStringList ports = SerialAdaptersOf(0x067b);
    return ports.size() == 1 ? ports.front() : QString();
}

void CGPSReceiver::Search() {
    if (m_port.IsOpen())
        return;
    const QString port = m_options.Port.isEmpty() ? FindGpsComPort() : m_options.Port;
    SetState(!port.isEmpty() && m_port.Open(port, 4800) ? State::NoFix : State::NoPort);
}

void CGPSReceiver::OnLine(const QByteArray& line) {
    const std::optional<GpsPosition> fix = ParseGGA(line);
    if (!fix)
        return;
    if (fix->FixQuality == 0)
        return SetState(State::NoFix);
    m_silence.start(m_options.Silence);
    m_keeping.start(m_options.Keeping);
    if (!m_position || IsBetterFix(*fix, *m_position)) {
        m_position = fix;
        emit PositionChanged();
    }
    SetState(State::Fix);
}

void CGPSReceiver::SetState(State state) {
    if (std::exchange(m_state, state) != state)
        emit StateChanged();
}

CGPSReceiver* GpsReceiver() {
    return Provide<CGPSReceiver>::Current();
}

static const QString SaveGpsName = QStringLiteral("SaveGPSCoorInFile");

bool SavesGpsPosition() {
    int32_t choice = 1;
    CRegistry(QStringLiteral("KAVORN")).ReadInt(SaveGpsName, choice);
    return choice == 1;
}

void SetSavesGpsPosition(bool on) {
    CRegistry(QStringLiteral("KAVORN")).WriteInt(SaveGpsName, on);
}

std::optional<GpsPosition> PresentGpsPosition() {
    const CGPSReceiver* receiver = GpsReceiver();
    const bool present = receiver && receiver->GetState() != CGPSReceiver::State::NoPort &&
                         receiver->IsPositionPresent();
    return present ? receiver->Position() : std::nullopt;
}

void PutGpsPosition(CPulrec& channel, const std::optional<GpsPosition>& position) {
    if (channel.Recorded)
        return;
    channel.Gps = SavesGpsPosition() ? position : std::nullopt;
}
