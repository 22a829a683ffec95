#pragma once

#include "report/report_page.h"

#include <QStringList>

#include <cmath>

/// The words on a page, line by line from the top; those at one height make one line.
inline QStringList LinesOf(const ReportPage& page) {
    std::vector<const PageText*> words;
    for (const PageText& text : page.Texts)
        words.push_back(&text);
    std::ranges::stable_sort(words, {}, [](const PageText* word) {
        return std::pair(std::lround(word->Baseline.y() * 10), word->Baseline.x());
    });
    QStringList lines;
    long height = -1;
    for (const PageText* word : words) {
        const long at = std::lround(word->Baseline.y() * 10);
        if (at == height)
            lines.back() += u' ' + word->Text;
        else
            lines += word->Text;
        height = at;
    }
    return lines;
}
