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

/// The beginning of a CSV file, or all of it. Without the mark, spreadsheets would take letters
/// like "ä" for two others; where there are none, readers are spared it.
inline QByteArray CsvBytes(const QString& text) {
    const bool plain =
        std::ranges::all_of(text, [](QChar character) { return character.unicode() < 0x80; });
    return (plain ? QString() : QString(QChar::ByteOrderMark)).append(text).toUtf8();
}
