#pragma once

#include "model/camera_frames.h"

#include <QImage>
#include <QObject>
#include <QPointer>

class CDLG_Camera;

/// The camera as a screen knows it, and the only way to its window. LiveCamera takes pictures,
/// StoredCamera shows those of a file. The window is to be seen while the camera is on and its
/// screen is shown.
class CCameraManager : public QObject {
    Q_OBJECT
public:
    ~CCameraManager() override;

    /// There is something that could be switched on.
    virtual bool IsAvailable() const = 0;
    bool IsOn() const { return m_on; }
    /// The operator's command: F10+F1, a menu, the window's own button. May ask a question.
    virtual void ToggleCamera() = 0;
    /// Off, without a question.
    virtual void CloseCamera();

    /// What the window shows, for a report; nothing while the camera is off.
    std::vector<QImage> GetFrameBitmaps() const;
    /// What the window shows, as raw frames for a file.
    virtual CameraFrameSet FetchFrames() const = 0;

    /// Shrinks the window to its bar, or brings it back.
    void PlaceCameraWindow(bool minimise);
    /// Null while there is none.
    const CDLG_Camera* Window() const;

    /// Keeps the window out of the way of a dialog for as long as it lives.
    class Aside {
    public:
        explicit Aside(CCameraManager& camera);
        ~Aside();
        Aside(const Aside&) = delete;
        Aside& operator=(const Aside&) = delete;

    private:
        QPointer<CCameraManager> m_camera;
    };

signals:
    /// It went on or off.
    void Switched();

protected:
    explicit CCameraManager(QWidget* owner);

    QWidget* Owner() const { return m_owner; }
    void SetOn(bool on);
    void ShowPictures(std::vector<QImage> pictures);
    /// The operator has pressed the window's Close.
    virtual void OnCloseRequested() { ToggleCamera(); }
    /// The next window is a new one, in its first place.
    void DestroyWindow();

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void ShowCameraWindow();

    QWidget* m_owner;
    QPointer<CDLG_Camera> m_window;
    bool m_on = false;
};

/// Asks whether these still frames shall go into the file that is being saved, and gives them or
/// none. Where there are none, nothing is asked.
CameraFrameSet AskForCameraFrames(QWidget* screen, const CameraFrameSet& frames);
