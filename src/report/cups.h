#pragma once

#include "foundation/result_code.h"

#include <QStringList>

class QWidget;

/// Runs one of CUPS's own commands, which wait for as long as CUPS doesn't answer. So does the
/// window, as for a slow drive; what the operator gives up is ended, and Cancelled. SystemError
/// when CUPS refuses or isn't there. `text` is what the command reads, and then what it says.
ResultCode RunCups(QWidget* window, const QString& command, const QStringList& arguments,
                   QByteArray& text);
