#pragma once

#include <QImage>
#include <QString>

class CPrinter;
class CPulrec;

/// What the screen adds to the report of its channel; each may be missing.
struct ChannelReportParts {
    QImage AScan = {};       ///< without it there are no pictures and no velocity
    QImage Scale = {};       ///< the strip with the amplitudes beside it
    QImage SecondAScan = {}; ///< in the FFT display
    QImage Trace = {};       ///< in the FFT display: the small picture of the A-scan
    float Velocity = -1;     ///< a sound velocity that was measured, in the channel's unit
    QString DeltaS = {};     ///< what it was measured with
};

/// Builds the report of a channel as the pulser/receiver screen shows it: pictures, readouts of
/// the gates, parameters.
void WriteReport(const CPulrec& channel, CPrinter& printer, const ChannelReportParts& parts);
