#pragma once

#include "link/active_screen.h"
#include "setup/param_selection.h"
#include "ui/param_control.h"
#include "views/live/encoder_choice.h"
#include "views/live/line_acquisition.h"
#include "views/live/live_ascan.h"
#include "views/live/live_services.h"
#include "views/live/scan_parameters.h"
#include "views/live/stored_rate.h"
#include "views/scan/incoming_ascans.h"
#include "views/scan/recorded_screen.h"
#include "views/scan/scan_saved.h"

#include <QCheckBox>
#include <QElapsedTimer>

class ScanData;

/// How one live screen for scans along a line differs from the others.
struct LiveScanKind {
    int DialogId = 0;
    Text Caption = Text::NoText;
    QString StatusCaption;
    QString SettingsKey; ///< of the operator's choices
    QString RateKey;     ///< of the measured rate
    Text FileDescription = Text::NoText;
    QString Extension, FilePrefix;
    ScanLengthTable Lengths;
    bool StartIsConfirmedOnOlderHardware = false;
    bool NearestRate = false;
};

/// Base of the screens that record a scan along one line. It joins the acquisition, the live
/// A-scan, the scan parameters and the services, and has the controls that all of them have. The
/// derived screen has the picture, places the controls and knows its file.
class CDLGT_BaseScan : public CDialogNC, public IScreen, private ILineListener {
    Q_OBJECT
public:
    enum Ids {
        IdStartStop = 1000,
        IdScanLength = 1016,
        IdScanTime,
        IdTimeOut,
        IdBack = 1021,
        IdAScan,
        IdEncoderLabel = 1086,
        IdEncoder,
        IdLength = 1089,
        IdTimeBased = 1172,
        IdGps = 4002,
        CmdClose = 57602,
    };
    using State = LineAcquisition::State;

    State GetState() const { return m_acquisition.GetState(); }
    const LiveCamera& Camera() const { return m_services.Camera; }

    QString FilePath() const override { return m_chosenFile; }
    intptr_t OnMessage(const Message& message) override;

protected:
    /// The client area for which the controls are placed; in a larger window they grow.
    static constexpr QSize DesignSize = {788, 569};

    CDLGT_BaseScan(const LiveScanKind& kind, QWidget* parent);
    /// For the derived destructor, while the screen is whole: it takes no more records, and stores
    /// its settings unless that was done.
    void LetGo();

    // --- What a kind of scan has to know
    virtual ScanData& Scan() const = 0;
    /// The settings on which the measured rate depends.
    virtual std::vector<RateSetting> RateSettings() const = 0;
    /// What the scan asks of the channel, when that has been sent.
    virtual void PrepareChannel() = 0;
    /// A new empty scan with the parameters of now.
    virtual void SendStartRecord() = 0;
    /// True once a scan has placed an A-scan.
    virtual bool HasScanData() const = 0;
    virtual void AddLiveAScan(float position, CAScan& scan) = 0;
    virtual void AddAScans(std::span<const PlacedAScan> scans) = 0;
    /// Draws what was added, and where the probe is: nowhere when the scan has ended.
    virtual void ShowProbe(std::optional<float> position) = 0;
    /// Takes what the file will hold; the result writes it, on a worker.
    virtual std::function<ScanSaved(JobContext&)> PrepareFile(const QString& path) const = 0;
    /// With PlaceZoomed, for DesignSize; again when the scan changes between time and encoder.
    virtual void LayoutControls() = 0;

    // --- What it may add to
    virtual std::vector<MenuEntry> Menu() const;
    /// Those that F1, F2 ... select.
    virtual std::vector<CParamControl*> KeyedControls();
    /// What is enabled and shown follows from the state: the one place for that.
    virtual void EnableControls();
    virtual void ShowReadouts();
    virtual void LoadSettings(const CRegistry& key);
    virtual void SaveSettings(CRegistry& key);

    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    /// Ends a scan that runs; otherwise goes back.
    void OnCancel() override;

    bool IsAcquiring() const { return m_acquisition.IsAcquiring(); }
    /// A label in the look of the readouts.
    void AddReadout(int id);

    CPulrec& m_channel;
    LineScanParameters m_parameters;
    CMyMenuBar m_menu;
    LiveAScan m_ascan;
    EncoderChoice m_encoder;
    CParamControl m_scanLength, m_scanTime, m_timeOut;

private:
    // base_scan.cpp: its life, and what it hears
    LiveTime Now() const { return LiveTime(m_clock.nsecsElapsed() / 1000); }
    StoredRate Rate() const { return {m_kind.RateKey, RateSettings()}; }
    void OnDataPacket(const CLinkDataRecord& record);
    void PlaceAScans(const LinePlace& place, const CLinkDataRecord& record,
                     std::span<CAScan* const> scans);
    void FollowState();
    void LiftRateLimit() override;
    void SendDataRate(int rate, bool confirm) override;
    void ZeroEncoder() override;
    void OnRateMeasured(double ascansPerSecond) override;
    void OnTrouble(LineTrouble trouble) override;

    // base_scan_controls.cpp: what it shows
    void MakeControls();
    void ShowScanMode();
    void UpdateCaption();
    bool CanStartOrStop() const;
    bool CanUseFiles() const;

    // base_scan_commands.cpp: what the operator asks for
    void OnStartStop();
    void OnTimeBasedClicked();
    void OnParametersChanged();
    void OnSaveScan();
    void OnOpenScan();
    void Leave(int result);
    FileDialogOptions FileOptions() const;

    const LiveScanKind m_kind;
    LineAcquisition m_acquisition;
    State m_shownState = State::Idle;
    IncomingAScans m_incoming;
    int m_counted = 0;              ///< A-scans of the rate measurement
    bool m_silentWhileIdle = false; ///< the status box says so
    QElapsedTimer m_clock;
    QTimer m_tick, m_nextPicture;

    LiveServices m_services{*this};
    ParamSelection m_selection;
    std::unique_ptr<CProgressDlg> m_progress;
    ProgressJob m_work;
    QString m_chosenFile; ///< for the screen that follows
    std::optional<ActiveScreenScope> m_listening;
};
