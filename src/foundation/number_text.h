#pragma once

#include <QString>

/// A number without zeros at its end, so that nobody takes them for accuracy.
QString TrimmedNumber(double value, int decimals);
