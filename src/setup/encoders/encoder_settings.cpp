#include "setup/encoders/encoder_settings.h"

#include "foundation/language.h"
#include "link/encoder_list.h"
#include "link/instrument_connection.h"
#include "link/motor_client.h"
#include "model/preferences.h"
#include "setup/encoders/encoder_calibration.h"
#include "setup/encoders/encoder_names.h"
#include "setup/encoders/encoder_test.h"
#include "ui/buttons.h"
#include "ui/file_list.h"
#include "ui/gray_cover.h"
#include "ui/message_box.h"
#include "ui/modeless_notice.h"
#include "ui/name_dialog.h"
#include "ui/num_pad.h"
#include "ui/selection_dialog.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QLabel>
#include <QListWidget>
#include <QPainter>

static constexpr ControlLayout EncoderSettingsControls[] = {
    {CEncSettings::Title, Make<QLabel>, {}, Text::EncodersTitle},
    {CEncSettings::List, Make<QListWidget>},
    {CEncSettings::TicksLabel, Make<QLabel>},
    {CEncSettings::New, Make<CSmallButton>, {}, Text::New},
    {CEncSettings::Rename, Make<CSmallButton>, {}, Text::Rename},
    {CEncSettings::Test, Make<CSmallButton>, {}, Text::Test},
    {CEncSettings::Calibrate, Make<CSmallButton>, {}, Text::Calibrate},
    {CEncSettings::Delete, Make<CSmallButton>, {}, Text::Delete},
    {IDOK, Make<CSmallButton>, {}, Text::Close},
};

CEncSettings::CEncSettings(QWidget* parent)
    : CDialogNC({.Controls = EncoderSettingsControls, .CaptionId = Text::EncoderSettings}, parent),
      m_inInches(GetAppPreferences().InInches()) {
    ResizeClient({400, 300});
    PlaceControl(Title, {10, 6, 260, 20});
    PlaceControl(List, {10, 28, 260, 190});
    PlaceControl(TicksLabel, {10, 224, 380, 20});
    for (const int id : {Title, List, TicksLabel})
        FindControl(id)->setFont(UiFont(10));
    for (int id = New; id <= Delete; ++id)
        PlaceControl(id, {280, 28 + 40 * (id - New), 110, 30});
    PlaceControl(IDOK, {145, 260, 110, 32});
    const auto button = [this](int id) { return &Control<CSmallButton>(id); };
    CSmallButton::SetCommonFontSize({button(New), button(Rename), button(Test), button(Calibrate),
                                     button(Delete), button(IDOK)},
                                    11);
    connect(&Encoders(), &QListWidget::itemSelectionChanged, this,
            &CEncSettings::OnEncoderSelChange);
    OnEncoderSelChange();
    if (const CInstrumentConnection* connection = InstrumentConnection())
        connect(connection, &CInstrumentConnection::ConnectionLost, this, [this] {
            m_encoderPresent = false; // or changes would seem to be made
            Encoders().clear();
            OnEncoderSelChange();
        });
    connect(&MotorClient(), &CMotorClient::Ready, this, [this] {
        ShowModelessNotice(this, {.Text = LangText(Text::MotorProgramConnected),
                                  .Icon = MessageIcon::Information,
                                  .Caption = QStringLiteral("KAVORN QTR"),
                                  .Buttons = {{IDOK, LangText(Text::Close)}}});
    });
}

void CEncSettings::OnInitDialog() {
    CentreWindow();
    SetResizable(false);
    TakeKeys();
    m_session.emplace(*this);
    InstrumentLink().SendExtraTofAccuracy(1, 0);
    InstrumentLink().RequestEncoderList();
}

void CEncSettings::done(int result) {
    m_session.reset();
    CDialogNC::done(result);
}

void CEncSettings::OnPaint(QPainter& painter) {
    painter.setPen(ThemeColor(ThemeText));
    painter.drawLine(10, 251, ClientRect().width() - 10, 251);
}

// --- The list

QListWidget& CEncSettings::Encoders() const {
    return Control<QListWidget>(List);
}

QString CEncSettings::Selected() const {
    const QList<QListWidgetItem*> selected = Encoders().selectedItems();
    return selected.isEmpty() ? QString() : selected.front()->text();
}

intptr_t CEncSettings::OnMessage(const Message& message) {
    switch (message.id) {
    case MessageId::EncoderList:
        OnEncoderList();
        return 0;
    case MessageId::AScanData:
        if (const CLinkDataRecord& record = **message.Data<const CLinkDataRecord*>(); !record.cut) {
            m_encoderPresent = record.encoderConnected;
            UpdateButtons();
        }
        return 0;
    case MessageId::MotorController:
        if (message.code != 0)
            MotorClient().Start();
        return 0;
    default:
        return CDialogNC::OnMessage(message);
    }
}

void CEncSettings::OnEncoderList() {
    const QString selected = m_toSelect.isEmpty() ? Selected() : std::exchange(m_toSelect, {});
    Encoders().clear();
    for (const CEncoderInfo& encoder : EncoderList().GetEncoders()) {
        auto* row = new QListWidgetItem(encoder.name, &Encoders());
        row->setSizeHint(QSize(0, CFileListCtrl::RowHeight) * ZoomOf(*this));
    }
    if (const QString before = std::exchange(m_renamed, {});
        !before.isEmpty() && EncoderList().Contains(selected) && !EncoderList().Contains(before))
        CarryEncoderChoices(before, selected);
    EncoderList().AssignToAxis(DefaultEncoderName, 1);
    Encoders().setCurrentRow(EncoderList().IndexOf(selected));
    OnEncoderSelChange();
    EncoderSession::SendCalibration();
}

/// Also with inches it is shown as it is typed.
void CEncSettings::OnEncoderSelChange() {
    QString text = QStringLiteral("%1 (%2): ")
                       .arg(LangText(Text::Calibration), LangText(Text::TicksPerMillimetre));
    if (const CEncoderInfo* encoder = EncoderList().FindByName(Selected())) {
        EncoderList().AssignToAxis(encoder->name, 1);
        const double ticks = 1 / double(encoder->scale);
        text += std::isfinite(ticks) ? QString::number(ticks, 'f', 3) : QStringLiteral("---");
    }
    SetText(TicksLabel, text);
    UpdateButtons();
}

void CEncSettings::UpdateButtons() {
    const bool selected = !Selected().isEmpty();
    EnableControl(New, m_encoderPresent);
    for (const int id : {Rename, Delete})
        EnableControl(id, selected);
    for (const int id : {Test, Calibrate})
        EnableControl(id, selected && m_encoderPresent);
}

// --- Commands

void CEncSettings::OnCommand(int id) {
    switch (id) {
    case New:
        OnNewEncoder();
        break;
    case Rename:
        OnRenameEncoder();
        break;
    case Test:
        OnTestEncoder();
        break;
    case Calibrate:
        InstrumentLink().SendEncoderSelect(Selected());
        CalibrateEncoder(Selected());
        break;
    case Delete:
        if (ModalMessageBox(this, LangText(Text::DeleteEncoderQuestion).arg(Selected()),
                            MessageIcon::Question, MessageButtons::YesElseNo) != IDYES)
            return;
        InstrumentLink().SendEncoderDelete(Selected());
        Encoders().setCurrentRow(-1);
        break;
    default:
        return CDialogNC::OnCommand(id);
    }
    InstrumentLink().RequestEncoderList(); // also without a change: a step may have missed one
}

void CEncSettings::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Escape)
        EndDialog(IDOK);
}

void CEncSettings::OnNewEncoder() {
    const std::optional<float> scale = FindScale();
    if (const std::optional<QString> name = scale ? AskForName({}) : std::nullopt) {
        InstrumentLink().SendEncoderAdd(*name, *scale);
        m_toSelect = *name;
    }
}

void CEncSettings::OnRenameEncoder() {
    const QString before = Selected();
    if (const std::optional<QString> name = AskForName(before)) {
        InstrumentLink().SendEncoderRename(before, *name);
        Encoders().setCurrentRow(-1);
        m_toSelect = *name;
        m_renamed = before;
    }
}

void CEncSettings::OnTestEncoder() {
    const QString name = Selected();
    const CEncoderInfo* encoder = EncoderList().FindByName(name);
    if (!encoder)
        return;
    InstrumentLink().SendEncoderSelect(name);
    if (RunTest(encoder->scale, false) == CEncTest::Again)
        CalibrateEncoder(name);
}

void CEncSettings::CalibrateEncoder(const QString& name) {
    const CEncoderInfo* encoder = EncoderList().FindByName(name);
    if (const std::optional<float> scale = FindScale(encoder ? encoder->scale : 0))
        InstrumentLink().SendEncoderCalibration(name, *scale);
}

// --- The steps

std::optional<float> CEncSettings::FindScale(float before) {
    const CInstrumentLink& link = InstrumentLink(); // it may be lost at any step
    for (Method method; (method = ChooseCalibrationMethod()) != NoMethod && link.IsConnected();) {
        const std::optional<float> scale = method == ByTravel ? MeasureScale() : EnterScale(before);
        const int verdict = scale && link.IsConnected() ? RunTest(*scale, true) : IDCANCEL;
        if (verdict != CEncTest::Again)
            return verdict == IDOK ? scale : std::nullopt;
    }
    return {};
}

CEncSettings::Method CEncSettings::ChooseCalibrationMethod() {
    CDLG_DynamicSelection choice(this);
    choice.SetupButtons({{LangText(Text::MoveEncoder), ByTravel},
                         {LangText(Text::EnterValue), ByValue},
                         {LangText(Text::Cancel), NoMethod}});
    choice.SetTitle(LangText(Text::CalibrationMethod));
    Method method = NoMethod;
    connect(&choice, &CDLG_DynamicSelection::Chosen, &choice, [&](int value) {
        method = Method(value);
        choice.EndDialog(IDOK);
    });
    DoModalOverGrayCover(this, choice);
    return method;
}

std::optional<float> CEncSettings::MeasureScale() {
    CEncCalib calibration(m_inInches, this);
    if (DoModalOverGrayCover(this, calibration) != IDOK)
        return {};
    return calibration.Scale();
}

std::optional<float> CEncSettings::EnterScale(float before) {
    constexpr float MostTicks = 1000, InPlaceOfZero = 0.1f;
    CDLG_NumPad pad(this);
    pad.SetDecimals(3);
    pad.SetTitle(LangText(Text::TicksPerMillimetre));
    const double shown = pad.Value = before != 0 ? 1 / double(before) : 0;
    if (DoModalOverGrayCover(this, pad) != IDOK)
        return {};
    if (before != 0 && pad.Value == shown)
        return before; // he typed nothing
    const auto typed = float(pad.Value);
    const float ticks = typed == 0 ? InPlaceOfZero : std::clamp(typed, -MostTicks, MostTicks);
    if (ticks != typed)
        ModalMessageBox(this, LangText(typed == 0 ? Text::ValueMustNotBeZero : Text::ValueLimited),
                        MessageIcon::Error);
    return 1 / ticks;
}

int CEncSettings::RunTest(float scale, bool isNew) {
    CEncTest test(scale, isNew, m_inInches, this);
    return DoModalOverGrayCover(this, test);
}

std::optional<QString> CEncSettings::AskForName(const QString& name) {
    CEncNameDlg dialog(this);
    dialog.Name = name;
    dialog.EscapeAsks = name.isEmpty(); // a new encoder's calibration would be lost
    dialog.UsedNames.emplace();
    for (const CEncoderInfo& encoder : EncoderList().GetEncoders())
        *dialog.UsedNames << encoder.name;
    if (DoModalOverGrayCover(this, dialog) != IDOK)
        return {};
    return dialog.Name;
}
