#include "model/channel/pulrec.h"

#include "model/channel/dgs_data.h"
#include "model/preferences.h"
#include "model/template_data.h"

#include <algorithm>

CPulrec::CPulrec(ChannelKind kind)
    : Live(kind == ChannelKind::Live), InstrumentName(Live ? CurrentInstrument().Name : QString()),
      m_currentAScan(AScanPool().Take()), m_dgsData(std::make_unique<CDGSData>(*this)) {
    const CAppPreferences& preferences = GetAppPreferences();
    StandardLevel = float(preferences.PeakCorrectionPercent) / 100;
    MetricUnit = preferences.MeasUnit;
    ApplyAppSettings();
    DefineParams();
}

CPulrec::~CPulrec() {
    if (Alerter)
        Alerter->SetState(false, false);
}

void CPulrec::CopyFrom(const CPulrec& other) {
    if (this == &other)
        return;
    for (size_t i = 0; i < m_params.size(); ++i)
        m_params[i].CopyFrom(other.m_params[i]);

    // Whether this channel talks to the instrument is its own affair. Recorded silences it and
    // means more besides, so a live one keeps that, too.
    if (!Live) {
        Recorded = other.Recorded;
        InstrumentName = other.InstrumentName; // files hold none
        AScanLogic = other.AScanLogic;
        RecordedAScanLogic = other.RecordedAScanLogic;
        FrozenAScanLogic = other.FrozenAScanLogic;
        RecordedHardwareType = other.HardwareTypeOfAScans();
        PreDgsHive = other.PreDgsHive;
    }
    MetricUnit = other.MetricUnit;
    Freeze = other.Freeze;
    ExtraTOFAccuracy = other.ExtraTOFAccuracy;
    PrfEnabled = other.PrfEnabled;
    InWideWindow = other.InWideWindow;
    AGainOn = other.AGainOn;
    BGainOn = other.BGainOn;
    DgsApplied = other.DgsApplied;
    DgsPanelOpen = other.DgsPanelOpen;
    m_beforeDgs = other.m_beforeDgs;
    LogSignalEnabled = other.LogSignalEnabled;
    AutoGainRounds = other.AutoGainRounds;
    StandardLevel = other.StandardLevel;
    StandardLevelOn = other.StandardLevelOn;
    TemplateMode = other.TemplateMode;
    Gps = other.Gps;
    GateView = other.GateView;
    LastSurface = other.LastSurface;
    Spectrum = other.Spectrum;
    Curvature = other.Curvature;
    m_changed = other.m_changed;
    m_surface = other.m_surface;
    m_savedInModes = other.m_savedInModes;
    Curves = other.Curves;
    m_currentAScan->CopyFrom(*other.m_currentAScan);
    m_dgsData->CopyFrom(*other.m_dgsData);

    RebuildDacTable();
    UpdateGates(AllGates);
}
