#include "views/strips/multi/multi_ascan_screen.h"

#include "foundation/text.h"
#include "model/channel/channel_mask.h"

static constexpr StripScreenKind MultiAScanScreen = {
    .Format = MultiAScanFormat,
    .Extension = u"lmai",
    .Prefix = u"MA",
    .FileTypeName = Text::MultiAScanInspection,
    .Name = Text::MultiAScan,
    .Folder = ScanKind::MultiAScanPP,
    .VerticalStrips = 4,
    .SettingsNeeds =
        Needs::NoSpectrum | Needs::NoLogDisplay | Needs::StraightBeam | Needs::NoInterfaceGate};

CDLG_MultiAScanPP::CDLG_MultiAScanPP(QWidget* parent)
    : CDLG_MultiStripPP(MultiAScanScreen, parent) {}
