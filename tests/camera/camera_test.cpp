#include "camera/camera_picture.h"
#include "camera/camera_recording.h"
#include "camera/camera_thread.h"
#include "camera/camera_window.h"
#include "camera/stored_camera.h"
#include "support/full_disk.h"
#include "support/wait_until.h"

#include <gtest/gtest.h>

namespace {

QByteArray FrameNamed(char name) {
    return QByteArray(CameraFrameBytes, name);
}

std::string FramesIn(const CameraRecording& recording) {
    std::string names;
    QFile file(recording.Images().Paths.value(0));
    for (bool open = file.exists() && file.open(QIODevice::ReadOnly); open && !file.atEnd();) {
        const QByteArray frame = file.read(CameraFrameBytes);
        names += frame == FrameNamed(frame[0]) ? frame[0] : '?';
    }
    return names;
}

TEST(CameraRecording, HasEachFrameAtItsPlace) {
    // The frames are a, b, c ... in the order in which they are taken.
    const struct {
        std::vector<int> Places;
        const char* Frames;
    } cases[] = {
        {{0, 1, 2}, "abcccccc"},
        {{2, 5, 6}, "aaabbbcc"},
        {{0, 0, 0, 0, 5, 7}, "abbcdeff"},        // what it saw while it stood fills the gap
        {{0, 0, 0, 1, 5, 6}, "adeeeeff"},        // but not a later one
        {{0, 4, 1, 2, 3, 0}, "abdebfff"},        // the way back shifts and overwrites nothing
        {{-30, -2, 1, 500, 600, 6}, "ccdddddd"}, // outside the scan
    };
    for (const auto& [places, frames] : cases) {
        CameraRecording recording(8);
        for (char name = 'a'; const int place : places)
            recording.Add(FrameNamed(name++), place);
        recording.Finish();
        recording.Add(FrameNamed('z'), 7);
        EXPECT_EQ(FramesIn(recording), frames);
    }
}

TEST(CameraRecording, KeepsOnlyTheLastFramesOfAProbeThatStands) {
    CameraRecording recording(3);
    for (char name = 'a'; name < 'z'; ++name)
        recording.Add(FrameNamed(name), 0);
    recording.Add(FrameNamed('z'), 2);
    EXPECT_EQ(FramesIn(recording),
              std::string({'a', char('z' - CameraRecording::MostPending), 'z'}));
}

TEST(CameraRecording, KeepsItsWholeFramesOnAFullDiskAndGoesWithItsLastUser) {
    CameraImages images;
    {
        CameraRecording recording(8);
        const FullDisk full(CameraFrameBytes * 5 / 2);
        recording.Add(FrameNamed('a'), 4);
        EXPECT_NE(recording.Error(), 0);
        EXPECT_EQ(FramesIn(recording), "aa");
        images = recording.Images();
    }
    const QString path = images.Paths.value(0);
    EXPECT_TRUE(QFile::exists(path));
    images = {};
    EXPECT_FALSE(QFile::exists(path));
}

TEST(CameraRecording, TellsOnlyTheLossOfWhatItSaw) {
    for (const auto& [last, error] : {std::pair(2, 0), {6, EFBIG}}) {
        CameraRecording recording(8, 4);
        recording.Add(FrameNamed('a'), 1);
        recording.Add(FrameNamed('b'), last);
        recording.Finish();
        EXPECT_EQ(FramesIn(recording), "aabb");
        EXPECT_EQ(recording.Error(), error);
    }
}

/// Many do, and never say that they have ended.
struct StandingCamera : CCameraControl {
    struct Source : IFrameSource {
        bool GrabFrame(QByteArray& frame) override {
            if (std::exchange(Sent, true))
                return true;
            frame = FrameNamed('a');
            return true;
        }
        bool Sent = false;
    };
    std::unique_ptr<IFrameSource> ConnectCamera() const override {
        return std::make_unique<Source>();
    }
};

TEST(CameraThread, RecordsNoOldPictureAtANewPlaceAndGivesUpACameraThatStands) {
    const StandingCamera control;
    const auto recording = std::make_shared<CameraRecording>(8);
    std::atomic<bool> failed = false;
    CCameraThread thread(control, std::chrono::milliseconds(500));
    QObject::connect(&thread, &CCameraThread::CameraFailed, [&] { failed = true; });
    QObject::connect(&thread, &CCameraThread::FrameArrived, [&] { thread.SetPlace(5); });
    thread.SetPlace(0);
    thread.SetRecording(recording);
    thread.SetCapturing(true);
    ASSERT_TRUE(WaitUntil([&] { return failed.load(); }));
    EXPECT_EQ(FramesIn(*recording), "a");
}

TEST(CameraPicture, HasTheColoursOfItsFrame) {
    const QImage picture = CameraPicture(QByteArray::fromHex("515a51f0"
                                                             "1080eb80"),
                                         {2, 2});
    EXPECT_EQ(picture.pixel(1, 0), qRgb(255, 0, 0));
    EXPECT_EQ(picture.pixel(0, 1), qRgb(0, 0, 0));
    EXPECT_EQ(picture.pixel(1, 1), qRgb(255, 255, 255));
}

TEST(StoredCamera, ShowsTwoStillFramesForAsLongAsItsScreenIsShown) {
    QWidget screen;
    StoredCamera camera(&screen);
    CameraFrameSet frames;
    frames.Frames = {FrameNamed(60), FrameNamed(120), FrameNamed(90)};
    camera.Open("a.prms", frames);
    const CDLG_Camera& window = *camera.Window();
    EXPECT_FALSE(window.isVisible());
    screen.show();
    ASSERT_TRUE(WaitUntil([&] { return window.isVisible(); }));
    ASSERT_EQ(camera.GetFrameBitmaps().size(), 2u);
    const QImage seen = window.Client()->grab().toImage();
    EXPECT_EQ(seen.pixel(5, 5), CameraPicture(frames.Frames[0]).pixel(5, 5));
    EXPECT_EQ(seen.pixel(5, 260), CameraPicture(frames.Frames[1]).pixel(5, 5));

    const QRect place = window.geometry();
    {
        const CCameraManager::Aside aside(camera);
        EXPECT_LT(window.height(), 40);
    }
    EXPECT_EQ(window.geometry(), place);

    const_cast<CDLG_Camera&>(window).close();
    ASSERT_TRUE(WaitUntil([&] { return !camera.IsOn(); }));
    EXPECT_FALSE(window.isVisible());
    EXPECT_TRUE(camera.GetFrameBitmaps().empty());
    camera.ToggleCamera();
    EXPECT_TRUE(window.isVisible());
}

TEST(StoredCamera, ShowsTheNearestFrameOfARecordingButNoneThatIsMissing) {
    CameraRecording recording(2);
    recording.Add(FrameNamed(60), 0);
    recording.Add(FrameNamed(120), 1);
    QWidget screen;
    StoredCamera camera(&screen);
    const auto shown = [&](int frameCount, int frame) {
        camera.Open({}, {}, recording.Images(), frameCount);
        EXPECT_FALSE(camera.IsOn());
        camera.ToggleCamera();
        camera.ShowRecordedFrame(frame);
        return camera.GetFrameBitmaps().at(0);
    };
    EXPECT_EQ(shown(2, -3), CameraPicture(FrameNamed(60)));
    EXPECT_EQ(shown(2, 12), CameraPicture(FrameNamed(120)));
    EXPECT_EQ(shown(5, 3), CameraPicture({}));
}

} // namespace
