#include "camera/camera_picture.h"
#include "camera/camera_window.h"
#include "devtools/gallery/gallery.h"
#include "devtools/samples/painted_camera.h"
#include "devtools/samples/sample_inspections.h"
#include "link/data_record.h"
#include "link/encoder_list.h"
#include "model/channel/channel_list.h"
#include "views/bscan/bscan_dialog.h"

namespace {

/// The instrument's channel, set up for the plate, and its list of encoders.
struct PlateInstrument {
    PlateInstrument() {
        Channels.Allocate(1, ChannelKind::Live);
        SetUpOnPlate(GetActivePulrec());
        Encoders.Add(QStringLiteral("Wheel"), 0.1F);
    }
    ChannelsSettingsManager Channels;
    Provide<ChannelsSettingsManager> ProvidedChannels{Channels};
    CEncoderList Encoders;
    Provide<CEncoderList> ProvidedEncoders{Encoders};
};

/// The live B-scan, hearing the A-scans of a sample inspection as an older instrument sends them.
class LiveBScanSample : private PlateInstrument, public CBScanDialog {
public:
    explicit LiveBScanSample(bool byTime) : m_byTime(byTime) {}

protected:
    void OnBeforeInitDialog() override {
        StoredRate{QStringLiteral("BScanInit"), RateSettings()}.Save(1000);
    }
    void LoadSettings(const CRegistry&) override {
        m_parameters.ScanLength.SetValue(300);
        m_parameters.SetTimeBased(m_byTime);
    }
    void OnAfterInitDialog() override {
        CPulrec channel;
        const auto plate = Record(SampleInspections().front(), channel);
        OnMessage({MessageId::EncoderList});
        Hear(*plate, 0);
        if (!m_byTime)
            OnCommand(IdStartStop);
        for (int column = 0; column < 400; ++column)
            Hear(*plate, column);
        m_ascan.RefreshFromPulrec();
        ShowReadouts();
    }

private:
    void Hear(const BScanData& plate, int column) {
        CLinkDataRecord record;
        record.encoderConnected = 1;
        record.positions = {plate.IndexToPosition(float(column))};
        record.channels.emplace_back().scans.push_back(AScanPool().Take());
        CAScan& scan = *record.channels[0].scans[0];
        scan = *plate.GetAScan(column);
        scan.Invalidate();
        OnMessage({MessageId::AScanData, 0, static_cast<const CLinkDataRecord*>(&record)});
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
    {"bscan-live", [] { return new LiveBScanSample(false); }},
    {"bscan-live-by-time", [] { return new LiveBScanSample(true); }},
    {"camera", [] { return CameraWindowSample({42}); }},
    {"camera-two-pictures",
     [] {
         return CameraWindowSample({42, 180});
     }},
};
