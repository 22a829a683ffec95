#include "report/print_dialogs.h"

#include "foundation/text.h"
#include "report/printer_choice.h"
#include "ui/buttons.h"
#include "ui/list_keys.h"
#include "ui/theme.h"

#include <QComboBox>
#include <QLabel>

// --- Printer or Word

static constexpr int PrinterButton = 1010;
static constexpr int WordButton = 1011;
static constexpr int NowhereButton = 1142;

static constexpr ControlLayout OutputControls[] = {
    {.Id = PrinterButton, .Factory = Make<CSmallButton>, .TextId = Text::Printer},
    {.Id = WordButton, .Factory = Make<CSmallButton>, .TextId = Text::Word},
    {.Id = NowhereButton, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
static constexpr DialogLayout OutputLayout = {.Controls = OutputControls,
                                              .CaptionId = Text::PrintTo};

CDLG_PrintTypeSel::CDLG_PrintTypeSel(QWidget* parent) : CDialogNC(OutputLayout, parent) {}

void CDLG_PrintTypeSel::OnInitDialog() {
    ResizeClient({200, 230});
    CentreWindow();
    SetResizable(false);
    TakeKeys();
}

void CDLG_PrintTypeSel::OnSize(const QSize&) {
    int y = 5;
    for (const int id : {PrinterButton, WordButton, NowhereButton}) {
        PlaceControl(id, {5, y, 190, 70});
        y += 75;
    }
    CSmallButton::SetCommonFontSize({&Control<CSmallButton>(PrinterButton),
                                     &Control<CSmallButton>(WordButton),
                                     &Control<CSmallButton>(NowhereButton)},
                                    14);
}

void CDLG_PrintTypeSel::OnCommand(int id) {
    Choice = id == PrinterButton ? Printer : id == WordButton ? Word : Nowhere;
    EndDialog(Choice == Nowhere ? IDCANCEL : IDOK);
}

void CDLG_PrintTypeSel::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F1)
        OnCommand(PrinterButton);
    else if (key == InstrumentKey::F2)
        OnCommand(WordButton);
    else if (key == InstrumentKey::F3 || key == InstrumentKey::Escape)
        OnCommand(NowhereButton);
}

// --- The printer

static constexpr int PrinterLabel = 1067;
static constexpr int PrinterList = 1041;
static constexpr int OkButton = 1023;

static constexpr ControlLayout PrinterControls[] = {
    {.Id = PrinterLabel, .Factory = Make<QLabel>, .TextId = Text::SelectPrinterTitle},
    {.Id = PrinterList, .Factory = Make<QComboBox>},
    {.Id = OkButton, .Factory = Make<CSmallButton>, .TextId = Text::Save},
    {.Id = IDCANCEL, .Factory = Make<CSmallButton>, .TextId = Text::Cancel},
};
static constexpr DialogLayout PrinterLayout = {.Controls = PrinterControls,
                                               .CaptionId = Text::SelectPrinterTitle};

CPrintSelDlg::CPrintSelDlg(QWidget* parent) : CDialogNC(PrinterLayout, parent) {}

void CPrintSelDlg::OnInitDialog() {
    auto& list = Control<QComboBox>(PrinterList);
    const PrinterChoice printers = FindPrinters(parentWidget());
    list.addItems(printers.Names);
    list.setCurrentIndex(printers.Chosen);
    list.setEnabled(printers.Names.size() > 1);
    for (const int id : {PrinterLabel, PrinterList})
        FindControl(id)->setFont(UiFont(10));
    list.setFocus();
    ResizeClient({260, 110});
    CentreWindow();
    SetResizable(false);
    TakeKeys();
}

void CPrintSelDlg::OnSize(const QSize& size) {
    PlaceControl(PrinterLabel, {10, 5, size.width() - 20, 20});
    PlaceControl(PrinterList, {10, 28, size.width() - 20, 26});
    PlaceControl(OkButton, {10, size.height() - 45, 115, 38});
    PlaceControl(IDCANCEL, {size.width() - 125, size.height() - 45, 115, 38});
    CSmallButton::SetCommonFontSize(
        {&Control<CSmallButton>(OkButton), &Control<CSmallButton>(IDCANCEL)}, 12);
}

void CPrintSelDlg::OnCommand(int id) {
    if (id != OkButton)
        return CDialogNC::OnCommand(id);
    const auto& list = Control<QComboBox>(PrinterList);
    QStringList names;
    for (int i = 0; i < list.count(); ++i)
        names << list.itemText(i);
    if (list.isEnabled()) // CUPS may only have been silent
        ChoosePrinter(names, list.currentIndex());
    EndDialog(IDOK);
}

void CPrintSelDlg::OnKey(InstrumentKey key) {
    if (key == InstrumentKey::F12 || key == InstrumentKey::Enter)
        OnCommand(OkButton);
    else if (key == InstrumentKey::Escape)
        OnCommand(IDCANCEL);
    else
        StepList(Control<QComboBox>(PrinterList), key);
}
