#pragma once

#include "link/motor_client.h"
#include "setup/channel_files.h"
#include "setup/pulser/screen_state.h"
#include "setup/pulser/value_label.h"

#include <QPointer>

class CBaseDialog;
struct CLinkDataRecord;

/// What the pulser/receiver screen has to do with the motorised scanner: it starts the
/// motor-control client, marks the height of the probe, and drives to the places of a settings
/// file. A screen on stored settings does none of this.
class MotorTools : public QObject {
    Q_OBJECT
public:
    MotorTools(CBaseDialog& screen, CPulrec& channel, ScreenState& state);
    ~MotorTools() override;

    /// When the screen hears the instrument.
    void Start();
    void OnMessage(const Message& message);
    void OnRecord(const CLinkDataRecord& record);
    void Refresh();

    void MarkZ();
    void GoToZ();
    void GoToXY();

    /// What makes a settings file hold the motor's place; empty without a motor to ask.
    MotorSaving ForSaving();
    void OnFileOpened(const QString& path);
    /// After Open and Save, whatever came of them.
    void OnFileDialogEnded();
    void OnApply();
    /// Back to the menu. The operator is asked whether the height shall be kept.
    void OnClose();

signals:
    void Changed();
    /// For the screen's box, behind which the A-scan goes on.
    void Refused(const QString& text);

private:
    /// What a file holds that was saved without a motor; no motor can be sent there.
    static constexpr MotorPlace Nowhere{-1, -1};

    bool HasClient() const { return m_state.IsLive() && MotorClient().IsConnected(); }
    void OnClientChanged();
    bool SetPresent(bool present);
    void Tell(MotorRefusal refusal);

    CBaseDialog& m_screen;
    CPulrec& m_channel;
    ScreenState& m_state;
    ValueLabel m_height;
    MotorPlace m_place = Nowhere;    ///< as last reported
    std::optional<double> m_markedZ; ///< while the dialog for saving is open
    QPointer<QWidget> m_results;     ///< the box that tells their count
    bool m_closing = false;
};
