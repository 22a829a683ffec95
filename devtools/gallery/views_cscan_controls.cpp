#include "devtools/gallery/gallery.h"
#include "devtools/samples/cscan_samples.h"
#include "views/cscan/control/cscan_ctrl.h"
#include "views/cscan/control/end_view.h"
#include "views/cscan/cscan_virtual_ascan.h"

namespace {

/// A sample in the control and its end view, without a screen around them.
class CScanPanel : public QWidget {
public:
    CScanPanel(CScanSampleId id, void (*look)(CScanData&)) : m_scan(Record(CScanSampleOf(id))) {
        look(*m_scan);
        resize(785, 541);
        m_plan.setGeometry(215, 0, 570, 541);
        m_end.setGeometry(0, 0, 200, 350);
        m_plan.SetData(m_scan.get());
    }

private:
    std::unique_ptr<CScanData> m_scan;
    CCTLT_CScan m_plan{this};
    CCTL_EndView m_end{m_plan, this};
};

void Measured(CScanData& scan) {
    scan.View.Cursors = {{{true, 18}, {true, 44}, {true, 10}, {true, 22}, {true, 5}, {true, 10}}};
    scan.View.Mark = {26, 36};
}

void Thicknesses(CScanData& scan) {
    scan.View.DistanceMap = scan.View.ThicknessMask = true;
}

void Profiled(CScanData& scan) {
    scan.View.Flipped = scan.View.DistanceMap = true;
    scan.View.Section = {CScanSectionState::Kind::Line, 66, 20};
}

void WithVirtualAScan(CScanData& scan) {
    scan.View.Line = VirtualLineThrough(scan, 60, {95, 30});
}

template <CScanSampleId Id, void (*Look)(CScanData&)>
QWidget* MakeCScanPanel() {
    return new CScanPanel(Id, Look);
}

} // namespace

static const GalleryTable cscanControlEntries{
    {"cscan-control", MakeCScanPanel<CScanSampleId::Flat, Measured>},
    {"cscan-control-inches", MakeCScanPanel<CScanSampleId::Inches, Profiled>},
    {"cscan-control-pipe", MakeCScanPanel<CScanSampleId::Pipe, Thicknesses>},
    {"cscan-control-floor-map", MakeCScanPanel<CScanSampleId::FloorMap, WithVirtualAScan>},
};
