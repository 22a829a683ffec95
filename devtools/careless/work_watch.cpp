#include "devtools/careless/work_watch.h"

#include "foundation/language.h"
#include "ui/notice_box.h"
#include "ui/screen.h"
#include "ui/unsaved_work.h"

#include <QApplication>

void WorkWatch::SeeQuestions() {
    auto* box = qobject_cast<CNoticeBox*>(QApplication::activeModalWidget());
    if (!box || box == m_question)
        return;
    m_question = box;
    const bool mayDiscard =
        std::ranges::any_of(box->Content().Buttons, [](const Notice::Button& button) {
            return button.Text == LangText(Text::DiscardWork);
        });
    if (mayDiscard)
        QObject::connect(box, &QDialog::finished, box,
                         [this, window = box->parentWidget()](int answer) {
                             if (answer != IDCANCEL)
                                 m_agreed.insert(window);
                         });
}

QString WorkWatch::FindLoss() {
    const auto fileOf = [](const QWidget* window) {
        const auto* screen = dynamic_cast<const IScreen*>(window);
        return screen ? screen->FilePath() : QString();
    };
    QString lost;
    for (const auto& [window, work] : std::exchange(m_unsaved, {})) {
        const bool isThere = work.Window && (HasUnsavedWork(window) || fileOf(window) == work.File);
        if (!isThere && !m_agreed.contains(window))
            lost = QStringLiteral("%1 %2 is gone, and was not saved").arg(work.Name, work.File);
    }
    std::erase_if(m_agreed, [](const QWidget* window) {
        return !QApplication::topLevelWidgets().contains(window) || !HasUnsavedWork(window);
    });
    for (QWidget* window : QApplication::topLevelWidgets())
        if (HasUnsavedWork(window))
            m_unsaved[window] = {window, QLatin1String(window->metaObject()->className()),
                                 fileOf(window)};
    return lost;
}
