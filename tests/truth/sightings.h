#pragma once

#include "support/live_case.h"

#include <QImage>
#include <QRectF>
#include <QString>

#include <functional>
#include <optional>
#include <vector>

class CPrinter;

// All lengths here are millimetres, whatever the unit of the inspection.

/// Where one thing that the program shows or writes has the flaw, as far as it tells.
struct Sighting {
    std::string Source;
    std::optional<double> Along = {}, Across = {}, Depth = {};
};
struct Sightings {
    std::vector<Sighting> Unflipped, Flipped;

    std::vector<Sighting>& Of(bool flipped) { return flipped ? Flipped : Unflipped; }
};

// Each records its specimen on the simulated instrument, and looks for the flaw everywhere.
Sightings SeenInBScan(const LiveCase& live);
Sightings SeenInTofd(const LiveCase& live);
Sightings SeenInXyScan(const LiveCase& live);
Sightings SeenOnPipe(const LiveCase& live);
Sightings SeenInMotorScan(const LiveCase& live);
Sightings SeenInFloorMap(const LiveCase& live);
Sightings SeenInMapStrip(const LiveCase& live);
Sightings SeenInPeStrip(const LiveCase& live);
Sightings SeenInFdbScan(const LiveCase& live);
Sightings SeenInMultiAScan(const LiveCase& live);

/// Pixels, read as one would with a ruler: none of the program's own conversions is used.
struct RuledPicture {
    QImage Image;
    QRectF Area;  ///< of the image, without its axes
    QRectF Shows; ///< at the edges of the area, when not flipped
    bool Flipped;

    QPoint PixelOf(QPointF place) const;
    /// The middle of the pixels in a window whose colour counts. Not a number without any.
    QPointF MiddleOf(const QRectF& window, const std::function<bool(QRgb)>& counts) const;
    /// The middle of the pixels that stand out against the window's first corner.
    QPointF SpotIn(const QRectF& window) const;

private:
    void Visit(const QRectF& window, const std::function<void(QPointF, QRgb)>& take) const;
};

/// What stands on all pages.
struct Printed {
    explicit Printed(const CPrinter& report);

    QString Text;
    std::vector<QImage> Pictures;
};

/// The length behind the first such label, by its own unit. Not a number when there is none.
double LengthAfter(const QString& text, const QString& label);

/// Orders for the simulator: an A-scan at each step of the way, however busy the machine is.
QStringList RecordOrders(double from, double to, double step);
