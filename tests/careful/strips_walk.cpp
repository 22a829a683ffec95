#include "careful/strips_walk.h"

StripsWalk::StripsWalk(const QString& kind, const LiveCase& live, const StripFileFormat& format)
    : ScanWalk(kind, CSpecimen::Shape(), live.Imperial), m_desk(live), m_format(format) {
    m_alwaysAtFlank = true;
    m_probeOffsets = {0, 20};
}

std::vector<CPulrec*> StripsWalk::Channels() {
    return {m_desk.House.channels.GetChannelSettings(1),
            m_desk.House.channels.GetChannelSettings(2)};
}

void StripsWalk::Begin() {
    OpenScreen();
    m_desk.BeginScan();
    m_column = 0;
}

bool StripsWalk::IsScanning() {
    return m_desk.Screen && m_desk.Screen->GetState() == StripsDesk::State::Scanning;
}

std::vector<Leg> StripsWalk::Move(double way) {
    const int from = m_column + (way > 0 ? 1 : -1);
    m_column = std::clamp(m_column + int(way), 2, 240);
    const int stride = m_column >= from ? 1 : -1;
    m_desk.Sweep(from, m_column, stride, m_placeInColumn);
    const double step = m_desk.Screen->Inspection().Step * m_desk.Unit();
    std::vector<Leg> legs;
    for (int column = from; column != m_column + stride; column += stride) {
        const double place = (column + m_placeInColumn) * step;
        legs.push_back({.From = place, .To = place});
    }
    return legs;
}

QString StripsWalk::Save() {
    return m_desk.Save(qPrintable(NameOf(++m_saved)));
}

bool StripsWalk::Open(const QString& path) {
    JobContext job;
    m_opened = OpenStripFile(path, m_format, job).Data;
    return m_opened != nullptr;
}

std::vector<SeenPlace> StripsWalk::LookAt(bool opened) {
    return PlacesOf(opened ? *m_opened : m_desk.Screen->Inspection(), m_desk.Unit());
}

std::vector<SeenPlace> PlacesOf(const StripInspection& scan, double unit) {
    std::vector<SeenPlace> seen;
    for (size_t channel = 0; channel < scan.Strips.size(); ++channel) {
        const Strip& strip = scan.Strips[channel];
        int column = 0;
        for (const ColumnResult& result : strip.EvaluateAllSamples())
            if (const double begin = strip.PositionOf(column++) * unit; result.HasData)
                seen.push_back({{.Along = begin + scan.Step * unit / 2,
                                 .Reach = scan.Step * unit / 2,
                                 .WasPut = true},
                                result.Echo ? std::optional(result.Depth * unit) : std::nullopt,
                                channel});
    }
    return seen;
}
