#include "careful/bscan_walk.h"

#include "support/box_reader.h"

BScanWalk::BScanWalk(const LiveCase& live)
    : ScanWalk("B-scan", CSpecimen::Shape(), live.Imperial), m_desk(live) {}

void BScanWalk::Begin() {
    m_desk.Open();
    m_desk.BeginScan();
    m_place = 0;
}

bool BScanWalk::IsScanning() {
    return m_desk.Screen->GetState() == BScanDesk::State::Scanning;
}

std::vector<Leg> BScanWalk::Move(double way) {
    const double from = std::exchange(m_place, std::clamp(m_place + way, 0.0, 270.0));
    m_desk.MoveTo(int(m_place));
    return {{.From = from, .To = m_place}};
}

void BScanWalk::Save() {
    DialogScript script;
    m_path = m_desk.Save(script);
}

bool BScanWalk::Open() {
    const BoxReader yes; // it is to be read with its own A-scan forming
    m_opened = std::make_unique<Operated<CBScanPPDlg>>();
    m_opened->show();
    return m_opened->Open(m_path) == ResultCode::Ok;
}

std::vector<ScanWalk::Seen> BScanWalk::LookAt(bool opened) {
    constexpr double ColumnReach = 1.2; // the encoder and the speed of the probe
    const BScanData& scan = opened ? *m_opened->Scan().Data() : m_desk.Screen->Scan();
    std::vector<Seen> seen;
    for (int column = 3; column < scan.GetAScanCount(); column += 3) {
        const double along = scan.IndexToPosition(float(column)) * m_desk.Unit();
        const double depth = scan.GetDepth(column);
        seen.push_back({{.Along = along, .Reach = ColumnReach},
                        depth < 0 ? std::nullopt : std::optional(depth * m_desk.Unit())});
    }
    return seen;
}
