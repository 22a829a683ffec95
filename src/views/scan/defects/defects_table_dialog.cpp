#include "views/scan/defects/defects_table_dialog.h"

#include "foundation/language.h"
#include "model/preferences.h"
#include "ui/buttons.h"
#include "ui/message_box.h"
#include "ui/screen_tools.h"
#include "views/scan/defects/defect_export.h"
#include "views/scan/defects/defects_table.h"
#include "views/scan/search_texts.h"

#include <QLabel>

namespace {
enum { GoToButton = 1524, SaveAsButton = 1525, BareTable = 1536, SearchNote = 24576 };
constexpr ControlLayout BareTableControls[] = {
    {.Id = BareTable, .Factory = Make<CCTL_DefectsTable>},
    {.Id = GoToButton, .Factory = Make<CSmallButton>, .TextId = Text::GoTo, .Enabled = false},
    {.Id = SaveAsButton, .Factory = Make<CSmallButton>, .TextId = Text::SaveDefectsAs},
    {.Id = SearchNote, .Factory = Make<QLabel>, .TextId = Text::SearchSettingsNotKnown},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Ok},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
constexpr DialogLayout BareTableLayout = {
    .Size = {360, 220}, .Controls = BareTableControls, .CaptionId = Text::DefectsTitle};
} // namespace

CDLG_DefectsTable::CDLG_DefectsTable(DefectMap& defects, bool imperial, QWidget* parent,
                                     const FoundDefects& lastSearch, const QString& file)
    : CDialogNC(BareTableLayout, parent), m_defects(defects),
      m_heading(TableHeading(lastSearch, file)), m_table(Control<CCTL_DefectsTable>(BareTable)) {
    m_table.SetupColumns(ColumnsOf(DefectTableKind::Plain, imperial));
    m_table.SetDefects(defects);
    FindControl(SearchNote)->setVisible(!lastSearch.Settings);
    connect(&m_table, &CCTL_DefectsTable::DefectSelected, this,
            [this] { EnableControl(GoToButton, true); });
}

int32_t CDLG_DefectsTable::SelectedDefect() const {
    return m_table.SelectedDefect();
}

void CDLG_DefectsTable::OnInitDialog() {
    if (parentWidget())
        resize(parentWidget()->window()->size());
    CentreWindow();
    TakeKeys();
}

void CDLG_DefectsTable::OnSize(const QSize& size) {
    constexpr QSize Button(100, 40);
    constexpr int Gap = 5, Pitch = Button.width() + Gap;
    const int top = size.height() - Button.height() - Gap;
    PlaceControl(BareTable, {Gap, Gap, size.width() - 2 * Gap, top - 2 * Gap});
    PlaceControl(GoToButton, {{Gap, top}, Button});
    PlaceControl(SaveAsButton, {{Gap + Pitch, top}, Button});
    PlaceControl(SearchNote,
                 {Gap + 2 * Pitch, top, size.width() - 4 * Pitch - Gap, Button.height()});
    PlaceControl(IDOK, {{size.width() - 2 * Pitch, top}, Button});
    PlaceControl(IDCANCEL, {{size.width() - Pitch, top}, Button});
}

void CDLG_DefectsTable::OnCommand(int id) {
    if (id == GoToButton)
        EndDialog(GoTo);
    else if (id == SaveAsButton)
        ExportDefects(this, GetAppPreferences().GetDefaultFolder(ScanStage::MultiStrip), m_defects,
                      m_table.Columns(), m_heading);
    else
        CDialogNC::OnCommand(id);
}

void CDLG_DefectsTable::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::Up || key == InstrumentKey::Down)
        m_table.StepSelection(key == InstrumentKey::Up ? -1 : 1);
    else
        CDialogNC::OnKey(key);
}

void CDLG_DefectsTable::OnCancel() {
    if (!m_table.IsModified())
        return EndDialog(IDCANCEL);
    AfterKey(*this, [this] {
        const int keep = ModalMessageBox(this, LangText(Text::KeepDefectChangesQuestion),
                                         MessageIcon::Question, MessageButtons::YesNoCancel);
        if (keep == IDYES) {
            EndDialog(IDOK);
        } else if (keep == IDNO) {
            m_table.RevertEdits();
            EndDialog(IDCANCEL);
        }
    });
}
