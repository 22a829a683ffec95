#pragma once

/// What the start-up found out about the machine that the program runs on.
struct Station {
    bool IsInstrument = false; ///< the instrument's own computer: a touch screen, no keyboard
    int LocalPrinters = 0;
};

inline Station& CurrentStation() {
    static Station station;
    return station;
}
