#include "ui/num_pad.h"

#include "foundation/language.h"
#include "foundation/number_text.h"
#include "foundation/round.h"
#include "ui/buttons.h"
#include "ui/fitting_text.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/under_way.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>

#include <cmath>

static constexpr int DisplayId = 1247;
static constexpr int ApplyId = 1260;
static constexpr int DiscardId = 1261;
static constexpr int MinusId = 189;

namespace {
struct Key {
    int Id;
    char Character;
    const char* Text;
};
} // namespace
/// Four rows of three, from the top, and the minus key below them.
static constexpr Key Keys[] = {
    {1248, '1', "1"}, {1249, '2', "2"}, {1250, '3', "3"},        {1252, '4', "4"}, {1253, '5', "5"},
    {1254, '6', "6"}, {1255, '7', "7"}, {1256, '8', "8"},        {1257, '9', "9"}, {1251, '\b', ""},
    {1258, '0', "0"}, {1259, '.', "."}, {MinusId, '-', "( - )"},
};

static constexpr DialogLayout NumPadLayout = {.Frame = DialogLayout::OwnFrame,
                                              .CloseButton = false};
static constexpr QSize SmallestWindow = {155, 285};
static constexpr QRect NotePlace = {5, 36, 145, 16}; ///< as wide as the smallest window

static bool Deletes(int key) {
    return key == Qt::Key_Backspace || key == Qt::Key_Delete;
}

namespace {
/// Changed by the keypad only, but with a caret that shows where.
class ValueDisplay : public QLineEdit {
public:
    ValueDisplay() { setReadOnly(true); }

protected:
    void paintEvent(QPaintEvent* event) override {
        QLineEdit::paintEvent(event);
        const QRect caret = cursorRect();
        if (hasFocus() && !hasSelectedText())
            QPainter(this).fillRect(caret.center().x(), caret.y(), 2, caret.height(),
                                    palette().text());
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (Deletes(event->key()))
            event->ignore(); // for the keypad, as the digits are
        else
            QLineEdit::keyPressEvent(event);
    }
};
} // namespace

CDLG_NumPad::CDLG_NumPad(QWidget* parent) : CBaseDialog(NumPadLayout, parent) {
    auto* display = new ValueDisplay;
    display->setAlignment(Qt::AlignRight);
    display->setFont(UiFont(13));
    AddControl(display, DisplayId);
    for (const Key& key : Keys) {
        auto* button = new CSmallButton(QString::fromLatin1(key.Text));
        button->setFocusPolicy(Qt::NoFocus); // the caret stays in the display
        button->SetFontSize(15);
        AddControl(button, key.Id);
    }
    Control<CSmallButton>(1251).SetIcon(PictureIcon(PictureId::Backspace), 30, 26);
    FindControl(1251)->setAccessibleName(LangText(Text::ClearLast));
    for (const auto& [id, icon] :
         {std::pair(ApplyId, PictureId::Accept), std::pair(DiscardId, PictureId::Cancel)}) {
        auto* button = new CSmallButton;
        button->SetIcon(PictureIcon(icon), 13, 14);
        AddControl(button, id);
    }
}

QLineEdit& CDLG_NumPad::Display() const {
    return Control<QLineEdit>(DisplayId);
}

void CDLG_NumPad::SetDecimals(int decimals) {
    m_decimals = std::clamp(decimals, 0, 4);
}

void CDLG_NumPad::SetLimits(double least, double most, const QString& unit) {
    // Inwards, so that the number that is named is one that is taken.
    constexpr double RoundingError = 0.01; // of limits in single precision
    const double scale = std::pow(10.0, m_decimals);
    m_limits = {std::ceil(least * scale - RoundingError) / scale,
                std::floor(most * scale + RoundingError) / scale, unit};
}

QString CDLG_NumPad::LimitText(double limit) const {
    return TrimmedNumber(limit, m_decimals) + m_limits->Unit;
}

void CDLG_NumPad::OnInitDialog() {
    SetText(ApplyId, LangText(Text::Ok));
    SetText(DiscardId, LangText(Text::Cancel));
    Place();
    EnableControl(1259, m_decimals > 0);
    ShowValue(Value);
    Display().setFocus();
    Display().selectAll(); // the first key begins a new number
    ShowRange();
    TakeKeys();
    if (!isModal())
        qApp->installEventFilter(this);
    m_open.start();
}

void CDLG_NumPad::Place() {
    ResizeClient(SmallestWindow + QSize(0, m_limits ? NotePlace.height() : 0));
    const QWidget* owner = parentWidget() ? parentWidget()->window() : nullptr;
    if (!owner || (width() < owner->width() && height() < owner->height()))
        return CentreWindow();
    const QPoint corner = owner->frameGeometry().bottomRight() - QPoint(6, 6);
    MoveOntoDesktop(corner - QPoint(width(), height()) + QPoint(1, 1));
}

void CDLG_NumPad::OnSize(const QSize& size) {
    const int top = 40 + (m_limits ? NotePlace.height() : 0);
    const int width = RoundToInt((size.width() - 20) / 3.0f);
    const int height = RoundToInt((size.height() - top - 70) / 5.0f);
    PlaceControl(DisplayId, {5, 5, size.width() - 10, 30});
    for (int i = 0; i < 12; ++i)
        PlaceControl(Keys[i].Id,
                     {5 + i % 3 * (width + 5), top + i / 3 * (height + 5), width, height});
    const int left = RoundToInt(0.25f * float(size.width()));
    const int right = RoundToInt(0.75f * float(size.width()));
    PlaceControl(MinusId, {left, top + 4 * (height + 5), right - left, height});
    PlaceControl(ApplyId, {5, size.height() - 45, 70, 40});
    PlaceControl(DiscardId, {size.width() - 75, size.height() - 45, 70, 40});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(ApplyId), &Control<CSmallButton>(DiscardId)}, 10);
}

void CDLG_NumPad::OnPaint(QPainter& painter) {
    if (!m_limits)
        return;
    QRect note = NotePlace;
    note.setWidth(ClientRect().width() - 2 * note.x());
    if (m_refused)
        painter.fillRect(note, QColor(176, 0, 32));
    painter.setPen(m_refused ? QColor(Qt::white) : ThemeColor(ThemeText));
    painter.setFont(UiFont(8.5));
    DrawFittingText(painter, note.adjusted(2, 0, -2, 0), Display().accessibleDescription());
}

void CDLG_NumPad::ShowNote(const QString& text, bool refused) {
    m_refused = refused;
    Display().setAccessibleDescription(text);
    Client()->update();
}

void CDLG_NumPad::ShowRange() {
    if (m_limits)
        ShowNote(TrimmedNumber(m_limits->Least, m_decimals) + QStringLiteral(" … ") +
                     LimitText(m_limits->Most),
                 false);
}

void CDLG_NumPad::ShowValue(double value) {
    const double shown = RoundToDecimals(value, m_decimals);
    QString text = QString::number(std::abs(shown), 'f', m_decimals);
    if (std::signbit(shown)) // also of zero, which waits for its digits
        text.prepend(u'-');
    Display().setText(text);
}

/// The number at the start of the text; 0 when there is none.
static double ParseStart(const QString& text) {
    int length = 0;
    while (length < text.size() &&
           (text[length].isDigit() || text[length] == u'.' || text[length] == u'-'))
        ++length;
    for (; length > 0; --length) {
        bool isNumber = false;
        const double value = QStringView(text).left(length).toDouble(&isNumber);
        if (isNumber)
            return value;
    }
    return 0;
}

void CDLG_NumPad::Type(char key) {
    QLineEdit& display = Display();
    QString text = display.text();
    const bool selected = display.hasSelectedText();
    const int sign = text.startsWith(u'-') ? 1 : 0;
    const bool all = display.selectedText().size() == text.size();
    const int start =
        selected ? display.selectionStart() : std::max(display.cursorPosition(), sign);
    int end = selected ? display.selectionEnd() : start;
    if (m_rounded && !selected && end == text.size() && key != '\b' && key != '-')
        return;
    if (key == '.' && !selected && start > 0 && text[start - 1] == u'.') // the key was held
        return;
    const bool onlyPoint = key == '.' && selected && all && !m_wasTyped; // which is no number yet
    m_wasTyped = !onlyPoint;
    if (m_refused)
        ShowRange();
    // The last decimal is overwritten, the others move on.
    const QString tail = end < text.size() - 1 ? text.mid(end) : QString();
    if (key == '\b') {
        text = QStringLiteral("0");
        end = 1;
    } else if (key == '-') {
        if (sign == 0) {
            text.prepend(u'-');
            ++end;
        } else if (!all) { // else a new number begins, which is negative, too
            text.remove(0, 1);
            --end;
        }
    } else if (key == '.') {
        text = text.left(start) + (start <= sign ? QStringLiteral("0.") : QStringLiteral("."));
        end = int(text.size());
        text += m_decimals > 0 ? tail : QString();
    } else {
        text = text.left(start) + QLatin1Char(key) + tail;
        end = std::clamp(selected ? start + 1 : end + 1, 1, int(text.size()));
    }
    // A digit behind a leading zero takes its place, and the caret stays behind the digit.
    const int first = text.startsWith(u'-') ? 1 : 0;
    while (text.size() > first + 1 && text[first] == u'0' && text[first + 1].isDigit()) {
        text.remove(first, 1);
        --end;
    }
    const qsizetype point = text.indexOf(u'.');
    const bool rounds = point >= 0 && end == text.size() && end - point - 1 > m_decimals;
    ShowValue(ParseStart(text));
    if (key == '.' && m_decimals == 0) // the point is seen, and what follows it rounds
        display.setText(display.text() + u'.');
    if (key == '-' && selected) // the next digit still replaces the number, but not its sign
        display.setSelection(display.text().startsWith(u'-') ? 1 : 0, int(display.text().size()));
    else
        display.setCursorPosition(std::max(end, 1));
    m_rounded = rounds;
}

void CDLG_NumPad::Type(const QByteArray& characters) {
    for (const char character : characters)
        Type(character);
}

void CDLG_NumPad::OnCommand(int id) {
    for (const Key& key : Keys)
        if (key.Id == id)
            return Type(key.Character);
    if (m_wasTyped)
        Value = ParseStart(Display().text()) + 0.0; // no negative zero
    if (id == ApplyId || id == IDOK)
        Accept();
    else if (id == DiscardId || id == IDCANCEL)
        EndDialog(IDCANCEL);
}

void CDLG_NumPad::Accept() {
    const bool tooSmall = m_limits && Value < m_limits->Least;
    const bool tooLarge = m_limits && Value > m_limits->Most;
    if (!m_wasTyped || (!tooSmall && !tooLarge))
        return EndDialog(IDOK);
    const QString words = LangText(tooSmall ? Text::AtLeast : Text::AtMost);
    ShowNote(words.arg(LimitText(tooSmall ? m_limits->Least : m_limits->Most)), true);
    Display().selectAll();
}

void CDLG_NumPad::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Escape)
        OnCommand(DiscardId);
    else if (key == InstrumentKey::Enter && FindControl(ApplyId)->isEnabled())
        OnCommand(ApplyId);
}

// --- The window behind it

static bool Owns(const QObject* window, const QWidget* dialog) {
    while (dialog && dialog != window)
        dialog = dialog->parentWidget();
    return dialog;
}

bool CDLG_NumPad::IsOpenOver(const QWidget& window) {
    return std::ranges::any_of(window.findChildren<CDLG_NumPad*>(), &QWidget::isVisible);
}

bool CDLG_NumPad::TakeAllOver(const QWidget& window) {
    return std::ranges::all_of(window.findChildren<CDLG_NumPad*>(), [](CDLG_NumPad* pad) {
        return !pad->isVisible() || pad->TakeValue();
    });
}

/// False when the operator has to correct it first.
bool CDLG_NumPad::TakeValue() {
    OnCommand(ApplyId);
    if (isVisible() && UnderWayBehind(this))
        EndDialog(IDCANCEL); // it may be Stop
    else if (isVisible())
        activateWindow(); // the click has given the keys to the other one
    return !isVisible();
}

bool CDLG_NumPad::eventFilter(QObject* receiver, QEvent* event) {
    if (!isVisible() || !receiver->isWidgetType() ||
        !Owns(static_cast<QWidget*>(receiver)->window(), parentWidget()))
        return false;
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        m_clickRefused = !TakeClickBehind();
        return m_clickRefused;
    case QEvent::MouseMove:
        return m_clickRefused;
    case QEvent::MouseButtonRelease:
        return std::exchange(m_clickRefused, false);
    case QEvent::KeyPress:
        return !TakeKeyBehind(static_cast<QKeyEvent&>(*event));
    case QEvent::Close:
        if (TakeValue() || !event->spontaneous()) // the program's end waits for nobody's correction
            return false;
        event->ignore();
        return true;
    default:
        return false;
    }
}

/// One click too many on what has opened the keypad doesn't close it.
bool CDLG_NumPad::TakeClickBehind() {
    const bool late = !m_wasTyped && m_open.elapsed() < QApplication::doubleClickInterval();
    return (!late || UnderWayBehind(this)) && TakeValue();
}

/// Before this window has the focus, its keys come to the other one. Instrument keys find their own
/// way here.
bool CDLG_NumPad::TakeKeyBehind(const QKeyEvent& event) {
    if (TypeKey(event))
        return false;
    const bool works = event.key() < Qt::Key_Escape || event.key() == Qt::Key_Alt;
    return !works || TakeValue();
}

intptr_t CDLG_NumPad::OnMessage(const Message& message) {
    const bool functionKey =
        message.id == MessageId::InstrumentKey && message.code <= int(InstrumentKey::F12);
    if (isModal() || !parentWidget() || (!functionKey && message.id != MessageId::F10Key))
        return CBaseDialog::OnMessage(message);
    const QPointer<QWidget> window = parentWidget()->window();
    return TakeValue() && window ? Send(KeyTargetOf(window), message) : 0;
}

// --- Keys

/// Arabic and Persian keyboards have signs of their own, on some numeric pads as the only ones.
static int PlainSign(int key) {
    switch (key) {
    case u',':
    case u'٫':
    case u'،':
        return '.';
    case u'−':
        return '-';
    }
    return key;
}

char CDLG_NumPad::CharacterOf(const QKeyEvent& event) {
    if (event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier))
        return 0;
    const auto key = std::ranges::find(Keys, PlainSign(event.key()), &Key::Character);
    return key != std::end(Keys) && key->Character != '\b' ? key->Character : '\0';
}

/// The keys of a real keyboard do the same.
bool CDLG_NumPad::TypeKey(const QKeyEvent& event) {
    const char character = Deletes(event.key()) ? '\b' : CharacterOf(event);
    if (character)
        Type(character);
    return character;
}

void CDLG_NumPad::keyPressEvent(QKeyEvent* event) {
    if (!TypeKey(*event))
        CBaseDialog::keyPressEvent(event);
}

void CDLG_NumPad::changeEvent(QEvent* event) {
    CBaseDialog::changeEvent(event);
    if (event->type() == QEvent::EnabledChange && !isEnabled() && isVisible())
        QTimer::singleShot(0, this, [this] { EndDialog(IDCANCEL); });
}
