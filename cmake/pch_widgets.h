// Precompiled for rooms with windows.
#include "pch_core.h"

#include <QtWidgets>
