#pragma once

#include "foundation/result_code.h"

#include <QTest>

#include <gtest/gtest.h>
#include <optional>

/// A recorded screen with an operator in front of it, who needs neither menus nor file dialogs.
template <class RecordedScreen>
class Operated : public RecordedScreen {
public:
    ResultCode Open(const QString& path) {
        Opened.reset();
        this->LoadInspection(path, [this](ResultCode result) { Opened = result; });
        // He may be asked first what becomes of his work.
        EXPECT_TRUE(QTest::qWaitFor([this] { return Opened.has_value(); }, 60000));
        Wait();
        return Opened.value();
    }
    void Save(const QString& path) {
        this->SaveInspection(path);
        Wait();
    }
    void Choose(int command) { this->OnCommand(command); }
    bool IsChecked(int command) const { return this->m_menu.IsItemChecked(command); }
    /// For the end of the screen's job.
    void Wait() {
        EXPECT_TRUE(QTest::qWaitFor([this] { return !this->m_work.IsRunning(); }, 60000));
    }

    std::optional<ResultCode> Opened; ///< how opening the last file ended
};
