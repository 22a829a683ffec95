#pragma once

#include "link/active_screen.h"
#include "link/multi_ascan_mode.h"
#include "link/silence_watch.h"
#include "setup/devices/pulser_alarm.h"
#include "setup/multi_ascan/pane_grid.h"
#include "setup/pulser/live_data.h"
#include "ui/base_dialog.h"
#include "ui/file_dialog.h"
#include "ui/file_work.h"
#include "ui/screen.h"

#include <QTimer>

/// Sets up the views of a multi-A-scan on the instrument's channel, whose window is the wide one;
/// the inspection finds them in the settings store. With a file (Setup().Path) it shows a package
/// of views, frozen, and touches neither instrument nor store.
class CDLG_MultiAscan : public CDialogNC, public IScreen, public FileWork {
    Q_OBJECT
public:
    enum Id {
        IdNext = 73,
        IdClose = 1021,
        IdSave = 1023,
        IdFreeze = 1025,
        IdOpen = 1034,
        IdGrid = 1099,
        IdSelector = 1160,
    };

    explicit CDLG_MultiAscan(QWidget* parent = nullptr);
    ~CDLG_MultiAscan() override;

    /// From OpenFile on, or when it is shown.
    CCTL_MGPRAScan& Grid() const { return *m_grid; }

    void OpenFile(const FileOpened& opened) override;
    void OnLanguageChanged() override;
    QString FilePath() const override { return File().Path(); }

    /// Only a package can lose something here: what the instrument is set to goes into the store.
    QByteArray Evaluation() const override;
    QString SaveQuestion() const override;
    void SaveWork(std::function<void()> saved) override;

    intptr_t OnMessage(const Message& message) override;

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override;
    void OnSize(const QSize& size) override;

private:
    /// What it has only while it works with the instrument.
    struct Live {
        ActiveScreenScope Listening;
        LiveData Data;
        AScanWait KeepAScan = {};
        std::optional<MultiAScanMode> Mode = {};
        PulserAlarm Alarm = {};
    };

    CPulrec& WideChannel() const;
    void CreateGrid();
    void StartLive();
    void Refresh();

    void OnDataPacket(const CLinkDataRecord& record);
    void OnSilence();
    void OnInstrumentAlarm(bool on);

    void KeepAScan(std::function<void()> command, QWidget* asksOver = nullptr);
    QByteArray SetValues() const;
    void RememberViewsInFile(const QByteArray& values);
    bool HasViewsInNoFile() const;
    bool TellLimits();
    void SelectViewCount(int count);
    void ToggleZoom();
    FileDialogOptions FileOptions() const;
    bool Save();
    void OnOpen();
    void Leave(int result);

    std::unique_ptr<CPulrec> m_fileChannel;
    std::unique_ptr<CCTL_MGPRAScan> m_grid;
    std::unique_ptr<Live> m_live;
    QTimer m_nextPicture;
    SilenceWatch m_silence;
};
