#pragma once

#include "app/navigation_table.h"
#include "foundation/current.h"
#include "ui/message_box.h"

#include <QPointer>
#include <QTimer>

#include <functional>

/// Leads from screen to screen, as the navigation table says. It owns the screens that it opens;
/// the windows of files that the browser opens live by themselves.
///
/// A screen that leaves asks for its step and returns; the step follows a moment later, so that no
/// screen is destroyed inside its own handler. The old screen is gone completely, and has written
/// its settings, before the next one is made and reads them. One request can wait at a time.
class CNavigation : public QObject, public INavigator {
    Q_OBJECT
public:
    explicit CNavigation(const ScreenTable& screens = Screens());
    ~CNavigation() override;

    /// The first screen: the main menu on an instrument, the browser elsewhere.
    void OpenBrowser();
    void OpenMainMenu();
    void Navigate(QWidget* screen, ScreenCode code, int result) override;
    /// At the end of the program, when no dialog runs any more: the windows of files, too.
    void CloseAllScreens();

signals:
    /// The operator left the program.
    void Ended();

private:
    void OnTimer();
    /// Over whatever screen there is, and again over the next one if a step sweeps it away.
    void TellInstrumentTrouble(const QString& message);
    bool Carry(const NavigationRow& row);
    /// False when the step ends here and the screen stays.
    bool Do(const NavigationAction& action);
    void DoInstrument(const NavigationAction& action);
    void Tell(const QString& text);
    bool IsReadyForCScan();
    bool IsReadyForFloorMap();
    CBaseDialog* Open(ScreenId id, ScreenSetup setup);
    void CloseScreen(QWidget* screen);
    void Return(ScreenId id);
    void OpenSelectedFile(bool ownWindow);
    /// False while there are any. When the operator has settled what they hold, and all are closed,
    /// the step is asked for again. Where one will not close he is told which.
    bool CloseFileWindows();
    void PowerOff();
    /// The program never runs without a window.
    void EnsureVisibleWindow();

    struct OpenedScreen {
        ScreenId Id;
        QPointer<CBaseDialog> Window;
    };
    const ScreenTable& m_screens;
    std::vector<OpenedScreen> m_opened;

    QTimer m_timer;
    ScreenCode m_code = ScreenCode::OwnWindow;
    int m_result = -1; ///< below 0: no request waits
    QPointer<QWidget> m_sender;
    QString m_senderFile; ///< also when it is closed already
    QPointer<QScreen> m_senderMonitor;
    /// What the step ends with: a message or a dialog that the operator may take his time for.
    /// Meanwhile the next request can come.
    std::function<void()> m_afterwards;
    ScanStage m_scanStage = ScanStage::None; ///< of the screen that is opened next
    bool m_ended = false;
    Provide<INavigator> m_provide{*this};
};
