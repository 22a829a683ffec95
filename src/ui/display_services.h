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

/// A length in the operator's unit, as "12.3mm" or "12.34in". It isn't converted.
QString FormatLengthWithUnit(double length);
