#pragma once

#include <QString>

/// The pointer shows that the program is busy for as long as one of these lives.
class WaitCursor {
public:
    WaitCursor();
    ~WaitCursor();
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
};

/// "12.3mm" or "12.34in". The length isn't converted.
QString FormatLengthWithUnit(double length, bool inches);
