#include "views/tofd/screen/tofd_menu.h"

#include "foundation/language.h"
#include "views/scan/recorded_line_screen.h"
#include "views/tofd/screen/tofd_ctrl.h"

std::vector<MenuEntry> TofdMenuEntries() {
    const auto onOff = [](Text text, int id, int on) {
        return MenuEntry{text, id, {{Text::On, on}, {Text::Off, on + 1}}};
    };
    const std::vector<MenuEntry> coloring = {{Text::Grayscale, CmdGrayscale},
                                             {Text::Thermal, CmdThermal},
                                             {},
                                             {Text::Rectified, CmdRectified}};
    const std::vector<MenuEntry> display = {
        {Text::Logic, 0, {{Text::NegativePhase, CmdNegative}, {Text::PositivePhase, CmdPositive}}},
        {Text::Contrast,
         0,
         {{Text::Natural, CmdNatural}, {Text::Soft, CmdSoft}, {Text::Sharp, CmdSharp}}}};
    const std::vector<MenuEntry> zoom = {
        {.Id = CmdZoom100}, {.Id = CmdZoom200}, {.Id = CmdZoom400}};
    return {
        FileMenu(),
        {Text::View,
         TofdMenu::View,
         {{Text::Coloring, 0, coloring},
          {Text::Zoom, TofdMenu::Zoom, zoom},
          {Text::TofdDisplay, 0, display},
          {Text::InspectionData, CmdTofdInspectionData},
          {Text::Instrument, CmdInstrument},
          {Text::Gps, CmdGps},
          {Text::Pxvu, CmdCamera}}},
        {Text::Parameters,
         TofdMenu::Parameters,
         {{Text::Change, CmdProbeSettings}, {Text::MarkZeroLine, CmdMarkZeroLine}}},
        {Text::Edit,
         TofdMenu::Edit,
         {onOff(Text::Linearization, TofdMenu::Linearization, CmdLinearizationOn),
          onOff(Text::Saft, TofdMenu::Saft, CmdSaftOn),
          onOff(Text::RemoveLateralWave, TofdMenu::Removal, CmdRemovalOn),
          onOff(Text::Straightening, TofdMenu::Straightening, CmdStraighteningOn),
          {},
          ChangeSettingsMenu(TofdMenu::ChangeSettings, TofdMenu::Segments),
          onOff(Text::StandardLevelItem, TofdMenu::StandardLevel, CmdTofdStandardLevelOn),
          {},
          {Text::FlipHorizontal, CmdFlip}}},
        {Text::Measurements,
         TofdMenu::Measurements,
         {{Text::AddMeasurement,
           TofdMenu::AddMeasurement,
           {{Text::Length, CmdMeasureLength}, {Text::Height, CmdMeasureHeight}}},
          {Text::ClearLast, CmdClearLast},
          {Text::DeleteAll, CmdClearAll}}},
        onOff(Text::AScanRecovery, TofdMenu::Recovery, CmdRecoveryOn),
    };
}

static void EnableTools(CMyMenuBar& menu, const CTOFDPPCtrl& view) {
    using namespace TofdMenu;
    const TofdData& scan = *view.Data();
    const auto enable = [&menu](std::initializer_list<int> ids, bool on) {
        for (const int id : ids)
            menu.EnableItem(id, on);
    };
    const bool onTimeAxis = !scan.IsLinearized();
    enable({Measurements, Linearization, Saft}, scan.GetDepthScale().has_value());
    enable({Zoom, CmdMarkZeroLine, Removal, Straightening, ChangeSettings, Recovery}, onTimeAxis);
    enable({StandardLevel}, onTimeAxis && scan.CanUseStandardLevel());
    enable({Segments}, !scan.IsStandardLevelOn());
    enable({AddMeasurement}, std::ssize(scan.Measurements) < TofdData::MaxMeasurements);
    enable({CmdMeasureLength}, view.HasRoomBelowLateralWave());
    enable({CmdClearLast, CmdClearAll}, !scan.Measurements.empty());
}

static void CheckChoices(CMyMenuBar& menu, const TofdData& scan) {
    const auto oneOf = [&menu](int first, int last, auto chosen) {
        for (int id = first; id <= last; ++id)
            menu.CheckItem(id, id - first == int(chosen));
    };
    const auto onOff = [&oneOf](int onId, bool on) { oneOf(onId, onId + 1, !on); };
    const TofdDisplay& display = scan.Display();
    oneOf(CmdGrayscale, CmdThermal, display.Palette);
    menu.CheckItem(CmdRectified, display.Rectified);
    oneOf(CmdZoom100, CmdZoom400, scan.ZoomLevel());
    oneOf(CmdNegative, CmdPositive, display.Logic);
    oneOf(CmdNatural, CmdSharp, display.Contrast);
    onOff(CmdLinearizationOn, scan.IsLinearized());
    onOff(CmdSaftOn, scan.IsSaftOn());
    onOff(CmdRemovalOn, scan.IsLateralWaveRemoved());
    onOff(CmdStraighteningOn, scan.IsStraightened());
    onOff(CmdTofdStandardLevelOn, scan.IsStandardLevelOn());
    onOff(CmdRecoveryOn, scan.View.CursorColumn >= 0);
}

void UpdateMenus(CMyMenuBar& menu, const CTOFDPPCtrl& view) {
    const TofdData* scan = view.Data();
    for (int id = TofdMenu::View; id <= TofdMenu::Recovery; ++id)
        menu.ShowItem(id, scan != nullptr);
    if (!scan)
        return;
    menu.ShowItem(TofdMenu::Zoom, scan->MaxZoomLevel() > 0);
    for (int level = 0; CmdZoom100 + level <= CmdZoom400; ++level) {
        menu.ShowItem(CmdZoom100 + level, level <= scan->MaxZoomLevel());
        menu.SetItemText(CmdZoom100 + level, QString::number(scan->GetZoomPercent(level)) + u'%');
    }
    EnableTools(menu, view);
    CheckChoices(menu, *scan);
}
