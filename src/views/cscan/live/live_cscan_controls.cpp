// The controls of a live C-scan, and what they show.

#include "foundation/language.h"
#include "setup/cscan/xy_settings_page.h"
#include "tools/scan_palette.h"
#include "ui/buttons.h"
#include "ui/fitting_text.h"
#include "ui/pictures.h"
#include "ui/screen_tools.h"
#include "ui/theme.h"
#include "ui/zoom.h"
#include "views/cscan/live/floor_readouts.h"
#include "views/cscan/live/live_cscan.h"
#include "views/cscan/screen/cscan_coloring.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <QStandardItemModel>

namespace {

/// When a control is there: with one of these kinds, and on one of these pages.
enum LivePart : unsigned {
    ForXY = 1,
    ForMotor = 2,
    ForFloor = 4,
    ForAll = ForXY | ForMotor | ForFloor,
    OnAScanPage = 8,
    OnEndViewPage = 16,
    WithoutPages = 32, ///< the scan has no sections
    OnBothPages = OnAScanPage | OnEndViewPage,
    WithAScan = OnAScanPage | WithoutPages,
    Always = OnBothPages | WithoutPages,
};

struct LiveControl {
    int Id;
    QRect Place;
    unsigned Shown;
    Text Name = Text::NoText;
    PictureId Icon = {}; ///< of a button
};

using LiveIds = CDLGT_CScan::Ids;
constexpr LiveControl LiveControls[] = {
    {LiveIds::IdPlan, {215, 33, 570, 533}, ForAll | Always},
    {LiveIds::IdAScan, {5, 37, 200, 176}, ForAll | WithAScan},
    // High enough for the plan of the largest window.
    {LiveIds::IdEndView, {5, 33, 200, 388}, ForAll | OnEndViewPage},
    {LiveIds::IdFlip, {5, 218, 70, 50}, ForAll | WithAScan, Text::Flip},
    {LiveIds::IdRealShape, {80, 218, 90, 50}, ForXY | OnAScanPage, Text::Curvature},
    {LiveIds::IdStep, {80, 218, 125, 33}, ForMotor | WithAScan},
    {LiveIds::IdTimeLeft, {80, 251, 125, 17}, ForMotor | WithAScan},
    {LiveIds::IdMapping, {5, 276, 200, 92}, ForAll | OnAScanPage, Text::Mapping},
    {LiveIds::IdAmplitude, {17, 304, 180, 28}, ForAll | OnAScanPage, Text::AmplitudeValue},
    {LiveIds::IdDistance, {17, 332, 180, 28}, ForAll | OnAScanPage, Text::Distance},
    {LiveIds::IdThickness, {17, 378, 180, 28}, ForAll | OnAScanPage, Text::Thickness},
    {LiveIds::IdLinesApart, {5, 404, 200, 17}, ForXY | WithAScan},
    {LiveIds::IdPosX, {5, 282, 200, 30}, ForFloor | Always},
    {LiveIds::IdPosY, {5, 316, 200, 30}, ForFloor | Always},
    {LiveIds::IdAngle, {5, 350, 200, 30}, ForFloor | Always},
    {LiveIds::IdPages, {5, 421, 200, 24}, ForAll | OnBothPages},
    {LiveIds::IdColoringLabel, {5, 449, 68, 26}, ForAll | Always, Text::Coloring},
    {LiveIds::IdColoring, {73, 449, 132, 26}, ForAll | Always},
    {LiveIds::IdSave, {5, 479, 64, 42}, ForAll | Always, Text::Save, PictureId::Save},
    {LiveIds::IdOpen, {73, 479, 64, 42}, ForAll | Always, Text::Open, PictureId::Open},
    {LiveIds::IdStart, {141, 479, 64, 42}, ForMotor | Always, Text::Start, PictureId::Start},
    {LiveIds::IdBack, {5, 524, 64, 42}, ForAll | Always, Text::Back, PictureId::Back},
    {LiveIds::IdClear, {73, 524, 64, 42}, ForAll | Always, Text::Clear, PictureId::Clear},
    {LiveIds::IdGps, {141, 524, 64, 42}, ForXY | ForFloor | Always, Text::NoText, PictureId::Gps},
    {LiveIds::IdArea, {141, 524, 64, 42}, ForMotor | Always, Text::ShowArea},
};

} // namespace

/// That of Pause, too.
QRect CDLGT_CScan::StopPlace() const {
    QRect place;
    for (const int id : {IdClear, IdStart})
        if (const QWidget* button = FindControl(id); button->isVisible())
            place |= QRect(button->mapToGlobal(QPoint()), button->size());
    return place;
}

void CDLGT_CScan::MakeControls() {
    m_menu.setParent(Client());
    connect(&m_menu, &CMyMenuBar::Command, this, &CDLGT_CScan::OnCommand);
    const auto add = [this](int id, QWidget* control, double points = 0) {
        AddControl(control, id);
        if (points > 0)
            control->setFont(UiFont(points));
    };
    add(IdNotice, &m_notice);
    add(IdPlan, &m_plan);
    add(IdAScan, &m_ascan);
    add(IdEndView, &m_endView);
    add(IdMapping, new QGroupBox, 9);
    add(IdAmplitude, new QRadioButton, 9);
    add(IdDistance, new QRadioButton, 9);
    add(IdThickness, new QCheckBox, 9);
    add(IdPages, &m_pages);
    add(IdColoringLabel, new QLabel, 8);
    add(IdColoring, &m_coloring);
    for (const int id : {IdStep, IdTimeLeft, IdLinesApart})
        add(id, new QLabel, 8);
    for (const int id : {IdPosX, IdPosY, IdAngle})
        add(id, new QLabel, 12);
    add(IdFlip, new CSmallButton);
    add(IdRealShape, new CSmallButton);
    for (const int id : {IdSave, IdOpen, IdStart, IdBack, IdClear, IdGps, IdArea})
        add(id, new SinglePressButton);
    for (const LiveControl& control : LiveControls) {
        PlaceZoomed(*FindControl(control.Id), control.Place);
        if (const int size = control.Name == Text::NoText ? 32 : 16;
            control.Icon != PictureId::None)
            Control<CSmallButton>(control.Id).SetIcon(PictureIcon(control.Icon), size, size);
    }
    FindControl(IdGps)->setAccessibleName(LangText(Text::Gps));

    m_plan.setFocusPolicy(Qt::NoFocus);
    m_ascan.GateDrag = false; // the scan's depths are those of gate A
    m_ascan.SetGrid(10, 10);
    connect(&m_pages, &CDynMenu::SelChanged, this, &CDLGT_CScan::LayoutControls);
    connect(&m_coloring, &QComboBox::activated, this, &CDLGT_CScan::OnColoringChanged);
    connect(&m_services.Gps, &ScreenGps::Changed, this, &CDLGT_CScan::ShowCaption);
}

void CDLGT_CScan::LayoutControls() {
    const unsigned kind = Is(CScanKind::XY) ? ForXY : Is(CScanKind::MotorXY) ? ForMotor : ForFloor;
    const unsigned page = kind == ForFloor || MapsAttenuation(m_setup) ? WithoutPages
                          : m_pages.Selected() == 0                    ? OnAScanPage
                                                                       : OnEndViewPage;
    for (const LiveControl& control : LiveControls)
        FindControl(control.Id)->setVisible((control.Shown & kind) && (control.Shown & page));
    ShowProbePosition();
    m_scanner->ShowControls();
}

void CDLGT_CScan::OnSize(const QSize&) {
    ZoomBelowMenu(*Client(), DesignSize, m_menu);
}

void CDLGT_CScan::ShowCaption() {
    const QString name = Logic().GetName();
    setWindowTitle(Is(CScanKind::MotorXY) ? name : m_services.Gps.Caption(name));
}

void CDLGT_CScan::ShowTexts() {
    if (!m_scanner)
        return;
    std::vector<MenuEntry> menu{{Text::Edit, 0, {{Text::Clear, CmdClear}}}};
    if (Is(CScanKind::FloorMap))
        menu.insert(menu.begin(),
                    {{Text::File,
                      0,
                      {{Text::Save, CmdSave}, {Text::Open, CmdOpen}, {}, {Text::Back, CmdExit}}},
                     {Text::View, 0, {{Text::Flip, IdFlip}}}});
    m_menu.SetMenu(menu);
    for (const LiveControl& control : LiveControls)
        if (control.Name != Text::NoText)
            SetText(control.Id, LangText(control.Name));
    SetText(IdArea, LangText(Text::ShowArea).replace(u' ', u'\n'));
    m_pages.SetItems({LangText(Text::AScan), LangText(Text::EndView)});
    m_coloring.clear();
    m_coloring.addItems(ColoringNames(ScanPaletteCount));
    if (!m_coloring.testAttribute(Qt::WA_SetFont))
        m_coloring.setFont(
            FittingFont(UiFont(9, QFont::Normal), ColoringNames(ScanPaletteCount), 106));
    ShowCaption();
    ShowView();
    m_scanner->ShowControls();
}

void CDLGT_CScan::ShowView() {
    if (m_scan) {
        m_scan->View = m_view;
        m_scan->View.DistanceMap &= m_scan->HasSections();
        m_scan->View.CurvedSection &= m_scan->IsCurved();
        m_scan->Colors = m_colors;
    }
    m_menu.CheckItem(IdFlip, m_view.Flipped);
    Control<CSmallButton>(IdFlip).SetPressed(m_view.Flipped);
    const bool curved = m_scan && m_scan->IsCurved();
    Control<CSmallButton>(IdRealShape).SetPressed(curved && m_view.CurvedSection);
    EnableControl(IdRealShape, curved);
    SetText(IdLinesApart,
            curved ? LinesApartText(double(m_scan->Grid().RowSize), Unit() == LengthUnit::Inches)
                   : QString());
    Control<QRadioButton>(m_view.DistanceMap ? IdDistance : IdAmplitude).setChecked(true);
    Control<QCheckBox>(IdThickness).setChecked(m_view.ThicknessMask);
    m_coloring.setCurrentIndex(m_colors.ColorPaletteNum);
    m_plan.Refresh();
}

void CDLGT_CScan::ShowProbePosition() {
    const auto* setup = std::get_if<CFloorMapSettings>(&m_setup);
    if (!setup)
        return;
    const auto position = m_probe ? std::optional(m_probe->Position) : std::nullopt;
    for (int id = IdPosX; const FloorReadout& readout : FloorReadouts(*setup, Unit(), position)) {
        auto& label = Control<QLabel>(id++);
        label.setText(readout.Text);
        label.setVisible(!readout.Text.isEmpty());
        ColorReadout(label, readout.Valid ? ThemeValue : ThemeFloorMapMark);
    }
}

void CDLGT_CScan::FollowState() {
    if (!m_listening)
        return;
    const ScannerState state = m_scanner->State();
    if (m_shownState.Stop && !state.Stop)
        m_ended = Now();
    if (std::exchange(m_shownState, state).Recording != state.Recording)
        ShowProbe();
    // The plan follows a motor by itself.
    m_plan.OfferScrolling(!Is(CScanKind::MotorXY) ||
                          (!state.Recording && m_scan && m_scan->Records().Count()));
    m_services.ShowWaiting(state.Waiting);

    const FocusGuard focus(*this);
    const std::tuple<int, int, bool> commands[] = {{IdSave, CmdSave, state.Files},
                                                   {IdOpen, CmdOpen, state.Files},
                                                   {IdBack, CmdExit, state.Back},
                                                   {IdClear, CmdClear, state.Clear}};
    for (const auto& [button, entry, enabled] : commands) {
        EnableControl(button, enabled || (button == IdClear && state.Stop));
        m_menu.EnableItem(entry, enabled);
    }
    // The palette editor is modal, and would stand between the operator and Stop.
    static_cast<QStandardItemModel*>(m_coloring.model())
        ->item(m_coloring.count() - 1)
        ->setEnabled(!state.Stop);
    EnableControl(IdGps, m_services.Gps.HasFix());
    m_scanner->ShowControls();
    ShowNotice();
}
