#include "devtools/careless/work_watch.h"

#include "foundation/language.h"
#include "ui/modal.h"
#include "ui/notice_box.h"
#include "ui/picker.h"
#include "ui/screen.h"
#include "ui/unsaved_work.h"

#include <QApplication>
#include <QFileInfo>

/// Beneath its dialogs, which are windows, too.
static const QWidget* LowestWindow(const QWidget* window) {
    while (window->parentWidget())
        window = window->parentWidget();
    return window;
}

/// Whose work the box asks about. It stands over the topmost dialog, whether that holds any or not.
static QWidgetList AskedAbout(const CNoticeBox& box) {
    QWidgetList holders = QApplication::topLevelWidgets();
    holders.removeIf([&](const QWidget* window) {
        const auto* work = dynamic_cast<const IUnsavedWork*>(window);
        return !work || !window->isVisible() || LowestWindow(window) != LowestWindow(&box) ||
               work->SaveQuestion() != box.Content().Text;
    });
    return holders;
}

void WorkWatch::SeeQuestions() {
    auto* box = qobject_cast<CNoticeBox*>(QApplication::activeModalWidget());
    if (!box || box == m_question)
        return;
    m_question = box;
    QObject::connect(box, &QDialog::finished, box, [this, holders = AskedAbout(*box)](int answer) {
        if (answer != IDCANCEL)
            m_agreed.insert(holders.begin(), holders.end());
    });
}

QString WorkWatch::FindLoss() {
    const auto fileOf = [](const QWidget* window) {
        const auto* screen = dynamic_cast<const IScreen*>(window);
        return screen ? screen->FilePath() : QString();
    };
    const auto isSaved = [&](const Work& work) { // FFT strips go on under the new name
        return QFileInfo(fileOf(work.Window)).lastModified() >= work.Since;
    };
    QString lost;
    auto before = std::exchange(m_unsaved, {});
    for (const auto& [window, work] : before) {
        const bool isThere = work.Window && (IsBlocked(window) || HasUnsavedWork(window) ||
                                             fileOf(window) == work.File || isSaved(work));
        if (!isThere && !m_agreed.contains(window))
            lost = QStringLiteral("%1 %2 is gone, and was not saved").arg(work.Name, work.File);
    }
    // A new window may lie where one was that is gone.
    std::erase_if(before, [](const auto& known) { return !known.second.Window; });
    std::erase_if(m_agreed, [](const QWidget* window) {
        return !QApplication::topLevelWidgets().contains(window) || !HasUnsavedWork(window);
    });
    for (QWidget* window : QApplication::topLevelWidgets()) {
        const auto known = before.find(window);
        // Its dialog may have put a list of defects in place of its scan, or half a pick that of
        // what was measured.
        if (IsBlocked(window) || Picker::RunsIn(*window)) {
            if (known != before.end())
                m_unsaved.insert(*known);
            continue;
        }
        const auto* work = dynamic_cast<const IUnsavedWork*>(window);
        const bool isApplied = // or dropped, by the buttons of the settings of a recording
            work && work->SaveQuestion() == LangText(Text::ApplySettingsQuestion);
        if (isApplied || !HasUnsavedWork(window))
            continue;
        m_unsaved[window] = {
            window, QLatin1String(window->metaObject()->className()), fileOf(window),
            known == before.end() ? QDateTime::currentDateTime() : known->second.Since};
    }
    return lost;
}
