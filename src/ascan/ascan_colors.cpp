#include "ascan/ascan_colors.h"

#include "model/preferences.h"

#include <algorithm>
#include <array>
#include <vector>

using Scheme = std::array<QRgb, AScanColorCount>;

static constexpr std::array<Scheme, AScanSchemeCount> Schemes = {{
    // curves; background, grid, trace; templates; gates; segments
    {0x4040FF, 0xFFFFFF, 0xFF00FF,                               //
     0x000000, 0x00B400, 0x64FF64,                               //
     0xFF0000, 0xFFFF00, 0x9966FF, 0x00FFFF, 0x00FF00, 0xFF6600, //
     0x00FF00, 0x4040FF, 0xFF00FF,                               //
     0xFF0000, 0xFFFF00, 0x9966FF, 0x00FFFF, 0x00FF00, 0xFF6600},
    {0xC800C8, 0x007C8C, 0x008000,                               //
     0xE6E6E6, 0x969696, 0x323232,                               //
     0xFF0000, 0x7A6A00, 0x9060F0, 0x007C8C, 0xD04800, 0x0000FF, //
     0xFF0000, 0x0000FF, 0xC800C8,                               //
     0xFF0000, 0xFFFF00, 0x9966FF, 0x00FFFF, 0x00FF00, 0xFF6600},
    {0xFF8000, 0xFFFFFF, 0xFF00FF,                               //
     0x0000B0, 0xFFFF00, 0xFFFF00,                               //
     0xFF0000, 0xFFFF00, 0x9966FF, 0x00FFFF, 0x00FF00, 0x808080, //
     0x00FF00, 0xFF8000, 0xFF00FF,                               //
     0xFF0000, 0xFFFF00, 0x9966FF, 0x00FFFF, 0x00FF00, 0xFF6600},
    {0x0000FF, 0x000000, 0xFF00FF,                               //
     0xFFFFFF, 0x000000, 0x000000,                               //
     0xFF0000, 0x8C7800, 0x9966FF, 0x008C9B, 0x009600, 0xE65C00, //
     0x009600, 0x0000FF, 0xFF00FF,                               //
     0xFF0000, 0xFFFF00, 0x9966FF, 0x00FFFF, 0x00FF00, 0xFF6600},
}};

int CurrentAScanScheme() {
    return std::clamp(GetAppPreferences().AScanColor, 0, AScanSchemeCount - 1);
}

QColor AScanColor(int scheme, int index) {
    if (scheme < 0 || scheme >= AScanSchemeCount || index < 0 || index >= AScanColorCount)
        return Qt::black;
    return QColor(Schemes[size_t(scheme)][size_t(index)]);
}

static std::vector<TargetRef>& Listeners() {
    static std::vector<TargetRef> listeners;
    return listeners;
}

void RegisterColorSchemeWindow(const TargetRef& target) {
    std::erase_if(Listeners(), [](const TargetRef& listener) { return !listener; });
    if (target)
        Listeners().push_back(target);
}

void BroadcastColorScheme() {
    // A listener may open or close others.
    const std::vector<TargetRef> listeners = Listeners();
    for (const TargetRef& target : listeners)
        Send(target, {MessageId::ColorSchemeChanged, CurrentAScanScheme()});
}
