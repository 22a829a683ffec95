#pragma once

#include "foundation/current.h"
#include "foundation/language.h"

#include <gtest/gtest.h>

/// The delivered texts, for as long as this lives.
class Texts {
public:
    explicit Texts(const QString& language = QStringLiteral("English")) {
        EXPECT_TRUE(m_language.Load(BINARY_DIR "/bin/Pelvista.klg"));
        EXPECT_TRUE(m_language.SelectLanguage(language));
    }

private:
    CLDBReader m_language;
    Provide<CLDBReader> m_provide{m_language};
};
