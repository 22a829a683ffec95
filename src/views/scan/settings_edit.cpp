#include "views/scan/settings_edit.h"

#include "model/channel/dgs_data.h"

ScanSettingsEdit::ScanSettingsEdit(ScanData& scan, int column) : m_scan(scan) {
    m_settings.CopyFrom(scan.PendingSegment ? scan.CreatePendingSegmentSettings()
                                            : scan.GetSettingsAt(column));
    m_settings.DgsData().CopyFrom(scan.OwnSettings().DgsData()); // for reports and saved settings
    m_settings.PreDgsHive = scan.OwnSettings().PreDgsHive;
    m_segment = std::exchange(scan.PendingSegment, std::nullopt);

    CAScan shown(*scan.GetAScan(column));
    if (m_settings.StandardLevelOn) { // or no change of the gain would be seen
        m_settings.SetParamValue(Param::Gain, shown.GetProcParams().Gain);
        CAScanProcParams params;
        params.Fixed = PP_NO_STANDARD_LEVEL;
        shown.SetProcParams(params);
    }
    shown.Invalidate();
    m_settings.SetCurrentAScan(shown);
}

void ScanSettingsEdit::Commit() {
    m_settings.LeaveFreeze();
    if (m_segment) {
        m_segment->Settings->CopyFrom(m_settings);
        m_scan.PendingSegment = std::exchange(m_segment, std::nullopt);
        m_scan.CommitPendingSegment();
    } else {
        m_scan.ClearSegments();
        m_scan.BaseSettings().CopyFrom(m_settings);
        m_scan.MapSettingsChanged = true;
    }
}
