#include "ui/num_pad.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>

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

static constexpr DialogLayout NumPadLayout = {
    .Id = 418, .Frame = DialogLayout::OwnFrame, .CloseButton = false};
static constexpr QSize SmallestWindow = {155, 285};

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
    Control<CSmallButton>(1251).SetIcon(PictureIcon(420), 30, 26);
    for (const auto& [id, icon] : {std::pair(ApplyId, 4005), std::pair(DiscardId, 183)}) {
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

void CDLG_NumPad::OnInitDialog() {
    SetText(ApplyId, LangText(Text::Ok));
    SetText(DiscardId, LangText(Text::Cancel));
    Place();
    EnableControl(1259, m_decimals > 0);
    ShowValue();
    Display().setFocus();
    Display().selectAll(); // the first key begins a new number
    TakeKeys();
}

void CDLG_NumPad::Place() {
    if (m_placement.width() >= SmallestWindow.width() &&
        m_placement.height() >= SmallestWindow.height())
        return MoveWindow(m_placement);
    ResizeClient(SmallestWindow);
    const QWidget* owner = parentWidget() ? parentWidget()->window() : nullptr;
    if (!owner || (width() < owner->width() && height() < owner->height()))
        return CentreWindow();
    const QPoint corner = owner->frameGeometry().bottomRight() - QPoint(6, 6);
    move(corner - QPoint(width(), height()) + QPoint(1, 1));
}

void CDLG_NumPad::OnSize(const QSize& size) {
    const int width = RoundToInt((size.width() - 20) / 3.0f);
    const int height = RoundToInt((size.height() - 110) / 5.0f);
    PlaceControl(DisplayId, {5, 5, size.width() - 10, 30});
    for (int i = 0; i < 12; ++i)
        PlaceControl(Keys[i].Id,
                     {5 + i % 3 * (width + 5), 40 + i / 3 * (height + 5), width, height});
    const int left = RoundToInt(0.25f * float(size.width()));
    const int right = RoundToInt(0.75f * float(size.width()));
    PlaceControl(MinusId, {left, 40 + 4 * (height + 5), right - left, height});
    PlaceControl(ApplyId, {5, size.height() - 45, 70, 40});
    PlaceControl(DiscardId, {size.width() - 75, size.height() - 45, 70, 40});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(ApplyId), &Control<CSmallButton>(DiscardId)}, 10);
}

void CDLG_NumPad::ShowValue() {
    Display().setText(QString::number(Value, 'f', m_decimals));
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
    const int start = selected ? display.selectionStart() : display.cursorPosition();
    int end = selected ? display.selectionEnd() : start;
    // The last decimal is overwritten, the others move on.
    const QString tail = end < text.size() - 1 ? text.mid(end) : QString();
    if (key == '\b') {
        text = QStringLiteral("0");
        end = 1;
    } else if (key == '-') {
        text = text.startsWith(u'-') ? text.mid(1) : u'-' + text;
    } else if (key == '.') {
        if (m_decimals == 0)
            return;
        text = (start == 0 ? QStringLiteral("0") : text.left(start)) + u'.';
        end = int(text.size());
        text += tail;
    } else {
        text = text.left(start) + QLatin1Char(key) + tail;
        end = std::clamp(selected ? end : end + 1, 1, int(text.size()));
    }
    // A digit behind a leading zero takes its place, and the caret stays behind the digit.
    const int first = text.startsWith(u'-') ? 1 : 0;
    while (text.size() > first + 1 && text[first] == u'0' && text[first + 1].isDigit()) {
        text.remove(first, 1);
        --end;
    }
    Value = ParseStart(text);
    ShowValue();
    if (key == '-' && selected) // the next digit still replaces the number, but not its sign
        display.setSelection(display.text().startsWith(u'-') ? 1 : 0, int(display.text().size()));
    else
        display.setCursorPosition(std::max(end, 1));
}

void CDLG_NumPad::OnCommand(int id) {
    for (const Key& key : Keys)
        if (key.Id == id)
            return Type(key.Character);
    Value = ParseStart(Display().text()) + 0.0; // no negative zero
    if (id == ApplyId || id == IDOK)
        EndDialog(IDOK);
    else if (id == DiscardId || id == IDCANCEL)
        EndDialog(IDCANCEL);
}

void CDLG_NumPad::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Escape)
        OnCommand(DiscardId);
    else if (key == InstrumentKey::Enter && FindControl(ApplyId)->isEnabled())
        OnCommand(ApplyId);
}

/// The keys of a real keyboard do the same.
void CDLG_NumPad::keyPressEvent(QKeyEvent* event) {
    int typed = event->key();
    if (Deletes(typed))
        typed = '\b';
    if (typed == Qt::Key_Comma)
        typed = '.';
    const auto key = std::ranges::find(Keys, typed, &Key::Character);
    if (key != std::end(Keys))
        Type(key->Character);
    else
        CBaseDialog::keyPressEvent(event);
}
