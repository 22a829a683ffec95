#include "foundation/external_settings.h"

#include <QDir>
#include <QFile>

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <optional>
#include <variant>

namespace {

/// A number with its accepted range, and what it becomes outside of it.
struct NumberSetting {
    const char* key;
    std::variant<int CZ8M1Settings::*, bool CZ8M1Settings::*> field;
    int low;
    int high;
    int fallback;
};

constexpr NumberSetting numberSettings[] = {
    {"dumpType", &CZ8M1Settings::dumpType, INT_MIN, INT_MAX, 2},
    {"LogLevel", &CZ8M1Settings::logLevel, 0, 2, 2},
    {"LogFile", &CZ8M1Settings::logFile, 0, 1, 0},
    {"OutputDebugInfo", &CZ8M1Settings::outputDebugInfo, 0, 1, 0},
    {"CreateDump", &CZ8M1Settings::createDump, 0, 1, 0},
    {"ClientFilter", &CZ8M1Settings::clientFilter, INT_MIN, INT_MAX, 0},
    {"ShowAScansPerSec", &CZ8M1Settings::showAScansPerSec, 0, 1, 0},
    {"SocketNoDelay", &CZ8M1Settings::socketNoDelay, 0, 1, 1},
    {"AsyncPulrec", &CZ8M1Settings::asyncPulrec, 0, 1, 0},
    {"HideWindows", &CZ8M1Settings::hideWindows, 0, 1, 0},
    {"RedrawRefreshRate", &CZ8M1Settings::redrawRefreshRate, 0, 120, 50},
    {"RedrawRefreshRateXY", &CZ8M1Settings::redrawRefreshRateXY, 0, 120, 8},
};

/// The number that the text begins with.
std::optional<int> LeadingNumber(const QString& text) {
    const QByteArray digits = text.toLatin1();
    char* end = nullptr;
    const long number = std::strtol(digits.constData(), &end, 10);
    if (end == digits.constData())
        return std::nullopt;
    return int(std::clamp(number, long(INT_MIN), long(INT_MAX)));
}

/// The folder, made when it is missing; empty when it can't be had. Nor can one that is not
/// absolute on this system, such as one with a drive letter.
QString MakeFolder(QString path) {
    path = QDir::cleanPath(path.replace(u'\\', u'/'));
    return QDir::isAbsolutePath(path) && QDir().mkpath(path) ? path : QString();
}

} // namespace

bool CZ8M1Settings::Load() {
    dumpPath = MakeFolder(Paths::Logs());
    QFile file(m_path);
    if (m_path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return false;
    while (!file.atEnd()) {
        const QString line = QString::fromUtf8(file.readLine()).trimmed();
        const auto equals = line.indexOf(u'=');
        if (equals < 0 || line.startsWith(u';'))
            continue;
        const QString key = line.left(equals).trimmed();
        if (!key.isEmpty())
            OnKey(key, line.mid(equals + 1).trimmed());
    }
    Validate();
    return true;
}

void CZ8M1Settings::OnKey(const QString& key, const QString& value) {
    for (const auto& [name, text] : {std::pair{"dumpPath", &dumpPath},
                                     {"GpsPort", &gpsPort},
                                     {"MapAddress", &mapAddress},
                                     {"MotorClientPath", &motorClientPath}})
        if (key == QLatin1String(name) && !value.isEmpty())
            *text = value;
    const auto setting =
        std::find_if(std::begin(numberSettings), std::end(numberSettings),
                     [&](const NumberSetting& s) { return key == QLatin1String(s.key); });
    const auto number = LeadingNumber(value);
    if (setting == std::end(numberSettings) || !number)
        return;
    const bool accepted = *number >= setting->low && *number <= setting->high;
    std::visit([&](auto field) { this->*field = accepted ? *number : setting->fallback; },
               setting->field);
}

void CZ8M1Settings::Validate() {
    constexpr int knownDumpTypes = 0x1FFFFF;
    if (!(dumpType & knownDumpTypes))
        dumpType = 0;
    dumpPath = MakeFolder(dumpPath);
    if (dumpPath.isEmpty())
        dumpPath = MakeFolder(Paths::Logs());
}
