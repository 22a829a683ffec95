#include "views/scan/settings_edit.h"

#include "foundation/language.h"
#include "model/channel/echo_point.h"
#include "ui/screen_tools.h"
#include "views/scan/evaluation.h"

bool GainUnderLevel::BringBack(CPulrec& settings) const {
    const bool isNew = settings.GetParamFloat(Param::Gain) != Shown;
    const bool underLevel = settings.HasStandardLevel();
    const bool isHeld = HasFlank(settings.CurrentAScan().GateA);
    if (HasLevel && (underLevel || !isNew)) {
        settings.SetParamValue(Param::Gain, Set);
        settings.Settle();
    }
    return !HasLevel || !underLevel || !isNew || isHeld;
}

void TellWhyGainStays(QWidget& screen) {
    TellSoon(screen, LangText(Text::GainNeedsEcho), MessageIcon::Information);
}

GainUnderLevel PrepareForEditing(CPulrec& settings, const CPulrec& recorded, CAScan shown) {
    GainUnderLevel gain{settings.HasStandardLevel(), settings.GetParamFloat(Param::Gain)};
    settings.PreDgsHive = recorded.PreDgsHive;
    if (gain.HasLevel) { // or no change of the gain would be seen
        settings.SetParamValue(Param::Gain, shown.GetProcParams().Gain);
        CAScanProcParams params;
        params.Fixed = PP_NO_STANDARD_LEVEL;
        shown.SetProcParams(params);
    }
    settings.Settle();
    shown.Invalidate();
    settings.SetCurrentAScan(shown);
    gain.Shown = settings.GetParamFloat(Param::Gain);
    return gain;
}

void TakeSeenEchoAsLevel(CPulrec& settings) {
    const bool levelOn = std::exchange(settings.StandardLevelOn, false);
    CAScan& seen = settings.CurrentAScan();
    seen.Invalidate();
    seen.ClearProcParams();
    settings.EvaluateGates(seen);
    if (HasFlank(seen.GateA))
        settings.CaptureStandardLevel();
    settings.StandardLevelOn = levelOn;
}

ScanSettingsEdit::ScanSettingsEdit(LineScanData& scan, int column) : m_scan(scan) {
    m_settings.CopyFrom(scan.PendingSegment ? scan.CreatePendingSegmentSettings()
                                            : scan.GetSettingsAt(column));
    m_segment = std::exchange(scan.PendingSegment, std::nullopt);
    m_areTheScans = &scan.GetSettingsAt(column) == &scan.BaseSettings();
    m_gain = PrepareForEditing(m_settings, scan.OwnSettings(), *scan.GetAScan(column));
    m_before = SettingsToCompare(m_settings);
}

bool ScanSettingsEdit::Commit(const std::function<void()>& takeLevel) {
    m_settings.LeaveFreeze();
    if (m_segment) {
        m_segment->Settings->CopyFrom(m_settings);
        m_scan.PendingSegment = std::exchange(m_segment, std::nullopt);
        m_scan.CommitPendingSegment();
        takeLevel();
        return true;
    }
    m_scan.ClearSegments();
    m_scan.MapSettingsChanged = true;
    CPulrec& base = m_scan.BaseSettings();
    if (!m_areTheScans || SettingsToCompare(m_settings) != m_before) {
        base.CopyFrom(m_settings);
        takeLevel();
        return m_gain.BringBack(base);
    }
    if (!base.HasStandardLevel()) {
        base.SetCurrentAScan(m_settings.CurrentAScan());
        takeLevel();
    }
    return true;
}
