#include "ui/pictures.h"

#include "ui/theme.h"

#include <QCache>
#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QSvgRenderer>

#include <cmath>

/// The line colour that the drawings are made with; every theme puts its own in its place.
static const QByteArray DrawnInk = "#000080";

static void InitIcons() {
    Q_INIT_RESOURCE(icons);
}

static QByteArray ReadResource(const QString& name) {
    [[maybe_unused]] static const bool ready = (InitIcons(), true);
    QFile file(QStringLiteral(":/icons/") + name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

static QString DrawingName(PictureId id) {
    return QLatin1String(DrawingNames[size_t(id)]);
}

static QByteArray Drawing(const QString& name, const QColor& ink) {
    return ReadResource(name + QStringLiteral(".svg"))
        .replace(DrawnInk,
                 (ink.isValid() ? ink : ThemeColor(ThemeSmallButtonText)).name().toUtf8());
}

static QPixmap Render(const QString& name, const QColor& ink, const QSize& size, double scale) {
    constexpr int CacheBytes = 4 << 20;
    static QCache<QString, QImage> drawn(CacheBytes); // images may outlive the application
    const QString key = QStringLiteral("%1 %2 %3x%4 %5 %6")
                            .arg(name, ink.name())
                            .arg(size.width())
                            .arg(size.height())
                            .arg(scale)
                            .arg(ThemeColor(ThemeSmallButtonText).name());
    if (const QImage* picture = drawn[key])
        return QPixmap::fromImage(*picture);
    QSvgRenderer drawing(Drawing(name, ink));
    QImage picture((QSizeF(size) * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
    picture.setDevicePixelRatio(scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    drawing.setAspectRatioMode(Qt::KeepAspectRatio);
    drawing.render(&painter, QRectF(QPointF(), QSizeF(size)));
    painter.end();
    drawn.insert(key, new QImage(picture), int(picture.sizeInBytes()));
    return QPixmap::fromImage(picture);
}

namespace {
/// Draws an icon from its SVG at whatever size is asked for.
class DrawingEngine : public QIconEngine {
public:
    DrawingEngine(const QString& name, const QColor& ink) : m_name(name), m_ink(ink) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
        // What grows is drawn with a painter that is scaled.
        const QTransform& grown = painter->worldTransform();
        const double scale =
            painter->device()->devicePixelRatio() * std::hypot(grown.m11(), grown.m12());
        painter->setOpacity(mode == QIcon::Disabled ? 0.45 : 1);
        painter->drawPixmap(rect.topLeft(), Render(m_name, Ink(mode), rect.size(), scale));
        painter->setOpacity(1);
    }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        return scaledPixmap(size, mode, state, 1);
    }
    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State, qreal scale) override {
        return Render(m_name, Ink(mode), (QSizeF(size) / scale).toSize(), scale);
    }
    QIconEngine* clone() const override { return new DrawingEngine(*this); }

private:
    QColor Ink(QIcon::Mode mode) const {
        return mode == QIcon::Disabled ? ThemeColor(ThemeSmallButtonTextDisabled) : m_ink;
    }
    QString m_name;
    QColor m_ink;
};
} // namespace

QIcon PictureIcon(PictureId id, const QColor& ink) {
    return id == PictureId::None ? QIcon() : QIcon(new DrawingEngine(DrawingName(id), ink));
}

QPixmap PicturePixmap(PictureId id, const QSize& size) {
    const QString name = DrawingName(id);
    const QSize own = QSvgRenderer(Drawing(name, {})).defaultSize();
    constexpr int Spare = 2; // pixels for each that is seen, as it may grow
    return Render(name, {}, size.isEmpty() ? own : size, Spare * qApp->devicePixelRatio());
}

QCursor PictureCursor(PictureId id) {
    return QCursor(Render(DrawingName(id), {}, {32, 32}, 1), 16, 16);
}
