#include "ui/message_box.h"

#include "foundation/language.h"
#include "ui/buttons.h"
#include "ui/theme.h"

#include <QLabel>
#include <QMessageBox>
#include <QPushButton>

#include <map>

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
static constexpr DialogLayout MessageBoxLayout = {.Id = 353,
                                                  .Controls = MessageBoxControls,
                                                  .Frame = DialogLayout::OwnFrame,
                                                  .CloseButton = false};

static constexpr QSize DefaultClient = {400, 200};
static constexpr int Margin = 20;
static constexpr int ButtonStrip = 40;
static constexpr int ButtonHeight = 30;

CDLG_MessageBox::CDLG_MessageBox(QWidget* parent) : CBaseDialog(MessageBoxLayout, parent) {}

void CDLG_MessageBox::SetButton1Text(const QString& text) {
    m_content.Button1 = text;
    SetText(Button1Id, text);
}

void CDLG_MessageBox::OnInitDialog() {
    setWindowTitle(m_content.Caption);
    auto& text = Control<QLabel>(LabelId);
    text.setTextFormat(Qt::PlainText);
    text.setWordWrap(true);
    text.setAlignment(Qt::AlignCenter);
    text.setFont(UiFont(11, QFont::Normal));
    text.setText(m_content.Text);
    text.setFocus(); // Tab then begins with the first button
    SetText(Button1Id, m_content.Button1);
    SetText(Button2Id, m_content.Button2);
    FindControl(Button2Id)->setVisible(!m_content.Button2.isEmpty());
    FindControl(CancelId)->setVisible(m_content.Cancel);
    if (m_placement.isEmpty()) {
        ResizeClient(DefaultClient);
        CentreWindow();
    } else {
        MoveWindow(m_placement);
    }
    FitHeight();
    TakeKeys();
}

/// As high as the wrapped text and one more line, around the middle that it has.
void CDLG_MessageBox::FitHeight() {
    const QFontMetrics metrics(FindControl(LabelId)->font());
    const QRect space(0, 0, ClientRect().width() - 2 * Margin, QWIDGETSIZE_MAX);
    const QString text = m_content.Text.trimmed();
    const int textHeight =
        text.isEmpty() ? 0 : metrics.boundingRect(space, Qt::TextWordWrap, text).height();
    const int height = textHeight + metrics.height() + Margin + ButtonStrip;
    const int change = height - ClientRect().height();
    move(x(), y() - change / 2);
    ResizeClient({ClientRect().width(), height});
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
    for (const int id : {Button1Id, Button2Id, CancelId}) // also those that are hidden
        FindControl(id)->resize(width, ButtonHeight);
    for (int i = 0; i < count; ++i)
        buttons[i]->move(gap + i * (width + gap), size.height() - ButtonStrip);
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

// --- Standard boxes

static QMessageBox::Icon SystemIcon(MessageIcon icon) {
    switch (icon) {
    case MessageIcon::None:
        break;
    case MessageIcon::Information:
        return QMessageBox::Information;
    case MessageIcon::Question:
        return QMessageBox::Question;
    case MessageIcon::Warning:
        return QMessageBox::Warning;
    case MessageIcon::Error:
        return QMessageBox::Critical;
    }
    return QMessageBox::NoIcon;
}

/// Runs the box and returns the place of the button that was pressed, -1 for none. Esc presses
/// the last button; where it is no way out, one of them must be chosen.
static int RunBox(QMessageBox& box, const QStringList& labels, bool lastIsWayOut,
                  bool lastIsDefault = false) {
    box.setTextFormat(Qt::PlainText);
    if (box.parentWidget())
        box.setWindowModality(Qt::WindowModal);
    QList<QPushButton*> buttons;
    for (const QString& label : labels) {
        auto* button = new QPushButton(QString(label).replace(u'&', QStringLiteral("&&")));
        button->setMinimumSize(90, 32);
        box.addButton(button, QMessageBox::ActionRole);
        buttons << button;
    }
    box.setDefaultButton(lastIsDefault ? buttons.last() : buttons.first());
    if (lastIsWayOut)
        box.setEscapeButton(buttons.last());
    box.exec();
    return int(buttons.indexOf(static_cast<QPushButton*>(box.clickedButton())));
}

namespace {
struct BoxButton {
    int Result;
    Text TextId;
};
} // namespace

int ModalMessageBox(QWidget* owner, const QString& text, MessageIcon icon, MessageButtons buttons,
                    const QString& caption) {
    static constexpr BoxButton Ok = {IDOK, Text::Ok}, Cancel = {IDCANCEL, Text::Cancel},
                               Yes = {IDYES, Text::Yes}, No = {IDNO, Text::No};
    static const std::map<MessageButtons, std::vector<BoxButton>> Rows = {
        {MessageButtons::Ok, {Ok}},
        {MessageButtons::OkCancel, {Ok, Cancel}},
        {MessageButtons::YesNo, {Yes, No}},
        {MessageButtons::YesNoCancel, {Yes, No, Cancel}},
        {MessageButtons::YesElseNo, {Yes, No}},
    };
    const std::vector<BoxButton>& row = Rows.at(buttons);
    QMessageBox box(SystemIcon(icon), caption, text, QMessageBox::NoButton, owner);
    QStringList labels;
    for (const BoxButton& button : row)
        labels << LangText(button.TextId);
    const bool elseNo = buttons == MessageButtons::YesElseNo;
    const int pressed = RunBox(box, labels, elseNo || row.back().Result != IDNO, elseNo);
    return pressed < 0 ? row.back().Result : row[size_t(pressed)].Result;
}

int MessageBoxWithCustomButtons(QWidget* owner, const QString& text, const QStringList& labels) {
    QMessageBox box(QMessageBox::NoIcon, QStringLiteral("Pelvista"), text, QMessageBox::NoButton,
                    owner);
    const int pressed = RunBox(box, labels, labels.size() != 2);
    return pressed < 0 ? -1 : pressed + 1;
}
