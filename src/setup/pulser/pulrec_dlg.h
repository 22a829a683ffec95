#pragma once

#include "model/channel/modes.h"
#include "ui/base_dialog.h"
#include "ui/file_work.h"
#include "ui/screen.h"
#include "ui/under_way.h"

#include <QElapsedTimer>
#include <QTimer>

#include <memory>

class CPulrec;
enum class PulserButton;

/// The pulser/receiver screen: one channel is set up on its A-scan. Without a file it works on the
/// instrument's channel; with one (Setup().Path) on a channel of its own, and nothing is sent.
/// Setup().Mask says what the scan behind it asks of the set-up. Over a recorded scan:
///
///     CPulrecDlg screen(view);
///     screen.SetUp({.Mask = conditions});
///     screen.SetPostProcessingRecord(record);
///     connect(&screen, &CPulrecDlg::Applied, ...) // the record has the new settings
///     screen.DoModal();
///
/// It only passes commands, keys and messages to its parts. Whatever changes, they are refreshed
/// once afterwards, from the channel and the ScreenState.
class CPulrecDlg : public CDialogNC, public IScreen, public FileWork, public IUnderWay {
    Q_OBJECT
public:
    explicit CPulrecDlg(QWidget* parent = nullptr);
    ~CPulrecDlg() override;

    /// Works on a copy of the record, which has to outlive the screen.
    void SetPostProcessingRecord(CPulrec& record);
    /// The channel that is edited; there is one from OpenFile or SetPostProcessingRecord on.
    CPulrec& Channel() const;

    void OpenFile(const FileOpened& opened) override;
    QString FilePath() const override;
    /// A move of the motor ends with the screen.
    bool IsUnderWay() const override;
    void OnLanguageChanged() override { Refresh(); }

    /// Only a settings file can lose something here: what a live channel is set to stays with it.
    QByteArray Evaluation() const override;
    QString SaveQuestion() const override;
    std::pair<Text, Text> SaveAnswers() const override;
    void SaveWork(std::function<void()> saved) override;

    intptr_t OnMessage(const Message& message) override;

signals:
    /// The record has the new settings, and the screen ends. Who works on with them does it now:
    /// where the system ends the program, nothing comes after the screen.
    void Applied();

protected:
    /// Copies the edited channel into the record.
    virtual void ApplySettings();

    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnCancel() override;
    void OnSize(const QSize& size) override;
    void OnPaint(QPainter& painter) override;

private:
    struct Parts;

    // pulrec_dlg.cpp: its life, and what it hears
    bool FollowsMenu() const;
    void StartLive();
    void ShowLoadedChannel();
    void OnFreezeState();
    void TellValuesSoon();
    void OnChannelRequest(DacRequest request);
    void OnDataPacket(const Message& message);
    void OnSilence();
    void OnInstrumentAlarm(bool on);
    void RequestRefresh();
    void Refresh();
    void ShowData();
    void ShowMeasurements();
    QString Caption() const;

    // pulrec_dlg_commands.cpp: what the operator asks for
    bool KeepsAScan(PulserButton button) const;
    void Run(PulserButton button);
    /// As a click does: nothing while the button can't be pressed.
    void Press(PulserButton button);
    void OnFullScreenKey(InstrumentKey key);
    void ToggleGateView(int gate);
    bool Save();
    void OnOpen();
    /// False when the operator would rather stay.
    bool SaveSettingsFirst();
    void ReopenOnFile();
    QStringList UnmetConditionTexts() const;
    void OnApply();
    void LeaveRecording();

    std::unique_ptr<CPulrec> m_ownChannel; ///< of a file or a recording
    CPulrec* m_record = nullptr;
    QByteArray m_recordedSettings; ///< those of the record, to compare
    QString m_chosenFile;          ///< for the screen that follows
    std::unique_ptr<Parts> m_parts;

    QTimer m_nextPicture;
    QElapsedTimer m_lastPicture;
    bool m_stale = false;    ///< more than the A-scan is new
    bool m_inRecord = false; ///< what a record changes waits for the next picture
};
