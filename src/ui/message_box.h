#pragma once

#include "foundation/result_code.h"
#include "ui/notice_box.h"

#include <QFont>

#include <functional>

enum class Text : int;

/// What a message box says and offers.
struct MessageBoxContent {
    QString Caption = {};
    QString Text = {};
    QString Button1 = {}; ///< answer 0
    QString Button2 = {}; ///< answer 1; empty for none
    bool Cancel = false;
    bool CloseOnAnswer = true; ///< otherwise only Cancel closes the box
    std::vector<InstrumentKey> Button1Keys = {}, Button2Keys = {};
    bool TakesKeys = true; ///< otherwise its screen goes on having them
};

/// A question or a notice in the program's own look, as high as its text needs. It can stay open
/// while its screen goes on working: Create() it and wait for MessageBoxAnswer, which goes to the
/// parent when the box has handled the click, so that the parent may delete it there. Or run it
/// with DoModal() and ask for the Answer().
class CDLG_MessageBox : public CBaseDialog {
    Q_OBJECT
public:
    enum AnswerCode { Button1 = 0, Button2 = 1, Cancel = 2 };

    explicit CDLG_MessageBox(QWidget* parent = nullptr);

    /// Before the box is shown.
    void SetContent(MessageBoxContent content) { m_content = std::move(content); }
    void SetButton1Text(const QString& text);
    /// Says something else while it is open.
    void ChangeText(const QString& text);
    /// Where the box appears on the screen, also when its parent has got another size; without it
    /// in the middle of the parent. Its height follows from the text all the same.
    void SetPlacement(std::function<QRect()> window) { m_placement = std::move(window); }
    /// Create() as soon as its parent has neither dialog nor keypad open: it would take their keys,
    /// and could not be answered.
    void CreateWhenFree();
    int Answer() const { return m_answer; }

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    bool eventFilter(QObject* parent, QEvent* event) override;

private:
    void GiveAnswer(AnswerCode answer);
    void Place();
    void FitHeight();
    QList<QWidget*> ShownButtons() const;

    MessageBoxContent m_content;
    std::function<QRect()> m_placement;
    int m_answer = -1;
};

enum class MessageButtons {
    Ok,
    OkCancel,
    YesNo,
    YesNoCancel,
    YesElseNo,   ///< Enter and Esc say No: for what can't be undone
    YesUnlessNo, ///< Enter and Esc say Yes: by that all stays as it is
};

/// Tells or asks the operator something and waits; the owner's window is blocked meanwhile.
/// Returns IDOK, IDCANCEL, IDYES or IDNO.
int ModalMessageBox(QWidget* owner, const QString& text, MessageIcon icon = MessageIcon::Warning,
                    MessageButtons buttons = MessageButtons::Ok,
                    const QString& caption = QStringLiteral("Pelvista"));

/// Before what can't be undone: Enter and Esc say No.
bool Agrees(QWidget* owner, Text question);

/// Asks with up to three buttons of one's own. Returns 1 for the first label, 2 for the second, 3
/// for the third, -1 when the operator closed the box without an answer.
int MessageBoxWithCustomButtons(QWidget* owner, const QString& text, const QStringList& labels);

/// The one way to tell a failure: what failed ("The file could not be saved."), on which file
/// (empty for none), and why. It goes into the log as well.
void TellFailure(QWidget* owner, const QString& what, const QString& path, const QString& why);
/// Tells a failure in the words of a result. Ok and Cancelled are none: nothing is told.
void TellFailure(QWidget* owner, const QString& what, const QString& path, ResultCode why);

/// Tells the failure and returns true when the drive of the path is silent, and the operator waits
/// for it no longer.
bool TellIfSilent(QWidget* owner, Text what, const QString& path);

/// A result alone, with its number, where there is no more to say than that.
void ShowResultMessage(QWidget* owner, ResultCode result);
