#pragma once

#include "views/live/channel_feed.h"
#include "views/live/live_line_screen.h"
#include "views/strips/live/live_strip_pane.h"
#include "views/strips/live/strip_placement.h"
#include "views/strips/screen/strip_options.h"
#include "views/strips/strip_file.h"

#include <QDeadlineTimer>

/// In what the screens that record strips differ.
struct LiveStripKind {
    LiveScanKind Screen;
    LineRules Rules;
    StripFileFormat Format;
    /// Gives the inspection a channel for each strip. They are copies that never talk to the
    /// instrument, so a scan keeps the settings with which it was recorded.
    void (*SetUpChannels)(StripInspection& inspection) = nullptr;
    /// All strips show the instrument's first channel, and have their columns in common. Else each
    /// has the channel of its number.
    bool OneProbe = false;
};
/// The channel gets the gates that the operator has moved in a strip.
void TakeGates(CPulrec& channel, const CPulrec& strip);
/// A strip for each active entry of the channel list. The other kinds start from it.
LiveStripKind MultiChannelStrips();

/// The screen that records strips, of whichever kind of inspection. Records only go into the
/// instrument's channels and the columns; panes and strips follow timers, and of a strip only what
/// has changed is drawn.
class CDLG_MultiStrip : public CLiveLineScreen {
    Q_OBJECT
public:
    enum ControlId { SaveButton = 1023, OpenButton = 1034 };

    explicit CDLG_MultiStrip(const LiveStripKind& kind = MultiChannelStrips(),
                             QWidget* parent = nullptr);
    ~CDLG_MultiStrip() override;

    // These are there once the screen is shown.
    StripInspection& Inspection() const { return *m_inspection; }
    StripChart& Chart() { return m_chart; }
    LiveStripPane& Pane(int strip) const { return *m_panes[size_t(strip)]; }

protected:
    /// One channel of the instrument, and the strips that show it.
    struct Probe {
        int Number = 1; ///< of the channel
        ChannelFeed Feed;
        std::vector<int> Strips = {};
        std::span<CAScan* const> Received = {}; ///< while a record is handled
        QDeadlineTimer Patience = {};           ///< after which it has fallen silent
        ColumnRange Changed = {};               ///< since the last picture
        ProbeWay Way = {};
    };

    /// `strip`: the first one of a probe. Gives the columns that have changed.
    virtual ColumnRange PutAScans(const Strip& strip, std::span<const PlacedAScan> scans);
    /// The strip's pane shows the current A-scan of its probe's channel.
    virtual void ShowLiveAScan(int strip, const CPulrec& channel);

    // live_strips.cpp
    void OnInitDialog() override;
    std::vector<int> Entries() const override;
    std::vector<RateSetting> RateSettings() const override;
    void LoadSettings(const CRegistry& key) override;
    void SaveSettings(CRegistry& key) override;
    void OpenChannels() override;
    void SendStartRecord() override;
    bool HasScanData() const override;
    void OnDataPacket(const CLinkDataRecord& record) override;
    void OnInstrumentAlarm(bool on) override;
    void ForgetAScans() override;
    FileJob PrepareSaving(const QString& path, const LiveCamera::ForFile& camera) override;
    FileTrial PrepareTrial(const QString& path) const override;

    // live_strips_controls.cpp
    void ShowProbe(std::optional<float> position) override;
    void LayoutControls() override;
    void EnableControls() override;
    void ShowReadouts() override;
    void UpdateTimeModeControls() override;
    virtual void OnGateMoved(int strip);
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;

    /// How the scan that is there, or comes next, is divided.
    StripPlacement Placement() const;

    const LiveStripKind m_stripKind;
    std::shared_ptr<StripInspection> m_inspection; ///< with the job that saves it
    std::vector<Probe> m_probes;
    StripChart m_chart;
    StripOptions m_options{m_chart};

private:
    Strip& StripAt(int strip) const { return m_inspection->Strips[size_t(strip)]; }
    /// The instrument's channel that the strip's settings are those of. Null for spectra, and for
    /// the views of a multi-A-scan.
    CPulrec* OwnChannelOf(int strip) const;
    std::span<CAScan* const> ProcessChannelItems(const CLinkDataRecord& record);
    void PlaceAScans(const LinePlace& place, std::span<const float> positions);

    void LogOperationMode();

    void MakeStripControls();
    void CreatePanes();
    void ShowPanes();
    void FollowScanPosition();
    void OnStandardLevel(int strip, bool on);
    void OnHovered(int strip, int slot);

    std::vector<LiveStripPane*> m_panes; ///< the chart owns them
    QTimer m_nextPanes;
    std::string_view m_loggedMode;
    float m_position = 0; ///< of the last A-scan, or of the one under the pointer
};
