#pragma once

#include "ui/notice_box.h"
#include "ui/progress.h"

#include <QAbstractButton>
#include <QApplication>
#include <QTimer>

/// The box that waits for an answer, or null. The news of a device blocks nothing.
inline CNoticeBox* OpenBox(bool alsoNews = true) {
    if (QWidget* modal = QApplication::activeModalWidget(); modal || !alsoNews)
        return qobject_cast<CNoticeBox*>(modal);
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* box = qobject_cast<CNoticeBox*>(window); box && box->isVisible())
            return box;
    return nullptr;
}

/// Presses the button with this place in the box's row.
inline void PressButton(CNoticeBox& box, size_t place) {
    box.Control<QAbstractButton>(box.Content().Buttons.at(place).Result).click();
}

/// Answers the boxes that come up while it lives, and keeps what they said: text, file and reason,
/// each in a line.
class BoxReader : public QTimer {
public:
    BoxReader() {
        callOnTimeout([this] {
            CNoticeBox* box = OpenBox(AnswersNews);
            if (!box)
                return;
            const Notice& notice = box->Content();
            QStringList lines = {notice.Text, notice.Path, notice.Reason};
            lines.removeAll(QString());
            Texts << lines.join(u'\n');
            PressButton(*box, std::min(Button, notice.Buttons.size() - 1));
        });
        start(5);
    }
    size_t Button = 0;       ///< the place of the button that answers
    bool AnswersNews = true; ///< of devices
    QStringList Texts;
};

/// Cancels whatever takes long.
class ImpatientOperator : public QTimer {
public:
    ImpatientOperator() {
        callOnTimeout([] {
            if (auto* display = qobject_cast<CProgressDlg*>(QApplication::activeModalWidget()))
                display->reject();
        });
        start(100);
    }
};
