#pragma once

#include "tools/scan_palette.h"
#include "views/cscan/volume/volume_camera.h"
#include "views/cscan/volume/volume_faces.h"

#include <QOpenGLWidget>

class VolumeMesh;

/// What a 3D view shows.
struct VolumeScene {
    VolumeFaces Faces;
    ColorTable Colors;
    bool DistanceMapping = false; ///< colours stand for depths
    bool Inches = false;
    bool Flipped = false;
};

/// The echoes of a C-scan as a solid. The left button moves it, the right one turns it, the wheel
/// brings it nearer.
class CCTL_3DViewer : public QOpenGLWidget {
    Q_OBJECT
public:
    static constexpr float ZoomStep = 0.025F;
    /// Whether this computer has the OpenGL for it.
    static bool IsAvailable();

    explicit CCTL_3DViewer(VolumeScene scene, QWidget* parent = nullptr);
    ~CCTL_3DViewer() override;

    const VolumeScene& Scene() const { return m_scene; }
    const VolumeCamera& Camera() const { return m_camera; }
    void SetCamera(const VolumeCamera& camera);
    void SetDistanceMapping(bool on);
    void ShowGrid(bool on);
    void ShowLabels(bool on);

    /// With a green line around it. Null without OpenGL.
    QImage CreateSnapshot();

signals:
    void CameraMoved();

protected:
    void initializeGL() override;
    void resizeEvent(QResizeEvent* event) override;
    void paintGL() override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void ReleaseMesh();
    void FollowButtons(const QMouseEvent& event);

    VolumeScene m_scene;
    VolumeCamera m_camera;
    bool m_grid = false, m_labels = true;
    std::unique_ptr<VolumeMesh> m_mesh; ///< made when it is first drawn in a context
    struct Drag {
        bool Turns;
        QPoint From;
        VolumeCamera Camera;
    };
    std::optional<Drag> m_drag;
};
