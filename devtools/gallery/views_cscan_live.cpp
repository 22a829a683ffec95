#include "devtools/gallery/gallery.h"
#include "devtools/samples/cscan_samples.h"
#include "foundation/current.h"
#include "link/data_record.h"
#include "model/channel/channel_list.h"
#include "signal/airborne.h"
#include "views/cscan/live/live_cscan.h"

#include <QtMath>

namespace {

/// Right in front of the microphones the travel times are too coarse for a millimetre.
CScanSample AwayFromBar(CScanSample sample) {
    if (auto* setup = std::get_if<CXYScanSettings>(&sample.Setup))
        setup->ZeroLineOffset = -30;
    return sample;
}

struct SampleChannel {
    explicit SampleChannel(const CScanSample& sample) {
        Channels.Allocate(1, ChannelKind::Live);
        GetActivePulrec().CopyFrom(*MakeChannelFor(sample));
        std::visit([](const auto& setup) { setup.SaveToRegistry(); }, sample.Setup);
    }
    ChannelsSettingsManager Channels;
    Provide<ChannelsSettingsManager> Provided{Channels};
};

/// A scan that has got through a part of a sample's records.
class LiveCScanSample : private SampleChannel, public CDLGT_CScan {
public:
    LiveCScanSample(CScanSampleId id, double part)
        : SampleChannel(AwayFromBar(CScanSampleOf(id))), m_sample(AwayFromBar(CScanSampleOf(id))),
          m_part(part) {
        SetUp({.Code = CCScanLogic::Of(m_sample.Kind()).LiveScreen, .Kind = m_sample.Kind()});
    }
    LiveTime Now() const override { return m_now; }

protected:
    void OnAfterInitDialog() override {
        const auto whole = Record(m_sample);
        const CScanGrid& grid = whole->Grid();
        if (m_sample.Kind() == CScanKind::MotorXY)
            MeasureRate(whole->Records().Traces()[0]);
        for (size_t i = 0; double(i) < double(whole->Records().Count()) * m_part; ++i) {
            const CScanRecord& place = whole->Records()[i];
            const double across = (place.Column + 0.5) * grid.ColumnSize - grid.WidthOffset;
            Hear({std::abs(across), (place.Row + 0.5) * grid.RowSize, place.Angle},
                 whole->Records().Traces()[i]);
            m_now += std::chrono::seconds(3); // the warm-up is over with the second
        }
    }

private:
    void MeasureRate(const TraceRecord& traces) {
        for (int record = 0; record < 3; ++record, m_now += std::chrono::seconds(5))
            Hear({}, traces);
        OnMessage({MessageId::RateAcknowledged});
    }

    void Hear(const ProbePosition& position, const TraceRecord& traces) {
        constexpr double SourceGap = 30;
        const CPositionCalc air;
        const double base = Plan().Data()->Grid().LengthExtent;
        const double angle = qDegreesToRadians(position.Angle * 1.04);
        CLinkDataRecord record;
        record.airborneStatus = 1;
        for (size_t i = 0; i < record.travelTimes.size(); ++i) {
            const double gap = i < 2 ? 0 : SourceGap, along = position.Y - gap * std::sin(angle);
            const double way =
                std::hypot(i % 2 ? along : base - along, position.X + gap * std::cos(angle));
            record.travelTimes[i] = qRound((way - air.ZeroOffset()) / air.USVelocity);
        }
        CAScan& scan = *record.channels.emplace_back().scans.emplace_back(AScanPool().Take());
        scan.Resize(traces.SampleCount());
        scan.SetData(traces.First, traces.Second);
        record.motorStatus = m_sample.Kind() == CScanKind::MotorXY;
        OnMessage({MessageId::AScanData, 0, static_cast<const CLinkDataRecord*>(&record)});
        if (record.motorStatus) // there is no client that could start it
            AddAScan(position, scan);
    }

    const CScanSample m_sample;
    double m_part;
    LiveTime m_now{};
};

} // namespace

static const GalleryTable liveCScanEntries{
    {"cscan-live", [] { return new LiveCScanSample(CScanSampleId::Flat, 0.605); }},
    {"cscan-live-attenuation",
     [] { return new LiveCScanSample(CScanSampleId::Attenuation, 0.605); }},
    {"cscan-live-motor", [] { return new LiveCScanSample(CScanSampleId::Motorised, 0.605); }},
    {"cscan-live-floor-map", [] { return new LiveCScanSample(CScanSampleId::FloorMap, 0.8); }},
};
