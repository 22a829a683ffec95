#include "ui/changed_dialog.h"

#include "foundation/language.h"
#include "ui/message_box.h"
#include "ui/screen_tools.h"

#include <QAbstractButton>

void CancelOrAsk(CBaseDialog& dialog, bool changed, int apply) {
    if (!changed)
        return dialog.EndDialog(IDCANCEL);
    AfterKey(dialog, [&dialog, apply] {
        if (!dialog.isVisible())
            return;
        const int answer = ModalMessageBox(&dialog, LangText(Text::ApplySettingsQuestion),
                                           MessageIcon::Question, MessageButtons::YesNoCancel);
        if (answer == IDYES)
            dialog.Control<QAbstractButton>(apply).click();
        else if (answer == IDNO)
            dialog.EndDialog(IDCANCEL);
    });
}
