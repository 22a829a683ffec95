#include "views/cscan/live/motor_scanner.h"

#include "foundation/inch.h"
#include "foundation/value_texts.h"
#include "link/encoder_list.h"
#include "link/instrument_link.h"
#include "ui/pictures.h"
#include "ui/screen_tools.h"
#include "views/cscan/live/live_cscan.h"
#include "views/live/live_window.h"
#include "views/scan/incoming_ascans.h"

#include <algorithm>
#include <cmath>

using MotorScanState = MotorScanControl::State;

static constexpr int UnmeasuredRate = 2500; ///< A-scans a second

MotorScanner::MotorScanner(CDLGT_CScan& screen, const CMotorXYScanSettings& setup)
    : m_screen(screen), m_newerHardware(CurrentInstrument().HardwareGeneration >= 2),
      m_positioning(MotorPositioning::Of(setup, screen.Unit(), EncoderList())),
      m_control(*this, MotorPlan::Of(setup, screen.Unit(), m_newerHardware)) {}

// --- Its life

void MotorScanner::OnOpened() {
    connect(&MotorClient(), &CMotorClient::Reported, this,
            [this](int type) { OnReport(MotorReport(type)); });
    connect(&MotorClient(), &CMotorClient::Ended, this, [this] {
        m_control.OnClientEnded(); // its desk tells the operator
        m_screen.FollowState();
    });
    InstrumentLink().Send(Command::Command4135);
    InstrumentLink().SetDataStreaming(true);
    m_control.Open(m_screen.Now());
    // The set-up has left its 25 A-scans a second, and nothing else would be measured.
    if (m_newerHardware && !m_positioning.Scan.UsingEncoder)
        InstrumentLink().SendDataRateEx(1, 0, 0, 0, 0);
    else
        InstrumentLink().SendDataRate(UnmeasuredRate, false);
}

void MotorScanner::OnHidden() {
    m_control.OnSilence();
    InstrumentLink().SetDataStreaming(false);
}

void MotorScanner::OnShownAgain() {
    InstrumentLink().SetDataStreaming(true);
}

void MotorScanner::OnClosed() {
    MotorClient().disconnect(this);
    m_control.Close();
    m_question.reset();
    InstrumentLink().SetDataStreaming(false);
    if (m_newerHardware && m_positioning.Scan.UsingEncoder)
        InstrumentLink().SendDataRate(UnmeasuredRate, false);
}

// --- What it shows

ScannerState MotorScanner::State() const {
    return {.Files = m_control.IsAtRest(),
            .Clear = m_control.GetState() == MotorScanState::Stopped,
            .Stop = m_control.IsUnderWay(),
            .Recording = m_control.IsRecording(),
            .Waiting = m_control.Waiting()};
}

void MotorScanner::ShowControls() {
    const MotorScanState state = m_control.GetState();
    if (state == MotorScanState::Pausing || state == MotorScanState::Paused)
        ShowFace(CDLGT_CScan::IdStart, PictureId::Start, Text::Resume);
    else if (m_control.IsScanning())
        ShowFace(CDLGT_CScan::IdStart, PictureId::Pause, Text::Pause);
    else
        ShowFace(CDLGT_CScan::IdStart, PictureId::Start, Text::Start);
    if (state == MotorScanState::Stopped)
        ShowFace(CDLGT_CScan::IdClear, PictureId::Clear, Text::Clear);
    else
        ShowFace(CDLGT_CScan::IdClear, PictureId::Stop, Text::Stop);

    m_screen.FindControl(CDLGT_CScan::IdStart)->setVisible(m_control.IsLinkUp());
    m_screen.EnableControl(CDLGT_CScan::IdStart, m_control.CanStartOrPause());
    m_screen.EnableControl(CDLGT_CScan::IdArea, m_control.CanShowArea());
    m_screen.SetText(CDLGT_CScan::IdStep, FormatStep(m_control));
    m_screen.SetText(CDLGT_CScan::IdTimeLeft, FormatTimeLeft(m_control.TimeLeft()));
    ShowQuestion();
}

QString MotorScanner::Notice() const {
    const auto standing = m_control.StandsAt();
    if (!standing)
        return {};
    if (const Text awaited = m_control.AwaitedWord(); awaited != Text::NoText)
        return LangText(awaited);
    const bool inches = m_screen.Unit() == LengthUnit::Inches;
    const auto at = [&](Text text, MotorPlace place) {
        const auto number = [&](double millimetres) {
            return QString::number(millimetres / MillimetresPerUnit(inches), 'f', inches ? 4 : 2);
        };
        return LangText(text).arg(number(place.X), number(place.Y), LengthUnitText(inches));
    };
    const auto awaited = m_control.AwaitedAt();
    return at(Text::MotorStands, *standing) +
           (awaited ? u' ' + at(Text::MotorIsAwaited, *awaited) : QString());
}

void MotorScanner::ShowFace(int id, PictureId icon, Text text) {
    auto& button = m_screen.Control<SinglePressButton>(id);
    if (button.text() == LangText(text))
        return;
    button.setText(LangText(text));
    button.SetIcon(PictureIcon(icon), 16, 16);
    // Whoever reaches for Stop or Pause must neither erase the scan nor set the motor going.
    if (text == Text::Clear || text == Text::Resume)
        button.IgnoreLatePresses();
}

/// The answer is taken from the box itself: the Close of any other box has the code of its Yes.
void MotorScanner::ShowQuestion() {
    if (m_control.GetState() != MotorScanState::Asking)
        return m_question.reset();
    if (m_question)
        return;
    m_screen.Services().CloseStatusMessage();
    m_question = std::make_unique<CDLG_MessageBox>(&m_screen);
    m_question->SetContent({.Caption = LangText(Text::MotorConnection),
                            .Text = LangText(Text::StartScannerQuestion),
                            .Button1 = LangText(Text::Yes),
                            .Button2 = LangText(Text::No),
                            .Button1Keys = {InstrumentKey::Enter},
                            .Button2Keys = {InstrumentKey::Escape}});
    connect(m_question.get(), &QDialog::finished, this, [this] {
        if (!m_question) // it is being withdrawn
            return;
        const bool yes = m_question->Answer() == CDLG_MessageBox::Button1;
        m_question->disconnect(this);
        m_question.release()->deleteLater(); // it is just calling
        m_toldAstray = false;
        m_control.OnMessageBoxAnswer(yes);
        m_screen.FollowState();
    });
    m_question->Create();
}

// --- What it hears

bool MotorScanner::OnCommand(int id) {
    if (id == CDLGT_CScan::IdStart || id == CDLGT_CScan::IdClear || id == CDLGT_CScan::CmdClear)
        m_screen.Services().CloseStatusMessage(); // it may speak of these
    if (id == CDLGT_CScan::IdStart) {
        m_control.StartOrPause();
    } else if (id == CDLGT_CScan::IdArea) {
        m_control.ShowArea();
    } else if (id == CDLGT_CScan::IdClear && m_control.IsUnderWay()) {
        m_control.StopMotorScan();
    } else {
        // Whoever does something else has not said Yes, and must not behind a file dialog.
        m_control.OnMessageBoxAnswer(false);
        m_question.reset();
        return false;
    }
    return true;
}

void MotorScanner::AfterCommand(int id) {
    if (id == CDLGT_CScan::IdClear || id == CDLGT_CScan::CmdClear)
        m_control.OnCleared();
}

bool MotorScanner::OnMessage(const Message& message) {
    if (message.id == MessageId::RateAcknowledged)
        m_control.OnInstrumentConfirm();
    else if (message.id == MessageId::MotorStep)
        m_control.OnMotorStep(m_screen.Now(), int(message.code));
    else if (message.id == MessageId::MotorScanDone)
        m_control.OnMotorScanDone();
    else if (message.id == MessageId::EncodersZeroed)
        m_control.OnEncodersZeroed();
    else
        return false;
    return true;
}

void MotorScanner::OnReport(MotorReport report) {
    if (report == MotorReport::Paused)
        m_control.OnMotorPaused(m_screen.Now());
    else if (report == MotorReport::Stopped)
        m_control.OnMotorStopped();
    else if (report == MotorReport::Ready)
        m_control.OnMotorReady();
    m_screen.FollowState();
}

bool MotorScanner::OnSilence() {
    const bool stood = m_control.GetState() == MotorScanState::Paused;
    m_control.OnSilence();
    if (stood || !m_control.IsScanning())
        return false;
    m_screen.Services().ShowStatusMessage(
        LangText(Text::MotorConnection),
        LangText(Text::ScannerPausedBySilence).arg(LangText(Text::Resume)));
    return true;
}

void MotorScanner::OnTick() {
    m_control.OnTick(m_screen.Now());
}

void MotorScanner::OnRecord(const CLinkDataRecord& record, std::span<CAScan* const> scans) {
    MotorRecord heard{.AScans = int(scans.size()),
                      .Cut = record.cut,
                      .EncoderInputs = record.encoderInputMask,
                      .EncoderConnected = record.encoderConnected != 0,
                      .Heard = HearsInstrument()};
    if (!record.cut) {
        m_unplugged = !record.encoderConnected;
        m_positioning.CountIsLost |= m_unplugged;
    }
    if (record.motorStatus != 0)
        heard.Motor = {record.motorX, record.motorY};
    const std::optional<MotorPlace> before = m_control.Place();
    if (!m_control.OnRecord(m_screen.Now(), heard))
        return;
    // A record tells the motor's place at its last A-scan. The others were taken on the way there,
    // unless that is so long that some are missing.
    MotorPlace way;
    if (before && heard.Motor)
        way = {heard.Motor->X - before->X, heard.Motor->Y - before->Y};
    if (std::hypot(way.X, way.Y) > WidestFilledGap)
        way = {};
    std::optional<ProbePosition> position;
    for (size_t i = 0; i < scans.size(); ++i) {
        const float single = record.positions[std::min(i, record.positions.size() - 1)];
        const double left = 1 - double(i + 1) / double(scans.size());
        position = GetAScanPosition(m_positioning, record, i, double(single),
                                    {way.X * left, way.Y * left});
        m_screen.AddAScan(position, *scans[i]);
    }
    if (position && m_control.IsScanning()) // before, an encoder counts from anywhere
        CompareWithMotor(*position);
}

/// An encoder may run the wrong way, be plugged into the other's input, or have another's
/// calibration.
void MotorScanner::CompareWithMotor(const ProbePosition& counted) {
    constexpr double Astray = 25; // half the smallest region; the fastest motor is told 10 mm late
    const MotorPlace motor = *m_control.Place(), origin = m_positioning.Scan.Origin;
    const double aside = std::hypot(motor.X - origin.X - counted.X, motor.Y - origin.Y - counted.Y);
    // No motor runs so far over. From line to line, it may take an hour to be that far aside.
    const bool before = std::min(counted.X, counted.Y) < -std::max(m_positioning.Index, 2.0);
    if ((before || aside > Astray) && !std::exchange(m_toldAstray, true))
        m_screen.Services().ShowStatusMessage(LangText(Text::EncodersGroup),
                                              LangText(Text::EncodersAstray));
}

// --- What its control asks for

MotorRefusal MotorScanner::SendPoints(std::span<const MOTOR_POINT> points, int32_t speedX,
                                      int32_t speedY) {
    return MotorClient().SendMotorPointList(points, speedX, speedY);
}

bool MotorScanner::SendCode(MotorCode code) {
    return MotorClient().SendMotorCode(code);
}

void MotorScanner::SendMotorIpcFlag(bool on) {
    MotorClient().SendMotorIpcFlag(on);
}

void MotorScanner::SwitchMotorOn() {
    InstrumentLink().SendCommand4133(1);
}

void MotorScanner::SendDataRate(int rate) {
    InstrumentLink().SendDataRate(rate, true);
}

void MotorScanner::CountFrom(MotorPlace motor) {
    m_positioning.CountIsLost = m_unplugged; // what it will read when it is back is anybody's guess
    ::CountFrom(motor, m_positioning, EncoderList());
}

void MotorScanner::ZeroCounters(int32_t mask) {
    InstrumentLink().SendEncoderAxisMask(mask);
}

void MotorScanner::ClearScan() {
    m_screen.ClearScan();
}

/// Each pattern leads through all cells; the set-up refuses a pitch that would leave some out.
void MotorScanner::OnArrived() {
    const CScanData* scan = m_screen.Plan().Data();
    if (!scan)
        return;
    const size_t all = scan->Grid().CellCount(), empty = all - scan->Records().Count();
    if (empty > 0)
        m_screen.Services().ShowStatusMessage(CCScanLogic::Of(CScanKind::MotorXY).GetName(),
                                              LangText(Text::CellsAreEmpty).arg(empty).arg(all));
}

void MotorScanner::ShowLinkState(Text what) {
    m_screen.FollowState(); // the question goes, Start comes or goes
    m_screen.Services().ShowStatusMessage(LangText(Text::MotorConnection), LangText(what));
}

void MotorScanner::OnTrouble(Text what) {
    m_screen.Services().CloseStatusMessage(); // it may propose what is not possible any more
    TellDeviceNewsSoon(m_screen, LangText(what), MessageIcon::Error);
}
