#include "model/waiting_setups.h"

QString WaitingSetups(LengthUnit unit) {
    return QStringLiteral("KAVORN\\PELVISTA") + (unit == LengthUnit::Inches
                                                     ? QLatin1String(" in inches")
                                                     : QLatin1String(" in millimetres"));
}
