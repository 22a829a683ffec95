#include "devtools/gallery/gallery.h"
#include "devtools/samples/strips_samples.h"
#include "foundation/current.h"
#include "link/data_record.h"
#include "link/encoder_list.h"
#include "model/multi_ascan.h"
#include "model/preferences.h"
#include "support/recording_instrument.h"
#include "views/strips/live/live_fdb.h"
#include "views/strips/multi/live_multi_ascan.h"

namespace {

/// The instrument with its channels, set up as a sample inspection has them, and its list of
/// encoders.
struct StripInstrument {
    StripInstrument(const StripSample& sample, bool vertical) : Scan(Record(sample)) {
        const int count = sample.IsFdbScan() || Scan->Wide ? 1 : int(Scan->Strips.size());
        Channels.Allocate(count, ChannelKind::Live);
        for (int n = 1; n <= count; ++n)
            Channels.SetChannel(n, *Scan->Channels.GetChannel(sample.IsFdbScan() ? 2 : n));
        if (Scan->Wide) {
            Channels.GetChannelSettings(1)->CopyFrom(*Scan->Wide);
            SaveNumOfViews(int(Scan->Strips.size()));
            for (const Strip& strip : Scan->Strips)
                SaveView(strip.Entry(), *Scan->Wide);
        }
        Encoders.Add(QStringLiteral("Wheel"), 0.1F);
        GetAppPreferences().StripsOrientation = vertical;
    }
    std::unique_ptr<StripInspection> Scan;
    RecordingInstrument Instrument;
    ChannelsSettingsManager Channels;
    Provide<ChannelsSettingsManager> ProvidedChannels{Channels};
    CEncoderList Encoders;
    Provide<CEncoderList> ProvidedEncoders{Encoders};
};

enum class StripStage { ByTime, Scanning, Held };

/// A live screen that hears the A-scans of a sample inspection as an older instrument sends them.
template <class Screen>
class LiveStripSample : private StripInstrument, public Screen {
public:
    LiveStripSample(const StripSample& sample, StripStage stage, bool vertical = false)
        : StripInstrument(sample, vertical), m_stage(stage) {}

protected:
    void LoadSettings(const CRegistry& key) override {
        Screen::LoadSettings(key);
        if (Scan->Wide)
            this->Inspection().Vertical = GetAppPreferences().StripsOrientation == 1;
        StoredRate{this->m_stripKind.Screen.RateKey, this->RateSettings()}.Save(1000);
        this->m_parameters.ScanLength.SetValue(280);
        this->m_parameters.SetTimeBased(m_stage == StripStage::ByTime);
    }
    void OnAfterInitDialog() override {
        this->OnMessage({MessageId::EncoderList});
        Hear(0);
        if (m_stage != StripStage::ByTime)
            this->OnCommand(Screen::IdStartStop);
        for (int column = 0; column < 400; ++column)
            Hear(column);
        for (const auto& probe : this->m_probes)
            for (const int strip : probe.Strips)
                this->ShowLiveAScan(strip, probe.Feed.Channel());
        if (m_stage == StripStage::Scanning)
            this->ShowProbe(0.0F);
        else if (m_stage == StripStage::Held)
            this->StopScan();
    }

private:
    void Hear(int column) {
        CLinkDataRecord record;
        record.encoderConnected = 1;
        record.positions = {float(column) * Scan->Step};
        for (const Strip& strip : Scan->Strips) {
            const TraceRecord traces = strip.Columns->Traces(column); // not only a view's window
            CAScan& scan = *record.channels.emplace_back().scans.emplace_back(AScanPool().Take());
            scan.Resize(traces.SampleCount());
            scan.SetData(traces.First, traces.Second, traces.FirstTimes, traces.SecondTimes);
        }
        this->OnMessage({MessageId::AScanData, 0, static_cast<const CLinkDataRecord*>(&record)});
    }
    StripStage m_stage;
};
using TwoStripsSample = LiveStripSample<CDLG_MultiStrip>;
using LiveViewsSample = LiveStripSample<CDLG_MAInsp>;

} // namespace

static const GalleryTable liveStripEntries{
    {"strips-live", [] { return new TwoStripsSample(PlateStrips(), StripStage::Scanning); }},
    {"strips-live-by-time", [] { return new TwoStripsSample(PlateStrips(), StripStage::ByTime); }},
    {"strips-live-vertical",
     [] { return new TwoStripsSample(PlateStrips(), StripStage::Held, true); }},
    {"fdb-live",
     [] { return new LiveStripSample<CDLG_FDBScan>(FdbScanSample(), StripStage::Scanning); }},
    {"multi-ascan-live",
     [] { return new LiveViewsSample(MultiAScanSample(), StripStage::Scanning); },
     GalleryEntry::WholeScreen},
    {"multi-ascan-live-vertical",
     [] { return new LiveViewsSample(MultiAScanSample(), StripStage::Held, true); },
     GalleryEntry::WholeScreen},
};
