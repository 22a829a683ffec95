#include "careful/road.h"

#include "setup/multi_ascan/multi_ascan_dialog.h"
#include "setup/two_channels/file_chooser.h"
#include "setup/two_channels/multi_channel_dialog.h"
#include "support/dialog_script.h"
#include "views/bscan/live_bscan.h"
#include "views/strips/live/live_fdb.h"
#include "views/strips/multi/live_multi_ascan.h"
#include "views/tofd/screen/live_tofd.h"

static constexpr int Patience = 20'000;

Road::Road(const LiveCase& live, const CSimulatedInstrument::Options& options)
    : Instrument([&] {
          CSimulatedInstrument::Options chosen = options;
          chosen.Generation = live.Generation;
          return chosen;
      }()) {
    if (live.Imperial) {
        GetAppPreferences().MeasUnit = LengthUnit::Inches;
        House.channels.Allocate(House.channels.Count(), ChannelKind::Live);
    }
    const auto hearing = [this]<class Screen>(ScreenId id, std::type_identity<Screen>) {
        Table[id] = []() -> std::unique_ptr<CBaseDialog> {
            return std::make_unique<Hearing<Screen>>();
        };
    };
    hearing(ScreenId::Channel, std::type_identity<CPulrecDlg>());
    hearing(ScreenId::MultiAScan, std::type_identity<CDLG_MultiAscan>());
    hearing(ScreenId::MultiAScanInspection, std::type_identity<CDLG_MAInsp>());
    hearing(ScreenId::ChannelChooser, std::type_identity<CDLG_MultiChFileSel>());
    hearing(ScreenId::TwoChannels, std::type_identity<CDLG_MultiChannel>());
    hearing(ScreenId::MultiStrip, std::type_identity<CDLG_MultiStrip>());
    hearing(ScreenId::BScan, std::type_identity<CBScanDialog>());
    hearing(ScreenId::Tofd, std::type_identity<CTOFDDlg>());
    hearing(ScreenId::FDBScan, std::type_identity<CDLG_FDBScan>());
    Order("hurry on");
    Order("probe 20");
    Navigation.emplace(Table);
    OpenScreen(Table, ScreenId::OperateMenu, {.Code = ScreenCode::OperateMenu});
}

Road::~Road() {
    Navigation->CloseAllScreens();
}

/// The next screen may come to lie where the last one was.
bool Road::Arrives(const QPointer<QWidget>& from) const {
    const bool arrived = WaitUntil(
        [&] {
            const CBaseDialog* here = NavigationScreen();
            return here && here != from && here->isEnabled();
        },
        Patience);
    PulserOperator::Settle();
    return arrived;
}

bool Road::Leave(int result) const {
    const QPointer<QWidget> from = NavigationScreen();
    const ScreenCode here = dynamic_cast<const IScreen&>(*from).Setup().Code;
    if (here == ScreenCode::ScansMenu && result != ScansResult::Back)
        ConnectedInstrument::CalibrateForLineScan(CalibrationFile::BScan);
    LeaveScreen(from, result);
    return Arrives(from);
}

bool Road::LeaveBy(InstrumentKey key) const {
    const QPointer<QWidget> from = NavigationScreen();
    PressKeys(*from, {key});
    return Arrives(from);
}

bool Road::LeaveBy(int button) const {
    const QPointer<QWidget> from = NavigationScreen();
    auto& pressed = NavigationScreen()->Control<QAbstractButton>(button);
    if (!pressed.isEnabled())
        return false;
    pressed.click();
    return Arrives(from);
}

void Road::Restart() {
    Navigation->CloseAllScreens();
    Navigation.reset();
    PulserOperator::Settle();
    Instrument.Reconnect();
    House.channels.Allocate(House.channels.Count(), ChannelKind::Live);
    House.channels.ParallelFiring = true;
    Navigation.emplace(Table);
    OpenScreen(Table, ScreenId::OperateMenu, {.Code = ScreenCode::OperateMenu});
}

bool Road::Listen(int records) const {
    // On a busy computer some of before still wait.
    const int enough = RecordsHeard + InstrumentLink().WaitingDataMessages() + records;
    const bool heard = WaitUntil([=] { return RecordsHeard >= enough; }, 5000);
    PulserOperator::Settle();
    return heard;
}
