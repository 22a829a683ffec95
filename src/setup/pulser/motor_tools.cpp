#include "setup/pulser/motor_tools.h"

#include "foundation/language.h"
#include "foundation/path_functions.h"
#include "foundation/value_texts.h"
#include "link/instrument_link.h"
#include "model/cscan_store.h"
#include "setup/pulser/button_states.h"
#include "setup/pulser/pulser_layout.h"
#include "ui/message_box.h"
#include "ui/modeless_notice.h"

#include <cmath>

MotorTools::MotorTools(CBaseDialog& screen, CPulrec& channel, ScreenState& state)
    : m_screen(screen), m_channel(channel), m_state(state) {
    screen.AddControl(&m_height, 1556);
    m_height.setGeometry(PulserLayout::MotorHeight);
}

MotorTools::~MotorTools() {
    if (!HasClient())
        return;
    MotorClient().EndMove();
    CInstrumentLink& link = InstrumentLink();
    if (m_closing) {
        link.SendCommand4134();
        link.SendCommand4133(0);
    }
    link.Send(Command::Command4135);
}

void MotorTools::Start() {
    if (HasClient()) {
        InstrumentLink().SendCommand4133(1);
        InstrumentLink().Send(Command::Command4135);
    }
    if (!m_state.Motorised)
        return;
    connect(&MotorClient(), &CMotorClient::StateChanged, this, &MotorTools::OnClientChanged);
    OnClientChanged();
}

void MotorTools::OnClientChanged() {
    MotorState& motor = m_state.Motor;
    const bool wasConnected = std::exchange(motor.Connected, HasClient());
    motor.Waiting = MotorClient().IsWaiting();
    if (motor.Connected && !wasConnected && !motor.FileOpened)
        CurrentInstrument().MotorZ = LoadMotorZPosition().value_or(CurrentInstrument().MotorZ);
    emit Changed();
}

void MotorTools::OnMessage(const Message& message) {
    switch (message.id) {
    case MessageId::MotorController:
        SetPresent(message.code != 0);
        if (m_state.Motor.Present)
            MotorClient().Start();
        break;
    case MessageId::MotorScanDone:
        MotorClient().SendMotorCode(MotorCode::Stop);
        break;
    case MessageId::MotorZPosition:
        m_state.Motor.AwaitingZ = false;
        if (!m_markedZ)
            SaveMotorZPosition(CurrentInstrument().MotorZ);
        break;
    case MessageId::ConnectedResults:
        delete m_results;
        m_results = ShowModelessNotice(
            &m_screen, {.Text = LangText(Text::ConnectedResults).arg(message.code & 0xF),
                        .Icon = MessageIcon::Information,
                        .Buttons = {{IDOK, LangText(Text::Ok)}}});
        break;
    default:
        break;
    }
}

void MotorTools::OnRecord(const CLinkDataRecord& record) {
    if (record.cut)
        return;
    const bool present = record.motorStatus != 0;
    m_place = present ? MotorPlace{record.motorX, record.motorY} : Nowhere;
    if (SetPresent(present))
        emit Changed();
}

/// True for news. The instrument tells of an unplugged motor in a message as well as in records.
bool MotorTools::SetPresent(bool present) {
    if (std::exchange(m_state.Motor.Present, present) == present)
        return false;
    if (!present) // it will not report the end of its move, and must not go on when it is back
        MotorClient().EndMove();
    return true;
}

/// The height is shown as the instrument tells it, whatever the unit.
void MotorTools::Refresh() {
    m_height.setVisible(SideToolsOf(m_channel, m_state) == SideTools::Motor);
    m_height.setText(LangText(Text::ZPositionLabel) +
                     QString::asprintf(" %.2f ", CurrentInstrument().MotorZ) +
                     LengthUnitText(m_channel.InInches()));
}

// --- Its buttons

void MotorTools::MarkZ() {
    m_state.Motor.AwaitingZ = true;
    InstrumentLink().Send(Command::MarkZ);
}

void MotorTools::GoToZ() {
    Tell(MotorClient().SendMotorZPosition(CurrentInstrument().MotorZ));
}

void MotorTools::GoToXY() {
    Tell(MotorClient().Move(std::array{MOTOR_POINT{m_channel.MotorX, m_channel.MotorY}}));
}

void MotorTools::Tell(MotorRefusal refusal) {
    if (refusal)
        emit Refused(LangText(*refusal));
}

// --- Files

/// The file gets the place where the motor stands, and the height that was marked.
MotorSaving MotorTools::ForSaving() {
    if (!m_state.Motor.Connected)
        return {};
    return {.BeforeDialog =
                [this] {
                    m_markedZ = CurrentInstrument().MotorZ;
                    MarkZ();
                },
            .AfterDialog =
                [this](bool saving) {
                    CurrentInstrument().MotorZ = *std::exchange(m_markedZ, {});
                    if (saving) {
                        m_channel.MotorX = m_place.X;
                        m_channel.MotorY = m_place.Y;
                    }
                }};
}

void MotorTools::OnFileOpened(const QString& path) {
    m_state.Motor.FileOpened =
        m_channel.MotorPositionsInRecord && GetFileExtension(path).toLower() == u"prmm";
}

void MotorTools::OnFileDialogEnded() {
    if (HasClient())
        MotorClient().SendMotorCode(MotorCode::Code7);
}

// --- Leaving

void MotorTools::OnApply() {
    if (HasClient())
        MotorClient().NotifyMotionAgentOnApply();
}

void MotorTools::OnClose() {
    constexpr double Resolution = 1e-6; // of what is kept
    const double height = CurrentInstrument().MotorZ;
    const double kept = LoadMotorZPosition().value_or(0); // with which the program begins
    if (std::exchange(m_closing, true) || !m_state.Motor.Connected ||
        std::abs(kept - height) <= Resolution)
        return;
    CDLG_MessageBox box(&m_screen);
    box.SetContent({.Caption = QStringLiteral("KAVORN QTR"),
                    .Text = LangText(Text::SaveZPositionQuestion),
                    .Button1 = LangText(Text::Yes),
                    .Button2 = LangText(Text::No),
                    .Button1Keys = {InstrumentKey::Enter},
                    .Button2Keys = {InstrumentKey::Escape}});
    box.DoModal();
    if (box.Answer() == CDLG_MessageBox::Button1)
        SaveMotorZPosition(height);
}
