#pragma once

#include "views/live/live_ascan.h"
#include "views/live/live_line_screen.h"
#include "views/scan/incoming_ascans.h"

class LineScanData;

/// Base of the screens that record one channel along a line, into a LineScanData. It adds the
/// channel and its live A-scan to CLiveLineScreen. The derived screen has the picture, places the
/// controls and knows its file.
class CDLGT_BaseScan : public CLiveLineScreen {
    Q_OBJECT
public:
    enum { IdAScan = 1022 };

    intptr_t OnMessage(const Message& message) override;

protected:
    CDLGT_BaseScan(const LiveScanKind& kind, QWidget* parent);
    ~CDLGT_BaseScan() override;

    // --- What a kind of scan has to know, besides what CLiveLineScreen asks
    virtual LineScanData& Scan() const = 0;
    /// Covers what the scan needs otherwise, once the channel has been sent.
    virtual void PrepareChannel() = 0;
    virtual void AddAScans(std::span<const PlacedAScan> scans) = 0;
    /// Takes what the file will hold; the result writes it, on a worker.
    virtual FileJob PrepareFile(const QString& path) const = 0;

    std::vector<MenuEntry> Menu() const override;
    void EnableControls() override;
    void SaveSettings(CRegistry& key) override;
    void OnCommand(int id) override;

    CPulrec& m_channel;
    LiveAScan m_ascan;

private:
    void OpenChannels() override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    void OnInstrumentAlarm(bool on) override;
    void ForgetAScans() override { m_ascan.ForgetAScan(); }
    FileJob PrepareSaving(const QString& path, const LiveCamera::ForFile& camera) override;

    ProbeWay m_way;
};
