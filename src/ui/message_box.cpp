#include "ui/message_box.h"

#include "foundation/language.h"
#include "foundation/logger.h"
#include "foundation/result_info.h"
#include "ui/buttons.h"
#include "ui/modal.h"
#include "ui/num_pad.h"
#include "ui/progress.h"
#include "ui/theme.h"
#include "ui/unattended.h"
#include "ui/under_way.h"
#include "ui/zoom.h"

#include <QLabel>
#include <QTimer>

static constexpr int LabelId = 1177;
static constexpr int Button1Id = 1175;
static constexpr int Button2Id = 1176;
static constexpr int CancelId = 1142;

static constexpr ControlLayout MessageBoxControls[] = {
    {.Id = LabelId, .Factory = Make<QLabel>},
    {.Id = Button1Id, .Factory = Make<CSmallButton>},
    {.Id = Button2Id, .Factory = Make<CSmallButton>},
    {.Id = CancelId, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
static constexpr DialogLayout MessageBoxLayout = {
    .Controls = MessageBoxControls, .Frame = DialogLayout::OwnFrame, .CloseButton = false};

static constexpr QSize DefaultClient = {400, 200};
static constexpr int Margin = 20;
static constexpr int ButtonStrip = 40;
static constexpr int ButtonHeight = 30;

static QFont TextFont() {
    return UiFont(11, QFont::Normal);
}

CDLG_MessageBox::CDLG_MessageBox(QWidget* parent) : CBaseDialog(MessageBoxLayout, parent) {}

void CDLG_MessageBox::CreateWhenFree() {
    constexpr int LookAgain = 100; // ms
    if (HasModalDialog(parentWidget()) || CDLG_NumPad::IsOpenOver(*parentWidget()))
        QTimer::singleShot(LookAgain, this, &CDLG_MessageBox::CreateWhenFree);
    else
        Create();
}

void CDLG_MessageBox::SetButton1Text(const QString& text) {
    m_content.Button1 = text;
    SetText(Button1Id, text);
}

void CDLG_MessageBox::ChangeText(const QString& text) {
    if (std::exchange(m_content.Text, text) == text)
        return;
    SetText(LabelId, text);
    Place();
}

void CDLG_MessageBox::OnInitDialog() {
    setWindowTitle(m_content.Caption);
    auto& text = Control<QLabel>(LabelId);
    text.setTextFormat(Qt::PlainText);
    text.setWordWrap(true);
    text.setAlignment(Qt::AlignCenter);
    text.setFont(TextFont());
    text.setText(m_content.Text);
    text.setFocus(); // Tab then begins with the first button
    SetText(Button1Id, m_content.Button1);
    SetText(Button2Id, m_content.Button2);
    FindControl(Button2Id)->setVisible(!m_content.Button2.isEmpty());
    FindControl(CancelId)->setVisible(m_content.Cancel);
    Place();
    if (m_content.TakesKeys)
        TakeKeys();
    if (parentWidget())
        parentWidget()->installEventFilter(this);
}

/// It doesn't always block its parent, which may be maximised meanwhile.
bool CDLG_MessageBox::eventFilter(QObject* parent, QEvent* event) {
    if (event->type() == QEvent::Resize)
        QTimer::singleShot(0, this, [this] { // when the parent has grown
            GrowWithOwner();
            Place();
            if (!isModal())
                KeepOffStop(*this);
        });
    return CBaseDialog::eventFilter(parent, event);
}

void CDLG_MessageBox::Place() {
    if (m_placement) {
        MoveWindow(m_placement());
    } else {
        ResizeClient(DefaultClient);
        CentreWindow();
    }
    FitHeight();
}

/// As high as the wrapped text and one more line, around the middle that it has.
void CDLG_MessageBox::FitHeight() {
    const QFontMetrics metrics(TextFont()); // in the design, as all of it
    const QRect space(0, 0, ClientRect().width() - 2 * Margin, QWIDGETSIZE_MAX);
    const QString text = m_content.Text.trimmed();
    const int textHeight =
        text.isEmpty() ? 0 : metrics.boundingRect(space, Qt::TextWordWrap, text).height();
    const int height = textHeight + metrics.height() + Margin + ButtonStrip;
    const int middle = geometry().center().y();
    ResizeClient({ClientRect().width(), height});
    move(x(), middle - this->height() / 2);
}

QList<QWidget*> CDLG_MessageBox::ShownButtons() const {
    QList<QWidget*> shown;
    for (const int id : {Button1Id, Button2Id, CancelId})
        if (QWidget* button = FindControl(id); !button->isHidden())
            shown << button;
    return shown;
}

void CDLG_MessageBox::OnSize(const QSize& size) {
    const QList<QWidget*> buttons = ShownButtons();
    const int count = int(buttons.size());
    const int width = std::min(120, (size.width() - 10 * (count + 1)) / count);
    const int gap = (size.width() - width * count) / (count + 1);
    const QRect first(gap, size.height() - ButtonStrip, width, ButtonHeight);
    for (const int id : {Button1Id, Button2Id, CancelId}) // also those that are hidden
        PlaceControl(id, first);
    for (int i = 0; i < count; ++i)
        PlaceZoomed(*buttons[i], first.translated(i * (width + gap), 0));
    PlaceControl(LabelId, QRect(QPoint(Margin, Margin), QPoint(size.width() - Margin - 1,
                                                               size.height() - ButtonStrip - 1)));
    CSmallButton::SetCommonFontSize({&Control<CSmallButton>(Button1Id),
                                     &Control<CSmallButton>(Button2Id),
                                     &Control<CSmallButton>(CancelId)},
                                    10);
}

void CDLG_MessageBox::OnCommand(int id) {
    if (id == Button1Id)
        GiveAnswer(Button1);
    else if (id == Button2Id)
        GiveAnswer(Button2);
    else if (id == CancelId || (id == IDCANCEL && m_content.Cancel))
        GiveAnswer(Cancel);
    // A box without Cancel wants one of its answers: the desktop can't close it.
}

void CDLG_MessageBox::GiveAnswer(AnswerCode answer) {
    m_answer = answer;
    if (auto* owner = dynamic_cast<MessageTarget*>(parentWidget()))
        Post(owner, {MessageId::MessageBoxAnswer, answer});
    if (answer == Cancel)
        EndDialog(IDCANCEL);
    else if (m_content.CloseOnAnswer)
        EndDialog(IDOK);
}

void CDLG_MessageBox::OnKey(InstrumentKey key) {
    const auto has = [key](const std::vector<InstrumentKey>& keys) {
        return std::ranges::find(keys, key) != keys.end();
    };
    if (m_content.Cancel && key == InstrumentKey::Escape)
        GiveAnswer(Cancel);
    else if (has(m_content.Button1Keys))
        GiveAnswer(Button1);
    else if (!m_content.Button2.isEmpty() && has(m_content.Button2Keys))
        GiveAnswer(Button2);
}

// --- Telling and asking

static Notice::Button OkButton() {
    // The box that says that the texts are missing needs its button, too.
    const QString text = LangText(Text::Ok);
    return {IDOK, text.isEmpty() ? QStringLiteral("OK") : text};
}

static std::vector<Notice::Button> ButtonsOf(MessageButtons buttons) {
    const Notice::Button cancel = {IDCANCEL, LangText(Text::Cancel)},
                         yes = {IDYES, LangText(Text::Yes)}, no = {IDNO, LangText(Text::No)};
    switch (buttons) {
    case MessageButtons::Ok:
        break;
    case MessageButtons::OkCancel:
        return {OkButton(), cancel};
    case MessageButtons::YesNo:
    case MessageButtons::YesElseNo:
    case MessageButtons::YesUnlessNo:
        return {yes, no};
    case MessageButtons::YesNoCancel:
        return {yes, no, cancel};
    }
    return {OkButton()};
}

int ModalMessageBox(QWidget* owner, const QString& text, MessageIcon icon, MessageButtons buttons,
                    const QString& caption) {
    CNoticeBox box(owner, {.Text = text,
                           .Icon = icon,
                           .Caption = caption,
                           .Buttons = ButtonsOf(buttons),
                           .Default = buttons == MessageButtons::YesElseNo ? 1u : 0u,
                           .Esc = buttons == MessageButtons::YesNo         ? Notice::WayOut::None
                                  : buttons == MessageButtons::YesUnlessNo ? Notice::WayOut::Default
                                                                           : Notice::WayOut::Last});
    const std::vector<Notice::Button>& answers = box.Content().Buttons;
    if (Provide<Unattended>::Current())
        return answers[box.Content().Default].Result;
    const int result = box.DoModal();
    if (box.FindControl(result))
        return result;
    return buttons == MessageButtons::YesUnlessNo ? IDYES : answers.back().Result;
}

bool Agrees(QWidget* owner, Text question) {
    return ModalMessageBox(owner, LangText(question), MessageIcon::Question,
                           MessageButtons::YesElseNo) == IDYES;
}

int MessageBoxWithCustomButtons(QWidget* owner, const QString& text, const QStringList& labels) {
    constexpr int FirstId = 101; // clear of IDCANCEL
    Notice notice{.Text = text,
                  .Icon = MessageIcon::None,
                  .Esc = labels.size() != 2 ? Notice::WayOut::Last : Notice::WayOut::None};
    for (int place = 0; place < labels.size(); ++place)
        notice.Buttons.push_back({FirstId + place, labels[place]});
    const int result = CNoticeBox(owner, notice).DoModal();
    return result < FirstId ? -1 : result - FirstId + 1;
}

void TellFailure(QWidget* owner, const QString& what, const QString& path, const QString& why) {
    Logger().Log(CLogger::LevelWarning, QStringList{what, path, why}.join(u' '));
    if (Unattended* nobody = Provide<Unattended>::Current())
        nobody->Failures << path;
    CNoticeBox(owner, {.Text = what,
                       .Path = path,
                       .Reason = why,
                       .Icon = MessageIcon::Error,
                       .Buttons = {OkButton()}})
        .DoModal();
}

void TellFailure(QWidget* owner, const QString& what, const QString& path, ResultCode why) {
    if (why != ResultCode::Ok && why != ResultCode::Cancelled)
        TellFailure(owner, what, path, GetResultText(why));
}

bool TellIfSilent(QWidget* owner, Text what, const QString& path) {
    if (AwaitDrive(owner, path))
        return false;
    TellFailure(owner, LangText(what), path, FormatSystemError(ETIMEDOUT));
    return true;
}

void ShowResultMessage(QWidget* owner, ResultCode result) {
    ModalMessageBox(owner, GetResultText(result, true), MessageIcon::Error);
}
