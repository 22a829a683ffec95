#include "views/live/live_channel_screen.h"

#include "camera/camera_recording.h"
#include "foundation/logger.h"
#include "foundation/text.h"
#include "link/data_record.h"
#include "setup/instrument_dialog.h"
#include "views/scan/line_scan_data.h"

CDLGT_BaseScan::CDLGT_BaseScan(const LiveScanKind& kind, QWidget* parent)
    : CLiveLineScreen(kind, RulesOf(kind), GetActivePulrec().InInches(), parent),
      m_channel(GetActivePulrec()) {
    AddControl(&m_ascan, IdAScan);
    connect(&m_ascan, &LiveAScan::Shown, this, [this] { ShowReadouts(); });
}

CDLGT_BaseScan::~CDLGT_BaseScan() = default;

void CDLGT_BaseScan::OpenChannels() {
    m_channel.SendAllParams();
    PrepareChannel();
    m_ascan.SetChannel(m_channel);
    m_channel.SetOwnerWindow(this);
}

void CDLGT_BaseScan::SaveSettings(CRegistry& key) {
    m_channel.SetOwnerWindow({});
    for (const Param param : {Param::MeasMode, Param::MeasValue, Param::Averaging})
        m_channel.At(param).Uncover();
    m_channel.SaveToRegistry();
    CLiveLineScreen::SaveSettings(key);
}

// --- What it hears

intptr_t CDLGT_BaseScan::OnMessage(const Message& message) {
    if (message.id != MessageId::ParamValue)
        return CLiveLineScreen::OnMessage(message);
    if (Param(message.code) == Param::DacCurve)
        m_ascan.UpdateCurves();
    return 0;
}

void CDLGT_BaseScan::OnInstrumentAlarm(bool on) {
    m_services.Alarm.Take(on, {&m_channel}, *this);
    m_ascan.ShowBlinkingMessage(m_services.Alarm.Message());
}

void CDLGT_BaseScan::OnDataPacket(const CLinkDataRecord& record) {
    const CChannelAScans* item = ActiveChannelItem(record);
    if (!item) {
        if (!record.cut)
            Logger().Error("CDLGT_BaseScan::ProcessIncomingData no AScans received");
        return;
    }
    const std::span<CAScan* const> scans = m_ascan.ProcessIncomingData(*item);
    if (scans.empty())
        return;
    const LinePlace place = TakeRecord(record, int(scans.size()));
    if (place.What == LinePlace::Nowhere)
        return;
    if (place.What == LinePlace::First) {
        m_way = {};
        std::vector<CPulrecParam>& atStart = Scan().SettingsAtStart;
        atStart.clear();
        for (const Param param : {Param::PRF, Param::PulseWidth, Param::PulseShape,
                                  Param::Averaging, Param::MeasMode, Param::MeasValue})
            atStart.push_back(m_channel.At(param).InForce());
    }
    if (place.AfterGap)
        m_way.Break();
    AddAScans(m_way.Follow(
        scans, Acquisition().PositionsOf(place, scans.size(), record.positions, record.timeStamps),
        Scan().Imperial));
    const int columns = Scan().GetAScanCount();
    FollowPlace(place, CameraFrameOf(place.Position, Scan().ScanLength, columns), columns);
}

// --- What the operator asks for

std::vector<MenuEntry> CDLGT_BaseScan::Menu() const {
    std::vector<MenuEntry> menu = CLiveLineScreen::Menu();
    menu.push_back({Text::View, 0, {{Text::InstrumentItem, CmdInstrument}}});
    return menu;
}

void CDLGT_BaseScan::EnableControls() {
    CLiveLineScreen::EnableControls();
    m_menu.EnableItem(CmdInstrument, IsAtRest());
}

void CDLGT_BaseScan::OnCommand(int id) {
    if (id != CmdInstrument)
        CLiveLineScreen::OnCommand(id);
    else if (IsAtRest())
        CInstrumentDlg(this, m_channel).DoModal();
}

CLiveLineScreen::FileJob CDLGT_BaseScan::PrepareSaving(const QString& path,
                                                       const LiveCamera::ForFile& camera) {
    m_services.Gps.PutPlace(m_channel);
    Scan().Frames = camera.Still;
    Scan().Pictures = camera.Recording;
    FileJob write = PrepareFile(path);
    Scan().Pictures = {}; // the recording stays the camera's
    return write;
}
