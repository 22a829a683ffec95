#pragma once

#include "link/active_screen.h"
#include "setup/param_selection.h"
#include "ui/modeless_notice.h"
#include "ui/param_control.h"
#include "ui/under_way.h"
#include "ui/unsaved_work.h"
#include "views/live/encoder_choice.h"
#include "views/live/line_acquisition.h"
#include "views/live/live_services.h"
#include "views/live/live_window.h"
#include "views/live/saved_scan.h"
#include "views/live/scan_parameters.h"
#include "views/live/stored_rate.h"
#include "views/scan/recorded_screen.h"
#include "views/scan/scan_saved.h"

#include <QCheckBox>

struct CLinkDataRecord;

/// How one live screen for scans along a line differs from the others.
struct LiveScanKind {
    Text Caption = {};
    QString StatusCaption;
    QString SettingsKey; ///< of the operator's choices
    QString RateKey;     ///< of the measured rate
    Text FileDescription = {};
    QString Extension, FilePrefix;
    ScanLengthTable Lengths = {};
    double RateRounding = 1; ///< see LineRules
    /// A scan that has ended is held until the operator clears it; only then can the next be set
    /// up.
    bool HoldsScan = false;
    bool Streaming = true;            ///< else each record is asked for
    bool StillPicture = true;         ///< its file has room for the camera's picture of one moment
    bool F10SkipsMeasurement = false; ///< held while the screen opens
    bool OpenEndsCalibration = true;
    bool RestoresRate = true; ///< older hardware gets its usual rate back afterwards
};
/// For the instrument that is connected.
LineRules RulesOf(const LiveScanKind& kind);

/// Base of every screen that records along one line. It joins the acquisition, the scan parameters
/// and the services, and has the controls, keys and messages that all of them have. It knows no
/// channel, no A-scan and no picture.
class CLiveLineScreen : public CDialogNC,
                        public IScreen,
                        public IUnsavedWork,
                        public IUnderWay,
                        private ILineListener {
    Q_OBJECT
public:
    enum Ids {
        IdStartStop = 1000,
        IdScanLength = 1016,
        IdScanTime,
        IdTimeOut,
        IdBack = 1021,
        IdEncoderLabel = 1086,
        IdEncoder,
        IdLength = 1089,
        IdTimeBased = 1172,
        IdNotice,
        IdGps = 4002,
        CmdTrigger, ///< Start, Stop or Clear by F8 or the trigger box
        CmdClose = 57602,
    };
    using State = LineAcquisition::State;

    State GetState() const { return m_acquisition.GetState(); }
    /// A scan has ended and waits to be saved or cleared; see LiveScanKind::HoldsScan.
    bool IsHolding() const;
    const LiveCamera& Camera() const { return m_services.Camera; }

    bool IsUnderWay() const override { return IsAcquiring(); }
    QString SaveQuestion() const override;
    /// Also of a scan that still runs, which ends then.
    void SaveWork(std::function<void()> saved) override;
    void StopScan() override;
    QRect StopPlace() const override;
    intptr_t OnMessage(const Message& message) override;

protected:
    /// The client area for which the controls are placed; in a larger window they grow.
    static constexpr QSize DesignSize = {788, 569};

    CLiveLineScreen(const LiveScanKind& kind, const LineRules& rules, bool imperial,
                    QWidget* parent);
    /// For the derived destructor, while the screen is whole: it takes no more records, and stores
    /// its settings unless that was done.
    void LetGo();

    // --- What a kind of scan has to know
    /// The settings on which the measured rate depends.
    virtual std::vector<RateSetting> RateSettings() const = 0;
    /// Sends them, once the screen hears the instrument.
    virtual void OpenChannels() = 0;
    /// A new empty scan with the parameters of now.
    virtual void SendStartRecord() = 0;
    /// True once a scan has placed an A-scan.
    virtual bool HasScanData() const = 0;
    /// Asks TakeRecord where the A-scans go, puts them there, and calls FollowPlace.
    virtual void OnDataPacket(const CLinkDataRecord& record) = 0;
    virtual void OnInstrumentAlarm(bool on) = 0;
    /// The instrument sends nothing any more.
    virtual void ForgetAScans() = 0;
    /// Draws what was added, and where the probe is: nowhere when the scan has ended.
    virtual void ShowProbe(std::optional<float> position) = 0;
    /// Takes what the file will hold; the result writes it, on a worker.
    using FileJob = std::function<ScanSaved(JobContext&)>;
    virtual FileJob PrepareSaving(const QString& path, const LiveCamera::ForFile& camera) = 0;
    /// The result reads a file of its kind, on a worker, and tells whether it can be opened.
    using FileTrial = std::function<ResultCode(JobContext&)>;
    virtual FileTrial PrepareTrial(const QString& path) const = 0;
    /// With PlaceZoomed, for DesignSize; again when the scan changes between time and encoder.
    virtual void LayoutControls() = 0;

    // --- What it may add to
    virtual LiveTime Now() const { return LiveNow(); }
    /// Those of the channel list with which it measures.
    virtual std::vector<int> Entries() const { return {1}; }
    virtual std::vector<MenuEntry> Menu() const;
    /// Those that F1, F2 ... select.
    virtual std::vector<CParamControl*> KeyedControls();
    /// What is enabled and shown follows from the state: the one place for that.
    virtual void EnableControls();
    virtual void ShowReadouts();
    /// When the screen opens, and after each change between time and encoder.
    virtual void UpdateTimeModeControls();
    virtual void LoadSettings(const CRegistry& key);
    virtual void SaveSettings(CRegistry& key);
    void OnTrouble(LineTrouble trouble) override;

    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    /// Ends a scan that runs; otherwise goes back, and asks before a scan is lost.
    void OnCancel() override;

    // --- What it gets
    const LineAcquisition& Acquisition() const { return m_acquisition; }
    bool IsAcquiring() const { return m_acquisition.IsAcquiring(); }
    bool IsNewerHardware() const { return m_acquisition.Rules().NewerHardware; }
    /// Begins an empty one: there is nothing to lose now.
    void ClearScan();
    /// For a record with so many A-scans of each channel.
    LinePlace TakeRecord(const CLinkDataRecord& record, int ascans);
    /// The camera's `frame` of `frames` belongs to this place, and a picture is due.
    void FollowPlace(const LinePlace& place, int frame, int frames);
    /// Also when the instrument is lost: what was scanned is still there.
    bool IsAtRest() const { return GetState() == State::Idle || GetState() == State::Lost; }
    bool CanSave() const { return m_kind.HoldsScan ? IsHolding() : IsAtRest(); }
    bool CanOpen() const { return IsAtRest() && !IsHolding(); }
    bool CanSetUp() const { return GetState() == State::Idle && !IsHolding(); }
    /// For the readouts: why the instrument keeps the next scan from starting; else empty.
    QString WhatIsMissing() const;
    /// A label in the look of the readouts.
    void AddReadout(int id);

    LineScanParameters m_parameters;
    CMyMenuBar m_menu;
    ScanNotice m_notice; ///< until something else is said, or the next scan begins
    EncoderChoice m_encoder;
    CParamControl m_scanLength, m_scanTime, m_timeOut;
    ParamSelection m_selection;
    LiveServices m_services{*this};

private:
    // live_line_screen.cpp: its life, and what it hears
    StoredRate Rate() const { return {m_kind.RateKey, RateSettings()}; }
    void FollowState();
    void SetAveraging(bool on);
    void FollowProbe(std::optional<float> position);
    void LiftRateLimit() override;
    void SendDataRate(int rate, bool confirm) override;
    void ZeroEncoder() override;
    void OnRateMeasured(double ascansPerSecond) override;

    // live_line_screen_controls.cpp: what it shows
    void MakeControls();
    void UpdateCaption();
    bool CanStartOrStop() const;

    // live_line_screen_commands.cpp: what the operator asks for
    bool LacksChosenEncoder() const { return !m_parameters.IsTimeBased() && m_encoder.IsMissing(); }
    bool WasMeantToStop(int id);
    void OnStartStop();
    void Start();
    void Stop();
    void SetTimeBased(bool on);
    void OnParametersChanged();
    void OnSaveScan(std::function<void()> saved = {});
    void OnOpenScan();
    void LeaveForFile(const QString& path);
    void GoBack();
    void Leave(int result);
    FileDialogOptions FileOptions() const;

    const LiveScanKind m_kind;
    LineAcquisition m_acquisition;
    State m_shownState = State::Idle;
    /// Empty when there is something to lose: the probe has left the place where the scan began.
    std::optional<SavedScan> m_saved = SavedScan();
    bool m_mayThinkItRuns = false; ///< the operator, or that it is saved
    int m_frame = 0;               ///< of the camera, which stands for the place where the probe is
    LatePresses m_late;
    QDeadlineTimer m_doublePress; ///< until then another press belongs to the last one
    QTimer m_tick, m_nextPicture;

    ProgressJob m_work;
    std::optional<ActiveScreenScope> m_listening;
};
