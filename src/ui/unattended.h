#pragma once

#include "foundation/current.h"

#include <QStringList>

/// Provided while nobody is there to answer, as when the system ends the program. No dialog is
/// shown then: a question gets the answer that Enter gives, and a file the name that is proposed.
struct Unattended {
    QStringList Files;    ///< that were given a name
    QStringList Failures; ///< of the last save: what TellFailure speaks of
    QString Refuge;       ///< the folder for them, when their own has failed
};

/// Saves the work of all windows without an operator, and gives the files.
QStringList SaveUnattended();
