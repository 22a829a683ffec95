#include "foundation/language.h"
#include "link/devices/gps_receiver.h"
#include "link/devices/nmea.h"
#include "live/live_test_support.h"
#include "setup/channel_files.h"
#include "setup/devices/gps_dialog.h"
#include "setup/file_type_menu.h"
#include "support/dialog_script.h"
#include "support/hand_desk.h"
#include "support/strips_desk.h"

#include <QCheckBox>
#include <QLabel>
#include <QTemporaryDir>

#include <fcntl.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr char Munich[] = "GPGGA,123519,4807.038,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,";
constexpr char AKilometreOn[] = "GPGGA,123620,4807.638,N,01131.000,E,1,08,0.9,545.4,M,46.9,M,,";
constexpr char Searching[] = "GPGGA,123520,,,,,0,00,,,M,,M,,";

QByteArray Sentence(const QByteArray& fields) {
    const int sum = std::accumulate(fields.begin(), fields.end(), 0, std::bit_xor());
    return '$' + fields + '*' + QByteArray::number(sum, 16).rightJustified(2, '0') + "\r\n";
}

/// A receiver on a pseudo-terminal.
struct PluggedGps {
    explicit PluggedGps(std::chrono::milliseconds silence = 240s,
                        std::chrono::milliseconds keeping = 240s)
        : Receiver({.Port = Plug(), .Search = 20ms, .Silence = silence, .Keeping = keeping}) {}
    ~PluggedGps() { Pull(); }
    QString Plug() {
        Terminal = posix_openpt(O_RDWR | O_NOCTTY);
        EXPECT_EQ(unlockpt(Terminal), 0);
        // Not by the terminal's own name, which another test may get as soon as this one is pulled.
        const QString port = Folder.filePath(QStringLiteral("gps%1").arg(getpid()));
        QFile::link(ptsname(Terminal), port);
        return port;
    }
    void Pull() {
        Folder.remove();
        if (Terminal >= 0)
            close(std::exchange(Terminal, -1));
    }
    void Say(const QByteArray& bytes) const {
        EXPECT_EQ(write(Terminal, bytes.data(), size_t(bytes.size())), bytes.size());
    }
    [[nodiscard]] bool Reaches(CGPSReceiver::State state) const {
        return WaitUntil([&] { return Receiver.GetState() == state; });
    }
    /// Until the receiver has the position.
    void Stand(const char* where) {
        Say(Sentence(where));
        const double latitude = ParseGGA(Sentence(where))->Latitude;
        ASSERT_TRUE(WaitUntil([&] {
            return Receiver.Position() && Receiver.Position()->Latitude == latitude &&
                   Reaches(CGPSReceiver::State::Fix);
        }));
    }
    QTemporaryDir Folder;
    int Terminal = -1;
    CGPSReceiver Receiver;
    Provide<CGPSReceiver> Provision{Receiver};
};

} // namespace

TEST(Nmea, ReadsAFixInEveryQuarterOfTheEarth) {
    const auto fix = ParseGGA(QByteArray("noise$GP$") + Munich + "*47\r\n");
    ASSERT_TRUE(fix);
    EXPECT_NEAR(fix->Latitude, 48.1173, 1e-9);
    EXPECT_NEAR(fix->Longitude, 11.516667, 1e-6);
    EXPECT_EQ(std::tuple(fix->Time, fix->FixQuality, fix->Satellites, fix->Hdop, fix->Altitude),
              std::tuple(123519, 1, 8, 0.9, 545.4));
    const auto opposite =
        ParseGGA(Sentence(QByteArray(Munich).replace(",N", ",S").replace('E', 'W')));
    EXPECT_EQ(std::pair(opposite->Latitude, opposite->Longitude),
              std::pair(-fix->Latitude, -fix->Longitude));
    EXPECT_EQ(ParseGGA(Sentence(Searching))->FixQuality, 0);
    for (const char* talker : {"GNGGA", "GLGGA", "GAGGA", "gbgga"}) // GPS is one system of several
        EXPECT_TRUE(ParseGGA(Sentence(QByteArray(Munich).replace("GPGGA", talker)))) << talker;
}

TEST(Nmea, RefusesWhatIsDamagedOrNotOnEarth) {
    EXPECT_FALSE(ParseGGA(QByteArray("$") + Munich + "*48"));
    EXPECT_FALSE(ParseGGA(QByteArray("$") + Munich));
    for (const auto& [good, bad] : {std::pair{"M,,", "M,"},
                                    {"GGA", "RMC"},
                                    {"4807.038", "9107.038"},
                                    {"4807.038", "4867.038"},
                                    {"4807.038", "-4807.038"},
                                    {"4807.038", "nan"},
                                    {"4807.038", ""},
                                    {"01131.000", "18001.000"}})
        EXPECT_FALSE(ParseGGA(Sentence(QByteArray(Munich).replace(good, bad)))) << bad;
}

TEST(Nmea, AWorseFixCountsOnlyAMinuteLater) {
    const struct {
        double Stored, Time, Hdop;
        bool Better;
    } cases[] = {{120000, 120001, 0.8, true}, {120000, 120059, 2, false}, {120000, 120100, 2, true},
                 {125959, 130000, 2, false},  {235950, 10, 2, false},     {235950, 50, 2, true}};
    for (const auto& c : cases)
        EXPECT_EQ(IsBetterFix({.Time = c.Time, .Hdop = c.Hdop}, {.Time = c.Stored, .Hdop = 1}),
                  c.Better)
            << c.Stored << " " << c.Time;
}

/// A second later, so that neither age nor exactness speaks for the new fix.
TEST(Nmea, AFixAtAnotherPlaceCountsAtOnce) {
    const struct {
        const char* Where;
        double Latitude, Longitude, Hdop;
        bool Better;
    } cases[] = {{"16 m north, as a receiver wanders", 48.000144, 11, 2, false},
                 {"100 m north", 48.0009, 11, 2, true},
                 {"100 m north, but known to 200 m", 48.0009, 11, 20, false},
                 {"100 m east, where a degree is 74 km", 48, 11.00135, 2, true},
                 {"on the other side of the earth", -48, -169, 20, true}};
    for (const auto& c : cases)
        EXPECT_EQ(
            IsBetterFix(
                {.Time = 120001, .Latitude = c.Latitude, .Longitude = c.Longitude, .Hdop = c.Hdop},
                {.Time = 120000, .Latitude = 48, .Longitude = 11, .Hdop = 1}),
            c.Better)
            << c.Where;
    EXPECT_FALSE(IsBetterFix({.Time = 1, .Longitude = 179.99999, .Hdop = 2},
                             {.Longitude = -179.99999, .Hdop = 1}))
        << "2 m apart";
}

TEST(Nmea, WritesMinutesAndSeconds) {
    EXPECT_EQ(DegToDMS(-48.1173, "NS"), "48°7'2.280000\"S");
    EXPECT_EQ(DegToDMS(-0.5, "EW"), "0°30'0.000000\"W");
    EXPECT_EQ(DegToDMS(11 + 31 / 60.0, "EW"), "11°31'0.000000\"E");
    EXPECT_EQ(MapAddress({.Latitude = -48.1173, .Longitude = 0.5}).query(),
              "mlat=-48.117300&mlon=0.500000");
}

TEST(SerialAdapters, AreFoundByTheirVendor) {
    const QTemporaryDir system;
    QDir(system.path()).mkdir("ports");
    for (const auto& [port, vendor] : {std::pair{"ttyUSB0", "0403\n"}, {"ttyUSB12", "067b\n"}}) {
        const QString device = system.filePath(QString("usb-") + port);
        QDir().mkpath(device + "/1.0/" + port);
        QFile id(device + "/idVendor");
        ASSERT_TRUE(id.open(QIODevice::WriteOnly) && id.write(vendor));
        QFile::link(device + "/1.0/" + port, system.filePath("ports/") + port);
    }
    EXPECT_EQ(SerialAdaptersOf(0x067b, system.filePath("ports")), QStringList{"/dev/ttyUSB12"});
}

TEST(GpsReceiver, GivesAChannelOnlyAFixThatItHas) {
    using enum CGPSReceiver::State;
    AppHouse house;
    PluggedGps gps;
    CPulrec channel;
    const auto valid = [&] {
        return PutGpsPosition(channel, PresentGpsPosition()), channel.Gps.has_value();
    };
    gps.Receiver.StartReader();
    ASSERT_TRUE(gps.Reaches(NoFix));
    EXPECT_FALSE(valid());
    gps.Say(Sentence(Munich).left(20));
    QTest::qWait(20);
    gps.Say(Sentence(Munich).mid(20));
    ASSERT_TRUE(gps.Reaches(Fix));
    gps.Say(Sentence(Searching));
    ASSERT_TRUE(gps.Reaches(NoFix));
    EXPECT_TRUE(valid()) << "the fix is kept for a while";
    EXPECT_NEAR(channel.Gps->Latitude, 48.1173, 1e-9);
    SetSavesGpsPosition(false);
    EXPECT_FALSE(valid());
    SetSavesGpsPosition(true);
    gps.Pull();
    ASSERT_TRUE(gps.Reaches(NoPort));
    EXPECT_FALSE(valid());
    channel.Recorded = true;
    channel.Gps.emplace();
    EXPECT_TRUE(valid());
}

TEST(GpsReceiver, GivesAChannelNoPositionOfSecondsAgo) {
    AppHouse house;
    PluggedGps gps(500ms);
    CPulrec channel;
    gps.Receiver.StartReader();
    gps.Say(Sentence(Munich));
    ASSERT_TRUE(gps.Reaches(CGPSReceiver::State::Fix));
    PutGpsPosition(channel, PresentGpsPosition());
    EXPECT_TRUE(channel.Gps.has_value());
    gps.Say(Sentence(Searching)); // in a tank, say
    QTest::qWait(600);
    EXPECT_TRUE(gps.Receiver.Position()) << "the last known place can still be looked at";
    PutGpsPosition(channel, PresentGpsPosition());
    EXPECT_FALSE(channel.Gps.has_value());
}

TEST(GpsReceiver, ForgetsTheFixOfAReceiverThatHasFallenSilent) {
    PluggedGps gps(100ms, 100ms);
    int changes = 0;
    QObject::connect(&gps.Receiver, &CGPSReceiver::PositionChanged, [&] { ++changes; });
    gps.Receiver.StartReader();
    gps.Say(Sentence(Munich));
    ASSERT_TRUE(WaitUntil([&] { return changes == 2; }));
    EXPECT_FALSE(gps.Receiver.Position());
    EXPECT_TRUE(gps.Reaches(CGPSReceiver::State::NoFix));
}

struct GpsOnTheLiveScreen : PluggedGps, LivePulser {};
INSTANTIATE_TEST_SUITE_P(Generation, GpsOnTheLiveScreen, testing::Values(2));

TEST_P(GpsOnTheLiveScreen, IsShownAndSaved) {
    Open();
    EXPECT_EQ(Screen->windowTitle(), LangText(Text::PulserReceiver) + " - GPS no signal");
    EXPECT_FALSE(Button(PulserButton::Gps).isEnabled());
    Say(Sentence(Munich));
    ASSERT_TRUE(WaitUntil([&] { return Screen->windowTitle().endsWith(" - GPS active"); }));

    const QString path = Folder.filePath("here.prms");
    const auto readDisplay = [](bool live) {
        return [live](CDLG_GPSDataDisp& display) {
            const auto line = [&](int id) { return display.Control<QLabel>(id).text(); };
            EXPECT_EQ(line(display.DecimalLatitude), "Latitude : 48.117300");
            EXPECT_EQ(line(display.DecimalLongitude), "Longitude : 11.516667");
            EXPECT_EQ(line(display.DmsLatitude), "Latitude : 48°7'2.280000\"N");
            EXPECT_EQ(display.FindControl(display.SaveToFile)->isVisible(), live);
            PressKeys(display, {InstrumentKey::Escape});
        };
    };
    DialogScript script;
    script.In<CDLG_GPSDataDisp>(readDisplay(true));
    script.In<CDLG_FileTypeMenu>([](auto& menu) { PressKeys(menu, {InstrumentKey::F1}); });
    script.ChooseFile(path).In<CDLG_GPSDataDisp>(readDisplay(false));
    Touch(PulserButton::Gps);
    Touch(PulserButton::Save);
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(path); }));
    Close();
    EXPECT_EQ(Receiver.GetState(), CGPSReceiver::State::NoPort);

    CPulrecDlg file;
    Screen = &file;
    file.SetUp({.Path = path});
    file.OpenFile([](ResultCode result) { EXPECT_EQ(result, ResultCode::Ok); });
    file.show();
    Touch(PulserButton::Gps);
}

struct GpsOnTheLiveBScan : PluggedGps, LiveBScanTest {};
INSTANTIATE_TEST_SUITE_P(, GpsOnTheLiveBScan, testing::Values(LiveCase{2}));

TEST_P(GpsOnTheLiveBScan, GoesIntoTheFileWhileTheOperatorWantsIt) {
    Open();
    EXPECT_TRUE(Screen->windowTitle().endsWith(" - GPS no signal"));
    EXPECT_FALSE(IsEnabled(CBScanDialog::IdGps));
    BeginScan();
    Say(Sentence(Munich));
    ASSERT_TRUE(WaitUntil([&] { return Screen->windowTitle().endsWith(" - GPS active"); }));
    MoveTo(20);
    Press(Key::F8);
    EXPECT_TRUE(IsEnabled(CBScanDialog::IdGps));
    const auto scan = SaveAndRead();
    ASSERT_TRUE(scan->BaseSettings().Gps.has_value());
    EXPECT_NEAR(scan->BaseSettings().Gps->Latitude, 48.1173, 1e-9);
    {
        DialogScript script;
        script.In<CDLG_GPSDataDisp>([](CDLG_GPSDataDisp& display) {
            display.Control<QCheckBox>(display.SaveToFile).click();
            PressKeys(display, {InstrumentKey::Escape});
        });
        PressWithF10(Key::F2);
        ASSERT_TRUE(WaitUntil([] { return !SavesGpsPosition(); }));
    }
    EXPECT_FALSE(SaveAndRead()->BaseSettings().Gps.has_value());
}

/// The operator scans in Munich, and has walked on or lost the signal before he saves.
struct GpsAfterALiveBScan : GpsOnTheLiveBScan {};
INSTANTIATE_TEST_SUITE_P(, GpsAfterALiveBScan, testing::Values(LiveCase{1}, LiveCase{2}));

TEST_P(GpsAfterALiveBScan, IsThatOfTheScan) {
    Open();
    Stand(Munich);
    BeginScan();
    MoveTo(20);
    Press(Key::F8);
    Stand(AKilometreOn);
    EXPECT_NEAR(SaveAndRead()->BaseSettings().Gps->Latitude, 48.1173, 1e-9);
    Pull();
    ASSERT_TRUE(PluggedGps::Reaches(CGPSReceiver::State::NoPort));
    EXPECT_NEAR(SaveAndRead()->BaseSettings().Gps->Latitude, 48.1173, 1e-9);
    BeginScan();
    MoveTo(20);
    Press(Key::F8);
    EXPECT_FALSE(SaveAndRead()->BaseSettings().Gps.has_value()) << "of the scan before";
}

struct GpsAfterLiveStrips : PluggedGps, DeskTest<StripsDesk> {};
INSTANTIATE_TEST_SUITE_P(, GpsAfterLiveStrips, testing::Values(LiveCase{2}));

TEST_P(GpsAfterLiveStrips, IsThatOfTheScan) {
    StripsDesk::Open();
    Stand(Munich);
    BeginScan();
    Sweep(0, 20);
    Stand(AKilometreOn); // with a scan that nobody has ended
    Sweep(20, 20);
    Press(Key::F8);
    const auto saved = SaveAndRead();
    for (const Strip& strip : saved->Strips)
        EXPECT_NEAR(strip.Settings().Gps->Latitude, 48.1173, 1e-9);
}

TEST(GpsAfterACScanByHand, IsThatOfTheScan) {
    PluggedGps gps;
    HandDesk desk;
    desk.Begin();
    gps.Stand(Munich);
    desk.PutProbe(50, Edge + 50);
    gps.Stand(AKilometreOn); // the probe still lies there, in its case
    desk.Listen();
    EXPECT_NEAR(desk.SaveAndRead()->Channel().Gps->Latitude, 48.1173, 1e-9);
    desk.Click(CDLGT_CScan::IdClear);
    desk.Listen();
    EXPECT_NEAR(desk.SaveAndRead()->Channel().Gps->Latitude, 48.1273, 1e-9);
}

TEST_P(GpsOnTheLiveScreen, IsThatOfAFrozenAScan) {
    Open();
    Stand(Munich);
    const QString path = Folder.filePath("frozen.prms");
    const auto latitudeInFile = [&] {
        QFile::remove(path);
        DialogScript script;
        script.In<CDLG_FileTypeMenu>([](auto& menu) { PressKeys(menu, {InstrumentKey::F1}); });
        script.ChooseFile(path);
        Touch(PulserButton::Save);
        EXPECT_TRUE(WaitUntil([&] { return QFile::exists(path); }));
        CPulrec saved(ChannelKind::Offline);
        saved.Recorded = true;
        EXPECT_EQ(LoadChannelFile(saved, path), ResultCode::Ok);
        return saved.Gps ? saved.Gps->Latitude : 0;
    };
    CPulrec& channel = GetActivePulrec();
    channel.SetFreezeMode(FreezeMode::Frozen);
    Stand(AKilometreOn);
    EXPECT_NEAR(latitudeInFile(), 48.1173, 1e-9);
    Close();
    channel.SaveToRegistry();
    channel.SetFreezeMode(FreezeMode::Live);
    channel.LoadFromRegistry(channel.ContextName);
    Open();
    EXPECT_NEAR(latitudeInFile(), 48.1173, 1e-9) << "the next day";
    channel.SetFreezeMode(FreezeMode::Live);
    EXPECT_NEAR(latitudeInFile(), 48.1273, 1e-9);
    Stand(Munich);
    ASSERT_EQ(LoadChannelFile(channel, path), ResultCode::Ok);
    EXPECT_NEAR(latitudeInFile(), 48.1273, 1e-9) << "the A-scan is that of the file";
}
