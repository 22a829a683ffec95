#pragma once

#include "support/dialog_script.h"
#include "ui/notice_box.h"

#include <QFile>

#include <string>

/// Makes a file's content one of a newer program: nobody knows this version of the class in it.
inline void MakeNewer(QByteArray& file, const std::u16string& inner) {
    const QByteArray tag(reinterpret_cast<const char*>(inner.c_str()),
                         qsizetype(2 * (inner.size() + 1))); // with the zero behind it
    const qsizetype found = file.indexOf(tag);
    ASSERT_GE(found, 0);
    file[found + tag.size()] = '\x7F';
}

inline void MakeNewer(const QString& path, const std::u16string& inner) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    QByteArray content = file.readAll();
    MakeNewer(content, inner);
    ASSERT_TRUE(file.seek(0) && file.write(content) == content.size());
}

/// Expects a box with exactly this text.
inline void AnswerBox(DialogScript& script, const QString& text, int button) {
    script.In<CNoticeBox>([=](CNoticeBox& box) {
        EXPECT_EQ(box.Content().Text, text);
        box.Control<QAbstractButton>(button).click();
    });
}
