#include "app/menu_screen.h"
#include "app/navigation.h"
#include "devtools/samples/two_channel_sample.h"
#include "foundation/language.h"
#include "pulser/pulser_test_support.h"
#include "report/printer.h"
#include "setup/pulser/live_data.h"
#include "setup/tofd_base_dialog.h"
#include "setup/two_channels/channel_pair.h"
#include "setup/two_channels/file_chooser.h"
#include "setup/two_channels/multi_channel_dialog.h"
#include "setup/two_channels/offset_dialog.h"
#include "support/dialog_script.h"
#include "support/full_disk.h"

#include <QTemporaryDir>

namespace {

using Chooser = CDLG_MultiChFileSel;
using Both = CDLG_MultiChannel;
using Half = CCTL_ChannelSettings;
using Key = InstrumentKey;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

struct RoadCase {
    int16_t Generation = 2;
    bool Imperial = false;
};
void PrintTo(const RoadCase& road, std::ostream* out) {
    *out << "generation " << road.Generation << (road.Imperial ? ", inches" : "");
}

/// Stands where the live strips do.
struct Strips : CBaseDialog, IScreen {
    Strips() : CBaseDialog({.Size = {100, 50}}) {}
};

/// From the operate menu of an instrument with two channels, by touch and keys.
class TwoChannels : public testing::TestWithParam<RoadCase> {
protected:
    static constexpr int Patience = 30'000;

    void SetUp() override {
        if (GetParam().Imperial) {
            House.preferences.MeasUnit = LengthUnit::Inches;
            List.Allocate(2, ChannelKind::Live);
        }
        SetupPath = WriteTwoChannelSample(Folder.path(), GetParam().Imperial);
        for (const ScanStage kind : {ScanStage::Channel, ScanStage::MultiChannelSettings})
            House.preferences.SetDefaultFolder(kind, Folder.path());
        Table[ScreenId::MultiStrip] = []() -> std::unique_ptr<CBaseDialog> {
            return std::make_unique<Strips>();
        };
        Order("probe 20");
        OpenScreen(Table, ScreenId::OperateMenu, {.Code = ScreenCode::OperateMenu});
        Press<CMenuScreen>({Key::F4});
        Shown<Chooser>();
    }
    void TearDown() override { delete NavigationScreen(); }

    template <class Screen>
    Screen& Shown() {
        const auto shown = [] { return dynamic_cast<Screen*>(NavigationScreen()); };
        if (!WaitUntil([&] { return shown() && shown()->isEnabled(); }, Patience))
            throw std::runtime_error(std::string("not shown: ") + typeid(Screen).name());
        PulserOperator::Settle();
        return *shown();
    }
    template <class Screen>
    void Press(std::initializer_list<Key> keys) {
        PressKeys(Shown<Screen>(), keys);
        PulserOperator::Settle();
    }
    template <class Screen>
    void Touch(int id) {
        Touch(*Shown<Screen>().FindControl(id));
    }
    static void Touch(QWidget& control) {
        PulserOperator::Touch(control, {8, control.height() / 2});
    }
    template <class T = QWidget>
    T& OnPanel(int n, int id) {
        const auto controls = Shown<Both>().Panel(n).findChildren<T*>();
        return **std::ranges::find(controls, id, [](T* control) { return ControlId(control); });
    }

    CFileListCtrl& Files() { return Shown<Chooser>().Control<CFileListCtrl>(Chooser::IdFiles); }
    CCTL_AScanZ8M1& Preview() {
        return Shown<Chooser>().Control<CCTL_AScanZ8M1>(Chooser::IdPreview);
    }
    QString Label(int n) { return Shown<Chooser>().Control<QLabel>(Chooser::IdLabel + n).text(); }
    bool CanGoOn() { return Shown<Chooser>().FindControl(Chooser::IdNext)->isEnabled(); }
    void Select(const QString& name) {
        Files().ListFolder(Folder.path());
        const QAbstractItemModel& files = *Files().model();
        const QModelIndex row = files.match(files.index(0, 0), Qt::DisplayRole, name).value(0);
        PulserOperator::Touch(*Files().viewport(), Files().visualRect(row).center());
    }
    void Give(int n, const QString& name = {}) {
        Select(name.isEmpty() ? TwoChannelSample::SettingsFiles[n - 1] : name);
        Touch<Chooser>(Chooser::IdSetTo + n);
    }
    Both& SetUpChannels(std::initializer_list<int> channels = {1, 2}) {
        for (const int n : channels)
            Give(n);
        Press<Chooser>({Key::F8});
        return Shown<Both>();
    }
    /// The first sample's settings with another value.
    QString WriteVariant(const QString& name, Param param, float value) {
        CPulrec channel;
        channel.LoadSettingsFile(Folder.filePath(TwoChannelSample::SettingsFiles[0]));
        channel.SetParamValue(param, value);
        EXPECT_EQ(channel.SaveSettingsFile(Folder.filePath(name), {}), ResultCode::Ok);
        return name;
    }
    void Load(const QString& path, DialogScript& script) {
        script.ChooseFile(path);
        Press<Both>({Key::F11});
    }
    /// A box that says this comes next.
    static void Told(DialogScript& script, const QString& text, const QString& path = {},
                     size_t button = 0) {
        script.In<CNoticeBox>([=](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, text);
            EXPECT_EQ(box.Content().Path, path);
            PressButton(box, button);
        });
    }
    std::string Report() {
        CPrinter printer;
        Shown<Both>().WriteReport(printer);
        QString text;
        for (const ReportPage& page : printer.Layout()) {
            for (const PageText& piece : page.Texts)
                text += piece.Text;
            text += QString("[%1 pictures]").arg(page.Pictures.size());
        }
        return text.remove(u' ').toStdString();
    }

    static double Unit() { return GetParam().Imperial ? 25.4 : 1; }
    CPulrec& Channel(int n) { return *List.GetChannelSettings(n); }
    void Order(const QString& order) { Instrument.Simulator.Order(order); }
    [[nodiscard]] bool InstrumentHas(int n, Param param, float value) {
        return WaitUntil(
            [&] { return Instrument.Simulator.Channel(n).Params[size_t(param)] == value; },
            Patience);
    }
    [[nodiscard]] bool LastCommandIs(Command code, const QByteArray& start) {
        return WaitUntil(
            [&] {
                const QList<QByteArray> payloads = Instrument.Simulator.Received(int32_t(code));
                return !payloads.isEmpty() && payloads.last().startsWith(start);
            },
            Patience);
    }
    /// All that was sent so far has arrived.
    size_t CommandCount() {
        const auto marks = [&] { return Instrument.Simulator.Received(4115).size(); };
        const qsizetype before = marks();
        InstrumentLink().SendCommand4115();
        EXPECT_TRUE(WaitUntil([&] { return marks() > before; }, Patience));
        return Instrument.Simulator.Ask([](auto& it) { return it.Commands().size(); }) -
               size_t(marks());
    }
    /// Whether the view comes to show the back wall of the plate, or no echo there.
    [[nodiscard]] static bool Sees(const CCTL_AScan& view, bool backWall) {
        return WaitUntil(
            [&] {
                const std::vector<float>& trace = view.Drawing.Trace;
                const auto at = [&](int millimetres) {
                    return trace.begin() + std::ssize(trace) * millimetres / 25;
                };
                return !trace.empty() && (*std::max_element(at(11), at(13)) > 100) == backWall;
            },
            Patience);
    }

    QTemporaryDir Folder;
    QString SetupPath;
    AppHouse House;
    ChannelsSettingsManager& List = House.channels;
    KeyRouter Router{qApp};
    ConnectedInstrument Instrument{{.Generation = GetParam().Generation, .ChannelCount = 2}};
    ScreenTable Table = Screens();
    CNavigation Navigation{Table};
};

/// What neither generation nor unit can make a difference to.
class TwoChannelsOnce : public TwoChannels {};

// --- The road

TEST_P(TwoChannels, BackGoesOneStepAndOnlyTheChoosersEndsTheCalibration) {
    ASSERT_TRUE(LastCommandIs(Command::Calibration, QByteArray("\x01\x63")));
    SetUpChannels();
    Touch(OnPanel(2, Half::IdPe));
    Press<Both>({Key::F8});
    LeaveScreen(&Shown<Strips>(), StageResult::Back);
    EXPECT_TRUE(OnPanel<QRadioButton>(2, Half::IdPe).isChecked());
    Press<Both>({Key::Escape});
    EXPECT_EQ(Label(2), TwoChannelSample::SettingsFiles[1]);
    EXPECT_EQ(List.GetChannel(2)->StripType, int(StripType::Pe));
    CommandCount();
    EXPECT_THAT(Instrument.Simulator.Received(4097), Not(testing::Contains(QByteArray(1, 0))));
    Press<Chooser>({Key::Escape});
    Shown<CMenuScreen>();
    EXPECT_TRUE(LastCommandIs(Command::Calibration, QByteArray(1, 0)));

    Press<CMenuScreen>({Key::F1}); // a single channel is alone again
    EXPECT_TRUE(WaitUntil(
        [&] { return !Shown<CPulrecDlg>().Control<CCTL_AScanZ8M1>(1022).Drawing.Trace.empty(); },
        Patience));
    EXPECT_THAT(List.ActiveNumbers(), ElementsAre(1));
}

TEST_P(TwoChannelsOnce, OneChannelHasNoSuchEntryInItsMenu) {
    const auto entries = [&] {
        return Table[ScreenId::OperateMenu]()->findChildren<CLargeButton*>().size();
    };
    const qsizetype withTwo = entries();
    CurrentInstrument().ChannelCount = 1;
    EXPECT_EQ(entries(), withTwo - 1);
}

// --- The chooser

TEST_P(TwoChannelsOnce, ListsAndPreviewsFilesWithoutAWordToTheInstrument) {
    WriteVariant("A.prmm", Param::Gain, 11);
    WriteVariant("z.prms", Param::Gain, 12);
    ASSERT_TRUE(QFile::copy(SetupPath, Folder.filePath("b.prms")));
    ASSERT_TRUE(LastCommandIs(Command::Calibration, QByteArray("\x01\x63")));
    const size_t commands = CommandCount();
    Select("A.prmm");
    QStringList names;
    for (int row = 0; row < Files().model()->rowCount(); ++row)
        names << Files().model()->index(row, 0).data().toString().left(6);
    EXPECT_THAT(names, ElementsAre("b.prms", "Two pr", "Two pr", "z.prms", "A.prmm"));
    EXPECT_EQ(Preview().Channel()->GetParamFloat(Param::Gain), 11);
    EXPECT_FALSE(Preview().Drawing.Trace.empty());
    EXPECT_EQ(CommandCount(), commands);
    EXPECT_FALSE(CanGoOn());

    DialogScript script;
    Told(script, LangText(Text::FileNotOpened), Folder.filePath("b.prms"));
    Select("b.prms");
    EXPECT_TRUE(Preview().Drawing.Trace.empty());
    EXPECT_FALSE(Shown<Chooser>().FindControl(Chooser::IdSetTo + 1)->isEnabled());

    Select("z.prms");
    PulserOperator::Touch(*Files().viewport(), {20, Files().viewport()->height() - 5});
    EXPECT_EQ(Preview().Channel(), nullptr);
}

TEST_P(TwoChannelsOnce, FollowsTheFilesOfTheFolder) {
    const auto isPreviewed = [&](float gain) {
        return Preview().Channel() && Preview().Channel()->GetParamFloat(Param::Gain) == gain;
    };
    Select(WriteVariant("m.prms", Param::Gain, 12));
    ASSERT_TRUE(isPreviewed(12));
    const int before = Files().model()->rowCount();
    WriteVariant("a.prms", Param::Gain, 11);
    EXPECT_TRUE(WaitUntil([&] { return Files().model()->rowCount() == before + 1; }, Patience));
    EXPECT_EQ(Files().GetSelectedPath(), Folder.filePath("m.prms"));
    WriteVariant("m.prms", Param::Gain, 13);
    EXPECT_TRUE(WaitUntil([&] { return isPreviewed(13); }, Patience));
    QFile::remove(Folder.filePath("m.prms"));
    EXPECT_TRUE(WaitUntil([&] { return !Preview().Channel(); }, Patience));
    EXPECT_EQ(Files().GetSelectedPath(), "");

    ASSERT_TRUE(QFile::copy(SetupPath, Folder.filePath("z.prms")));
    DialogScript script;
    Told(script, LangText(Text::FileNotOpened), Folder.filePath("z.prms")); // once
    Select("z.prms");
    WriteVariant("b.prms", Param::Gain, 11);
    EXPECT_TRUE(WaitUntil([&] { return Files().model()->rowCount() == before + 2; }, Patience));
    EXPECT_EQ(Files().GetSelectedPath(), Folder.filePath("z.prms"));
    EXPECT_FALSE(QApplication::activeModalWidget());
}

TEST_P(TwoChannels, ThePreviewOfAChannelsOwnFileIsLive) {
    Order("probe -30");
    Select(TwoChannelSample::SettingsFiles[1]);
    EXPECT_TRUE(Sees(Preview(), true)) << "as it was saved";
    Give(2);
    EXPECT_TRUE(Sees(Preview(), false));
}

TEST_P(TwoChannelsOnce, AFileThatIsGoneIsNamedAndHoldsNextUntilItIsReplaced) {
    Give(1, WriteVariant("gone.prms", Param::Gain, 12));
    Give(2);
    Press<Chooser>({Key::Escape});
    Shown<CMenuScreen>();
    QFile::remove(Folder.filePath("gone.prms"));
    DialogScript script;
    Told(script, LangText(Text::FileNotOpened), Folder.filePath("gone.prms"));
    Press<CMenuScreen>({Key::F4});
    EXPECT_EQ(Label(1), "Not loaded: gone.prms");
    EXPECT_FALSE(CanGoOn());
    Press<Chooser>({Key::F8});
    Give(1);
    EXPECT_TRUE(CanGoOn());

    Touch<Chooser>(Chooser::IdClear);
    Press<Chooser>({Key::Escape});
    Press<CMenuScreen>({Key::F4});
    EXPECT_EQ(Label(2), "Channel 2 is not used");
    EXPECT_FALSE(CanGoOn());
}

TEST_P(TwoChannelsOnce, AFileThatIsReplacedMeanwhileIsReadAgainBeforeItIsUsed) {
    const QString name = WriteVariant("50%2.prms", Param::Gain, 12);
    const QString told = LangText(Text::FileHasOtherSettings).arg(name, "1");
    Give(1, name);
    WriteVariant(name, Param::Gain, 14);
    DialogScript script;
    Told(script, told);
    Press<Chooser>({Key::F8});
    EXPECT_EQ(Shown<Chooser>().isVisible(), true);
    EXPECT_TRUE(InstrumentHas(1, Param::Gain, 14));
    Press<Chooser>({Key::F8});
    Shown<Both>();
    WriteVariant(name, Param::Gain, 16);
    Told(script, told);
    Press<Both>({Key::Escape});
    Shown<Chooser>();
    EXPECT_TRUE(InstrumentHas(1, Param::Gain, 16));
}

TEST_P(TwoChannelsOnce, TheOperatorChoosesOnePulseRate) {
    const QString fast = WriteVariant("fast.prms", Param::PRF, 900);
    for (const auto& [button, rate] : {std::pair(0, TwoChannelSample::PulseRate), {1, 900}}) {
        if (button > 0)
            Touch<Chooser>(Chooser::IdClear);
        Give(1);
        DialogScript script;
        Told(script, LangText(Text::WhichPrfQuestion), {}, size_t(button));
        Give(2, fast);
        for (const int n : {1, 2}) {
            EXPECT_EQ(Channel(n).GetParamInt(Param::PRF), rate);
            EXPECT_TRUE(InstrumentHas(n, Param::PRF, float(rate)));
        }
    }
    Press<Chooser>({Key::F8});
    Shown<Both>();
    Channel(2).SetPRFEnabled(false);
    ASSERT_EQ(MakeSetupFile(List, 1).SaveTo(SetupPath), ResultCode::Ok);
    DialogScript script;
    script.ChooseFile(SetupPath);
    Told(script, LangText(Text::WhichPrfQuestion), {}, 2);
    Told(script, LangText(Text::WhichPrfQuestion)); // of the chooser's own two files
    Press<Both>({Key::F11});
    Shown<Chooser>();
}

TEST_P(TwoChannelsOnce, ThePreviewWaitsUntilTheChannelHasItsFile) {
    Give(1);
    Give(2);
    Select(WriteVariant("fast.prms", Param::PRF, 900));
    QTest::qWait(100);
    const QImage own = Preview().grab().toImage();
    DialogScript script;
    script.In<CNoticeBox>([&](CNoticeBox& box) {
        const auto held = script.Hold();
        QTest::qWait(300); // the instrument goes on with the file before
        EXPECT_EQ(Preview().grab().toImage(), own);
        PressButton(box, 0);
    });
    Touch<Chooser>(Chooser::IdSetTo + 1);
    EXPECT_TRUE(WaitUntil([&] { return Preview().grab().toImage() != own; }, Patience));
}

// --- The set-up

TEST_P(TwoChannels, EachPanelShowsAndChangesOnlyItsChannel) {
    Order("probe -10");
    Order("offset 2 30");
    Both& screen = SetUpChannels();
    EXPECT_TRUE(Sees(screen.Panel(1).AScan(), false));
    EXPECT_TRUE(Sees(screen.Panel(2).AScan(), true));

    House.preferences.GainStepIndex = 4;
    Touch(OnPanel(2, Half::IdFirstParam + 3));
    EXPECT_FALSE(OnPanel<CParamControl>(1, Half::IdFirstParam).IsSelected());
    const float start = Channel(1).GetParamFloat(Param::aStart);
    Press<Both>({Key::Up, Key::F3, Key::Right, Key::F7, Key::F7, Key::F7});
    EXPECT_TRUE(OnPanel<CParamControl>(2, Half::IdFirstParam).IsSelected());
    Touch(OnPanel(1, Half::IdTitle));
    Press<Both>({Key::Down});
    EXPECT_TRUE(InstrumentHas(2, Param::Gain, 36));
    EXPECT_TRUE(InstrumentHas(1, Param::Gain, 24));
    EXPECT_GT(Channel(2).GetParamFloat(Param::aStart), start);
    EXPECT_EQ(Channel(1).GetParamFloat(Param::aStart), start);
    // Not only the whole channels, which are sent again after a moment.
    const auto gain = [](int64_t n, float value) {
        return MakePayload(n, int32_t(Param::Gain), value);
    };
    CommandCount();
    EXPECT_THAT(Instrument.Simulator.Received(4096),
                testing::IsSupersetOf({gain(2, 36), gain(1, 24)}));
    EXPECT_THAT(Instrument.Simulator.Received(4096),
                Not(testing::Contains(testing::AnyOf(gain(1, 36), gain(2, 24)))));

    Press<Both>({Key::F6});
    ASSERT_TRUE(WaitUntil([&] { return Channel(2).Freeze == FreezeMode::Frozen; }));
    Order("offset 2 0");
    Press<Both>({Key::F6});
    EXPECT_TRUE(Sees(screen.Panel(2).AScan(), false));
}

TEST_P(TwoChannels, FrozenRightAfterANewRangeTheWallIsAsThickAsBefore) {
    Both& screen = SetUpChannels();
    ASSERT_TRUE(Sees(screen.Panel(2).AScan(), true));
    Channel(2).SetChoice(ReadoutKind::SoundPathA);
    Channel(2).SetChoice(MeasuringMode::Peak);
    Channel(2).ChangeParamValue(Param::aWidth, float(13 / Unit()));
    for (const double range : {100, 50}) {
        Channel(2).ChangeParamValue(Param::Range, float(range / Unit()));
        Touch<Both>(Both::IdFreeze);
        ASSERT_TRUE(WaitUntil([&] { return Channel(2).Freeze == FreezeMode::Frozen; }));
        const auto path = Channel(2).FormatReadout(Channel(2).CurrentAScan());
        EXPECT_NEAR(path.value_or(Readout()).Value * Unit(), 12, 0.5) << range;
        Touch<Both>(Both::IdFreeze);
    }
}

TEST_P(TwoChannelsOnce, FreezesAlsoWithAnInstrumentThatIsSilentFromTheBeginning) {
    for (const int n : {1, 2})
        Give(n);
    Order("silence on");
    Press<Chooser>({Key::F8});
    Touch<Both>(Both::IdFreeze);
    EXPECT_TRUE(WaitUntil([&] { return Channel(2).Freeze == FreezeMode::Frozen; }, 10'000));
}

/// Its A-scans would come with the window of the view, and fit nowhere.
TEST_P(TwoChannelsOnce, TheInstrumentHearsOfWhichChannelTheGateViewEnds) {
    SetUpChannels();
    const auto isViewed = [this] { return Instrument.Simulator.Channel(1).GateSamples >= 0; };
    Channel(1).ChangeParamValue(Param::IEActive, 1);
    Channel(1).SetGateAView(true);
    ASSERT_TRUE(WaitUntil(isViewed, Patience));
    Channel(2).ChangeParamValue(Param::Gain, 33); // the last one that is named
    Channel(1).SetGateAView(false);
    EXPECT_TRUE(WaitUntil([&] { return !isViewed(); }));
    Channel(1).SetGateAView(true);
    ASSERT_TRUE(WaitUntil(isViewed, Patience));

    Channel(1).GateView = {}; // it ended while nothing could be sent
    SendWholeChannel(Channel(1));
    EXPECT_TRUE(WaitUntil([&] { return !isViewed(); }));
}

/// No button here ends it.
TEST_P(TwoChannelsOnce, BehindWaterTheGateViewOfAFileEndsByItself) {
    Order("water 10");
    for (const bool behindWater : {false, true}) {
        CPulrec channel;
        channel.LoadSettingsFile(Folder.filePath(TwoChannelSample::SettingsFiles[0]));
        const float range = channel.GetParamFloat(Param::Range);
        channel.ChangeParamValue(Param::IEActive, float(behindWater));
        channel.SetGateAView(true);
        ASSERT_LT(channel.GetParamFloat(Param::Range), range);
        ASSERT_EQ(channel.SaveSettingsFile(Folder.filePath("view.prms"), {}), ResultCode::Ok);
        Give(1, "view.prms");
        Press<Chooser>({Key::F8});
        Shown<Both>();
        EXPECT_EQ(Channel(1).GateView.ShowsA(), !behindWater);
        EXPECT_EQ(Channel(1).GetParamFloat(Param::Range) == range, behindWater);
        Press<Both>({Key::F8});
        LeaveScreen(&Shown<Strips>(), StageResult::Back);
        Press<Both>({Key::Escape});
        Touch<Chooser>(Chooser::IdClear); // without a question: nothing was set
    }
}

TEST_P(TwoChannels, ChannelTwoWorksAloneAlsoAfterBoth) {
    Both& both = SetUpChannels();
    Touch<Both>(Both::IdSequential);
    EXPECT_TRUE(LastCommandIs(Command::FiringMode, MakePayload(int32_t(0))));
    EXPECT_FALSE(both.Control<QRadioButton>(Both::IdParallel).isChecked());
    Press<Both>({Key::Escape});
    Touch<Chooser>(Chooser::IdClear);
    Both& screen = SetUpChannels({2});
    EXPECT_TRUE(Sees(screen.Panel(2).AScan(), true));
    EXPECT_TRUE(LastCommandIs(Command::FiringMode, MakePayload(int32_t(1))));
    EXPECT_FALSE(screen.Panel(1).isVisible());
    EXPECT_FALSE(screen.FindControl(Both::IdSequential)->isVisible());
    EXPECT_FALSE(OnPanel(2, Half::IdOffset).isVisible());
    Press<Both>({Key::Up});
    EXPECT_TRUE(InstrumentHas(2, Param::Gain, 30.5));
    Press<Both>({Key::Escape});
    Both& again = SetUpChannels({1});
    EXPECT_TRUE(again.Control<QRadioButton>(Both::IdSequential).isChecked()) << "as it was chosen";
    EXPECT_TRUE(LastCommandIs(Command::FiringMode, MakePayload(int32_t(0))));
}

TEST_P(TwoChannelsOnce, WhatNoFileHasIsClearedOrReplacedOnlyAfterAQuestion) {
    for (const auto& change : std::initializer_list<std::function<void()>>{
             [&] { Press<Both>({Key::Up}); }, [&] { List.GetChannel(2)->Offset = 1; }}) {
        SetUpChannels();
        change();
        Press<Both>({Key::Escape});
        for (const int answer : {IDNO, IDYES}) {
            Shown<Chooser>();
            EXPECT_TRUE(List.GetChannel(1)->Active);
            DialogScript script;
            script.Press<CNoticeBox>(answer);
            Touch<Chooser>(Chooser::IdClear);
        }
        EXPECT_FALSE(List.GetChannel(1)->Active);
    }
    SetUpChannels();
    Press<Both>({Key::Up, Key::Escape});
    DialogScript script;
    script.Press<CNoticeBox>(IDYES);
    Give(1);
    Give(1); // nothing is lost now
}

TEST_P(TwoChannelsOnce, ThePanelsGrowWithTheWindow) {
    Both& screen = SetUpChannels();
    screen.showNormal();
    screen.resize(1600, 1200);
    EXPECT_TRUE(WaitUntil([&] { return screen.Panel(2).AScan().width() > 740; }, Patience));
    EXPECT_GT(screen.Panel(2).geometry().right(), 1560);
}

TEST_P(TwoChannelsOnce, AStripThatTheChannelCannotFeedBecomesAMap) {
    Give(1, WriteVariant("rf.prms", Param::Display, ValueOf(DisplayMode::RF)));
    Give(2);
    List.GetChannel(2)->StripType = int(StripType::Tofd);
    SetUpChannels({});
    EXPECT_EQ(List.GetChannel(2)->StripType, int(StripType::Map));
    EXPECT_FALSE(OnPanel(2, Half::IdTofd).isEnabled());

    Touch(OnPanel(1, Half::IdTofd));
    DialogScript script;
    script.In<CDLG_TOFDBaseParam>([](auto& dialog) {
        PressKeys(dialog, {Key::Up, Key::Up, Key::Enter});
    });
    Touch(OnPanel(1, Half::IdTofdBase));
    EXPECT_EQ(List.GetChannel(1)->TofdBase, 2);
    EXPECT_THAT(Report(), HasSubstr("StripType:TOFDTOFDBase:2.0mm"));

    Touch(OnPanel(2, Half::IdPe));
    Touch(OnPanel(2, Half::IdStandardLevel));
    EXPECT_TRUE(Channel(2).StandardLevelOn && !Channel(1).StandardLevelOn);
    for (const auto& [key, strip] : {std::pair(Key::Left, Half::IdMap), {Key::Right, Half::IdPe}}) {
        Press<Both>({Key::F2, key}); // gate A off and on
        EXPECT_TRUE(WaitUntil([&] { return OnPanel<QRadioButton>(2, strip).isChecked(); }));
    }
    Press<Both>({Key::F2, Key::Left, Key::F8}); // off, and Next at once
    Shown<Strips>();
    EXPECT_EQ(List.GetChannel(1)->StripType, int(StripType::Tofd));
    EXPECT_EQ(List.GetChannel(2)->StripType, int(StripType::Map));

    LeaveScreen(&Shown<Strips>(), StageResult::Back);
    Touch(OnPanel(2, Half::IdTitle));
    Press<Both>({Key::F2, Key::Right}); // what was chosen comes back with the gate
    EXPECT_TRUE(WaitUntil([&] { return OnPanel<QRadioButton>(2, Half::IdPe).isChecked(); }));
}

TEST_P(TwoChannels, ASetUpIsSavedReloadedAndPrinted) {
    Both& screen = SetUpChannels();
    // As exact as it was measured, whatever the Increment.
    const std::string offset = GetParam().Imperial ? "Offset:-0.09in" : "Offset:-2.4mm";
    DialogScript script;
    script.In<CDLG_ChannelOffsetParam>([](auto& dialog) {
        dialog.template findChild<CParamControl*>()->OnEditValue();
        auto* pad = dialog.template findChild<CDLG_NumPad*>();
        pad->Type(GetParam().Imperial ? "-0.09" : "-2.4");
        QTest::keyClick(pad, Qt::Key_Return);
        PressKeys(dialog, {Key::Enter});
    });
    Touch(OnPanel(2, Half::IdOffset));
    Touch<Both>(Both::IdSequential);
    ASSERT_TRUE(Sees(screen.Panel(2).AScan(), true));
    Press<Both>({Key::Up});
    script.In<QFileDialog>([&](QFileDialog&) { // the hand takes the probes away to type the name
        const auto hold = script.Hold();
        Order("probe -30");
        EXPECT_TRUE(Sees(screen.Panel(2).AScan(), false));
    });
    script.ChooseFile();
    Press<Both>({Key::F12});
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(Folder.filePath("MCS00001.lmcs")); }));
    EXPECT_THAT(Report(), testing::AllOf(HasSubstr("FilePath:"), Not(HasSubstr(".lmcs"))));

    Load(SetupPath, script);
    EXPECT_TRUE(InstrumentHas(2, Param::Gain, 30));
    EXPECT_TRUE(LastCommandIs(Command::FiringMode, MakePayload(int32_t(1))));
    EXPECT_TRUE(OnPanel<CParamControl>(1, Half::IdFirstParam).IsSelected());
    Load(Folder.filePath("MCS00001.lmcs"), script);
    EXPECT_TRUE(InstrumentHas(2, Param::Gain, 30.5));
    EXPECT_TRUE(LastCommandIs(Command::FiringMode, MakePayload(int32_t(0))));
    EXPECT_TRUE(OnPanel<CParamControl>(2, Half::IdFirstParam).IsSelected());
    EXPECT_EQ(screen.windowTitle(), "Multi Channel Settings - MCS00001.lmcs");
    EXPECT_EQ(screen.Control<CSmallButton>(Both::IdFreeze).text(), "Unfreeze");
    EXPECT_TRUE(Sees(screen.Panel(2).AScan(), true));
    EXPECT_THAT(
        Report(),
        testing::ContainsRegex(
            "Firingmode:Sequential.*MCS00001.lmcsChannel1SettingsStripType:Map.*\\[1pictures\\].*"
            "Channel2SettingsStripType:Map" +
            offset + ".*\\[1pictures\\]$"));
    EXPECT_THAT(Report(), Not(HasSubstr("FilePath:")));
}

TEST_P(TwoChannelsOnce, WhatIsSetStaysWithTheChannels) {
    SetUpChannels();
    Channel(2).ChangeParamValue(Param::aStart, 7);
    const auto gain = [this] { return Channel(1).GetParamFloat(Param::Gain); };
    const auto raiseAndLeave = [this](Key key) { Press<Both>({Key::Up, key}); };
    raiseAndLeave(Key::F8);
    LeaveScreen(&Shown<Strips>(), StageResult::Back);
    raiseAndLeave(Key::Escape);
    Press<Chooser>({Key::F8});
    Shown<Both>();
    EXPECT_EQ(gain(), 31);
    raiseAndLeave(Key::Escape);
    Press<Chooser>({Key::Escape});
    Shown<CMenuScreen>();
    LoadScanTypeSettings("BScan"); // another screen works with channel 1 meanwhile
    Channel(1).ChangeParamValue(Param::Gain, 50);
    Press<CMenuScreen>({Key::F4});
    Press<Chooser>({Key::F8});
    Shown<Both>();
    EXPECT_EQ(gain(), 31.5);
    EXPECT_EQ(Channel(2).GetParamFloat(Param::aStart), 7);
    EXPECT_TRUE(InstrumentHas(2, Param::aStart, 7));

    DialogScript script; // a set-up that was opened is no different
    script.ChooseFile(SetupPath);
    script.Press<CNoticeBox>(IDYES); // what was set before is lost
    Press<Both>({Key::F11});
    raiseAndLeave(Key::Escape);
    Press<Chooser>({Key::F8});
    EXPECT_EQ(Shown<Both>().windowTitle(), "Multi Channel Settings");
    EXPECT_EQ(gain(), 30.5);

    raiseAndLeave(Key::Escape); // another file is another choice
    script.Press<CNoticeBox>(IDYES);
    Give(1, WriteVariant("low.prms", Param::Gain, 12));
    SetUpChannels({});
    EXPECT_EQ(gain(), 12);
    raiseAndLeave(Key::Escape);
    Shown<Chooser>();
    for (const auto& [ofFile, expected] : {std::pair(12, 12.5F), {14, 14.0F}}) {
        QTest::qWait(5); // so that the file is newer
        WriteVariant("low.prms", Param::Gain, float(ofFile));
        Press<Chooser>({Key::Escape});
        if (ofFile == 14)
            script.Press<CNoticeBox>(IDOK); // that channel 1 has them now
        Press<CMenuScreen>({Key::F4});
        Shown<Chooser>();
        EXPECT_EQ(gain(), expected) << "of a file with " << ofFile << " dB";
    }
}

TEST_P(TwoChannelsOnce, FailuresOfFilesAreToldAndChangeNothing) {
    SetUpChannels();
    DialogScript script;
    Load(SetupPath, script);
    const QString bad = Folder.filePath("bad.lmcs");
    ASSERT_TRUE(QFile::copy(SetupPath, bad) && QFile::resize(bad, 9000));
    script.ChooseFile(bad);
    Told(script, LangText(Text::FileNotOpened), bad);
    Press<Both>({Key::F11});
    EXPECT_EQ(List.SetupFile.Path, SetupPath);

    const FullDisk full(1000);
    script.ChooseFile();
    Told(script, LangText(Text::FileNotSaved), Folder.filePath("MCS00001.lmcs"));
    Press<Both>({Key::F12});
    EXPECT_FALSE(QFile::exists(Folder.filePath("MCS00001.lmcs")));
}

/// Its channel 2 was behind water, and this instrument knows no interface gate.
TEST_P(TwoChannelsOnce, WhatTheInstrumentMakesOfASetUpIsToldBeforeItIsScannedWith) {
    SetUpChannels();
    ChannelsSettingsManager other;
    other.Allocate(2, ChannelKind::Offline);
    int panel = 1;
    ASSERT_EQ(LoadSetupFile(SetupPath, other, panel), ResultCode::Ok);
    CPulrec& wet = *other.GetChannelSettings(2);
    wet.LeaveFreeze();
    wet.ChangeParamValue(Param::IEActive, 1);
    wet.TrackInterfaceEcho(11);
    wet.SetFreezeMode(FreezeMode::Frozen);
    ASSERT_EQ(MakeSetupFile(other, panel).SaveTo(SetupPath), ResultCode::Ok);

    CurrentInstrument().IEAvailable = false;
    Press<Both>({Key::F6});
    ASSERT_TRUE(WaitUntil([&] { return Channel(2).Freeze == FreezeMode::Frozen; }));
    DialogScript script;
    Load(SetupPath, script);
    Both& screen = Shown<Both>();
    EXPECT_TRUE(Channel(2).FollowsInterfaceEcho()) << "as the A-scan was made";
    script.In<CNoticeBox>([](CNoticeBox& box) {
        EXPECT_THAT(box.Content().Text.toStdString(),
                    testing::AllOf(HasSubstr("Channel 2"), Not(HasSubstr("Channel 1")),
                                   HasSubstr("IE Gate: Off"), HasSubstr("Probe Delay: 11")));
        box.done(IDOK);
    });
    Press<Both>({Key::F8});
    EXPECT_EQ(NavigationScreen(), &screen);
    Press<Both>({Key::F8});
    Shown<Strips>();
}

TEST_P(TwoChannels, AnAlarmResetsBothPulsersBeforeItsOneWarning) {
    SetUpChannels();
    bool told = false;
    DialogScript script;
    script.In<CNoticeBox>([&](CNoticeBox& box) {
        const auto hold = script.Hold();
        EXPECT_EQ(box.Content().Text, LangText(Text::PulserAlarmReset));
        EXPECT_TRUE(InstrumentHas(1, Param::PRF, 200) && InstrumentHas(2, Param::PRF, 200));
        Order("alarm 1");
        Order("send 4100 2C01"); // the link goes on, and this reaches both channels
        EXPECT_TRUE(WaitUntil([&] { return Channel(2).GetParamInt(Param::PRF) == 300; }, Patience));
        EXPECT_EQ(Channel(1).GetParamInt(Param::PRF), 300);
        PressButton(box, 0);
        told = true;
    });
    Order("alarm 1");
    EXPECT_TRUE(WaitUntil([&] { return told; }, Patience));
    PulserOperator::Settle();
}

INSTANTIATE_TEST_SUITE_P(Hardware, TwoChannels,
                         testing::Values(RoadCase{1, false}, RoadCase{1, true}, RoadCase{2, false},
                                         RoadCase{2, true}));
INSTANTIATE_TEST_SUITE_P(Newer, TwoChannelsOnce, testing::Values(RoadCase{}));

} // namespace
