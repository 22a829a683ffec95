#pragma once

#include "link/active_screen.h"
#include "link/silence_watch.h"
#include "ui/dyn_menu.h"
#include "ui/progress.h"
#include "ui/under_way.h"
#include "ui/unsaved_work.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/control/end_view.h"
#include "views/cscan/cscan_logic.h"
#include "views/cscan/live/live_scanner.h"
#include "views/live/live_ascan.h"
#include "views/live/live_services.h"
#include "views/live/live_window.h"
#include "views/live/saved_scan.h"
#include "views/scan/recorded_screen.h"

#include <QComboBox>

/// The screen on which a C-scan is recorded; Setup().Kind says of which kind. It has the scan, its
/// pictures and its file. Which A-scans go in, and where, is the business of its LiveScanner.
/// Records only go into the scan; pictures follow a timer.
class CDLGT_CScan : public CDialogNC, public IScreen, public IUnsavedWork, public IUnderWay {
    Q_OBJECT
public:
    enum Ids {
        IdStart = 1000,
        IdBack = 1012,
        IdAScan = 1022,
        IdSave = 1023,
        IdOpen = 1034,
        IdColoring = 1088,
        IdColoringLabel = 1104,
        IdPlan = 1192,
        IdEndView = 1198,
        IdClear = 1200,
        IdRealShape = 1201,
        IdPages = 1215,
        IdPosX = 1229,
        IdPosY,
        IdAngle,
        IdFlip = 1497,
        IdDistance = 1516,
        IdAmplitude,
        IdMapping,
        IdThickness = 1520,
        IdLinesApart = 1539,
        IdStep = 1540,
        IdTimeLeft,
        IdArea = 1547,
        IdNotice,
        IdGps = 4002,
        CmdClear = 57632,
    };

    explicit CDLGT_CScan(QWidget* parent = nullptr);
    ~CDLGT_CScan() override;

    const CCTLT_CScan& Plan() const { return m_plan; }
    bool IsUnderWay() const override { return m_scanner && m_scanner->State().Stop; }
    QRect StopPlace() const override;
    QString SaveQuestion() const override;
    void SaveWork(std::function<void()> saved) override { OnFileSave(std::move(saved)); }
    intptr_t OnMessage(const Message& message) override;
    void OnLanguageChanged() override { ShowTexts(); }

    // --- For its scanner
    virtual LiveTime Now() const { return LiveNow(); }
    /// That of the set-up.
    LengthUnit Unit() const { return m_channel.MetricUnit; }
    LiveServices& Services() { return m_services; }
    /// Without a position the A-scan is not recorded, and no probe is shown.
    void AddAScan(const std::optional<ProbePosition>& position, const CAScan& scan);
    /// An empty scan with the channel as it is now; it is looked at as the one before it.
    void ClearScan();
    void ShowLinkStateBox(bool connected);
    /// What is enabled and shown follows from the scanner's state: the one place for that.
    void FollowState();

protected:
    void OnInitDialog() override;
    void OnSize(const QSize& size) override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void showEvent(QShowEvent* event) override;

private:
    /// The client area for which the controls are placed; in a larger window they grow.
    static constexpr QSize DesignSize = {788, 569};

    const CCScanLogic& Logic() const { return CCScanLogic::Of(Setup().Kind); }
    bool Is(CScanKind kind) const { return Logic().Kind == kind; }

    // live_cscan.cpp: its life, and what it hears
    void Listen();
    void StopListening();
    void LetGo();
    void OnDataPacket(const CLinkDataRecord& record);
    void OnTick();
    void OnSilence(bool isNews);
    void OnAlarm(bool on);
    void ShowProbe();
    void ShowNotice();
    Text WhyNothingIsRecorded();

    // live_cscan_controls.cpp: what it shows
    void MakeControls();
    void LayoutControls();
    void ShowCaption();
    void ShowTexts();
    void ShowView();
    void ShowProbePosition();

    // live_cscan_commands.cpp: what the operator asks for
    bool TakesCommands() const { return m_listening && !m_late; }
    bool MayDo(int id) const;
    bool ChangeView(int id);
    void OnColoringChanged(int entry);
    void OnFileSave(std::function<void()> saved = {});
    void OnFileOpen();
    void OnBack();
    FileDialogOptions FileOptions() const;
    void LoadViewState();
    void SaveViewState() const;

    CPulrec& m_channel;
    CXYEncoderSettings m_setup;
    CScanView m_view;
    CColorRepresentation m_colors;
    std::unique_ptr<CScanData> m_scan; ///< null only when there is no room for one
    std::optional<CScanPlacement> m_placement;
    std::optional<SavedScan> m_saved;         ///< empty when there is something to lose
    std::optional<ProbePosition> m_lastPlace; ///< recorded; the probe has hardly left it since
    int m_newPlaces = 0;                      ///< since the scan was saved, or since it began
    bool m_full = false;                      ///< the scan has reached the limit of memory
    /// While the scan is being saved, and nothing is added: A-scans of places that a motor had
    /// passed.
    std::optional<std::vector<std::pair<ProbePosition, CAScan>>> m_late;
    std::optional<CScanProbe> m_probe;
    std::optional<LiveTime> m_outsideSince;

    CMyMenuBar m_menu;
    ScanNotice m_notice;
    LiveAScan m_ascan;
    CCTLT_CScan m_plan;
    CCTL_EndView m_endView{m_plan};
    CDynMenu m_pages;
    QComboBox m_coloring;

    ScannerState m_shownState;
    std::optional<LiveTime> m_ended; ///< the motor's way, by itself
    SilenceWatch m_silence;
    QTimer m_tick, m_nextPicture;
    LiveServices m_services{*this};
    ProgressJob m_work;
    QString m_folder; ///< where the file dialogs begin
    std::unique_ptr<LiveScanner> m_scanner;
    std::optional<ActiveScreenScope> m_listening;
    struct : MessageTarget {
        intptr_t OnMessage(const Message&) override { return 0; }
    } m_nobody;
    /// Behind a recorded scan. Without it the instrument would be told to send nothing any more.
    std::optional<ActiveScreenScope> m_away;
};
