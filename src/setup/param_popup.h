#pragma once

#include "setup/param_dialog.h"

/// A few parameters in the lower right corner of a screen, which goes on working. It is a part of
/// the screen's window, so no window manager has a say in when it closes: that is by OK, Enter, Esc
/// or a touch anywhere else on the screen, which then still does what it does.
///
/// Create() shows it. After finished() its owner deletes it with deleteLater().
class CParamPopup : public CParamDialog {
    Q_OBJECT
public:
    enum class Kind {
        Dbmm,
        GainB,
        GainA,
        DacPoints, ///< shows gate A's gain while the program sets it, and takes no input
        Averaging,
        FiringLevel,
        InterfaceEcho,
    };
    static constexpr int OffButton = 1000;

    CParamPopup(QWidget* screen, CPulrec& channel, Kind kind);

    /// To be called when the channel has entered or left template mode.
    void Refresh();

    /// For a notice over the screen: true for a key that is none for the popup.
    std::function<bool(InstrumentKey key)> TakesFirst;

signals:
    /// Up and down, which the screen turns into gain while the interface gate is set.
    void KeyForOwner(InstrumentKey key);

protected:
    void OnInitDialog() override;
    void OnCommand(int id) override;
    void OnKey(InstrumentKey key) override;
    void OnOK() override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    void AddSwitchable(Param param, Text caption);
    void SwitchOff();

    const Kind m_kind;
};
