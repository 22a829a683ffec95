#include "camera/live_camera.h"

#include "camera/camera_picture.h"
#include "camera/camera_thread.h"
#include "camera/camera_window.h"
#include "foundation/language.h"
#include "foundation/result_info.h"
#include "ui/message_box.h"
#include "ui/modeless_notice.h"

static QPointer<LiveCamera>& CameraInUse() {
    static QPointer<LiveCamera> camera;
    return camera;
}

LiveCamera::LiveCamera(QWidget* owner) : CCameraManager(owner) {}

LiveCamera::~LiveCamera() = default;

bool LiveCamera::IsAvailable() const {
    return IsOn() || CameraControl().HasCamera();
}

void LiveCamera::ToggleCamera() {
    if (m_scanning) {
        if (IsOn())
            PlaceCameraWindow(!Window()->IsShrunk());
    } else if (!IsOn()) {
        if (IsAvailable())
            SwitchOn();
    } else if (!m_recording || m_isSaved || Agrees(Owner(), Text::DiscardCameraRecordingQuestion)) {
        CloseCamera();
    }
}

void LiveCamera::OnCloseRequested() {
    if (m_scanning)
        PlaceCameraWindow(true);
    else
        ToggleCamera();
}

void LiveCamera::SwitchOn() {
    if (LiveCamera* other = std::exchange(CameraInUse(), this); other && other != this)
        other->CloseCamera();
    m_thread = std::make_unique<CCameraThread>(CameraControl());
    // These come by the event loop, and not at all once the thread is gone.
    CCameraThread* thread = m_thread.get();
    connect(thread, &CCameraThread::FrameArrived, thread, [this] {
        m_frame = m_thread->TakeFrame();
        ShowPictures({CameraPicture(m_frame)});
    });
    connect(thread, &CCameraThread::CameraFailed, thread, [this] {
        QMetaObject::invokeMethod(this, &LiveCamera::OnCameraFailed, Qt::QueuedConnection);
    });
    connect(thread, &CCameraThread::RecordingFailed, this, &LiveCamera::OnRecordingFailed);
    m_thread->SetCapturing(true);
    ShowPictures({});
    SetOn(true);
}

void LiveCamera::CloseCamera() {
    m_thread.reset();
    m_recording.reset();
    m_frame.clear();
    CCameraManager::CloseCamera();
}

/// What it has recorded so far can still be saved.
void LiveCamera::OnCameraFailed() {
    if (m_recording && m_recording->Abandon())
        m_thread->SetRecording(nullptr);
    else
        CloseCamera();
    TellDeviceNews(Owner(), {.Text = LangText(Text::NoCamera) + QStringLiteral(" 1"),
                             .Icon = MessageIcon::Error});
}

CameraFrameSet LiveCamera::FetchFrames() const {
    CameraFrameSet frames;
    if (!m_frame.isEmpty())
        frames.Frames = {m_frame};
    return frames;
}

// --- A scan

void LiveCamera::BeginScan() {
    m_scanning = true;
    auto before = std::move(m_recording);
    DiscardRecording();
    m_before = std::move(before);
}

/// The picture moves again.
void LiveCamera::DiscardRecording() {
    m_recording.reset();
    m_before.reset();
    if (m_thread)
        m_thread->SetCapturing(true);
}

void LiveCamera::BeginRecording(int placeCount, int place) {
    m_before.reset();
    if (!m_thread)
        return;
    m_recording = std::make_shared<CameraRecording>(placeCount);
    m_failureTold = m_isSaved = false;
    m_thread->SetPlace(place);
    m_thread->SetRecording(m_recording);
}

void LiveCamera::SetPlace(int place) {
    if (m_thread)
        m_thread->SetPlace(place);
}

void LiveCamera::EndScan() {
    m_scanning = false;
    if (m_before)
        m_recording = std::move(m_before);
    if (!m_thread || !m_recording)
        return;
    m_thread->SetRecording(nullptr);
    m_thread->SetCapturing(false);
}

QString LiveCamera::TakeFailure() {
    const int error = m_recording ? m_recording->Error() : 0;
    return error != 0 && !std::exchange(m_failureTold, true) ? FormatSystemError(error) : QString();
}

void LiveCamera::OnRecordingFailed() {
    if (const QString reason = TakeFailure(); !reason.isEmpty())
        TellDeviceNews(Owner(), {.Text = LangText(Text::CameraRecordingFailed),
                                 .Reason = reason,
                                 .Icon = MessageIcon::Error});
}

void LiveCamera::TellRecordingFailure() {
    if (const QString reason = TakeFailure(); !reason.isEmpty())
        TellFailure(Owner(), LangText(Text::CameraRecordingFailed), {}, reason);
}

LiveCamera::ForFile LiveCamera::ConfirmCameraStop() {
    if (!m_recording)
        return {.Still = AskForCameraFrames(Owner(), FetchFrames())};
    const std::shared_ptr<CameraRecording> recording = m_recording;
    const Text question =
        m_scanning ? Text::StopCameraAndSaveQuestion : Text::SaveCameraImagesQuestion;
    if (ModalMessageBox(Owner(), LangText(question), MessageIcon::Question,
                        MessageButtons::YesNo) != IDYES)
        return {};
    return {.Recording = recording->Images(),
            .FinishRecording = [recording] { recording->Finish(); }};
}
