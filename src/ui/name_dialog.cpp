#include "ui/name_dialog.h"

#include "foundation/language.h"
#include "ui/buttons.h"
#include "ui/file_name.h"
#include "ui/message_box.h"
#include "ui/theme.h"
#include "ui/virtual_kb.h"

#include <QLineEdit>

static constexpr int EditId = 1075;
static constexpr int KeyboardId = 1076;
static constexpr ControlLayout NameControls[] = {
    {.Id = EditId, .Factory = Make<QLineEdit>},
    {.Id = KeyboardId, .Factory = Make<CVirtualKB>},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
static constexpr DialogLayout NameLayout = {.Controls = NameControls,
                                            .Frame = DialogLayout::OwnFrame};

CEncNameDlg::CEncNameDlg(QWidget* parent) : CBaseDialog(NameLayout, parent) {}

void CEncNameDlg::OnInitDialog() {
    setWindowTitle(UsedNames           ? LangText(Text::EnterEncoderName)
                   : !Prompt.isEmpty() ? Prompt
                                       : LangText(Text::EnterText));
    auto& edit = Control<QLineEdit>(EditId);
    edit.setFont(UiFont(11));
    edit.setMaxLength(100);
    edit.setText(Name);
    if (IsFileName)
        edit.setValidator(MakeFileNameValidator(&edit));
    edit.setFocus();
    Control<CVirtualKB>(KeyboardId).SetTarget(&edit);
    ResizeClient({565, 300});
    CentreWindow();
    TakeKeys();
}

void CEncNameDlg::OnSize(const QSize& size) {
    PlaceControl(EditId, {10, 8, size.width() - 20, 28});
    PlaceControl(KeyboardId, {10, 46, size.width() - 20, size.height() - 46 - 65});
    const int middle = size.width() / 2;
    PlaceControl(IDOK, {middle - 170, size.height() - 55, 150, 45});
    PlaceControl(IDCANCEL, {middle + 20, size.height() - 55, 150, 45});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(IDOK), &Control<CSmallButton>(IDCANCEL)}, 18);
}

void CEncNameDlg::Refuse(Text textId) {
    ModalMessageBox(this, LangText(textId));
    FindControl(EditId)->setFocus();
}

void CEncNameDlg::OnOK() {
    const QString name = Control<QLineEdit>(EditId).text().trimmed();
    const auto isSame = [&name](const QString& other) {
        return name.compare(other, Qt::CaseInsensitive) == 0;
    };
    if (name.isEmpty())
        return;
    if (isSame(Name))
        return EndDialog(IDCANCEL); // nothing to change
    if (UsedNames && isSame(QStringLiteral("Default")))
        return Refuse(Text::EncoderNameReserved);
    if (UsedNames && std::ranges::any_of(*UsedNames, isSame))
        return Refuse(Text::EncoderNameTaken);
    Name = name;
    EndDialog(IDOK);
}
