#pragma once

#include "ui/menu_bar.h"

class CTOFDPPCtrl;

/// The commands that only the TOFD screen has. Choices of one kind follow each other in the order
/// of their values.
enum TofdCommand {
    CmdTofdInspectionData = 32820,
    CmdGrayscale = 32825,
    CmdThermal,
    CmdZoom100 = 32832,
    CmdZoom200,
    CmdZoom400,
    CmdNegative,
    CmdPositive,
    CmdNatural,
    CmdSoft,
    CmdSharp,
    CmdProbeSettings,
    CmdMarkZeroLine,
    CmdLinearizationOn,
    CmdLinearizationOff,
    CmdRemovalOn,
    CmdRemovalOff,
    CmdStraighteningOn,
    CmdStraighteningOff,
    CmdMeasureLength = 32849,
    CmdMeasureHeight,
    CmdClearLast,
    CmdClearAll,
    CmdRectified,
    CmdSaftOn = 32856,
    CmdSaftOff,
    CmdTofdStandardLevelOn = 33036,
    CmdTofdStandardLevelOff,
};

/// Its sub-menus that can be hidden or disabled.
namespace TofdMenu {
enum {
    View = 1,
    Parameters,
    Edit,
    Measurements,
    Recovery,
    Zoom,
    Linearization,
    Saft,
    Removal,
    Straightening,
    ChangeSettings,
    Segments,
    StandardLevel,
    AddMeasurement,
};
} // namespace TofdMenu

std::vector<MenuEntry> TofdMenuEntries();

/// What is shown, enabled and checked follows from the view and its scan alone.
void UpdateMenus(CMyMenuBar& menu, const CTOFDPPCtrl& view);
