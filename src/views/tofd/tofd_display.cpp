#include "views/tofd/tofd_display.h"

#include "foundation/registry.h"

#include <cstdlib>

static const QString TofdLogicValue = QStringLiteral("TOFDLogic");
static const QString TofdContrastValue = QStringLiteral("TOFDContrast");

static CRegistry TofdDisplayKey() {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\"));
}

QList<QRgb> TofdDisplay::Colors() const {
    constexpr int ZeroLevel = 127;
    QList<QRgb> colors;
    for (int level = TofdLevel::Highest; level <= TofdLevel::Lowest; ++level) {
        const int negative = Rectified ? 254 - 2 * std::abs(level - ZeroLevel) : level;
        const int shade = Logic == TofdLogic::Positive ? 255 - negative : negative;
        colors << (Palette == TofdPalette::Thermal ? qRgb(255, shade, 0)
                                                   : qRgb(shade, shade, shade));
    }
    return colors << qRgb(0, 0, 255) << qRgb(255, 255, 255); // Mark, Empty
}

TofdPalette ToTofdPalette(int number) {
    return number == int(TofdPalette::Thermal) ? TofdPalette::Thermal : TofdPalette::Grayscale;
}

TofdLogic ToTofdLogic(int number) {
    return number == int(TofdLogic::Positive) ? TofdLogic::Positive : TofdLogic::Negative;
}

TofdContrast ToTofdContrast(int number) {
    const bool isKnown = number >= 0 && number <= int(TofdContrast::Sharp);
    return isKnown ? TofdContrast(number) : TofdContrast::Natural;
}

TofdDisplay LoadDisplaySettings() {
    const CRegistry key = TofdDisplayKey();
    int16_t logic = 0, contrast = 0;
    key.ReadShort(TofdLogicValue, logic);
    key.ReadShort(TofdContrastValue, contrast);
    return {.Logic = ToTofdLogic(logic), .Contrast = ToTofdContrast(contrast)};
}

void SaveDisplaySettings(const TofdDisplay& display) {
    CRegistry key = TofdDisplayKey();
    key.WriteShort(TofdLogicValue, int16_t(display.Logic));
    key.WriteShort(TofdContrastValue, int16_t(display.Contrast));
}
