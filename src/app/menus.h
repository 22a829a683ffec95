#pragma once

#include "app/menu_screen.h"

/// The tables of the menus below the main menu.
namespace Menus {

MenuTable Operate();
MenuTable Scans();
MenuTable CScans();

MenuTable Settings();
MenuTable Encoders();
MenuTable Operation();
MenuTable Display();
MenuTable Colors();
MenuTable Interface();

} // namespace Menus
