#pragma once

#include "devtools/fuzz/small_files.h"
#include "foundation/current.h"
#include "foundation/language.h"
#include "platform/paths.h"
#include "platform/settings_store.h"
#include "ui/key_target.h"

#include <QApplication>
#include <QTemporaryDir>

#include <gtest/gtest.h>

/// The program's surroundings, and a folder for the files with which the fuzzer begins.
class SmallFiles : public testing::Test {
protected:
    SmallFiles() { m_texts.Load(Paths::DeliveredFile("Pelvista.klg")); }
    /// Writes those of its kind.
    QString SmallFile(const QString& name) {
        if (!QFile::exists(m_folder.filePath(name)))
            WriteSmallFiles(m_folder.path(), name.section(u'.', -1));
        return m_folder.filePath(name);
    }

    const QTemporaryDir m_folder;
    SettingsStore m_store;
    Provide<SettingsStore> m_provideStore{m_store};
    CLDBReader m_texts;
    Provide<CLDBReader> m_provideTexts{m_texts};
    KeyRouter m_keys{qApp};
};
