#pragma once

#include "ui/base_dialog.h"

enum class MessageIcon { None, Information, Question, Warning, Error };

/// What a notice says, and the answers that it takes.
struct Notice {
    struct Button {
        int Result;
        QString Text;
    };
    QString Text;
    QString Path = {};   ///< the file that it is about
    QString Reason = {}; ///< with one, Text is a headline
    MessageIcon Icon = MessageIcon::Warning;
    QString Caption = QStringLiteral("Pelvista");
    std::vector<Button> Buttons = {};
    size_t Default = 0; ///< the button that Enter presses
    /// The button that Esc presses. With None one has to be chosen.
    enum class WayOut { Last, Default, None } Esc = WayOut::Last;
};

/// The box behind everything that the program tells or asks while it waits; ui/message_box.h has
/// the functions that run it. It ends with the result of the button that was pressed.
class CNoticeBox : public CBaseDialog {
    Q_OBJECT
public:
    CNoticeBox(QWidget* owner, Notice notice);

    const Notice& Content() const { return m_notice; }

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QLayout* MakeTexts();
    QLayout* MakeButtons();

    Notice m_notice;
};
