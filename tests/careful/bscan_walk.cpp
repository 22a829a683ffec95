#include "careful/bscan_walk.h"

#include "support/box_reader.h"

std::span<const Habit> BScanWalk::Habits() {
    static const std::vector<Habit> habits = [] {
        std::vector<Habit> all(ScanWalk::Habits().begin(), ScanWalk::Habits().end());
        all.push_back({"encoder", 2, {0, 1}});
        all.push_back({"rename", 1, {}});
        all.push_back({"backwards", 1, {0, 0, 1}});
        return all;
    }();
    return habits;
}

bool BScanWalk::Open(const QString& path) {
    const BoxReader yes; // it is to be read with its own A-scan forming
    m_opened = std::make_unique<Operated<CBScanPPDlg>>();
    m_opened->show();
    return m_opened->Open(path) == ResultCode::Ok;
}

std::vector<SeenPlace> BScanWalk::LookAt(bool opened) {
    return PlacesOf(opened ? *m_opened->Scan().Data() : m_desk.Screen->Scan(), m_desk.Unit());
}

std::vector<SeenPlace> PlacesOf(const BScanData& scan, double unit) {
    constexpr double ColumnReach = 0.8; // its A-scan was taken not farther away
    std::vector<SeenPlace> seen;
    for (int column = 3; column < scan.GetAScanCount(); column += 3) {
        const double along = scan.IndexToPosition(float(column)) * unit;
        const double depth = scan.GetDepth(column);
        seen.push_back({{.Along = along, .Reach = ColumnReach},
                        depth < 0 ? std::nullopt : std::optional(depth * unit)});
    }
    return seen;
}
