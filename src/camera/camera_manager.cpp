#include "camera/camera_manager.h"

#include "camera/camera_window.h"
#include "foundation/language.h"
#include "ui/message_box.h"

#include <QEvent>

CCameraManager::CCameraManager(QWidget* owner) : m_owner(owner) {
    owner->installEventFilter(this);
}

CCameraManager::~CCameraManager() {
    DestroyWindow();
}

void CCameraManager::DestroyWindow() {
    delete m_window;
}

void CCameraManager::CloseCamera() {
    DestroyWindow();
    SetOn(false);
}

const CDLG_Camera* CCameraManager::Window() const {
    return m_window;
}

void CCameraManager::SetOn(bool on) {
    if (std::exchange(m_on, on) == on)
        return;
    ShowCameraWindow();
    emit Switched();
}

void CCameraManager::ShowPictures(std::vector<QImage> pictures) {
    if (!m_window) {
        m_window = new CDLG_Camera(m_owner);
        // Queued: the answer may be the window's end.
        connect(
            m_window, &CDLG_Camera::CloseRequested, this,
            [this] {
                if (m_on)
                    OnCloseRequested();
            },
            Qt::QueuedConnection);
    }
    m_window->SetPictures(std::move(pictures));
}

void CCameraManager::ShowCameraWindow() {
    if (m_window)
        m_window->setVisible(m_on && m_owner->isVisible() &&
                             !m_owner->testAttribute(Qt::WA_DontShowOnScreen));
}

bool CCameraManager::eventFilter(QObject*, QEvent* event) {
    // A window finds its place over one that is on the screen already.
    if (event->type() == QEvent::Show || event->type() == QEvent::Hide)
        QMetaObject::invokeMethod(this, &CCameraManager::ShowCameraWindow, Qt::QueuedConnection);
    return false;
}

std::vector<QImage> CCameraManager::GetFrameBitmaps() const {
    return m_on && m_window ? m_window->Pictures() : std::vector<QImage>();
}

void CCameraManager::PlaceCameraWindow(bool minimise) {
    if (m_window)
        m_window->PlaceWindow(minimise);
}

CCameraManager::Aside::Aside(CCameraManager& camera) {
    if (!camera.IsOn() || !camera.m_window || camera.m_window->IsShrunk())
        return;
    m_camera = &camera;
    camera.PlaceCameraWindow(true);
}

CCameraManager::Aside::~Aside() {
    if (m_camera)
        m_camera->PlaceCameraWindow(false);
}

CameraFrameSet AskForCameraFrames(QWidget* screen, const CameraFrameSet& frames) {
    if (frames.Frames.empty())
        return {};
    const int answer = ModalMessageBox(screen, LangText(Text::SaveCameraImagesQuestion),
                                       MessageIcon::Question, MessageButtons::YesNo);
    return answer == IDYES ? frames : CameraFrameSet();
}
