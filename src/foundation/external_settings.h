#pragma once

#include "platform/paths.h"

#include <QString>

/// The switches for logging, crash reports and a few options of the running program: a small text
/// file of key=value lines, which a service technician edits by hand. Loaded once at start-up,
/// never changed afterwards, so every thread may read them.
class CZ8M1Settings {
public:
    explicit CZ8M1Settings(const QString& path = Paths::DeliveredFile(QStringLiteral("kz8xx.ini")))
        : m_path(path) {}

    /// False when there is no such file; the defaults apply then.
    bool Load();

    QString dumpPath; ///< folder of the crash reports, or empty
    int dumpType = 2; ///< accepted, as files have it; a report is always plain text
    int logLevel = 2; ///< accepted, as files have it; every line is logged
    bool logFile = false;
    bool outputDebugInfo = false;
    bool createDump = false;
    int clientFilter = 0;
    bool showAScansPerSec = false;
    bool socketNoDelay = true;
    bool asyncPulrec = false;
    bool hideWindows = true;
    int redrawRefreshRate = 50; ///< per second; 0 is no limit
    int redrawRefreshRateXY = 8;
    /// The program that drives a motorised scanner; a relative path begins beside this program.
    QString motorClientPath = QStringLiteral("MotionAgent");
    QString gpsPort; ///< empty: the GPS receiver is searched for
    /// Of a web map; {lat} and {lon} stand for decimal degrees, {dms} for both in minutes and
    /// seconds.
    QString mapAddress =
        QStringLiteral("https://www.openstreetmap.org/?mlat={lat}&mlon={lon}#map=17/{lat}/{lon}");

    /// Seconds between two redraws; 0 is no limit.
    float RedrawPeriod() const {
        return redrawRefreshRate > 0 ? 1.0f / float(redrawRefreshRate) : 0.0f;
    }

private:
    void OnKey(const QString& key, const QString& value);
    /// Behind the last line.
    void Validate();

    QString m_path;
};
