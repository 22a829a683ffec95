#pragma once

#include "ui/menu_bar.h"

class CScanData;
enum class CScanProportion;

/// The commands of a recorded C-scan, besides those that all recorded scans have.
namespace CScanCommand {
enum : int {
    // Sub-menus, which only some scans have.
    MappingMenu = 1,
    ThicknessMenu,
    PropViewMenu,
    ProfilingMenu,
    MarkMenu,
    CurvatureMenu,
    View3DMenu,
    VirtualAScanMenu,

    Distance = 32903,
    Amplitude = 32904,
    ThicknessOn = 32912,
    ThicknessOff = 32913,
    Flip = 32914,
    MeasureLength = 32935,
    MeasureWidth = 32936,
    MeasurementOff = 32938,
    Polygon = 32939,
    MarkOn = 32941,
    MarkOff = 32942,
    FilteringOn = 32945,
    FilteringOff = 32946,
    ProfilingOff = 32948,
    GraphicsOnly = 32951,
    MeasureHeight = 32952,
    GainChange = 32953,
    Settings = 32954,
    View3DFull = 32955,
    View3DSegment = 32956,
    Roi = 32960,
    ProfilingY1 = 32961,
    CurvatureOn = 32963,
    CurvatureOff = 32964,
    VirtualAScanOn = 32965,
    VirtualAScanOff = 32966,
    ProfilingLX = 32999,
    PropViewLength = 33117,
    PropViewWidth = 33118,
    PropViewOff = 33119,
};
}

std::vector<MenuEntry> CScanMenu();

/// Shows the entries that this kind of scan has, and checks those that are in force.
void ShowCScanMenuStates(CMyMenuBar& menu, const CScanData& scan, CScanProportion proportion);
