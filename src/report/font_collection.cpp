#include "report/font_collection.h"

#include "foundation/current.h"
#include "foundation/language.h"
#include "foundation/round.h"

#include <algorithm>

static QFont MakeFont(const TextStyle& style) {
    constexpr float PixelsPerPoint = 20;
    QFont font;
    if (const CLDBReader* language = Provide<CLDBReader>::Current())
        font.setFamily(language->FontFamily(1));
    font.setPixelSize(std::max(RoundToInt(style.Size * PixelsPerPoint), 1));
    font.setBold(style.Font & BoldFont);
    font.setItalic(style.Font & ItalicFont);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

const CFontCollection::Entry& CFontCollection::FindOrAddFont(const TextStyle& style) {
    const auto known = std::ranges::find(m_entries, style, &Entry::Style);
    if (known != m_entries.end())
        return *known;
    const QFont font = MakeFont(style);
    return m_entries.emplace_back(Entry{style, font, QFontMetricsF(font)});
}
