#include "ui/virtual_kb.h"

#include "foundation/current.h"
#include "foundation/language.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QCoreApplication>
#include <QKeyEvent>

#include <map>

namespace {

/// What the keys say in a language: four rows from the top, as on its usual keyboard.
struct KeyboardLayout {
    QString Language; ///< its name in the language file
    QString Name;     ///< on the key that changes the layout
    QString Normal;
    QString Shifted;
    QString Dead; ///< accents that wait for a letter
    QString Shift, Delete;
};

constexpr int RowLengths[] = {14, 12, 11, 10};
constexpr int CharacterCount = 47;

const std::vector<KeyboardLayout>& Layouts() {
    static const std::vector<KeyboardLayout> layouts = {
        {QStringLiteral("English"),
         QStringLiteral("EN"),
         QStringLiteral("`1234567890-=\\"
                        "qwertyuiop[]"
                        "asdfghjkl;'"
                        "zxcvbnm,./"),
         QStringLiteral("~!@#$%^&*()_+|"
                        "QWERTYUIOP{}"
                        "ASDFGHJKL:\""
                        "ZXCVBNM<>?"),
         {},
         QStringLiteral("Shift"),
         QStringLiteral("Del")},
        {QStringLiteral("Deutsch"), QStringLiteral("DE"),
         QStringLiteral("^1234567890ß´#"
                        "qwertzuiopü+"
                        "asdfghjklöä"
                        "yxcvbnm,.-"),
         QStringLiteral("°!\"§$%&/()=?`'"
                        "QWERTZUIOPÜ*"
                        "ASDFGHJKLÖÄ"
                        "YXCVBNM;:_"),
         QStringLiteral("^´`"), QStringLiteral("Umsch"), QStringLiteral("Entf")},
    };
    return layouts;
}

/// The letter with the accent, or both where there is no such letter.
QString Combine(QChar accent, QChar letter) {
    static const std::map<QChar, QChar> marks = {
        {u'^', u'\u0302'}, {u'´', u'\u0301'}, {u'`', u'\u0300'}};
    if (letter == u' ' || letter == accent)
        return accent;
    const QString combined =
        (QString(letter) + marks.at(accent)).normalized(QString::NormalizationForm_C);
    return combined.size() == 1 ? combined : QString(accent) + letter;
}

constexpr int KeyGap = 4;

} // namespace

CVirtualKB::CVirtualKB(QWidget* parent) : QWidget(parent) {
    const auto add = [this](auto onPress) {
        auto* key = new CSmallButton(this);
        key->setFocusPolicy(Qt::NoFocus); // the focus belongs to the edit
        connect(key, &CHoldButton::Command, this, onPress);
        return key;
    };
    for (int i = 0; i < CharacterCount; ++i)
        m_characters.push_back(add([this, i] { OnCharacterKey(i); }));
    m_shift = add([this] { SetShift(!m_shift->IsPressed()); });
    m_space = add([this] { OnCharacterKey(-1); });
    m_backspace = add([this] { SendKey(Qt::Key_Backspace); });
    m_delete = add([this] { SendKey(Qt::Key_Delete); });
    m_layoutButton = add([this] { SelectLayout((m_layout + 1) % int(Layouts().size())); });
    m_backspace->SetIcon(PictureIcon(PictureId::Backspace), 30, 22);
    m_backspace->setAccessibleName(LangText(Text::ClearLast));
    m_space->setAccessibleName(QStringLiteral(" ")); // readers have a word for it

    const CLDBReader* texts = Provide<CLDBReader>::Current();
    const QString language = texts ? texts->GetLanguageName(texts->CurrentLanguage()) : QString();
    const auto& layouts = Layouts();
    const auto own = std::ranges::find(layouts, language, &KeyboardLayout::Language);
    SelectLayout(own == layouts.end() ? 0 : int(own - layouts.begin()));
}

void CVirtualKB::SetTarget(QWidget* edit) {
    if (m_target)
        m_target->removeEventFilter(this);
    m_target = edit;
    if (edit)
        edit->installEventFilter(this);
}

void CVirtualKB::SelectLayout(int layout) {
    m_layout = layout;
    m_accent = {};
    m_layoutButton->setText(Layouts()[size_t(layout)].Name);
    m_shift->setText(Layouts()[size_t(layout)].Shift);
    m_delete->setText(Layouts()[size_t(layout)].Delete);
    ShowLabels();
}

void CVirtualKB::SetShift(bool on) {
    m_shift->SetPressed(on);
    ShowLabels();
}

void CVirtualKB::ShowLabels() {
    const KeyboardLayout& layout = Layouts()[size_t(m_layout)];
    const QString& labels = m_shift->IsPressed() ? layout.Shifted : layout.Normal;
    for (int i = 0; i < CharacterCount; ++i)
        m_characters[size_t(i)]->setText(labels.at(i));
}

/// -1 is the space bar.
void CVirtualKB::OnCharacterKey(int index) {
    const QChar character = index < 0 ? QChar(u' ') : m_characters[size_t(index)]->text().front();
    const QChar accent = std::exchange(m_accent, QChar());
    if (!accent.isNull())
        SendKey(Qt::Key_unknown, Combine(accent, character));
    else if (Layouts()[size_t(m_layout)].Dead.contains(character))
        m_accent = character;
    else
        SendKey(character.toUpper().unicode(), character);
}

void CVirtualKB::SendKey(int key, const QString& text) {
    if (!m_target)
        return;
    m_target->setFocus();
    const Qt::KeyboardModifiers shift =
        m_shift->IsPressed() && !text.isEmpty() ? Qt::ShiftModifier : Qt::NoModifier;
    QKeyEvent press(QEvent::KeyPress, key, shift, text);
    QKeyEvent release(QEvent::KeyRelease, key, shift, text);
    QCoreApplication::sendEvent(m_target, &press);
    if (m_target)
        QCoreApplication::sendEvent(m_target, &release);
}

/// Follows a real keyboard.
bool CVirtualKB::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::FocusOut) // the releases go elsewhere
        for (CSmallButton* character : m_characters)
            character->SetPressed(false);
    const bool press = event->type() == QEvent::KeyPress;
    if (!press && event->type() != QEvent::KeyRelease)
        return QWidget::eventFilter(watched, event);
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (key.key() == Qt::Key_Shift)
        SetShift(press);
    for (CSmallButton* character : m_characters)
        if (character->IsPressed() != press && !key.text().isEmpty() &&
            character->text() == key.text())
            character->SetPressed(press);
    return false;
}

// --- Layout

void CVirtualKB::resizeEvent(QResizeEvent*) {
    // Fourteen keys across, five rows down.
    PlaceKeys((width() - 13.0 * KeyGap) / 14, (height() - 4.0 * KeyGap) / 5);
}

void CVirtualKB::PlaceKeys(double keyWidth, double keyHeight) {
    const double stepX = keyWidth + KeyGap, stepY = keyHeight + KeyGap;
    const auto place = [&](QWidget* key, double left, int row, double right) {
        const QPoint topLeft(int(left), int(row * stepY));
        key->setGeometry(QRect(topLeft, QPoint(int(right) - 1, int(row * stepY + keyHeight) - 1)));
    };
    double left = 0;
    size_t next = 0;
    for (int row = 0; row < 4; ++row) {
        // Each row stands a little further to the right, as on every keyboard.
        left = row == 0 ? 0 : row == 1 ? stepX + keyWidth / 2 : left + keyWidth / 3;
        for (int i = 0; i < RowLengths[row]; ++i)
            place(m_characters[next++], left + i * stepX, row, left + i * stepX + keyWidth);
    }
    const double spaceLeft = left + stepX + keyWidth * 2 / 3;
    const double spaceRight = spaceLeft + 6.7 * keyWidth;
    place(m_shift, 0, 3, left - KeyGap);
    place(m_layoutButton, 0, 4, 1.5 * keyWidth);
    place(m_space, spaceLeft, 4, spaceRight);
    place(m_backspace, width() - 1.5 * keyWidth, 4, width());
    place(m_delete, width() - 3 * keyWidth - KeyGap, 4, width() - 1.5 * keyWidth - KeyGap);

    const double points = std::min(keyHeight / ZoomOf(*this) * 0.4, 18.0);
    for (CSmallButton* key : m_characters)
        key->SetFontSize(points);
    for (CSmallButton* key : {m_shift, m_delete, m_layoutButton})
        key->SetFontSize(points * 0.8);
}
