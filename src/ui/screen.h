#pragma once

#include "foundation/result_code.h"
#include "model/scan_stage.h"
#include "ui/screen_codes.h"

#include <QPointer>
#include <QScreen>
#include <QString>

#include <functional>

class QWidget;

enum class CScanKind { None, XY, FloorMap, MotorXY };

/// What a screen is told before it opens.
struct ScreenSetup {
    /// Its place in the navigation. Leaving a window of its own just closes it.
    ScreenCode Code = ScreenCode::OwnWindow;
    QString Path = {};       ///< the file to show
    bool DefectList = false; ///< Path is a defect list of the inspection
    unsigned Mask = 0;       ///< what the scan needs of the channel: bits of `Needs`
    CScanKind Kind = CScanKind::None;
    int Mode = 0;                     ///< where it was opened, as a CScanResult
    ScanStage Scan = ScanStage::None; ///< under which it remembers its folder
    QPointer<QScreen> Monitor = {};   ///< where the operator works
};

/// What the application needs of a screen: a top-level window that it opens, owns and deletes when
/// it is closed. A screen derives from a widget (mostly CBaseDialog) and from this, and has one
/// line in the table of src/app/screens.cpp.
///
/// A window that must not be closed now ignores its close event; a CBaseDialog does that by not
/// ending itself in OnCancel.
class IScreen {
public:
    /// To be called once: Ok when the file is shown; Cancelled closes the window without a word;
    /// everything else closes it, and the operator reads the reason.
    using FileOpened = std::function<void(ResultCode result)>;

    virtual ~IScreen() = default;

    void SetUp(const ScreenSetup& setup) { m_setup = setup; }
    const ScreenSetup& Setup() const { return m_setup; }

    /// Opens Setup().Path. Called once, just before the window is first shown. Long reading is a
    /// job: `opened` may come later, and need not come at all when the window is closed meanwhile.
    /// A failure that is told before this returns leaves the window unseen.
    virtual void OpenFile(const FileOpened& opened) { opened(ResultCode::Ok); }
    /// The file that the screen shows or has saved last; the next screen may get it.
    virtual QString FilePath() const { return m_setup.Path; }
    void ChooseNextFile(const QString& path) { m_setup.Path = path; }

    /// These two reach every open window at once; its state stays as it is. Widgets also get
    /// Qt's own QEvent::LanguageChange and are painted again.
    virtual void OnLanguageChanged() {}
    virtual void OnUnitChanged() {}

private:
    ScreenSetup m_setup;
};

/// Carries out what screens ask for when they leave. The application provides one.
class INavigator {
public:
    virtual ~INavigator() = default;
    /// Takes the request of the screen with this code; the step follows when the caller has
    /// returned.
    virtual void Navigate(QWidget* screen, ScreenCode code, int result) = 0;
};

/// Leaves the screen that this widget belongs to. A screen of the navigation asks for the step
/// that belongs to its code and `result`, which is carried out after the caller has returned. A
/// window of its own is closed. Dialogs that are open over the screen are cancelled first.
void LeaveScreen(QWidget* screen, int result);

/// The folder that is remembered for the kind of inspection of the screen which this widget, or
/// dialog, belongs to. Empty when there is none.
QString DefaultFolderOf(const QWidget* widget);
void SetDefaultFolderOf(const QWidget* widget, const QString& folder);
