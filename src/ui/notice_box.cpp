#include "ui/notice_box.h"

#include "foundation/path_functions.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QLabel>

static constexpr DialogLayout NoticeLayout = {.Frame = DialogLayout::OwnFrame,
                                              .CloseButton = false};
static constexpr int NoticeTextWidth = 380;
static constexpr int NoticeLineWidth = 360; ///< letters do not grow by exactly as much as the box
static constexpr int NoticeIconSize = 40;
static constexpr int NoticeMargin = 18;
static constexpr QSize SmallestButton = {100, 34};

static QIcon IconOf(MessageIcon icon) {
    static constexpr PictureId Pictures[] = {PictureId::None, PictureId::Information,
                                             PictureId::Question, PictureId::Warning,
                                             PictureId::Error};
    return PictureIcon(Pictures[int(icon)]);
}

/// A label breaks lines only between words; a path in a sentence may be longer than a line.
static QString WithoutLongWords(QString text, const QFontMetrics& metrics) {
    static const QRegularExpression Gap(QStringLiteral("\\s"));
    for (const QString& word : text.split(Gap))
        if (metrics.horizontalAdvance(word) > NoticeLineWidth)
            text.replace(word, metrics.elidedText(word, Qt::ElideMiddle, NoticeLineWidth));
    return text;
}

CNoticeBox::CNoticeBox(QWidget* owner, Notice notice)
    : CBaseDialog(NoticeLayout, owner ? owner->window() : nullptr), m_notice(std::move(notice)) {}

void CNoticeBox::OnInitDialog() {
    setWindowTitle(m_notice.Caption);
    auto* upper = new QHBoxLayout;
    if (m_notice.Icon != MessageIcon::None) {
        auto* icon = new QLabel;
        icon->setPixmap(IconOf(m_notice.Icon).pixmap(NoticeIconSize));
        upper->addWidget(icon, 0, Qt::AlignTop);
    }
    upper->addLayout(MakeTexts(), 1);

    auto* all = new QVBoxLayout(Client());
    all->setContentsMargins(NoticeMargin, NoticeMargin, NoticeMargin, NoticeMargin * 2 / 3);
    all->setSpacing(NoticeMargin);
    all->addLayout(upper, 1);
    all->addLayout(MakeButtons());
    ResizeClient(all->sizeHint());
    CentreWindow();
    SetResizable(false);
    // The layout has done its work: from here the places grow, as in every dialog.
    all->setGeometry(ClientRect());
    delete all;
    for (QWidget* control : Client()->findChildren<QWidget*>()) {
        control->setMinimumSize(0, 0);
        control->setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    }
    FindControl(m_notice.Buttons.at(m_notice.Default).Result)->setFocus();
}

QLayout* CNoticeBox::MakeTexts() {
    auto* texts = new QVBoxLayout;
    texts->setSpacing(0);
    const auto add = [texts](const QString& text, const QFont& font, int gap) {
        auto* label = new QLabel;
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
        label->setFont(font);
        label->setText(WithoutLongWords(text, QFontMetrics(font)));
        const int height = std::max(label->heightForWidth(NoticeLineWidth), 0);
        label->setFixedSize(NoticeTextWidth, height + height / 8 + 1); // nor do lines
        texts->addSpacing(gap);
        texts->addWidget(label);
    };
    const QFont plain = UiFont(11, QFont::Normal), small = UiFont(9, QFont::Normal);
    texts->addStretch();
    add(m_notice.Text, m_notice.Reason.isEmpty() ? plain : UiFont(11), 0);
    if (!m_notice.Path.isEmpty()) {
        const SplitPath file = SplitFilePath(m_notice.Path);
        add(file.name, plain, 10);
        add(QFontMetrics(small).elidedText(file.folder, Qt::ElideMiddle, NoticeLineWidth), small,
            0);
    }
    if (!m_notice.Reason.isEmpty())
        add(m_notice.Reason, plain, 10);
    texts->addStretch();
    return texts;
}

QLayout* CNoticeBox::MakeButtons() {
    auto* row = new QHBoxLayout;
    row->setSpacing(10);
    row->addStretch();
    for (const Notice::Button& answer : m_notice.Buttons) {
        auto* button = new CSmallButton(answer.Text);
        button->SetFontSize(10);
        button->SetAlwaysShowsFocus();
        button->setFixedSize(button->sizeHint().expandedTo(SmallestButton));
        AddControl(button, answer.Result);
        row->addWidget(button);
    }
    return row;
}

void CNoticeBox::OnCommand(int id) {
    if (FindControl(id))
        EndDialog(id);
    else if (id == IDCANCEL && m_notice.Esc == Notice::WayOut::Last)
        EndDialog(m_notice.Buttons.back().Result);
    else if (id == IDCANCEL && m_notice.Esc == Notice::WayOut::Default)
        EndDialog(m_notice.Buttons.at(m_notice.Default).Result);
}

void CNoticeBox::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        OnCommand(ControlId(focusWidget()));
    else
        CBaseDialog::keyPressEvent(event);
}
