#pragma once

#include "setup/multi_ascan/view_package.h"

/// Three views of the virtual plate over its first inclusion, in the program's unit: of the
/// inclusion, of the back wall and of its second echo.
ViewPackage PlateViews();

/// Gives its path; empty for a failure.
QString WriteViewPackageSample(const QString& folder);
