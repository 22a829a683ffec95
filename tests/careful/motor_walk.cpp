#include "careful/motor_walk.h"

#include <cmath>

MotorWalk::MotorWalk(const LiveCase& live)
    : ScanWalk("motorised scan", PlatePatch(), live),
      m_desk(MotorPatch(ScanPattern::Width, 0, live.Imperial), live.Generation),
      m_setup(
          std::get<CMotorXYScanSettings>(MotorPatch(ScanPattern::Width, 0, live.Imperial).Setup)),
      m_unit(live.Imperial ? 25.4 : 1) {
    m_alwaysAtFlank = m_mayViewGate = true;
}

void MotorWalk::Begin() {
    m_desk.Open();
    m_desk.GetReady();
    m_desk.Start();
    const bool isEmpty = LacksSurface(); // then nothing is recorded
    EXPECT_TRUE(m_desk.Soon([&] { return m_desk.Count() > 1 || (isEmpty && Where().Line == 0); }));
    m_scanning = true;
}

MotorWalk::Spot MotorWalk::Where() {
    const QStringList place = m_desk.Instrument.Simulator.Order("where").split(u' ');
    const double line =
        (place.value(1).toDouble() - m_setup.OffsetY) / (m_setup.ScanPitch * m_unit);
    return {place.value(0).toDouble(), int(std::floor(line + 0.01))};
}

/// The motor goes by itself, line by line and back again.
std::vector<Leg> MotorWalk::Move(double way) {
    const double begin = m_setup.OffsetX, end = begin + m_setup.RegionWidth * m_unit;
    const Spot from = Where();
    const auto gone = [&] {
        const Spot now = Where();
        return std::abs(now.X - from.X) + (now.Line - from.Line) * (end - begin) > std::abs(way) ||
               !m_desk.Instrument.Simulator.Ask([](auto& it) { return it.Drives(); });
    };
    EXPECT_TRUE(m_desk.Soon(gone));
    const Spot to = Where();
    m_desk.Listen(); // the screen has what was recorded until now
    // A cell that it jumps over gets the next one's A-scan, which may be from behind other water.
    const double cell = m_setup.ScanIdx * m_unit;
    // What it met before and meets meanwhile lies near all cells; nobody knows where.
    std::vector<Leg> legs = {{.From = begin, .To = end, .Across = -1000}};
    for (int line = from.Line; line <= to.Line; ++line) {
        const bool back = line % 2 != 0;
        legs.push_back({.From = line == from.Line ? from.X
                                : back            ? end
                                                  : begin,
                        .To = line == to.Line ? to.X + (back ? cell : -cell)
                              : back          ? begin
                                              : end,
                        .Across = m_setup.OffsetY + line * m_setup.ScanPitch * m_unit});
    }
    return legs;
}

/// In a silence the motor's last word may get lost. Then it tells by standing there for a while.
void MotorWalk::End() {
    m_desk.CatchUp();
    EXPECT_TRUE(m_desk.Soon([this] {
        m_desk.Screen->Time += std::chrono::milliseconds(100);
        const auto& clear = m_desk.Screen->Control<QAbstractButton>(CDLGT_CScan::IdClear);
        return clear.text() == LangText(Text::Clear);
    }));
    EXPECT_TRUE(m_desk.Ends());
    m_scanning = false;
}

bool MotorWalk::Open(const QString& path) {
    JobContext job;
    m_opened = OpenCScan(CScanKind::MotorXY, path, job).Data;
    return m_opened != nullptr;
}

std::vector<SeenPlace> MotorWalk::LookAt(bool opened) {
    // The motor doesn't wait for a busy machine: what it passed meanwhile is empty.
    return PlacesOfMotorScan(opened ? *m_opened : m_desk.Scan(), false);
}

std::vector<SeenPlace> PlacesOfMotorScan(const CScanData& scan, bool withEmpty) {
    const auto& setup = std::get<CMotorXYScanSettings>(scan.Setup());
    const double cell = double(scan.Grid().RowSize);
    std::vector<SeenPlace> seen;
    for (int column = 1; column < scan.Grid().Columns - 1; ++column)
        for (int row = 0; row < scan.Grid().Rows; ++row)
            if (withEmpty || scan.AScanAt({row, column}))
                seen.push_back({{.Along = setup.OffsetX + (column + 0.5) * cell,
                                 .Across = setup.OffsetY + row * cell,
                                 .Reach = cell / 2},
                                scan.Distance({row, column})});
    return seen;
}
