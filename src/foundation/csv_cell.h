#pragma once

#include <QString>

#include <algorithm>

/// A text as one cell of a CSV file: a file's name may have commas in it, and what stands behind
/// one would even be taken for a formula.
inline QString CsvCell(QString text) {
    constexpr QStringView Special = u",\"\r\n";
    if (std::ranges::none_of(text, [&](QChar character) { return Special.contains(character); }))
        return text;
    return u'"' + text.replace(u'"', QStringLiteral("\"\"")) + u'"';
}
