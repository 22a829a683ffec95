#include "setup/instrument_dialog.h"

#include "foundation/language.h"
#include "report/settings_report.h"
#include "report/settings_table.h"
#include "ui/buttons.h"

void CCTL_Instrument::Init(const CPulrec& channel) {
    std::vector<Section> sections;
    for (const auto& group : DescribeSettings(channel, SettingsShown::OnScreen)) {
        Section section{SettingsHeading(int(sections.size())), {}};
        for (const auto& [label, value] : group)
            section.Rows << LangText(label) + QStringLiteral(" = ") + value;
        sections.push_back(std::move(section));
    }
    SetSections(std::move(sections));
}

static constexpr ControlLayout InstrumentControls[] = {
    {.Id = CInstrumentDlg::Table, .Factory = Make<CCTL_Instrument>},
    {.Id = IDOK, .Factory = Make<CSmallButton>, .TextId = Text::Ok},
};

CInstrumentDlg::CInstrumentDlg(QWidget* parent, const CPulrec& channel)
    : CDialogNC({.Controls = InstrumentControls, .CaptionId = Text::InstrumentSettings}, parent) {
    auto& table = Control<CCTL_Instrument>(Table);
    table.Init(channel);
    table.setGeometry({QPoint(5, 5), table.sizeHint()});
    const QSize client = table.size() + QSize(10, 60);
    ResizeClient(client);
    PlaceControl(IDOK, {(client.width() - 70) / 2, client.height() - 45, 70, 40});
    Control<CSmallButton>(IDOK).SetFontSize(12);
}

void CInstrumentDlg::OnInitDialog() {
    CentreWindow();
    TakeKeys();
}
