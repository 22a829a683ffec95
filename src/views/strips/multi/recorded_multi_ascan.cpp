#include "views/strips/multi/recorded_multi_ascan.h"

#include "foundation/text.h"
#include "model/channel/channel_mask.h"

static constexpr StripScreenKind MultiAScanScreen = {
    .Format = MultiAScanFormat,
    .Extension = u"lmai",
    .Prefix = u"MA",
    .FileTypeName = Text::MultiAScanInspection,
    .Name = Text::MultiAScan,
    .Folder = ScanStage::MultiAScanPP,
    .VerticalStrips = 4,
    .SettingsNeeds =
        Needs::NoSpectrum | Needs::NoLogDisplay | Needs::StraightBeam | Needs::NoInterfaceGate};

CDLG_MultiAScanPP::CDLG_MultiAScanPP(QWidget* parent)
    : CDLG_MultiStripPP(MultiAScanScreen, parent) {}
