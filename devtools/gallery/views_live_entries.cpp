#include "camera/camera_picture.h"
#include "camera/camera_window.h"
#include "devtools/gallery/gallery.h"
#include "devtools/samples/painted_camera.h"
#include "devtools/samples/sample_inspections.h"
#include "devtools/samples/tofd_samples.h"
#include "link/data_record.h"
#include "link/encoder_list.h"
#include "model/channel/channel_list.h"
#include "support/recording_instrument.h"
#include "views/bscan/live_bscan.h"
#include "views/tofd/screen/live_tofd.h"

namespace {

/// The instrument with its channel and its list of encoders.
struct LineInstrument {
    explicit LineInstrument(void (*setUp)(CPulrec&)) {
        Channels.Allocate(1, ChannelKind::Live);
        setUp(GetActivePulrec());
        Encoders.Add(QStringLiteral("Wheel"), 0.1F);
    }
    RecordingInstrument Instrument;
    ChannelsSettingsManager Channels;
    Provide<ChannelsSettingsManager> ProvidedChannels{Channels};
    CEncoderList Encoders;
    Provide<CEncoderList> ProvidedEncoders{Encoders};
};

struct PlateSample {
    using Screen = CBScanDialog;
    static constexpr char RateKey[] = "BScanInit";
    static void SetUp(CPulrec& channel) { SetUpOnPlate(channel); }
    static auto Scan(CPulrec& channel) { return Record(SampleInspections().front(), channel); }
};
struct WeldSample {
    using Screen = CTOFDDlg;
    static constexpr char RateKey[] = "TOFDInit";
    static void SetUp(CPulrec& channel) { SetUpOnWeld(channel); }
    static auto Scan(CPulrec& channel) { return Record(TofdSamples().front(), channel); }
};

/// A live screen, hearing the A-scans of a sample inspection as an older instrument sends them.
template <class Sample>
class LiveLineSample : private LineInstrument, public Sample::Screen {
public:
    explicit LiveLineSample(bool byTime) : LineInstrument(Sample::SetUp), m_byTime(byTime) {}

protected:
    void OnBeforeInitDialog() override {
        StoredRate{Sample::RateKey, this->RateSettings()}.Save(1000);
    }
    void LoadSettings(const CRegistry&) override {
        this->m_parameters.ScanLength.SetValue(300);
        this->m_parameters.SetTimeBased(m_byTime);
    }
    void OnAfterInitDialog() override {
        CPulrec channel;
        const auto recorded = Sample::Scan(channel);
        this->OnMessage({MessageId::EncoderList});
        Hear(*recorded, 0);
        if (!m_byTime) {
            this->OnCommand(CLiveLineScreen::IdStartStop);
            this->OnMessage({MessageId::RateAcknowledged});
        }
        for (int column = 0; column < 400; ++column)
            Hear(*recorded, column);
        this->m_ascan.RefreshFromPulrec();
        this->ShowReadouts();
    }

private:
    void Hear(const LineScanData& recorded, int column) {
        CLinkDataRecord record;
        record.encoderConnected = 1;
        record.positions = {recorded.IndexToPosition(float(column))};
        record.channels.emplace_back().scans.push_back(AScanPool().Take());
        CAScan& scan = *record.channels[0].scans[0];
        scan = *recorded.GetAScan(column);
        scan.Invalidate();
        this->OnMessage({MessageId::AScanData, 0, static_cast<const CLinkDataRecord*>(&record)});
    }
    bool m_byTime;
};

/// The window alone, over a screen that is never seen.
QWidget* CameraWindowSample(const std::vector<double>& positions) {
    auto* screen = new QWidget;
    auto* window = new CDLG_Camera(screen);
    QObject::connect(window, &QObject::destroyed, screen, &QObject::deleteLater);
    QObject::connect(window, &CDLG_Camera::CloseRequested, window, &QDialog::accept);
    std::vector<QImage> pictures;
    for (const double position : positions)
        pictures.push_back(CameraPicture(PaintedFrame(position), CameraFrameSize, "BS000001.lbsi"));
    window->SetPictures(pictures);
    return window;
}

} // namespace

static const GalleryTable liveEntries{
    {"bscan-live", [] { return new LiveLineSample<PlateSample>(false); }},
    {"bscan-live-by-time", [] { return new LiveLineSample<PlateSample>(true); }},
    {"camera", [] { return CameraWindowSample({42}); }},
    {"camera-two-pictures",
     [] {
         return CameraWindowSample({42, 180});
     }},
    {"tofd-live", [] { return new LiveLineSample<WeldSample>(false); }},
    {"tofd-live-by-time", [] { return new LiveLineSample<WeldSample>(true); }},
};
