#include "careful/answers.h"

#include "foundation/language.h"
#include "setup/curve_dialog.h"
#include "setup/file_type_menu.h"
#include "setup/measurement_tools.h"
#include "setup/template_manager.h"
#include "support/wait_until.h"
#include "ui/message_box.h"
#include "ui/param_control.h"

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>

Answers::Answers() {
    m_timer.callOnTimeout([this] { Look(); });
    m_timer.start(2);
}

bool Answers::SaveAs(const QString& path, const std::function<bool()>& press) {
    QFile::remove(path);
    File = path;
    const bool saved = press() && WaitUntil([&] { return QFile::exists(path); });
    File.clear();
    return saved;
}

/// The answer comes later than the timer's own event: what it leads to may be a dialog again, and
/// the timer has to tick on meanwhile.
void Answers::Look() {
    const QPointer dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (!dialog || m_waiting || dialog == m_own || dialog->inherits("CProgressDlg"))
        return;
    m_waiting = true;
    QTimer::singleShot(0, &m_timer, [this, dialog] {
        m_waiting = false;
        if (dialog && dialog == QApplication::activeModalWidget())
            Answer(*dialog);
    });
}

void Answers::Answer(QDialog& dialog) {
    const auto press = [](CBaseDialog& window, int id) {
        window.Control<QAbstractButton>(id).click();
    };
    if (Own) {
        const QPointer before = std::exchange(m_own, &dialog);
        if (Own(dialog))
            return;
        m_own = before;
    }
    if (auto* menu = dynamic_cast<CDLG_FileTypeMenu*>(&dialog))
        return press(*menu,
                     SavesTemplate ? CDLG_FileTypeMenu::Template : CDLG_FileTypeMenu::Params);
    if (auto* curve = dynamic_cast<CDLG_TemplateManager*>(&dialog))
        return press(*curve, CDLG_TemplateManager::Save);
    if (auto* tools = dynamic_cast<CMeasDialog*>(&dialog);
        tools && tools->FindControl(CMeasDialog::FirstButton)->isEnabled())
        return press(*tools, CMeasDialog::FirstButton);
    if (auto* surface = dynamic_cast<CCurveDlg*>(&dialog)) {
        press(*surface, Surface);
        auto& size = surface->Control<CParamControl>(Surface == CCurveDlg::Curved ? 1016 : 1017);
        if (SurfaceSize > 0 && size.GetParam()->IsEnabled())
            size.ChangeValue(
                std::clamp(SurfaceSize, size.GetParam()->Min(), size.GetParam()->Max()));
        return press(*surface, CCurveDlg::Apply);
    }
    if (auto* files = dynamic_cast<QFileDialog*>(&dialog); files && !File.isEmpty()) {
        files->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))->setText(File);
        File.clear();
        QMetaObject::invokeMethod(files, "accept");
        return;
    }
    if (auto* box = dynamic_cast<CNoticeBox*>(&dialog)) {
        m_told << box->Content().Text;
        if (qEnvironmentVariableIsSet("CAREFUL_TALK"))
            std::printf("   told: %s\n", qUtf8Printable(box->Content().Text));
        for (const Text question :
             {Text::SaveSettingsQuestion, Text::SaveViewsQuestion, Text::SaveScanQuestion,
              Text::SaveChangesQuestion, Text::SaveNewFileQuestion, Text::SaveGoneFileQuestion})
            if (box->Content().Text.endsWith(LangText(question).section("%1", -1)))
                return press(*box, IDNO); // he has the file he wants, and knows what it replaces
        for (const Text question :
             {Text::EndDgsQuestion, Text::KeepDgsCurveQuestion, Text::LoseSettingsQuestion,
              Text::RemoveSegmentsQuestion, Text::RemoveStripSegmentsQuestion})
            if (box->Content().Text == LangText(question))
                return press(*box, IDYES); // he means it
        return press(*box, box->Content().Buttons.at(box->Content().Default).Result);
    }
    dialog.reject();
}
