#include "views/cscan/screen/cscan_side_panel.h"

#include "foundation/language.h"
#include "tools/scan_palette.h"
#include "ui/fitting_text.h"
#include "ui/pictures.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/cscan_readouts.h"
#include "views/cscan/screen/cscan_coloring.h"

CScanSidePanel::Field::Field(QWidget* parent) : Title(parent), Value(parent) {
    for (QLabel* label : {&Title, &Value})
        label->setAlignment(Qt::AlignCenter);
    QPalette colors = Value.palette();
    colors.setColor(QPalette::Window, ThemeColor(ThemeValue));
    colors.setColor(QPalette::WindowText, ThemeColor(ThemeValueText));
    Value.setPalette(colors);
    Value.setAutoFillBackground(true);
    Value.setFrameShape(QFrame::Box);
}

CScanSidePanel::CScanSidePanel(CCTLT_CScan& plan, QWidget* parent)
    : QWidget(parent), EndView(plan, this), m_plan(plan) {
    AScan.GateDrag = AScan.ExtendOnDoubleClick = AScan.StateShown = false;
    AScan.SetGrid(10, 10);
    Back.SetIcon(PictureIcon(PictureId::Back), 16, 16);
    m_pages.SetFontSize(14);
    m_measures.SetFontSize(13);
    connect(&m_pages, &CDynMenu::SelChanged, this, &CScanSidePanel::Arrange);
    connect(&m_measures, &CDynMenu::SelChanged, this, &CScanSidePanel::ShowReadouts);
}

void CScanSidePanel::ShowParts() {
    if (const CScanData* scan = m_plan.Data()) {
        m_sections = scan->HasSections();
        m_floorMap = scan->IsFloorMap();
        m_dac = scan->HasDac();
    }
    const std::pair<QLabel*, Text> titles[] = {{&m_line.Title, Text::VirtualAScan},
                                               {&m_measured.Title, Text::MeasurementItem},
                                               {&m_filter.Title, Text::Filtering},
                                               {&m_profile.Title, Text::Profiling},
                                               {&m_coloringTitle, Text::Coloring}};
    for (const auto& [label, text] : titles) {
        label->setText(LangText(text));
        SetZoomedFont(*label, UiFont(8));
    }
    Back.setText(LangText(Text::Back));
    Normalized.setText(LangText(Text::NormalizeToDacMode));
    SetZoomedFont(Normalized, UiFont(9));
    m_pages.SetItems({LangText(Text::AScan), LangText(Text::EndView)});
    QStringList measures{MeasurementName(CScanMeasure::Length),
                         MeasurementName(CScanMeasure::Width)};
    if (m_sections)
        measures << MeasurementName(CScanMeasure::Depth);
    m_measures.SetSelected(std::min(m_measures.Selected(), int(measures.size()) - 1));
    m_measures.SetItems(measures);

    Coloring.clear();
    Coloring.addItems(ColoringNames(ScanPaletteCount));
    Arrange();
}

void CScanSidePanel::ShowReadouts() {
    const CScanData* scan = m_plan.Data();
    if (!scan)
        return;
    const auto show = [size = DesignSize(*this)](Field& field, const QString& text) {
        SetZoomedFont(field.Value, FittingFont(UiFont(9), text.split(u'\n'), size.width() - 6));
        field.Value.setText(text);
    };
    const QStringList lines = MeasurementLines(*scan, CScanMeasure(m_measures.Selected()));
    show(m_measured, (lines[0] + QStringLiteral("    ") + lines[1]).trimmed() + u'\n' + lines[2]);
    show(m_filter, FilterStatus(*scan));
    show(m_profile, ProfileReadout(*scan));
    show(m_line, VirtualAScanReadout(*scan));
    Normalized.setChecked(scan->Normalized);
    Coloring.setCurrentIndex(scan->Colors.ColorPaletteNum);
}

void CScanSidePanel::Select(Page page) {
    m_pages.SetSelected(page);
    Arrange();
}

void CScanSidePanel::Select(CScanMeasure measure) {
    if (m_sections || measure != CScanMeasure::Depth)
        m_measures.SetSelected(int(measure));
    ShowReadouts();
}

void CScanSidePanel::Arrange() {
    constexpr int TitleHeight = 14, OneLine = 18, TwoLines = 34, Strip = 22, BackHeight = 40;
    const QSize size = DesignSize(*this);
    int y = 0;
    const auto stack = [&](QWidget& part, int height, bool shown, int above = 0) {
        part.setVisible(shown);
        PlaceZoomed(part, {0, y + above, size.width(), height});
        y += shown ? above + height : 0;
    };
    const auto stackField = [&](Field& field, int height, bool shown) {
        stack(field.Title, TitleHeight, shown, m_sections ? 0 : 8);
        stack(field.Value, height, shown);
    };

    const bool endView = m_sections && m_pages.Selected() == EndViewPage;
    stack(AScan, size.width() * 4 / 5, !endView, 4);
    stack(Normalized, Strip, m_dac && !endView, 4);
    if (m_sections) {
        // The end view is level with the plan, and has its depths below that.
        const int height =
            m_plan.Data() ? CCTL_EndView::HeightFor(m_plan.Geometry()) : EndView.height();
        EndView.setGeometry(0, 0, width(), height);
        y = RoundToInt(height / ZoomOf(*this));
    }
    EndView.setVisible(endView);
    stack(m_pages, Strip, m_sections);
    stackField(m_line, TwoLines, m_floorMap);
    stack(m_measured.Title, TitleHeight, !m_sections, 8);
    stack(m_measures, Strip, true, 1);
    stack(m_measured.Value, TwoLines, true);
    stackField(m_filter, OneLine, true);
    stackField(m_profile, OneLine, m_sections);

    const int bottom = size.height() - BackHeight;
    PlaceZoomed(Back, {0, bottom, 54, BackHeight});
    PlaceZoomed(m_coloringTitle, {58, bottom, size.width() - 58, TitleHeight});
    const QRect coloring(58, bottom + TitleHeight, size.width() - 58, BackHeight - TitleHeight);
    PlaceZoomed(Coloring, coloring);
    SetZoomedFont(Coloring, FittingFont(UiFont(9, QFont::Normal), ColoringNames(ScanPaletteCount),
                                        coloring.width() - 28));
    ShowReadouts();
}
