#include "views/strips/screen/strip_options.h"

#include "foundation/language.h"
#include "foundation/round.h"
#include "tools/palette_editor.h"
#include "tools/scan_palette.h"
#include "ui/gray_cover.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/strips/strip_tofd_display.h"
#include "views/tofd/screen/display_dialog.h"

StripOptions::StripOptions(StripChart& chart, QWidget* parent) : QWidget(parent), m_chart(chart) {
    Title.setFont(UiFont(9));
    connect(&chart, &StripChart::ActiveStripChanged, this, &StripOptions::Refresh);
    connect(&Coloring, &QComboBox::activated, this, &StripOptions::OnColoringChosen);
    connect(&Normalize, &QCheckBox::clicked, this, [this](bool on) {
        Inspection().Coloring.NormalizeToDac = on;
        m_chart.RedrawAllStrips();
    });
    connect(&Flip, &QCheckBox::clicked, this, [this](bool on) {
        Inspection().Flip = on;
        Inspection().FirstSlot = 0;
        m_chart.RelayoutStrips();
    });
    connect(&Vertical, &QCheckBox::clicked, this, [this](bool on) {
        m_chart.SetVertical(on);
        Refresh();
    });
    connect(&Align, &QCheckBox::clicked, this, [this](bool on) {
        Inspection().AlignMarkers = on;
        Inspection().SyncStripCursors();
        emit AlignmentChanged();
    });
    Refresh();
}

const Strip& StripOptions::ActiveStrip() const {
    return Inspection().Strips[size_t(Inspection().ActiveStrip)];
}

static bool HasDacCurve(const Strip& strip) {
    return strip.Settings().GetDacMode() == DacMode::Curve;
}

void StripOptions::Refresh() {
    Title.setText(LangText(Text::Coloring));
    Normalize.setText(LangText(Text::NormalizeToDac));
    Flip.setText(LangText(Text::Flip));
    Align.setText(LangText(Text::AlignMarkers));
    Vertical.setText(LangText(Text::VerticalDirection));
    Vertical.setVisible(m_chart.Inspection() && Inspection().Vertical.has_value());
    Vertical.setChecked(m_chart.Geometry().Vertical);
    PlaceControls();
    setEnabled(m_chart.Inspection() && !Inspection().Strips.empty());
    if (!m_chart.Inspection() || Inspection().Strips.empty())
        return;
    const StripInspection& inspection = Inspection();
    FillColoringCombo();
    const bool anyCurve = std::ranges::any_of(inspection.Strips, HasDacCurve);
    Normalize.setChecked(inspection.Coloring.NormalizeToDac && anyCurve); // it waits for one
    Normalize.setEnabled(anyCurve && ActiveStrip().Type() == StripType::Map &&
                         RatesAgainstCurve(ActiveStrip().Settings().GetDacMode()));
    const bool vertical = m_chart.Geometry().Vertical;
    Flip.setChecked(inspection.Flip && !vertical);
    Flip.setEnabled(!vertical);
    Align.setChecked(inspection.AlignsMarkers());
    Align.setEnabled(inspection.VisibleStrips().size() > 1);
}

void StripOptions::PlaceControls() {
    const auto grown = [zoom = ZoomOf(*this)](int designed) { return RoundToInt(designed * zoom); };
    const int titleHeight = grown(18), boxHeight = grown(23);
    Title.setGeometry(0, 0, width(), titleHeight);
    Coloring.setGeometry(0, titleHeight, width(), grown(28));
    for (int y = grown(Height) - 3 * boxHeight; QCheckBox * box : {&Normalize, &Flip, &Align})
        box->setGeometry(0, std::exchange(y, y + boxHeight), width(), boxHeight);
    if (!Vertical.isHidden()) {
        Flip.resize(width() / 2, boxHeight);
        Vertical.setGeometry(Flip.geometry().translated(Flip.width(), 0));
    }
}

// --- Colours

void StripOptions::FillColoringCombo() {
    // The last entry opens a dialog, so it is never the chosen one.
    const auto fill = [this](Text title, const QStringList& entries, int chosen) {
        Title.setText(LangText(title));
        Coloring.addItems(entries);
        Coloring.setCurrentIndex(chosen < entries.size() - 1 ? chosen : -1);
    };
    Coloring.clear();
    if (ActiveStrip().Type() == StripType::Map)
        fill(Text::MapColoring, ColoringNames(StripPaletteCount),
             Inspection().Coloring.Colors.ColorPaletteNum);
    else if (ActiveStrip().Type() == StripType::Tofd)
        fill(Text::TofdColoring,
             {LangText(Text::Grayscale), LangText(Text::Thermal), LangText(Text::Customize)},
             ActiveStrip().Tofd.Thermal);
    Coloring.setEnabled(Coloring.count() > 0);
}

void StripOptions::OnColoringChosen(int entry) {
    const bool customize = entry == Coloring.count() - 1;
    if (ActiveStrip().Type() == StripType::Tofd)
        customize ? EditTofdDisplay() : Inspection().SetTofdThermal(entry != 0);
    else if (customize)
        EditPalette();
    else
        Inspection().Coloring.Colors.ColorPaletteNum = entry;
    FillColoringCombo();
    m_chart.RedrawAllStrips();
}

void StripOptions::EditPalette() {
    StripColoring& coloring = Inspection().Coloring;
    std::optional mode = Normalize.isChecked() ? ColorMode::Dac : ColorMode::Strip;
    if (Normalize.isChecked() && !std::ranges::all_of(Inspection().Strips, HasDacCurve))
        mode = AskColorMode(this);
    if (!mode)
        return;
    CDLG_CustomColor editor(coloring.Colors,
                            {.Mode = *mode, .ViewKey = QStringLiteral("MultiStrip")}, this);
    DoModalOverGrayCover(this, editor);
}

void StripOptions::EditTofdDisplay() {
    CTFDDisplay dialog({.ShowRectified = true,
                        .RegistryPath = CTFDDisplay::TofdKey(),
                        .Preset = DisplayOf(ActiveStrip().Tofd)},
                       this);
    if (dialog.DoModal() == IDOK)
        for (Strip& strip : Inspection().Strips)
            strip.Tofd = StripLookOf(dialog.Choice());
}
