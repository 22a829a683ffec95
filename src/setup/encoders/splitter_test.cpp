#include "setup/encoders/splitter_test.h"

#include "foundation/inch.h"
#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "link/encoder_list.h"
#include "link/instrument_connection.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>

static constexpr int SplitterInputs = CEncoderList::AxisCount;
static constexpr ControlLayout SplitterControls[] = {
    {CDLG_EncoderSplitterTest::BoxState, Make<QLabel>, {}, Text::SplitterDisconnected},
    {CDLG_EncoderSplitterTest::SendData, Make<CSmallButton>, {}, Text::SplitterSendData},
    {IDOK, Make<CSmallButton>, {}, Text::Back},
};

CDLG_EncoderSplitterTest::CDLG_EncoderSplitterTest(QWidget* parent)
    : CDialogNC({.Controls = SplitterControls, .CaptionId = Text::EncoderSplitter}, parent) {
    constexpr int Width = 700, Row = 42, Top = 50;
    ResizeClient({Width, Top + SplitterInputs * Row + 62});
    PlaceControl(BoxState, {15, 12, Width - 30, 26});
    Control<QLabel>(BoxState).setAlignment(Qt::AlignCenter);
    Control<QLabel>(BoxState).setFont(UiFont(12));
    for (int input = 0; input < SplitterInputs; ++input) {
        const auto add = [&](QWidget* control, int id, int left, int width) {
            AddControl(control, id + input);
            control->setFont(UiFont(10));
            control->setGeometry(left, Top + input * Row, width, 30);
        };
        add(new QCheckBox(LangText(Text::SplitterChannel).arg(input + 1)), Used, 15, 105);
        add(new QComboBox, Encoder, 125, 170);
        add(new QLabel(LangText(Text::SplitterInputIdle)), State, 310, 90);
        add(new QLabel(LangText(Text::NoData)), Ticks, 405, 130);
        add(new QLabel(LangText(Text::NoData)), Position, 535, 160);
    }
    const int bottom = Top + SplitterInputs * Row + 10;
    PlaceControl(SendData, {Width / 2 - 160, bottom, 150, 40});
    PlaceControl(IDOK, {Width / 2 + 10, bottom, 150, 40});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(SendData), &Control<CSmallButton>(IDOK)}, 12);
    if (const CInstrumentConnection* connection = InstrumentConnection())
        connect(connection, &CInstrumentConnection::ConnectionLost, this, [this] {
            ShowRecord({});
            EnableControl(SendData, false);
        });
}

void CDLG_EncoderSplitterTest::OnInitDialog() {
    CentreWindow();
    SetResizable(false);
    TakeKeys();
    InstrumentLink().SendCalibrationKind(CalibrationKind::LineScan);
    if (ChannelList())
        LoadScanTypeSettings({});
    EncoderSession::SendCalibration();
    InstrumentLink().SendEncoderMode(1);
    m_session.emplace(*this);
    InstrumentLink().RequestEncoderList();
}

void CDLG_EncoderSplitterTest::EndSession() {
    if (m_session)
        InstrumentLink().SendEncoderMode(0);
    m_session.reset();
}

void CDLG_EncoderSplitterTest::done(int result) {
    EndSession();
    CDialogNC::done(result);
}

int32_t CDLG_EncoderSplitterTest::Mask() const {
    int32_t mask = 0;
    for (int input = 0; input < SplitterInputs; ++input)
        mask |= Control<QCheckBox>(Used + input).isChecked() << input;
    return mask;
}

void CDLG_EncoderSplitterTest::OnCommand(int id) {
    if (id >= Used && id < Used + SplitterInputs)
        InstrumentLink().SendEncoderAxisMask(Mask());
    else if (id == SendData)
        OnSendData();
    else
        CDialogNC::OnCommand(id);
}

void CDLG_EncoderSplitterTest::OnKey(InstrumentKey key) {
    if (key >= InstrumentKey::F1 && key <= InstrumentKey::F4)
        Control<QCheckBox>(Used + int(key) - int(InstrumentKey::F1)).toggle();
    else if (key == InstrumentKey::F8 || key == InstrumentKey::Enter)
        OnSendData();
    else if (key == InstrumentKey::Escape)
        EndDialog(IDOK);
}

void CDLG_EncoderSplitterTest::OnSendData() {
    const int32_t mask = Mask();
    QStringList names;
    for (int input = 0; input < SplitterInputs; ++input) {
        if (!(mask >> input & 1))
            continue;
        names << Control<QComboBox>(Encoder + input).currentText();
        EncoderList().AssignToAxis(names.back(), 1 << input);
    }
    InstrumentLink().SendEncoderCommand(MakeEncoderSelectAxesPayload(mask, names));
}

intptr_t CDLG_EncoderSplitterTest::OnMessage(const Message& message) {
    if (message.id == MessageId::EncoderList)
        OnEncoderList();
    else if (message.id == MessageId::AScanData)
        ShowRecord(**message.Data<const CLinkDataRecord*>());
    else
        return CDialogNC::OnMessage(message);
    return 0;
}

void CDLG_EncoderSplitterTest::OnEncoderList() {
    for (int input = 0; input < SplitterInputs; ++input) {
        auto& names = Control<QComboBox>(Encoder + input);
        names.clear();
        for (const CEncoderInfo& encoder : EncoderList().GetEncoders())
            names.addItem(encoder.name);
        EncoderList().AssignToAxis(QStringLiteral("Default"), 1 << input);
        CEncoderInfo& axis = *EncoderList().GetAxis(input);
        axis.zeroTicks = axis.ticks;
    }
}

void CDLG_EncoderSplitterTest::ShowRecord(const CLinkDataRecord& record) {
    if (record.cut)
        return;
    const bool connected = record.encoderConnected ||
                           (CurrentInstrument().HardwareGeneration < 2 && record.encoderInputMask);
    SetText(BoxState, LangText(connected ? Text::SplitterConnected : Text::SplitterDisconnected));
    const bool inInches = GetAppPreferences().InInches();
    for (int input = 0; input < SplitterInputs; ++input) {
        const bool active = connected && record.encoderInputMask >> input & 1;
        QString ticks = LangText(Text::NoData), position = ticks;
        if (active && !record.encoderSamples.empty()) {
            const EncoderSample& sample = record.encoderSamples.back();
            const double millimetres = sample.positions[size_t(input)];
            ticks = QStringLiteral("%1: %2")
                        .arg(LangText(Text::SplitterTicks))
                        .arg(SignedTicks(sample.ticks[size_t(input)]));
            position = QStringLiteral("%1: %2%3")
                           .arg(LangText(Text::Position))
                           .arg(inInches ? millimetres / MillimetresPerInch : millimetres, 0, 'f',
                                inInches ? 2 : 1)
                           .arg(LengthUnitText(inInches));
        }
        SetText(State + input, LangText(active ? Text::Active : Text::SplitterInputIdle));
        SetText(Ticks + input, ticks);
        SetText(Position + input, position);
    }
}
