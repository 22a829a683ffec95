#pragma once

#include "link/multi_ascan_mode.h"
#include "views/strips/live/live_strips.h"
#include "views/strips/multi/wide_placement.h"

/// The screen that records a multi-A-scan: the wide A-scans of the instrument's channel, with a
/// strip for each of the views that were set up last.
class CDLG_MAInsp : public CDLG_MultiStrip {
    Q_OBJECT
public:
    explicit CDLG_MAInsp(QWidget* parent = nullptr);
    ~CDLG_MAInsp() override;

protected:
    std::vector<RateSetting> RateSettings() const override;
    void LoadSettings(const CRegistry& key) override;
    void SaveSettings(CRegistry& key) override;
    void OpenChannels() override;
    void SendStartRecord() override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    ColumnRange PutAScans(const Strip& strip, std::span<const PlacedAScan> scans) override;
    void ShowLiveAScan(int strip, const CPulrec& channel) override;
    FileJob PrepareSaving(const QString& path, const LiveCamera::ForFile& camera) override;
    void EnableControls() override;
    void UpdateTimeModeControls() override;
    void OnGateMoved(int strip) override;
    void OnKey(InstrumentKey key) override;

private:
    CMAInspProcessor m_processor{GetActivePulrec()};
    std::optional<MultiAScanMode> m_mode;
    CAScan m_window;
    std::set<int> m_movedGates; ///< the strips of views that have new ones
};
