#include "views/cscan/volume/viewer_3d.h"

#include "ui/display_loss.h"
#include "ui/theme.h"
#include "views/cscan/volume/volume_labels.h"
#include "views/cscan/volume/volume_mesh.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QPainter>

bool CCTL_3DViewer::IsAvailable() {
    const OpenGlStart start;
    QOffscreenSurface surface;
    QOpenGLContext context;
    // Off the screen Qt may give a context, but crashes on a widget that has one.
    if (QGuiApplication::platformName() == u"offscreen" || !context.create())
        return false;
    surface.create();
    return context.makeCurrent(&surface) && context.format().majorVersion() >= 2;
}

CCTL_3DViewer::CCTL_3DViewer(VolumeScene scene, QWidget* parent)
    : QOpenGLWidget(parent), m_scene(std::move(scene)), m_camera{.Flipped = m_scene.Flipped} {
    QSurfaceFormat wanted = format();
    wanted.setDepthBufferSize(24);
    setFormat(wanted);
    setCursor(Qt::OpenHandCursor);
}

CCTL_3DViewer::~CCTL_3DViewer() {
    ReleaseMesh();
    if (context())
        context()->disconnect(this);
}

void CCTL_3DViewer::ReleaseMesh() {
    if (!m_mesh)
        return;
    makeCurrent();
    m_mesh.reset();
    doneCurrent();
}

void CCTL_3DViewer::SetCamera(const VolumeCamera& camera) {
    m_camera = camera;
    m_camera.Flipped = m_scene.Flipped;
    update();
    emit CameraMoved();
}

void CCTL_3DViewer::SetDistanceMapping(bool on) {
    if (std::exchange(m_scene.DistanceMapping, on) != on)
        ReleaseMesh();
    update();
}

void CCTL_3DViewer::ShowGrid(bool on) {
    m_grid = on;
    update();
}

void CCTL_3DViewer::ShowLabels(bool on) {
    m_labels = on;
    update();
}

// --- The picture

void CCTL_3DViewer::initializeGL() {
    connect(context(), &QOpenGLContext::aboutToBeDestroyed, this, &CCTL_3DViewer::ReleaseMesh);
}

/// Qt would draw the volume at once, and again for the screen.
void CCTL_3DViewer::resizeEvent(QResizeEvent* event) {
    setUpdatesEnabled(false);
    QOpenGLWidget::resizeEvent(event);
    setUpdatesEnabled(true);
}

void CCTL_3DViewer::paintGL() {
    // Of more faces only the box follows a drag: a software renderer would lag behind the hand.
    constexpr size_t FacesThatFollow = 200'000;
    if (!m_mesh)
        m_mesh =
            std::make_unique<VolumeMesh>(m_scene.Faces, m_scene.Colors, m_scene.DistanceMapping);
    m_mesh->Draw(m_camera.Matrix(BoxOf(m_scene.Faces), size()),
                 {.Faces = !m_drag || m_scene.Faces.Count() <= FacesThatFollow,
                  .Grid = m_grid,
                  .Mirrored = m_scene.Flipped});
    if (!m_labels)
        return;
    QPainter painter(this);
    painter.setFont(UiFont(10));
    painter.setPen(Qt::black);
    for (const auto& [text, place] :
         DimensionLabels(m_scene.Faces, m_scene.Inches, m_camera, size(), painter.fontMetrics())) {
        painter.fillRect(place, QColor(255, 255, 255, 200));
        painter.drawText(place, Qt::AlignCenter, text);
    }
}

QImage CCTL_3DViewer::CreateSnapshot() {
    QImage picture = grabFramebuffer().convertToFormat(QImage::Format_RGB32);
    if (picture.isNull())
        return picture;
    picture.setDevicePixelRatio(1);
    QPainter painter(&picture);
    painter.setPen(Qt::green);
    painter.drawRect(picture.rect().adjusted(0, 0, -1, -1));
    painter.end();
    return picture;
}

// --- The mouse

void CCTL_3DViewer::FollowButtons(const QMouseEvent& event) {
    m_drag.reset();
    if (event.buttons() & (Qt::LeftButton | Qt::RightButton))
        m_drag = {!(event.buttons() & Qt::LeftButton), event.position().toPoint(), m_camera};
    setCursor(m_drag ? Qt::ClosedHandCursor : Qt::OpenHandCursor);
}

void CCTL_3DViewer::mousePressEvent(QMouseEvent* event) {
    FollowButtons(*event);
}

void CCTL_3DViewer::mouseReleaseEvent(QMouseEvent* event) {
    FollowButtons(*event);
    update();
}

void CCTL_3DViewer::mouseMoveEvent(QMouseEvent* event) {
    if (!m_drag)
        return;
    const QPoint way = event->position().toPoint() - m_drag->From;
    const float pace = std::max(m_camera.Zoom, 0.1F);
    SetCamera(m_drag->Turns ? m_drag->Camera.Turned(way.x() / 2, way.y() / 2)
                            : m_drag->Camera.Panned(3 * pace * float(way.x()) / float(width()),
                                                    -2 * pace * float(way.y()) / float(height())));
}

void CCTL_3DViewer::wheelEvent(QWheelEvent* event) {
    // A touch pad tells parts of a notch.
    const float notches = float(event->angleDelta().y()) / int(QWheelEvent::DefaultDeltasPerStep);
    if (!m_drag)
        SetCamera(m_camera.Zoomed(-ZoomStep * notches));
}
