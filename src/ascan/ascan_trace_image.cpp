#include "ascan/ascan_trace_image.h"

#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "signal/gain_table.h"
#include "signal/sample_decoding.h"
#include "signal/trace_scale.h"

#include <QPainter>

#include <algorithm>

static constexpr int Width = CAScanTraceImage::PictureSize.width();
static constexpr int Height = CAScanTraceImage::PictureSize.height();

CAScanTraceImage::CAScanTraceImage(QWidget* parent) : QWidget(parent) {
    setFixedSize(PictureSize);
}

static void ScaleLogarithmically(std::span<int32_t> values) {
    constexpr int Stretch = 5;
    const CPulrec& active = GetActivePulrec();
    CAScanProcParams settings;
    settings.TcgTable = active.Curves.TcgTable.data();
    settings.TcgOn = active.GetDacMode() == DacMode::Tcg;
    ApplyLogScale(values, settings);
    for (int32_t& value : values)
        value *= Stretch;
}

static void ScaleAsRf(std::span<int32_t> values, float gain, int reject) {
    CAScanProcParams settings;
    settings.DisplayMode = DisplayMode::RF;
    settings.Gain = gain;
    settings.Reject = reject;
    const std::vector<int32_t> decoded(values.begin(), values.end());
    GainTable().ScaleAScan(decoded, values, settings);
}

void CAScanTraceImage::DrawTrace(std::span<const int16_t> first, std::span<const int16_t> second,
                                 double sampleScale, float gain, int reject, bool logarithmic) {
    std::vector<int32_t> values(std::min(first.size(), second.size()));
    DecodeAScanTrace(first, second, values, AScanLogic, sampleScale);
    if (logarithmic)
        ScaleLogarithmically(values);
    else
        ScaleAsRf(values, gain, reject);

    m_trace.clear();
    for (size_t i = 0; i < values.size(); ++i) {
        const double value = values[i];
        const double row = logarithmic ? Height - value * Height / TopOrdinate
                                       : 49 - (value - MiddleOrdinate) * 49 / RfFullHeight;
        m_trace << QPoint(RoundToInt(double(i) * (Width - 1) / double(values.size())),
                          std::clamp(RoundToInt(row), -Height, 2 * Height));
    }
    if (m_trace.size() < 2)
        m_trace.clear();
    else
        m_trace.prepend({0, m_trace.first().y()});
    update();
}

void CAScanTraceImage::Draw(QPainter& painter, const QColor& ground, const QColor& ink) const {
    painter.fillRect(QRect(QPoint(), PictureSize), ground);
    painter.setPen(ink);
    painter.drawPolyline(m_trace);
}

void CAScanTraceImage::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Draw(painter, Qt::black, Qt::green);
}

QImage CAScanTraceImage::CreateBitmap() const {
    QImage picture(PictureSize, QImage::Format_RGB32);
    QPainter painter(&picture);
    Draw(painter, Qt::white, Qt::black);
    return picture;
}
