#pragma once

/// Asks the system to end all programs in order and to switch the machine off. False when this user
/// may not.
bool SwitchOff();
