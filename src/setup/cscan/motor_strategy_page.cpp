#include "setup/cscan/motor_strategy_page.h"

#include "foundation/language.h"
#include "link/instrument_connection.h"
#include "link/motor_client.h"
#include "model/cscan_store.h"
#include "setup/cscan/page_params.h"
#include "setup/encoders/encoder_names.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QAbstractButton>
#include <QComboBox>

namespace {

using StrategyPage = CDLG_MotorXyScanningStrategy;

struct PatternChoice {
    int Id;
    ScanPattern Pattern;
    PictureId Picture;
    int LabelId;
    Text Label;
};
constexpr PatternChoice PatternChoices[] = {
    {StrategyPage::LengthPattern, ScanPattern::Length, PictureId::PatternLength, 1536,
     Text::Length},
    {StrategyPage::WidthPattern, ScanPattern::Width, PictureId::PatternWidth, 1537, Text::Width},
    {StrategyPage::SpiralPattern, ScanPattern::Spiral, PictureId::PatternSpiral, 1538,
     Text::Spiral},
};

struct EncoderChoice {
    int List;
    const char* StoredAs;
    QString CMotorXYScanSettings::*Name;
};
constexpr EncoderChoice EncoderChoices[] = {
    {StrategyPage::SingleList, "CurrentEncoder", &CMotorXYScanSettings::SingleEncoderName},
    {StrategyPage::XList, "CurrentMultiEncoderX", &CMotorXYScanSettings::XAxisEncoderName},
    {StrategyPage::YList, "CurrentMultiEncoderY", &CMotorXYScanSettings::YAxisEncoderName},
};

constexpr QLatin1String WantsSingleName("SingleEncoder");
constexpr std::array<const char*, 2> InputNames = {"XInput", "YInput"};

CRegistry StrategyKey() {
    return SetupKey("Motor XY Strategy");
}

} // namespace

CDLG_MotorXyScanningStrategy::CDLG_MotorXyScanningStrategy()
    : CSetupPage(LangText(Text::ScanningStrategy), {590, 540}) {
    AddParam(ScanSpeedParam(ScanSpeed), {20, 10, 265, RowHeight},
             ShownScanSpeed(m_settings.ScanSpeed, m_factor));
    AddParam(MotorStepParam(ScanPitch, Text::ScanPitch, 2), {305, 10, 265, RowHeight},
             m_settings.ScanPitch);
    AddGroup(1532, Text::ScanningStrategy, {20, 60, 550, 425});
    AddPatterns();
    AddEncoderControls();
    AddBackAndNext();
}

void CDLG_MotorXyScanningStrategy::AddPatterns() {
    constexpr int Pitch = 131;
    const auto chosen =
        std::ranges::find(PatternChoices, m_settings.ScanStrategy, &PatternChoice::Pattern);
    AddChoices({{LengthPattern, {}}, {WidthPattern, {}}, {SpiralPattern, {}}}, {35, 108, 175, 104},
               int(chosen - PatternChoices), Pitch);
    for (const PatternChoice& choice : PatternChoices) {
        auto& radio = Control<QAbstractButton>(choice.Id);
        const QPixmap picture = PicturePixmap(choice.Picture);
        radio.setIcon(picture);
        radio.setIconSize(picture.deviceIndependentSize().toSize());
        radio.setAccessibleName(LangText(choice.Label));
        AddLabel(choice.LabelId, LangText(choice.Label), {55, radio.y() - 20, 140, 20});
    }
}

void CDLG_MotorXyScanningStrategy::AddEncoderControls() {
    int32_t wantsSingle = m_settings.SingleEncoder;
    if (m_settings.ScanStrategy == ScanPattern::Spiral)
        StrategyKey().ReadInt(WantsSingleName, wantsSingle);
    m_wantsSingle = wantsSingle != 0;
    AddCheck(UseEncoder, Text::UseEncoder, {240, 108, 310, 24}, m_settings.UsingEncoder);
    AddGroup(1542, Text::EncoderLabel, {235, 145, 320, 265});
    AddChoices({{SingleEncoder, Text::SingleEncoder}, {MultiEncoder, Text::MultiEncoder}},
               {245, 177, 220, 24}, !m_settings.SingleEncoder, 95);
    AddLabel(SingleAxis, {}, {265, 210, 70, 32}, Qt::AlignLeft);
    AddLabel(1547, LangText(Text::XAxis), {265, 315, 70, 32}, Qt::AlignLeft);
    AddLabel(1548, LangText(Text::YAxis), {265, 360, 70, 32}, Qt::AlignLeft);
    AddLabel(1550, QStringLiteral("#"), {495, 292, 50, 20});
    for (const auto& [id, place] : {std::pair{SingleList, QRect(340, 210, 150, 32)},
                                    {XList, {340, 315, 150, 32}},
                                    {XInput, {495, 315, 50, 32}},
                                    {YList, {340, 360, 150, 32}},
                                    {YInput, {495, 360, 50, 32}}}) {
        auto* list = new QComboBox;
        AddControl(list, id);
        list->setGeometry(place);
        list->setFont(UiFont(9));
    }
    for (const EncoderChoice& choice : EncoderChoices)
        connect(&List(choice.List), &QComboBox::activated, this,
                [this, id = choice.List] { OnEncoderSelected(id); });
    for (const int id : {XInput, YInput})
        connect(&List(id), &QComboBox::activated, this,
                &CDLG_MotorXyScanningStrategy::OnInputSelected);
    LoadInputs();
}

CDLG_MotorXyScanningStrategy::~CDLG_MotorXyScanningStrategy() {
    StrategyKey().WriteInt(WantsSingleName, m_wantsSingle);
    m_settings.SaveToRegistry();
}

QComboBox& CDLG_MotorXyScanningStrategy::List(int id) const {
    return Control<QComboBox>(id);
}

void CDLG_MotorXyScanningStrategy::OnInitDialog() {
    MotorClient().SendMotorCode(MotorCode::Code7);
    InstrumentLink().RequestEncoderList();
    SendEncoderMode();
}

void CDLG_MotorXyScanningStrategy::ShowState() {
    m_settings.ScanSpeed = WholeScanSpeed(ValueOf(ScanSpeed) * m_factor);
    m_settings.ScanPitch = ValueOf(ScanPitch);
    for (const PatternChoice& choice : PatternChoices)
        if (IsChecked(choice.Id))
            m_settings.ScanStrategy = choice.Pattern;
    const bool used = m_settings.UsingEncoder = IsChecked(UseEncoder);
    const bool single = m_settings.SingleEncoder = IsChecked(SingleEncoder);

    SetText(SingleAxis, LangText(IsChecked(LengthPattern) ? Text::YAxis : Text::XAxis));
    EnableControl(1542, used);
    EnableControl(SingleEncoder, used && !IsChecked(SpiralPattern));
    EnableControl(MultiEncoder, used);
    for (const int id : {SingleAxis, SingleList})
        EnableControl(id, used && single);
    for (const int id : {1547, 1548, 1550, int(XList), int(YList)})
        EnableControl(id, used && !single);
    for (const int id : {XInput, YInput})
        EnableControl(id, used && !single && List(id).count() > 0);
}

void CDLG_MotorXyScanningStrategy::OnButton(int id) {
    if (!IsChecked(SpiralPattern) && (id == SingleEncoder || id == MultiEncoder))
        m_wantsSingle = id == SingleEncoder;
    const bool isLines = id == LengthPattern || id == WidthPattern;
    if (!isLines || IsChecked(SingleEncoder) != m_wantsSingle)
        SendEncoderMode();
}

// --- Encoders

void CDLG_MotorXyScanningStrategy::SendEncoderMode() {
    const bool single = m_wantsSingle && !IsChecked(SpiralPattern);
    Control<QAbstractButton>(single ? SingleEncoder : MultiEncoder).setChecked(true);
    InstrumentLink().SendEncoderMode(IsChecked(MultiEncoder));
}

intptr_t CDLG_MotorXyScanningStrategy::OnMessage(const Message& message) {
    if (message.id == MessageId::EncoderList)
        OnEncoderList();
    else if (message.id == MessageId::DefaultEncoders)
        OnDefaultEncoders();
    return CSetupPage::OnMessage(message);
}

void CDLG_MotorXyScanningStrategy::OnEncoderList() {
    for (int slot = 0; slot < CEncoderList::AxisCount; ++slot)
        EncoderList().AssignToAxis(DefaultEncoderName, 1 << slot);
    for (const EncoderChoice& choice : EncoderChoices) {
        QString name;
        StrategyKey().ReadString(QLatin1String(choice.StoredAs), name);
        ListEncoders(List(choice.List), name);
    }
    if (m_settings.SingleEncoder && List(SingleList).currentIndex() >= 0) {
        InstrumentLink().SendEncoderSelect(List(SingleList).currentText());
        InstrumentLink().SendEncoderAxisMask(1); // from here on it counts
    }
}

void CDLG_MotorXyScanningStrategy::OnEncoderSelected(int list) {
    const QString name = List(list).currentText();
    if (list == SingleList && CurrentInstrument().HardwareGeneration < 2) {
        InstrumentLink().SendEncoderSelect(name);
        InstrumentLink().SendEncoderAxisMask(1);
    } else if (list == SingleList && EncoderList().AssignToAxis(name, 1)) {
        CEncoderInfo& axis = *EncoderList().GetAxis(0);
        axis.zeroTicks = axis.ticks;
    }
    const auto choice = std::ranges::find(EncoderChoices, list, &EncoderChoice::List);
    StrategyKey().WriteString(QLatin1String(choice->StoredAs), name);
    TakeEncoderNames();
}

void CDLG_MotorXyScanningStrategy::TakeEncoderNames() {
    for (const EncoderChoice& choice : EncoderChoices) {
        QString name = List(choice.List).currentText();
        if (const CEncoderInfo* encoder = EncoderList().FindByName(name);
            encoder && encoder->scale > 0)
            name += QString::asprintf(" %.3f Ticks/MM", 1 / double(encoder->scale));
        m_settings.*choice.Name = name;
    }
}

void CDLG_MotorXyScanningStrategy::OnDefaultEncoders() {
    constexpr int32_t AllInputs = 15;
    CInstrumentLink& link = InstrumentLink();
    if (link.EncoderMode() == 0)
        return;
    link.SendEncoderCommand(MakeEncoderSelectAxesPayload(
        AllInputs, QStringList(CEncoderList::AxisCount, DefaultEncoderName)));
    link.SendEncoderAxisMask(AllInputs);
}

/// Older versions have only kept the places in the lists, and the inputs with the scan's set-up.
void CDLG_MotorXyScanningStrategy::LoadInputs() {
    if (m_settings.XAxisEncoderIndex != m_settings.YAxisEncoderIndex)
        m_inputs = {QString::number(m_settings.XAxisEncoderIndex + 1),
                    QString::number(m_settings.YAxisEncoderIndex + 1)};
    for (const size_t axis : {0, 1})
        StrategyKey().ReadString(QLatin1String(InputNames[axis]), m_inputs[axis]);
}

void CDLG_MotorXyScanningStrategy::OnInputSelected() {
    for (const auto& [axis, id] : {std::pair{0, XInput}, {1, YInput}}) {
        QString& chosen = m_inputs[size_t(axis)];
        if (List(id).currentIndex() >= 0) // else it is missing, and stays chosen
            chosen = List(id).currentText();
        StrategyKey().WriteString(QLatin1String(InputNames[size_t(axis)]), chosen);
    }
}

/// The inputs on offer are those that the instrument reports.
void CDLG_MotorXyScanningStrategy::OnDataPacket(const CLinkDataRecord& record) {
    if (m_settings.SingleEncoder ||
        std::exchange(m_inputMask, record.encoderInputMask) == record.encoderInputMask)
        return;
    QStringList inputs;
    for (int input = 0; input < CEncoderList::AxisCount; ++input)
        if (m_inputMask >> input & 1)
            inputs << QString::number(input + 1);
    // They may be reported in several steps. One that is missing is not replaced: its encoder has
    // another scale.
    for (const auto& [axis, id] : {std::pair{0, XInput}, {1, YInput}}) {
        const QString& chosen = m_inputs[size_t(axis)];
        List(id).clear();
        List(id).addItems(inputs);
        List(id).setPlaceholderText(chosen.isEmpty() ? QString() : chosen + u'?');
        List(id).setCurrentIndex(chosen.isEmpty() ? std::min(axis, int(inputs.size()) - 1)
                                                  : int(inputs.indexOf(chosen)));
    }
    Refresh();
}

bool CDLG_MotorXyScanningStrategy::ApplyEncoders() {
    if (EncoderList().GetEncoders().empty() || List(SingleList).count() == 0) {
        ShowPopup(Text::EncodersGroup, Text::NoEncoder);
        return false;
    }
    for (const EncoderChoice& choice : EncoderChoices) {
        QString name;
        if (m_settings.SingleEncoder != (choice.List == SingleList) ||
            List(choice.List).currentIndex() >= 0)
            continue;
        StrategyKey().ReadString(QLatin1String(choice.StoredAs), name);
        ShowPopup(Text::EncodersGroup, MissingEncoderText(name));
        return false;
    }
    if (!m_settings.SingleEncoder)
        return ApplyDualEncoders();
    EncoderList().AssignToAxis(List(SingleList).currentText(), 1);
    return true;
}

bool CDLG_MotorXyScanningStrategy::ApplyDualEncoders() {
    const int x = List(XInput).currentText().toInt() - 1,
              y = List(YInput).currentText().toInt() - 1;
    if (x < 0 || y < 0 || x == y) {
        ShowPopup(Text::EncodersGroup,
                  x < 0 || y < 0 ? Text::CheckDualEncoders : Text::EncodersShareInput);
        return false;
    }
    OnInputSelected();
    m_settings.XAxisEncoderIndex = int16_t(x);
    m_settings.YAxisEncoderIndex = int16_t(y);
    StrategyKey().WriteString(QStringLiteral("XIndex"), // as other programs need them
                              QString::number(List(XInput).currentIndex()));
    StrategyKey().WriteString(QStringLiteral("YIndex"),
                              QString::number(List(YInput).currentIndex()));

    QStringList names{List(XList).currentText(), List(YList).currentText()};
    EncoderList().AssignToAxis(names[0], 1 << x);
    EncoderList().AssignToAxis(names[1], 1 << y);
    if (y < x) // they go out in the order of their inputs
        names.swapItemsAt(0, 1);
    m_inputMask = 1 << x | 1 << y;
    InstrumentLink().SendEncoderCommand(MakeEncoderSelectAxesPayload(m_inputMask, names));
    InstrumentLink().SendEncoderAxisMask(m_inputMask);
    return true;
}

// --- Leaving

void CDLG_MotorXyScanningStrategy::OnBack() {
    if (CInstrumentConnection* connection = InstrumentConnection())
        connection->CalibrationFiles().SendCalibrationToInstrument(CalibrationKind::Motor,
                                                                   CalibrationFile::Motor);
    Leave(PageResult::Back);
}

void CDLG_MotorXyScanningStrategy::OnNext() {
    if (const MotorRefusal refusal = CheckMotorPath(BuildPath(m_settings.InMillimetres(m_unit))))
        return ShowPopup(Text::ScanningStrategy, *refusal);
    if (LeavesCellsOut(m_settings.InMillimetres(m_unit), double(m_settings.ScanIdx) * m_factor)) {
        const auto length = [this](double value) {
            return QString::number(value, 'f', 2) + u' ' + UnitText();
        };
        return ShowPopup(Text::ScanningStrategy, LangText(Text::PitchLeavesLinesOut)
                                                     .arg(length(m_settings.ScanPitch),
                                                          length(double(m_settings.ScanIdx))));
    }
    if (m_settings.UsingEncoder && !ApplyEncoders())
        return;
    TakeEncoderNames();
    Leave(PageResult::Next);
}
