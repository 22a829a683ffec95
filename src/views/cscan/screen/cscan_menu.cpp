#include "views/cscan/screen/cscan_menu.h"

#include "foundation/text.h"
#include "views/cscan/control/cscan_geometry.h"
#include "views/scan/recorded_screen.h"

std::vector<MenuEntry> CScanMenu() {
    using namespace CScanCommand;
    const auto onOff = [](Text text, int id, int on, int off) {
        return MenuEntry{text, id, {{Text::On, on}, {Text::Off, off}}};
    };
    const MenuEntry print{
        Text::Print, 0, {{Text::FullReport, CmdPrint}, {Text::GraphicsOnly, GraphicsOnly}}};
    const MenuEntry mapping{Text::Mapping,
                            MappingMenu,
                            {{Text::AmplitudeValue, Amplitude}, {Text::Distance, Distance}}};
    const MenuEntry propView{Text::PropView,
                             PropViewMenu,
                             {{Text::AreaLength, PropViewLength},
                              {Text::AreaWidth, PropViewWidth},
                              {Text::Off, PropViewOff}}};
    const MenuEntry profiling{Text::Profiling,
                              ProfilingMenu,
                              {{Text::LXProfiling, ProfilingLX},
                               {Text::Y1Profiling, ProfilingY1},
                               {},
                               {Text::Off, ProfilingOff}}};
    return {
        {Text::File,
         0,
         {{Text::Save, CmdSave},
          {Text::Open, CmdOpen},
          {},
          print,
          {Text::ExportToExcel, CmdExport},
          {},
          {Text::Back, CmdExit}}},
        {Text::View,
         0,
         {{Text::InstrumentItem, CmdInstrument},
          {Text::Settings, Settings},
          {Text::Gps, CmdGps},
          {Text::Pxvu, CmdCamera},
          {Text::Flip, Flip},
          mapping,
          onOff(Text::Thickness, ThicknessMenu, ThicknessOn, ThicknessOff),
          propView}},
        {Text::Edit,
         0,
         {{Text::RegionOfInterest, Roi},
          {Text::GainChange, GainChange},
          onOff(Text::Filtering, 0, FilteringOn, FilteringOff),
          profiling}},
        onOff(Text::Mark, MarkMenu, MarkOn, MarkOff),
        {Text::MeasurementItem,
         0,
         {{Text::LProjectionLength, MeasureLength},
          {Text::XProjectionWidth, MeasureWidth},
          {Text::YProjectionHeight, MeasureHeight},
          {Text::Polygon, Polygon},
          {},
          {Text::Off, MeasurementOff}}},
        onOff(Text::Curvature, CurvatureMenu, CurvatureOn, CurvatureOff),
        {Text::View3D, View3DMenu, {{Text::Full, View3DFull}, {Text::Segment, View3DSegment}}},
        onOff(Text::VirtualAScan, VirtualAScanMenu, VirtualAScanOn, VirtualAScanOff),
    };
}

void ShowCScanMenuStates(CMyMenuBar& menu, const CScanData& scan, CScanProportion proportion) {
    using namespace CScanCommand;
    const struct {
        bool Shown;
        std::vector<int> Ids;
    } entries[] = {
        {scan.HasSections(),
         {MappingMenu, ThicknessMenu, ProfilingMenu, View3DMenu, MeasureHeight}},
        {scan.HasSections() && scan.IsCurved(), {CurvatureMenu}},
        {scan.Kind() == CScanKind::MotorXY, {PropViewMenu}},
        {!scan.IsFloorMap(), {CmdExport, Roi, MarkMenu, Polygon}},
        {scan.IsFloorMap(), {VirtualAScanMenu}},
    };
    for (const auto& [shown, ids] : entries) {
        for (const int id : ids)
            menu.ShowItem(id, shown);
    }

    const CScanView& view = scan.View;
    // Of each group one is checked: that with this index.
    const struct {
        int Checked;
        std::vector<int> Ids;
    } choices[] = {
        {view.DistanceMap, {Amplitude, Distance}},
        {view.ThicknessMask, {ThicknessOff, ThicknessOn}},
        {int(proportion), {PropViewOff, PropViewLength, PropViewWidth}},
        {scan.IsFiltered(), {FilteringOff, FilteringOn}},
        {int(view.Section.Mode), {ProfilingLX, ProfilingY1, ProfilingOff}},
        {view.Mark.has_value(), {MarkOff, MarkOn}},
        {view.CurvedSection, {CurvatureOff, CurvatureOn}},
        {view.Line.Visible, {VirtualAScanOff, VirtualAScanOn}},
    };
    for (const auto& [checked, ids] : choices) {
        for (int index = 0; const int id : ids)
            menu.CheckItem(id, index++ == checked);
    }
    menu.CheckItem(Flip, view.Flipped);
}
