#pragma once

#include <QString>

/// Makes the folder this process's home, and all that it can harm: the kernel refuses every change
/// of a file elsewhere, and there is no printer, no screen and no program to switch the machine off
/// with. To be called before the first thread starts. False where the kernel can't do that.
bool FenceIn(const QString& folder);
