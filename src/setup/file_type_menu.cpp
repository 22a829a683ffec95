#include "setup/file_type_menu.h"

#include "foundation/text.h"
#include "ui/buttons.h"

static constexpr ControlLayout FileTypeButtons[] = {
    {.Id = CDLG_FileTypeMenu::Params, .Factory = Make<CLargeButton>, .TextId = Text::SaveParams},
    {.Id = CDLG_FileTypeMenu::Template,
     .Factory = Make<CLargeButton>,
     .TextId = Text::SaveTemplate},
    {.Id = IDCANCEL, .Factory = Make<CLargeButton>, .TextId = Text::Cancel},
};

CDLG_FileTypeMenu::CDLG_FileTypeMenu(QWidget* parent)
    : CDialogNC({.Controls = FileTypeButtons, .CaptionId = Text::Save}, parent) {
    ResizeClient({500, 250});
    for (int i = 0; const ControlLayout& row : FileTypeButtons) {
        PlaceControl(row.Id, {50, 17 + 77 * i, 400, 60});
        Control<CLargeButton>(row.Id).SetBadge(++i);
    }
}

void CDLG_FileTypeMenu::OnInitDialog() {
    TakeKeys();
    CentreWindow();
    if (!parentWidget())
        return;
    // In the lower half, so that the A-scan which is about to be saved stays in sight.
    const QRect screen = parentWidget()->window()->frameGeometry();
    move(x(), screen.top() +
                  std::min(screen.height() * 3 / 4 - height() / 2, screen.height() - height()));
}

void CDLG_FileTypeMenu::OnCommand(int id) {
    if (id == Params || id == Template) {
        m_choice = FileType(id);
        EndDialog(IDOK);
    } else if (id == IDCANCEL) {
        EndDialog(IDCANCEL);
    }
}

void CDLG_FileTypeMenu::OnKey(InstrumentKey key) {
    if (key >= InstrumentKey::F1 && key <= InstrumentKey::F3)
        OnCommand(FileTypeButtons[int(key) - int(InstrumentKey::F1)].Id);
    else if (key == InstrumentKey::Escape)
        OnCommand(IDCANCEL);
}
