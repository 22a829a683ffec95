#pragma once

#include "model/channel/channel_ports.h"
#include "signal/trace_logic.h"

#include <QPolygon>
#include <QWidget>

/// A small picture of a channel's trace, for the channel's report and beside displays that show
/// something else: RF, or logarithmic. The channel draws it (CPulrec::TraceImage).
class CAScanTraceImage : public QWidget, public ITraceImage {
    Q_OBJECT
public:
    static constexpr QSize PictureSize = {150, 99};

    explicit CAScanTraceImage(QWidget* parent = nullptr);

    void DrawTrace(std::span<const int16_t> first, std::span<const int16_t> second,
                   double sampleScale, float gain, int reject, bool logarithmic) override;
    /// The trace in black on white, for paper.
    QImage CreateBitmap() const;

    int16_t AScanLogic = TraceLogic::Off;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void Draw(QPainter& painter, const QColor& ground, const QColor& ink) const;

    QPolygon m_trace;
};
