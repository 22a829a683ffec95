#include "views/cscan/cscan_logic.h"

#include "foundation/language.h"

const CCScanLogic& CCScanLogic::Of(CScanKind kind) {
    static constexpr CCScanLogic Kinds[] = {
        {CScanKind::XY, "0-deg C-Scan Inspection", "cscan state", "lxyc", "XY", Text::XyCScan,
         Text::ProbeSignalFound, Text::ProbeSignalLost, Text::ProbeSignal, ScreenCode::XY},
        {CScanKind::MotorXY, "0-deg Motor C-Scan Inspection", "cscan Motor state", "mxyc", "MXY",
         Text::MotorizedXyCScan, Text::MotorConnected, Text::MotorNotConnected,
         Text::MotorConnection, ScreenCode::MotorXY},
        {CScanKind::FloorMap, "XYTorva-CBScan Inspection", "cscan state", "lfmc", "FM",
         Text::FloorMapCScan, Text::ProbeSignalFound, Text::ProbeSignalLost, Text::ProbeSignal,
         ScreenCode::FloorMap},
    };
    for (const CCScanLogic& logic : Kinds)
        if (logic.Kind == kind)
            return logic;
    return Kinds[0];
}

QString CCScanLogic::GetName() const {
    return LangText(Name).replace(u'?', u'\u03B2'); // an older language file cannot spell the beta
}

QString CCScanLogic::GetNamePP() const {
    return LangText(Text::PostProcessingOfKind).arg(GetName());
}
