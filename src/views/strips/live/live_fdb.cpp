#include "views/strips/live/live_fdb.h"

#include "foundation/language.h"

/// The points for spectra, at half the usual rate, reach no farther than this.
static float LongestRange(const CPulrec& live) {
    constexpr double Microseconds = AScanLayout::MaxPoints / (SamplesPerMicrosecond / 2);
    const double duration = live.GetDisplayWindow().Duration();
    const float range = live.GetParamFloat(Param::Range);
    return live.FollowsInterfaceEcho() || duration <= Microseconds
               ? range
               : float(range * Microseconds / duration);
}

static void SetUpFdbChannels(StripInspection& inspection) {
    const CPulrec& live = GetActivePulrec();
    inspection.Channels.Allocate(2, ChannelKind::Offline);
    for (int n = 1; const auto& [type, display] : {std::pair{StripType::Map, DisplayMode::RF},
                                                   {StripType::Fft, DisplayMode::Spectrum}}) {
        CChannelSettingsEntry& entry = *inspection.Channels.GetChannel(n++);
        entry.Settings->CopyFrom(live);
        entry.Settings->SetChoice(display);
        entry.Settings->SetParamValue(Param::Range, LongestRange(live));
        entry.Settings->Settle();
        entry.Settings->UpdateGates(CPulrec::AllGates);
        entry.StripType = int(type);
        entry.GainLevel = live.GetParamFloat(Param::Gain);
        entry.Active = true;
    }
}

static LiveStripKind FdbStrips() {
    LiveStripKind kind = MultiChannelStrips();
    kind.Screen.Caption = Text::FdbScan;
    kind.Screen.StatusCaption = LangText(Text::FdbScan);
    kind.Screen.SettingsKey = QStringLiteral("FDBScan");
    kind.Screen.FileDescription = Text::FdbScanInspection;
    kind.Screen.Extension = QStringLiteral("lfdb");
    kind.Screen.FilePrefix = QStringLiteral("FDB");
    kind.Screen.Streaming = false;
    kind.Format = FdbScanFormat;
    kind.SetUpChannels = SetUpFdbChannels;
    kind.OneProbe = true;
    return kind;
}

CDLG_FDBScan::CDLG_FDBScan(QWidget* parent) : CDLG_MultiStrip(FdbStrips(), parent) {}
