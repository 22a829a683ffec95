#include "link/devices/nmea.h"

#include <QList>
#include <QString>

#include <cmath>
#include <numbers>

/// What stands between '$' and '*', when the checksum behind it is right.
static std::optional<QByteArray> CheckedSentence(const QByteArray& line) {
    const qsizetype start = line.lastIndexOf('$') + 1, end = line.lastIndexOf('*');
    if (start == 0 || end < start)
        return {};
    const QByteArray sentence = line.mid(start, end - start);
    uint8_t sum = 0;
    for (const char c : sentence)
        sum ^= uint8_t(c);
    bool isNumber = false;
    const uint told = line.mid(end + 1).trimmed().toUInt(&isNumber, 16);
    return isNumber && told == sum ? std::optional(sentence) : std::nullopt;
}

/// From ddmm.mmmm.
static std::optional<double> Coordinate(const QByteArray& field, bool negative, double most) {
    bool isNumber = false;
    const double value = field.toDouble(&isNumber);
    const double whole = std::floor(value / 100), minutes = value - 100 * whole;
    const double degrees = whole + minutes / 60;
    if (!isNumber || !(value >= 0 && minutes < 60 && degrees <= most))
        return {};
    return negative ? -degrees : degrees;
}

std::optional<GpsPosition> ParseGGA(const QByteArray& line) {
    const QList<QByteArray> fields = CheckedSentence(line).value_or(QByteArray()).split(',');
    // The first two letters name who talks: "GP" for GPS alone, "GN" for several systems together.
    if (fields.size() != 15 || fields[0].size() != 5 || !fields[0].toUpper().endsWith("GGA"))
        return {};
    const auto number = [&](int field) {
        const double value = fields[field].toDouble();
        return std::isfinite(value) ? value : 0;
    };
    const auto latitude = Coordinate(fields[2], fields[3] == "S", 90);
    const auto longitude = Coordinate(fields[4], fields[5] == "W", 180);
    const auto quality = uint8_t(fields[6].toUShort());
    if (quality != 0 && (!latitude || !longitude))
        return {};
    return GpsPosition{.Time = number(1),
                       .Latitude = latitude.value_or(0),
                       .Longitude = longitude.value_or(0),
                       .Altitude = number(9),
                       .FixQuality = quality,
                       .Satellites = fields[7].toShort(),
                       .Hdop = number(8)};
}

static double SecondOfDay(double hhmmss) {
    return std::floor(hhmmss / 10000) * 3600 + std::floor(std::fmod(hhmmss, 10000) / 100) * 60 +
           std::fmod(hhmmss, 100);
}

static double DistanceInMetres(const GpsPosition& a, const GpsPosition& b) {
    constexpr double PerDegree = 111'195, Circle = 360;
    const double middle = (a.Latitude + b.Latitude) / 2 * std::numbers::pi / 180;
    const double east = std::remainder(a.Longitude - b.Longitude, Circle) * std::cos(middle);
    return PerDegree * std::hypot(a.Latitude - b.Latitude, east);
}

/// How far from a fix nearly all measurements at the same place lie.
static double AccuracyInMetres(const GpsPosition& fix) {
    constexpr double AtUnitHdop = 10;
    return AtUnitHdop * std::max(fix.Hdop, 1.0);
}

bool IsBetterFix(const GpsPosition& fix, const GpsPosition& stored) {
    if (DistanceInMetres(fix, stored) > AccuracyInMetres(fix) + AccuracyInMetres(stored))
        return true;
    constexpr double Day = 24 * 3600, UnknownHdop = 0.01;
    const double later = std::fmod(SecondOfDay(fix.Time) - SecondOfDay(stored.Time) + Day, Day);
    return fix.Hdop < stored.Hdop || stored.Hdop < UnknownHdop || later >= 60;
}

QString DegToDMS(double degrees, const char (&letters)[3]) {
    // Rounded first, or 11.5166666666 would have 30 minutes and 60 seconds.
    constexpr double Millionths = 1e6, PerMinute = 60 * Millionths, PerDegree = 60 * PerMinute;
    const double all = std::round(std::abs(degrees) * PerDegree);
    return QStringLiteral("%1°%2'%3\"%4")
        .arg(std::floor(all / PerDegree), 0, 'f', 0)
        .arg(std::floor(std::fmod(all, PerDegree) / PerMinute), 0, 'f', 0)
        .arg(std::fmod(all, PerMinute) / Millionths, 0, 'f', 6)
        .arg(QLatin1Char(letters[degrees < 0]));
}
