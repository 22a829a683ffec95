#include "devtools/gallery/drawn_texts.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QAbstractSlider>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPaintEngine>
#include <QPainter>

namespace {

/// A sheet on which only texts leave a trace.
class TextSheet : public QPaintDevice, private QPaintEngine {
public:
    TextSheet(const QWidget& widget, const QRect& shown, std::vector<DrawnText>& texts)
        : QPaintEngine(AllFeatures), m_widget(widget), m_shown(shown), m_texts(texts) {}

    QPaintEngine* paintEngine() const override { return const_cast<TextSheet*>(this); }

private:
    int metric(PaintDeviceMetric metric) const override {
        switch (metric) {
        case PdmWidth:
            return m_widget.width();
        case PdmHeight:
            return m_widget.height();
        case PdmDepth:
            return 32;
        case PdmDevicePixelRatio:
            return 1;
        case PdmDevicePixelRatioScaled:
            return int(devicePixelRatioFScale());
        default:
            return m_widget.logicalDpiY();
        }
    }

    Type type() const override { return User; }
    bool begin(QPaintDevice*) override { return true; }
    bool end() override { return true; }
    void updateState(const QPaintEngineState&) override {}
    void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}
    void drawTiledPixmap(const QRectF&, const QPixmap&, const QPointF&) override {}
    void drawImage(const QRectF&, const QImage&, const QRectF&, Qt::ImageConversionFlags) override {
    }
    void drawPath(const QPainterPath&) override {}
    void drawPolygon(const QPointF*, int, PolygonDrawMode) override {}
    void drawPolygon(const QPoint*, int, PolygonDrawMode) override {}

    void drawTextItem(const QPointF& origin, const QTextItem& item) override {
        if (item.text().trimmed().isEmpty())
            return;
        const QPoint corner = m_widget.mapTo(m_widget.window(), QPoint());
        const auto inWindow = [&](const QRectF& place) {
            return painter()->combinedTransform().mapRect(place).translated(corner);
        };
        const QRectF ink =
            inWindow(QFontMetricsF(item.font()).tightBoundingRect(item.text()).translated(origin));
        QRectF shown = ink & m_shown;
        if (painter()->hasClipping())
            shown &= inWindow(painter()->clipBoundingRect());
        m_texts.push_back({item.text(), ink, shown, &m_widget});
    }

    const QWidget& m_widget;
    const QRectF m_shown;
    std::vector<DrawnText>& m_texts;
};

struct SeenWidget {
    QWidget* Widget;
    QRect Place; ///< in the window
    QRect Shown; ///< what its parents leave of it
};

void CollectWidgets(QWidget& widget, const QRect& around, std::vector<SeenWidget>& seen) {
    const QRect place(widget.mapTo(widget.window(), QPoint()), widget.size());
    seen.push_back({&widget, place, place & around});
    if (qobject_cast<QAbstractScrollArea*>(&widget))
        return;
    for (QWidget* child : widget.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (child->isVisible() && !child->isWindow() && !child->inherits("QOpenGLWidget"))
            CollectWidgets(*child, place & around, seen);
}

std::vector<SeenWidget> SeenWidgetsOf(QWidget& window) {
    std::vector<SeenWidget> seen;
    CollectWidgets(window, window.rect(), seen);
    return seen;
}

/// Letters may lose a hair, and neighbours share a line.
constexpr int Slack = 2;

bool Collide(const QRectF& one, const QRectF& other) {
    const QRectF common = one & other;
    return common.width() > Slack && common.height() > Slack;
}

bool IsCut(const QRectF& whole, const QRectF& shown) {
    return whole.width() - shown.width() > Slack || whole.height() - shown.height() > Slack;
}

bool IsOperated(const QWidget* widget) {
    return qobject_cast<const QAbstractButton*>(widget) || qobject_cast<const QComboBox*>(widget) ||
           qobject_cast<const QLineEdit*>(widget) || qobject_cast<const QAbstractSlider*>(widget) ||
           qobject_cast<const QAbstractScrollArea*>(widget) || widget->inherits("CParamControl");
}

QString NameOf(const QWidget* widget) {
    return QStringLiteral("%1 \"%2\" at %3,%4")
        .arg(QLatin1String(widget->metaObject()->className()), widget->property("text").toString())
        .arg(widget->x())
        .arg(widget->y());
}

void CheckTexts(const std::vector<DrawnText>& texts, const std::vector<SeenWidget>& widgets,
                QStringList& faults) {
    for (auto text = texts.begin(); text != texts.end(); ++text) {
        const QString quoted = u'"' + text->Text + u'"';
        const bool shortened = text->Text.contains(u'…') && !text->Text.contains(u'/'); // no path
        if (shortened || IsCut(text->Ink, text->Shown))
            faults << quoted + QStringLiteral(" is cut off");
        for (auto other = texts.begin(); other != text; ++other)
            if (other->Text != text->Text && Collide(other->Shown, text->Shown)) // no shadow
                faults << QStringLiteral("%1 runs into \"%2\"").arg(quoted, other->Text);
        for (const SeenWidget& seen : widgets)
            if (IsOperated(seen.Widget) && !seen.Widget->isAncestorOf(text->Widget) &&
                Collide(seen.Shown, text->Shown))
                faults << quoted + QStringLiteral(" runs into ") + NameOf(seen.Widget);
    }
}

/// A picture says nothing to a screen reader.
bool HasNoName(const QWidget* widget) {
    const auto* button = qobject_cast<const QAbstractButton*>(widget);
    return button && button->text().isEmpty() && button->accessibleName().isEmpty();
}

void CheckControls(const std::vector<SeenWidget>& widgets, QStringList& faults) {
    for (auto seen = widgets.begin(); seen != widgets.end(); ++seen) {
        // Lines for which there is no room are not painted at all.
        const auto* label = qobject_cast<const QLabel*>(seen->Widget);
        if (label && label->wordWrap() &&
            label->heightForWidth(label->width()) > label->height() + 2 * Slack)
            faults << NameOf(label) + QStringLiteral(" is too low");
        if (!IsOperated(seen->Widget))
            continue;
        if (IsCut(seen->Place, seen->Shown))
            faults << NameOf(seen->Widget) + QStringLiteral(" is cut off");
        if (HasNoName(seen->Widget))
            faults << NameOf(seen->Widget) + QStringLiteral(" has no name");
        for (auto other = widgets.begin(); other != seen; ++other)
            if (IsOperated(other->Widget) && !other->Widget->isAncestorOf(seen->Widget) &&
                Collide(other->Shown, seen->Shown))
                faults << NameOf(seen->Widget) + QStringLiteral(" lies on ") +
                              NameOf(other->Widget);
    }
}

} // namespace

std::vector<DrawnText> DrawnTextsOf(QWidget& window) {
    std::vector<DrawnText> texts;
    for (const SeenWidget& seen : SeenWidgetsOf(window)) {
        TextSheet sheet(*seen.Widget, seen.Shown, texts);
        seen.Widget->render(&sheet, {}, {}, {});
    }
    return texts;
}

QStringList FaultsOfLook(QWidget& window) {
    const std::vector<SeenWidget> widgets = SeenWidgetsOf(window);
    QStringList faults;
    CheckTexts(DrawnTextsOf(window), widgets, faults);
    CheckControls(widgets, faults);
    return faults;
}
