#include "ui/theme.h"

#include "foundation/current.h"
#include "foundation/language.h"
#include "foundation/persistence.h"
#include "foundation/registry.h"
#include "foundation/round.h"
#include "platform/drives.h"
#include "platform/paths.h"
#include "ui/zoom.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QLinearGradient>
#include <QMenu>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QProxyStyle>
#include <QStyleOption>

static constexpr std::array<uint32_t, ThemeColorCount> DefaultColors = {
    0xFFF0E4, 0xF3D38A, 0xFF0000, 0x800000, 0xFF0000, 0x808080, 0xDEC6B4, 0xFFF0E4, // 0
    0xC7BAB2, 0xC1AD9E, 0xDACEC3, 0xAFA39B, 0x800000, 0x00FFFF, 0x808080, 0xFFFEEF, // 8
    0xB4A193, 0xC5B9B0, 0x8B837C, 0x5A544F, 0x8B837C, 0x5C3937, 0xEBDDD2, 0x492320, // 16
    0x000000, 0x000000, 0x00F0F0, 0x00BEBE, 0x00FF00, 0x00E6E6, 0x002828, 0x0000FF, // 24
    0x800000, 0x202020, 0x00FFFF, 0x00FFFF, 0x202020, 0x000000, 0x808080, 0x202020, // 32
    0x800000, 0x000000, 0x00FAFA, 0x00FFFF, 0x000000, 0xFF0000, 0x000000, 0x000000, // 40
    0x00FFFF, 0x00FFFF, 0x00A0A0, 0x000000, 0x800000, 0x00FFFF, 0x800000, 0x800000, // 48
    0xDEC6B4, 0xFFF0E4, 0x800000, 0x800000, 0x800000, 0xFFFFFF, 0xDEC6B4, 0xFFF0E4, // 56
    0xC1AD9E, 0xDACEC3, 0x800000, 0x00A0A0, 0xE6D4C6, 0xEBDDD2, 0x5C3937,           // 64
};

static CRegistry ThemeKey() {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\Theme Color"));
}
static const QString PathValue = QStringLiteral("FolderPath");

QString CTheme::Folder() {
    return Paths::ResultsRoot() + QStringLiteral("/Theme Colors");
}

void CTheme::Init() {
    QDir().mkdir(Folder());
    QString path;
    if (Provide<SettingsStore>::Current())
        ThemeKey().ReadString(PathValue, path);
    LoadThemeFile(path);
}

bool CTheme::LoadThemeFile(const QString& path) {
    // A theme written with a version header, and one without.
    const int64_t size = path.isEmpty() || !Answers(path) ? 0 : QFileInfo(path).size();
    const auto read = [&] {
        FileReader file(FileReader::LoadBytes(path));
        ReadThemeColors(file);
        return ResultCode::Ok;
    };
    const bool loaded = (size == 338 || size == 300) && GuardFileOperation(read) == ResultCode::Ok;
    m_path = path;
    if (!loaded)
        SetDefaults();
    SaveThemePath();
    return loaded;
}

void CTheme::ReadThemeColors(FileReader& file) {
    std::array<uint32_t, ThemeColorCount> colors;
    ObjectSizeFrame frame(file);
    int16_t version = 1;
    ReadVersionHeader(file, QStringLiteral("thco"), version);
    file.Read(std::span<uint32_t>(colors));
    m_colors = colors;
}

void CTheme::SetDefaults() {
    m_colors = DefaultColors;
    m_path.clear();
}

void CTheme::SaveThemePath() const {
    if (Provide<SettingsStore>::Current())
        ThemeKey().WriteString(PathValue, m_path);
}

QColor CTheme::Color(int index) const {
    return FromColorRef(m_colors.at(size_t(index)));
}

QColor ThemeColor(int index) {
    const CTheme* theme = Provide<CTheme>::Current();
    return theme ? theme->Color(index) : FromColorRef(DefaultColors.at(size_t(index)));
}

/// Mixes light, not numbers: the eye then sees an even change.
static QColor Mix(const QColor& from, const QColor& to, double share) {
    const auto mix = [share](double a, double b) {
        return std::pow(std::lerp(std::pow(a, 2.2), std::pow(b, 2.2), share), 1 / 2.2);
    };
    return QColor::fromRgbF(float(mix(from.redF(), to.redF())),
                            float(mix(from.greenF(), to.greenF())),
                            float(mix(from.blueF(), to.blueF())));
}

QBrush ThemeGradient(int first, int count, QPointF from, QPointF to) {
    QLinearGradient gradient(from, to);
    gradient.setColorAt(0, ThemeColor(first));
    constexpr int steps = 8;
    for (int part = 0; part < count - 1; ++part) {
        const QColor begin = ThemeColor(first + part);
        const QColor end = ThemeColor(first + part + 1);
        for (int i = 1; i <= steps; ++i) {
            const double place = double(i) / steps;
            // Gently where two parts meet, so that no crease shows there.
            const double arriving = part < count - 2 ? place * (2 - place) : place;
            const double share = part > 0 ? arriving * place : arriving;
            gradient.setColorAt((part + place) / (count - 1), Mix(begin, end, share));
        }
    }
    return gradient;
}

QColor FromColorRef(uint32_t color) {
    return QColor(int(color & 0xFF), int(color >> 8 & 0xFF), int(color >> 16 & 0xFF));
}

QFont UiFont(double points, QFont::Weight weight, int family) {
    return UiPixelFont(RoundToInt(points * 96 / 72), weight, family);
}

QFont UiPixelFont(int pixels, QFont::Weight weight, int family) {
    const CLDBReader* language = Provide<CLDBReader>::Current();
    const QString name = language ? language->FontFamily(family) : QString();
    QFont font(name.isEmpty() ? QStringLiteral("Liberation Sans") : name);
    font.setPixelSize(std::max(pixels, 1));
    font.setWeight(weight);
    return font;
}

QFont MenuFont() {
    return UiFont(9);
}

namespace {
/// Standard controls with parts that a finger can hit.
class TouchStyle : public QProxyStyle {
public:
    TouchStyle() : QProxyStyle(QStringLiteral("Fusion")) {}

    /// A context menu has the letters of the control that it belongs to, which may have grown.
    void polish(QWidget* widget) override {
        QProxyStyle::polish(widget);
        if (qobject_cast<QMenu*>(widget))
            widget->setAttribute(Qt::WA_WindowPropagation);
    }
    using QProxyStyle::polish;

    int pixelMetric(PixelMetric metric, const QStyleOption* option,
                    const QWidget* widget) const override {
        const double zoom = ZoomOf(option, widget);
        switch (metric) {
        case PM_SliderLength:
        case PM_SliderThickness:
        case PM_SliderControlThickness:
            return RoundToInt(26 * zoom);
        case PM_ScrollBarExtent:
            return RoundToInt(20 * zoom);
        case PM_IndicatorWidth:
        case PM_IndicatorHeight:
        case PM_ExclusiveIndicatorWidth:
        case PM_ExclusiveIndicatorHeight:
            return RoundToInt(18 * zoom);
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    /// Fusion leaves the same few pixels around an entry, however large its letters are, and begins
    /// the text of a higher one farther to the right.
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                           const QWidget* widget) const override {
        constexpr QSize Margins(50, 8);
        const QSize whole = QProxyStyle::sizeFromContents(type, option, size, widget);
        return type == CT_MenuItem ? whole + Margins * (ZoomOf(option, widget) - 1) : whole;
    }

    /// Fusion's arrows are pictures of one size, and some of its icons have only small ones.
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        const bool folder = element == PE_IndicatorBranch && option->state & State_Children;
        if (!folder && element != PE_IndicatorArrowDown)
            return QProxyStyle::drawPrimitive(element, option, painter, widget);
        const bool closed = folder && !(option->state & State_Open);
        DrawArrow(*painter, *option, option->rect, closed ? -90 : 0, ZoomOf(option, widget));
    }

    QIcon standardIcon(StandardPixmap picture, const QStyleOption* option,
                       const QWidget* widget) const override {
        constexpr QSize Large(128, 128);
        QIcon icon = QProxyStyle::standardIcon(picture, option, widget);
        if (const QSize largest = icon.actualSize(Large);
            !largest.isEmpty() && largest.width() < Large.width())
            icon.addPixmap(
                icon.pixmap(largest).scaled(Large, Qt::KeepAspectRatio, Qt::SmoothTransformation));
        return icon;
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                            QPainter* painter, const QWidget* widget) const override {
        if (control == CC_ScrollBar) {
            QProxyStyle::drawComplexControl(control, option, painter, widget);
            const bool upright = !(option->state & State_Horizontal);
            for (const auto& [button, angle] : {std::pair{SC_ScrollBarSubLine, upright ? 180 : 90},
                                                {SC_ScrollBarAddLine, upright ? 0 : -90}})
                if (option->subControls & button)
                    DrawArrow(*painter, *option, subControlRect(control, option, button, widget),
                              angle, ZoomOf(option, widget));
            return;
        }
        const auto* box = qstyleoption_cast<const QStyleOptionComboBox*>(option);
        if (control != CC_ComboBox || !box || !(box->subControls & SC_ComboBoxArrow))
            return QProxyStyle::drawComplexControl(control, option, painter, widget);
        QStyleOptionComboBox plain = *box;
        plain.subControls &= ~SC_ComboBoxArrow;
        QProxyStyle::drawComplexControl(control, &plain, painter, widget);
        QStyleOption arrow = *box;
        arrow.rect = subControlRect(control, box, SC_ComboBoxArrow, widget);
        drawPrimitive(PE_IndicatorArrowDown, &arrow, painter, widget);
    }

    /// A box takes a tap wherever it lies, not only on its mark and its letters.
    QRect subElementRect(SubElement element, const QStyleOption* option,
                         const QWidget* widget) const override {
        return element == SE_CheckBoxClickRect || element == SE_RadioButtonClickRect
                   ? option->rect
                   : QProxyStyle::subElementRect(element, option, widget);
    }

    /// Tips come when the pointer rests, not while it passes over the buttons.
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override {
        return hint == SH_ToolTip_WakeUpDelay
                   ? 1500
                   : QProxyStyle::styleHint(hint, option, widget, result);
    }

private:
    /// `angle`: 0 points down.
    static void DrawArrow(QPainter& painter, const QStyleOption& option, const QRectF& place,
                          int angle, double zoom) {
        const double half = 4 * zoom;
        const QPointF arrow[] = {{-half, -half / 2}, {half, -half / 2}, {0, half / 2}};
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(option.palette.buttonText());
        painter.translate(place.center());
        painter.rotate(angle);
        painter.drawPolygon(arrow, 3);
        painter.restore();
    }

    /// Fusion does not always say for which control it asks; its option knows.
    static double ZoomOf(const QStyleOption* option, const QWidget* widget) {
        if (!widget && option)
            widget = qobject_cast<const QWidget*>(option->styleObject);
        return widget ? ::ZoomOf(*widget) : 1;
    }
};
} // namespace

void ApplyThemeToApplication() {
    // Qt 6.4 never forgets the name of a picture in this cache, and every window brings new ones.
    QPixmapCache::setCacheLimit(0);
    QApplication::setStyle(new TouchStyle);
    const QColor background = ThemeColor(ThemeBackground);
    const QColor text = ThemeColor(ThemeText);
    const bool dark = background.lightness() < 128;
    const QColor base = dark ? background.lighter(130) : QColor(Qt::white);
    QPalette palette(ThemeColor(ThemeFrame), background);
    palette.setColor(QPalette::WindowText, text);
    palette.setColor(QPalette::ButtonText, text);
    palette.setColor(QPalette::Base, base);
    palette.setColor(QPalette::AlternateBase, background);
    palette.setColor(QPalette::Text, text);
    palette.setColor(QPalette::Highlight, ThemeColor(ThemeListItemSelected));
    palette.setColor(QPalette::HighlightedText, ThemeColor(ThemeListTextSelected));
    palette.setColor(QPalette::ToolTipBase, base);
    palette.setColor(QPalette::ToolTipText, text);
    for (const auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text})
        palette.setColor(QPalette::Disabled, role, ThemeColor(ThemeSmallButtonTextDisabled));
    QApplication::setPalette(palette);
    QApplication::setFont(UiFont(9, QFont::Normal));
}
