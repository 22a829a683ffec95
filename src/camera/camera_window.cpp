#include "camera/camera_window.h"

#include "camera/camera_control.h"
#include "foundation/language.h"
#include "foundation/round.h"
#include "foundation/text.h"
#include "ui/dialog_frame.h"
#include "ui/theme.h"
#include "ui/zoom.h"

#include <QAbstractButton>
#include <QPainter>
#include <QScreen>

namespace {

constexpr int PaneGap = 6;
constexpr QSize BarSize = {125, DialogFrame::Top + DialogFrame::Border};

/// In the caption, beside the frame's own button.
class ShrinkButton : public QAbstractButton {
public:
    explicit ShrinkButton(CDLG_Camera* window) : QAbstractButton(window), m_window(*window) {
        setObjectName("shrink");
        setAccessibleName(LangText(Text::StepDown));
        setFocusPolicy(Qt::NoFocus);
        connect(this, &QAbstractButton::clicked, window,
                [window] { window->PlaceWindow(!window->IsShrunk()); });
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        const bool active = m_window.isActiveWindow();
        painter.setPen(QPen(ThemeColor(active ? ThemeCaptionText : ThemeCaptionTextInactive), 1.6));
        painter.translate(QRectF(rect()).center());
        const double zoom = double(height()) / (DialogFrame::Top - DialogFrame::Border);
        painter.scale(zoom, zoom);
        if (m_window.IsShrunk())
            painter.drawRect(QRectF(-4, -4, 8, 8));
        else
            painter.drawLine(QPointF(-4, 3.5), QPointF(4, 3.5));
    }

private:
    const CDLG_Camera& m_window;
};

} // namespace

CDLG_Camera::CDLG_Camera(QWidget* owner)
    : CDialogNC({.CaptionId = Text::Pxvu}, owner), m_shrink(new ShrinkButton(this)) {
    setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus);
    setAttribute(Qt::WA_ShowWithoutActivating);
    SetGrowth(Growth::Own); // the picture fills it
    setMinimumSize(BarSize);
}

QSize CDLG_Camera::DesignSize() const {
    const int panes = std::max(int(m_pictures.size()), 1);
    const QSize client(CameraFrameSize.width(),
                       panes * (CameraFrameSize.height() + PaneGap) - PaneGap);
    return (client * ZoomOf(*parentWidget())).grownBy(GrownFrame());
}

void CDLG_Camera::OnInitDialog() {
    constexpr int Margin = 10;
    const QRect desktop = parentWidget()->screen()->availableGeometry();
    const QSize size = DesignSize();
    MoveWindow({desktop.topRight() + QPoint(1 - Margin - size.width(), Margin), size});
}

void CDLG_Camera::SetPictures(std::vector<QImage> pictures) {
    m_pictures = std::move(pictures);
    m_pictures.resize(std::min(m_pictures.size(), MostPictures));
    Client()->update();
}

void CDLG_Camera::PlaceWindow(bool minimise) {
    if (minimise == IsShrunk() || !IsInitialised())
        return;
    if (minimise) {
        constexpr int Margin = 10;
        m_fullPlace = geometry();
        const QPoint corner = parentWidget()->window()->geometry().bottomLeft();
        const QSize bar = BarSize * ZoomOf(*parentWidget());
        MoveWindow({corner + QPoint(Margin, -Margin - bar.height()), bar});
    } else {
        MoveWindow(std::exchange(m_fullPlace, {}));
        raise();
    }
    m_shrink->update();
}

void CDLG_Camera::OnSize(const QSize&) {
    const QMargins frame = GrownFrame();
    const int buttonWidth = RoundToInt(24 * ZoomOf(*parentWidget()));
    m_shrink->setGeometry(width() - frame.right() - 2 * buttonWidth, frame.bottom(), buttonWidth,
                          frame.top() - frame.bottom());
    m_shrink->raise();
}

void CDLG_Camera::OnPaint(QPainter& painter) {
    const int panes = std::max(int(m_pictures.size()), 1);
    const int height = (Client()->height() + PaneGap) / panes - PaneGap;
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    for (int i = 0; i < panes; ++i) {
        const QRect pane(0, i * (height + PaneGap), Client()->width(), height);
        painter.fillRect(pane, Qt::black);
        if (m_pictures.empty())
            return;
        const QImage& picture = m_pictures[size_t(i)];
        QRect place({}, picture.size().scaled(pane.size(), Qt::KeepAspectRatio));
        place.moveCenter(pane.center());
        painter.drawImage(place, picture);
    }
}
