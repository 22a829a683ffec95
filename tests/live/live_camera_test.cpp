#include "camera/camera_picture.h"
#include "camera/camera_window.h"
#include "devtools/samples/painted_camera.h"
#include "foundation/language.h"
#include "live/live_test_support.h"
#include "report/print_dialogs.h"
#include "setup/file_type_menu.h"
#include "support/full_disk.h"
#include "views/bscan/recorded_bscan.h"

namespace {

/// The camera sees where the test has put the probe.
class LiveCameraTest : public LiveBScanTest {
protected:
    void SetUp() override {
        LiveBScanTest::SetUp();
        Choices().WriteFloat("ScanLength", 60);
    }
    /// Until the camera has taken two frames there: the first may have begun before.
    void Film(int millimetres) {
        Seen = millimetres;
        MoveTo(millimetres);
        const int before = Frames;
        ASSERT_TRUE(WaitUntil([&] { return Frames > before + 1; }, Patience));
    }
    void SwitchOn() {
        PressWithF10(Key::F1);
        ASSERT_TRUE(WaitUntil([&] { return !Screen->Camera().GetFrameBitmaps().empty(); }));
    }
    static DialogScript& Answer(DialogScript& script, Text question, size_t button) {
        return script.In<CNoticeBox>([=](CNoticeBox& box) {
            EXPECT_EQ(box.Content().Text, LangText(question));
            PressButton(box, button);
        });
    }

    std::atomic<int> Seen = 0, Frames = 0;
    PaintedCamera Camera{[this] {
        ++Frames;
        return double(Seen);
    }};
};
INSTANTIATE_TEST_SUITE_P(, LiveCameraTest, testing::Values(LiveCase{2}));

struct FilmedScreen : CBScanPPDlg {
    explicit FilmedScreen(const QString& path) {
        SetUp({.Path = path});
        OpenFile([](ResultCode result) { EXPECT_EQ(result, ResultCode::Ok); });
        EXPECT_TRUE(WaitUntil([this] { return IsLoaded(); }, 30'000));
        show();
    }
    double PositionSeenAt(float position) {
        const_cast<CBScanCtrl&>(Scan()).SelectColumn(Scan().Data()->PositionToIndex(position));
        return PositionInPicture(Camera().GetFrameBitmaps().at(0));
    }
    /// The first picture of a camera's size in its report.
    QImage PrintedPicture(DialogScript& script, const QString& path) {
        script.In<CDLG_PrintTypeSel>([](auto& output) { PressKeys(output, {InstrumentKey::F2}); });
        script.ChooseFile(path).Cancel();
        OnCommand(CmdPrint);
        QFile report(path);
        const QByteArray text = report.open(QIODevice::ReadOnly) ? report.readAll() : QByteArray();
        const qsizetype picture = text.indexOf("\\picw320\\pich240");
        if (picture < 0)
            return {};
        const QByteArray rest = text.mid(text.indexOf('\n', picture));
        return QImage::fromData(QByteArray::fromHex(rest.left(rest.indexOf('}'))));
    }
    using CBScanPPDlg::OnCommand;
};

TEST_P(LiveCameraTest, RecordsThePictureOfEachPlace) {
    Open();
    SwitchOn();
    BeginScan();
    for (const int millimetres : {10, 20, 5, 8})
        Film(millimetres);
    PressWithF10(Key::F1);
    EXPECT_TRUE(Screen->Camera().Window()->IsShrunk());
    Press(Key::F8);

    DialogScript script;
    script.In<CNoticeBox>([](CNoticeBox& box) {
        EXPECT_EQ(box.Content().Text, LangText(Text::DiscardCameraRecordingQuestion));
        QTest::keyClick(&box, Qt::Key_Return);
    });
    PressWithF10(Key::F1);
    EXPECT_TRUE(Screen->Camera().HasRecording());
    FilmedScreen recorded(Save(Answer(script, Text::SaveCameraImagesQuestion, 0)));
    EXPECT_FALSE(recorded.Camera().IsOn());
    recorded.OnCommand(CmdCamera);
    for (const float position : {8.0F, 20.0F})
        EXPECT_EQ(recorded.PositionSeenAt(position), position);
    const QImage printed = recorded.PrintedPicture(script, Folder.filePath("report.doc"));
    ASSERT_FALSE(printed.isNull());
    EXPECT_EQ(PositionInPicture(printed), 20);
    EXPECT_EQ(recorded.PositionSeenAt(60), 8); // never reached: the last frame
    const_cast<CBScanCtrl&>(recorded.Scan()).ToggleFlip();
    EXPECT_EQ(recorded.PositionSeenAt(20), 20);

    EXPECT_FALSE(FilmedScreen(Save(Answer(script, Text::SaveCameraImagesQuestion, 1)))
                     .Camera()
                     .IsAvailable());
    PressWithF10(Key::F1); // a file has the recording
    EXPECT_FALSE(Screen->Camera().IsOn());

    Seen = 33; // switched on after the scan, it has one picture for the file
    SwitchOn();
    FilmedScreen still(Save(Answer(script, Text::SaveCameraImagesQuestion, 0)));
    EXPECT_EQ(still.PositionSeenAt(1), 33);
}

TEST_P(LiveCameraTest, ItsFailuresAreToldOnceAndEndNoScan) {
    Open();
    BoxReader boxes;
    SwitchOn();
    {
        const FullDisk full(CameraFrameBytes * 20);
        BeginScan();
        Film(10);
        Film(20);
    }
    ASSERT_EQ(boxes.Texts.size(), 1);
    EXPECT_TRUE(boxes.Texts[0].startsWith(LangText(Text::CameraRecordingFailed)));
    Camera.Plugged = false;
    ASSERT_TRUE(WaitUntil([&] { return boxes.Texts.size() == 2; }));
    EXPECT_EQ(boxes.Texts[1], LangText(Text::NoCamera) + " 1");
    MoveTo(30);
    EXPECT_TRUE(Screen->Camera().HasRecording());

    Press(Key::F8);
    QTest::qWait(
        int(LatePress / std::chrono::milliseconds(1))); // until another press is no longer for Stop
    Start();                                            // connects it anew
    ASSERT_TRUE(WaitUntil([&] { return boxes.Texts.size() == 3; }));
    EXPECT_FALSE(Screen->Camera().IsOn());
}

TEST_P(LiveCameraTest, NoNewsOfADeviceStandsBeforeStop) {
    for (const bool alarm : {false, true})
        for (const bool byMouse : {false, true}) {
            Camera.Plugged = true;
            Open();
            SwitchOn();
            BeginScan();
            if (alarm)
                Order("alarm 1");
            else
                Camera.Plugged = false;
            ASSERT_TRUE(WaitUntil([] { return OpenBox() != nullptr; }));
            EXPECT_EQ(QApplication::activeModalWidget(), nullptr);
            if (byMouse)
                QTest::mouseClick(Screen->FindControl(CBScanDialog::IdStartStop), Qt::LeftButton);
            else
                PressKeys(*OpenBox(), {Key::F8});
            EXPECT_TRUE(Reaches(State::Idle)) << alarm << byMouse;
            PressKeys(*OpenBox(), {Key::F8}); // is for no other scan
            PulserOperator::Settle();
            EXPECT_EQ(Screen->GetState(), State::Idle);
            Order("alarm 0");
            ASSERT_TRUE(Instrument.IsHeardOut()); // else the next screen hears of it, too
        }
}

TEST_P(LiveCameraTest, ARecordingThatCannotBeFilledUpIsToldWithTheSave) {
    Open();
    SwitchOn();
    BeginScan();
    Film(2);
    Press(Key::F8);
    const FullDisk full(CameraFrameBytes * 60);
    QString told;
    DialogScript script;
    Answer(script, Text::SaveScanQuestion, 0);
    Answer(script, Text::SaveCameraImagesQuestion, 0)
        .ChooseFile()
        .In<CNoticeBox>([&](CNoticeBox& box) {
            told = box.Content().Text;
            EXPECT_TRUE(Screen->isEnabled()) << "it is not left before that was read";
            PressButton(box, 0);
        });
    QTest::qWait(int(LatePress / std::chrono::milliseconds(1))); // until Esc is not for Stop
    Press(Key::Escape);
    EXPECT_TRUE(WaitUntil([&] { return told == LangText(Text::CameraRecordingFailed); }, Patience));
    EXPECT_TRUE(QFile::exists(Folder.filePath("BS000001.lbsi")));
}

TEST_P(LiveCameraTest, ItsPictureGoesIntoASettingsFileAndComesUpWithIt) {
    const auto shownBy = [](const QWidget& screen) {
        const auto* window = screen.findChild<CDLG_Camera*>();
        const bool shows = window && window->isVisible() && !window->Pictures().empty();
        return shows ? PositionInPicture(window->Pictures()[0]) : -1;
    };
    const QString path = Folder.filePath("with picture.prms");
    Seen = 42;
    CPulrecDlg live;
    live.show();
    Send(KeyTargetOf(&live), {MessageId::F10Key, int(Key::F1)});
    auto& save = live.Control<QAbstractButton>(int(PulserButton::Save));
    ASSERT_TRUE(WaitUntil([&] { return shownBy(live) == 42 && save.isEnabled(); }));
    DialogScript script;
    script.In<CDLG_FileTypeMenu>([](auto& menu) { PressKeys(menu, {Key::F1}); });
    Answer(script, Text::SaveCameraImagesQuestion, 0).ChooseFile(path);
    const auto saves = [&](const QString& file) {
        save.click();
        return WaitUntil([&] { return QFile::exists(file) && !QApplication::activeModalWidget(); });
    };
    ASSERT_TRUE(saves(path));
    PressKeys(live, {Key::F6}); // which may wait for an A-scan with the settings of now
    EXPECT_TRUE(WaitUntil([&] { return shownBy(live) == -1; }));

    // The settings go on to another file, and so may the picture.
    const QString copy = Folder.filePath("copy.prms");
    script.ChooseFile(path).In<CDLG_FileTypeMenu>([](auto& menu) { PressKeys(menu, {Key::F1}); });
    Answer(script, Text::KeepCameraPictureQuestion, 0).ChooseFile(copy);
    live.Control<QAbstractButton>(int(PulserButton::Open)).click();
    ASSERT_TRUE(saves(copy));
    for (const QString& saved : {path, copy}) {
        CPulrecDlg file;
        file.SetUp({.Path = saved});
        file.OpenFile([](ResultCode) {});
        file.show();
        EXPECT_TRUE(WaitUntil([&] { return shownBy(file) == 42; })) << saved.toStdString();
    }
}

} // namespace
