#pragma once

#include <QProcess>

/// Another program that lives no longer than this object, and no longer than this program,
/// however that ends. It writes where this program does.
class CompanionProcess : public QProcess {
public:
    CompanionProcess();
    /// Asks it to end, and makes it after a second; tells nobody.
    ~CompanionProcess() override;
};
