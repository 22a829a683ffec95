#pragma once

#include "model/channel/pulrec_state.h"

#include <QByteArray>

#include <optional>

/// The position in a line that ends with a GGA sentence, whichever satellites it is from; without a
/// fix its FixQuality is 0. Nothing for other sentences, a wrong checksum, or a place that is not
/// on earth.
std::optional<GpsPosition> ParseGGA(const QByteArray& line);

/// A fix takes the place of the stored one when it is more exact or a minute younger, and at once
/// when it is so far away that the receiver must have moved.
bool IsBetterFix(const GpsPosition& fix, const GpsPosition& stored);

/// 48.1173 is 48°7'2.280000"N; `letters` are those for positive and negative degrees.
QString DegToDMS(double degrees, const char (&letters)[3]);
