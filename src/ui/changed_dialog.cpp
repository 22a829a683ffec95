#include "ui/changed_dialog.h"

#include "foundation/language.h"
#include "ui/message_box.h"
#include "ui/screen_tools.h"

#include <QAbstractButton>

void CancelOrAsk(CBaseDialog& dialog, bool changed) {
    if (!changed)
        return dialog.EndDialog(IDCANCEL);
    AfterKey(dialog, [&dialog] {
        if (!dialog.isVisible())
            return;
        const int apply = ModalMessageBox(&dialog, LangText(Text::ApplySettingsQuestion),
                                          MessageIcon::Question, MessageButtons::YesNoCancel);
        if (apply == IDYES)
            dialog.Control<QAbstractButton>(IDOK).click();
        else if (apply == IDNO)
            dialog.EndDialog(IDCANCEL);
    });
}
