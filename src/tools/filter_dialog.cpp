#include "tools/filter_dialog.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "ui/buttons.h"
#include "ui/pictures.h"
#include "ui/theme.h"

#include <QLabel>

namespace filter_dialog {
using enum CDLG_FilterSet::Id;
constexpr struct {
    FilterBar::Marker Marker;
    int Button, Readout;
    Text Label;
} Rows[] = {
    {FilterBar::Marker::Amplitude, PickAmplitude, AmplitudeReadout, Text::Amplitude},
    {FilterBar::Marker::Minimum, PickMinimum, MinimumReadout, Text::MinDistance},
    {FilterBar::Marker::Maximum, PickMaximum, MaximumReadout, Text::MaxDistance},
};
} // namespace filter_dialog

QString FilterCutText(const PaletteBar::Content& scale, int level) {
    const double decibels =
        DecibelsOnScale(scale.Colors, scale.Mode, double(level) / NoFilterCut, scale.Cap100);
    return QString::number(RoundToDecimals(decibels, 1) + 0.0, 'f', 1) + LangText(Text::Decibel);
}

CDLG_FilterSet::CDLG_FilterSet(const FilterSetInput& input, QWidget* parent)
    : CDialogNC({.CaptionId = Text::FilterItem}, parent),
      m_bar(new FilterBar(input.Scale, input.Filter)), m_first(Filter()) {
    ResizeClient({570, 400});
    SetSizeLimits(size(), size());
    AddControl(m_bar, Bar);
    m_bar->move(5, 5);
    const auto addButton = [this](int id, Text label, const QRect& place) -> CSmallButton& {
        auto* button = new CSmallButton(LangText(label));
        AddControl(button, id);
        button->setGeometry(place);
        return *button;
    };
    for (int top = 210; const auto& row : filter_dialog::Rows) {
        addButton(row.Button, row.Label, {85, top, 200, 40}).SetFontSize(10);
        EnableControl(row.Button, m_bar->Has(row.Marker));
        auto* readout = new QLabel(LangText(Text::Off));
        AddControl(readout, row.Readout);
        readout->setGeometry(285, top, 200, 40);
        readout->setAlignment(Qt::AlignCenter);
        readout->setFont(UiFont(11));
        readout->setAutoFillBackground(true);
        QPalette colors = readout->palette();
        colors.setColor(QPalette::Window, Qt::black);
        colors.setColor(QPalette::WindowText, FilterBar::ColorOf(row.Marker));
        readout->setPalette(colors);
        top += 45;
    }
    addButton(IDCANCEL, Text::Cancel, {5, 355, 80, 40})
        .SetIcon(PictureIcon(PictureId::Cancel), 14, 14);
    addButton(IDOK, Text::Apply, {485, 355, 80, 40})
        .SetIcon(PictureIcon(PictureId::Accept), 14, 14);
    connect(m_bar, &FilterBar::Changed, this, &CDLG_FilterSet::ShowReadouts);
    ShowReadouts();
    TakeKeys();
}

void CDLG_FilterSet::ShowReadouts() {
    const PaletteBar::Content& scale = m_bar->Shown();
    SetText(AmplitudeReadout, FilterCutText(scale, Filter().Level));
    if (const auto& distances = scale.Distances) {
        SetText(MinimumReadout, distances->Number(Filter().MinDistance) + distances->Unit());
        SetText(MaximumReadout, distances->Number(Filter().MaxDistance) + distances->Unit());
    }
}

void CDLG_FilterSet::OnCommand(int id) {
    for (const auto& row : filter_dialog::Rows) {
        if (row.Button == id)
            return m_bar->Pick(row.Marker);
    }
    CDialogNC::OnCommand(id);
}

void CDLG_FilterSet::OnKey(InstrumentKey key) {
    if (!m_bar->IsDragging() && key != InstrumentKey::F12)
        CDialogNC::OnKey(key);
}
