#include "devtools/careless/roads.h"

#include "app/screens.h"
#include "devtools/samples/two_channel_sample.h"
#include "foundation/language.h"
#include "link/instrument_link.h"
#include "model/channel/channel_list.h"
#include "model/channel/pulrec.h"
#include "platform/paths.h"
#include "setup/cscan/setup_page.h"
#include "setup/multi_ascan/multi_ascan_dialog.h"
#include "setup/pulser/button_states.h"
#include "setup/two_channels/file_chooser.h"
#include "setup/two_channels/multi_channel_dialog.h"
#include "ui/message_box.h"
#include "ui/notice_box.h"
#include "ui/num_pad.h"
#include "ui/progress.h"

#include <QAbstractButton>
#include <QApplication>
#include <QLabel>

namespace {

using Code = ScreenCode;

QAbstractButton* ButtonWhere(const QWidget* window, const auto& fits) {
    for (auto* button : window->findChildren<QAbstractButton*>())
        if (button->window() == window && button->isVisible() && button->isEnabled() &&
            fits(button))
            return button;
    return nullptr;
}

QWidget* Button(const QWidget* window, int id) {
    return ButtonWhere(window, [id](QAbstractButton* button) { return ControlId(button) == id; });
}

QWidget* Button(const QWidget* window, Text label) {
    return ButtonWhere(window, [label](QAbstractButton* button) {
        return button->text().remove(u'&').trimmed() == LangText(label);
    });
}

// --- How screens are left for the next one

using Way = std::function<QWidget*(CBaseDialog* screen)>;

Way By(auto idOrLabel) {
    return [=](CBaseDialog* screen) { return Button(screen, idOrLabel); };
}

Way WithChannel(DisplayMode display, float angle = 0) {
    return [display, angle](CBaseDialog* screen) {
        CPulrec& channel = GetActivePulrec();
        const auto length = [&](float mm) { return channel.InInches() ? mm / 25.4F : mm; };
        const std::pair<Param, float> values[] = {{Param::Display, ValueOf(display)},
                                                  {Param::USVelocity, length(5920)},
                                                  {Param::Range, length(25)},
                                                  {Param::DisplayDelay, 0},
                                                  {Param::Angle, angle},
                                                  {Param::IEActive, 0},
                                                  {Param::Gain, 30},
                                                  {Param::aSwitch, 1},
                                                  {Param::aStart, length(2)},
                                                  {Param::aWidth, length(11)}};
        for (const auto& [param, value] : values)
            if (channel.GetParamFloat(param) != value)
                channel.ChangeParamValue(param, value);
        channel.StandardLevelOn = false;
        for (const int gate : {0, 1})
            if (IsGateViewed(channel, gate))
                return Button(screen, int(gate ? PulserButton::ViewB : PulserButton::ViewA));
        return Button(screen, int(PulserButton::Next));
    };
}

QWidget* WithTwoFiles(CBaseDialog* screen) {
    using Chooser = CDLG_MultiChFileSel;
    for (const int n : {1, 2}) {
        const QString name = QLatin1String(TwoChannelSample::SettingsFiles[n - 1]);
        if (screen->Control<QLabel>(Chooser::IdLabel + n).text() == name)
            continue;
        auto& list = screen->Control<CFileListCtrl>(Chooser::IdFiles);
        list.ListFolder(Paths::ResultsRoot());
        const QAbstractItemModel& files = *list.model();
        list.setCurrentIndex(files.match(files.index(0, 0), Qt::DisplayRole, name).value(0));
        return Button(screen, Chooser::IdSetTo + n);
    }
    return Button(screen, Chooser::IdNext);
}

struct Stretch {
    Code From, To;
    Way Onward;
};

/// One stretch leads to each place.
const Stretch* StretchTo(Code place) {
    const Way next = By(int(CSetupPage::Next));
    static const Stretch stretches[] = {
        {Code::Browser, Code::MainMenu, By(Text::Instrument)},
        {Code::MainMenu, Code::OperateMenu, By(Text::Operate)},

        {Code::OperateMenu, Code::ScansMenu, By(Text::ScanTypes)},
        {Code::ScansMenu, Code::BScanChannel, By(Text::BScan)},
        {Code::BScanChannel, Code::BScan, WithChannel(DisplayMode::FullWave)},
        {Code::ScansMenu, Code::TofdChannel, By(Text::TofdScan)},
        {Code::TofdChannel, Code::Tofd, WithChannel(DisplayMode::RF)},
        {Code::ScansMenu, Code::FDBScanChannel, By(Text::FdbScan)},
        {Code::FDBScanChannel, Code::FDBScan, WithChannel(DisplayMode::Spectrum)},
        {Code::ScansMenu, Code::MultiAScanChannel, By(Text::MultiAScan)},
        {Code::MultiAScanChannel, Code::MultiAScan, WithChannel(DisplayMode::FullWave)},
        {Code::MultiAScan, Code::MultiAScanInspection, By(int(CDLG_MultiAscan::IdNext))},

        {Code::OperateMenu, Code::ChannelChooser, By(Text::MultiChannelSettings)},
        {Code::ChannelChooser, Code::TwoChannels, WithTwoFiles},
        {Code::TwoChannels, Code::MultiStrip, By(int(CDLG_MultiChannel::IdNext))},

        {Code::OperateMenu, Code::CScanMenu, By(Text::CScans)},
        {Code::CScanMenu, Code::XYChannel, By(Text::XyCScan)},
        {Code::XYChannel, Code::XYSettings, WithChannel(DisplayMode::FullWave)},
        {Code::XYSettings, Code::XYProbeLocation, next},
        {Code::XYProbeLocation, Code::XY, next},
        {Code::CScanMenu, Code::FloorMapChannel, By(Text::FloorMapCScan)},
        {Code::FloorMapChannel, Code::FloorMapSettings, WithChannel(DisplayMode::FullWave, 45)},
        {Code::FloorMapSettings, Code::FloorMapProbeLocation, next},
        {Code::FloorMapProbeLocation, Code::FloorMap, next},
        {Code::CScanMenu, Code::MotorXYChannel, By(Text::MotorizedXyCScan)},
        {Code::MotorXYChannel, Code::MotorXYSettings, WithChannel(DisplayMode::FullWave)},
        {Code::MotorXYSettings, Code::MotorStrategy, next},
        {Code::MotorStrategy, Code::MotorXY, next},
    };
    const auto found = std::ranges::find(stretches, place, &Stretch::To);
    return found == std::end(stretches) ? nullptr : found;
}

QWidget* WayBack(CBaseDialog* screen) {
    if (CPulrec& channel = GetActivePulrec(); channel.GetDacMode() == DacMode::Recording)
        channel.SetChoice(DacMode::Off); // it has to be finished before its screen is left
    for (const Text label : {Text::Back, Text::Stop})
        if (QWidget* button = Button(screen, label))
            return button;
    return screen;
}

/// He agrees to what he is asked, and cancels all else. What he leaves behind he doesn't save.
QWidget* WayOutOf(QWidget* dialog) {
    if (const auto* box = qobject_cast<CNoticeBox*>(dialog)) {
        QWidget* discard = Button(box, Text::DiscardWork);
        return discard ? discard : Button(box, box->Content().Buttons.front().Result);
    }
    if (const auto* box = qobject_cast<CDLG_MessageBox*>(dialog))
        return ButtonWhere(box, [box](QWidget* it) { return box->Client()->isAncestorOf(it); });
    return qobject_cast<CProgressDlg*>(dialog) ? nullptr : dialog;
}

Code CodeOf(CBaseDialog* screen) {
    return dynamic_cast<IScreen&>(*screen).Setup().Code;
}

} // namespace

std::span<const LiveScreen> LiveScreens() {
    static constexpr LiveScreen screens[] = {
        {"BScan", Code::BScan},       {"XY", Code::XY},
        {"Tofd", Code::Tofd},         {"Strips", Code::MultiStrip},
        {"Motor", Code::MotorXY},     {"Views", Code::MultiAScanInspection},
        {"FloorMap", Code::FloorMap}, {"Fdb", Code::FDBScan}};
    return screens;
}

bool IsAt(ScreenCode place) {
    CBaseDialog* screen = NavigationScreen();
    return screen && screen->isEnabled() && CodeOf(screen) == place &&
           !QApplication::activeModalWidget();
}

QWidget* NextOnRoadTo(ScreenCode goal) {
    if (QWidget* popup = QApplication::activePopupWidget())
        return popup;
    if (QWidget* dialog = QApplication::activeModalWidget())
        return WayOutOf(dialog);
    CBaseDialog* screen = NavigationScreen();
    if (!screen || !screen->isEnabled())
        return nullptr;
    for (auto* box : screen->findChildren<CDLG_MessageBox*>()) // the screen works on below it
        if (box->isVisible())
            return WayOutOf(box);
    for (auto* keypad : screen->findChildren<CDLG_NumPad*>()) // it may hold an impossible value
        if (keypad->isVisible())
            return keypad;
    if (CodeOf(screen) == goal)
        return nullptr;
    const Code here = CodeOf(screen);
    if (here == Code::Browser || here == Code::MainMenu || InstrumentLink().IsConnected())
        for (const Stretch* stretch = StretchTo(goal); stretch; stretch = StretchTo(stretch->From))
            if (stretch->From == here)
                return stretch->Onward(screen);
    return WayBack(screen);
}

QWidget* StartButtonOf(QWidget* screen) {
    return Button(screen, Text::Start);
}

void Use(QWidget* buttonOrWindow) {
    if (auto* button = qobject_cast<QAbstractButton*>(buttonOrWindow))
        button->click();
    else if (auto* dialog = qobject_cast<QDialog*>(buttonOrWindow))
        dialog->reject();
    else if (buttonOrWindow)
        buttonOrWindow->close();
}
