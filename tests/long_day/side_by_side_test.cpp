// LONG_DAY_WIDTH=400 test_long_day takes a plate of so many millimetres: half a million A-scans.

#include "app/screens.h"
#include "devtools/samples/cscan_samples.h"
#include "link/data_record.h"
#include "support/line_scan_desk.h"
#include "views/cscan/control/cscan_ctrl.h"

#include <ctime>
#include <iostream>

namespace {

double CpuMilliseconds(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

struct CountingBScan : CBScanDialog {
    intptr_t OnMessage(const Message& message) override {
        if (message.id == MessageId::AScanData) {
            for (const CChannelAScans& item : (*message.Data<const CLinkDataRecord*>())->channels)
                Received += std::ssize(item.scans);
            const double now = CpuMilliseconds(CLOCK_THREAD_CPUTIME_ID);
            LongestWait = std::max(LongestWait, now - std::exchange(LastRecord, now));
        }
        return CBScanDialog::OnMessage(message);
    }
    void AddAScans(std::span<const PlacedAScan> scans) override {
        Placed += std::ssize(scans);
        CBScanDialog::AddAScans(scans);
    }
    long Received = 0, Placed = 0;
    /// In the GUI thread's own time, which a busy machine doesn't stretch.
    double LastRecord = 0, LongestWait = 0;
};

class SideBySide : public testing::Test, public LineScanDesk<CountingBScan> {
protected:
    SideBySide() : LineScanDesk({}, ScanKind::BScan, "BScan", "") {
        SetUpOnPlate(GetActivePulrec());
        GetActivePulrec().ChangeParamValue(Param::PRF, 200);
        Choices().WriteFloat("ScanLength", 280);
    }
    QString WriteLargeFile() {
        CScanSample sample = CScanSampleOf(CScanSampleId::Motorised);
        auto& area = std::get<CMotorXYScanSettings>(sample.Setup);
        area.RegionWidth = float(std::max(qEnvironmentVariableIntValue("LONG_DAY_WIDTH"), 24));
        sample.Plate = {};
        return WriteCScanSample(sample, Folder.path());
    }
};

TEST_F(SideBySide, AScanMissesNoRecordWhileALargeFileOpens) {
    const auto shots = [&] { return Instrument.Simulator.Order("shots").toLong(); };
    Order("silence on");
    const long unheard = shots(); // there was no screen yet
    const QString path = WriteLargeFile();
    PulserOperator::Settle();
    Order("silence off");
    Open();
    BeginScan();
    MoveTo(20);
    const long unplaced = Screen->Received - Screen->Placed, placedBefore = Screen->Placed;
    Screen->LongestWait = 0;
    Order("move 2 270");

    const double before = CpuMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
    const std::unique_ptr<CBaseDialog> window(
        OpenScreen(Screens(), ScreenId::CScanXYPP, {.Path = path, .Kind = CScanKind::MotorXY}));
    const auto* plan = window->findChild<CCTLT_CScan*>();
    ASSERT_TRUE(WaitUntil([&] { return plan->Data() != nullptr; }, 4 * Patience));
    const long placedMeanwhile = Screen->Placed - placedBefore;
    const double opening = CpuMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - before;
    MoveTo(270, 400);
    std::cout << plan->Data()->Records().Count() << " A-scans in " << QFileInfo(path).size()
              << " bytes took " << opening << " ms of all cores; " << placedMeanwhile
              << " were scanned meanwhile, the longest wait was " << Screen->LongestWait << " ms\n";

    EXPECT_GT(placedMeanwhile, 0);
    EXPECT_EQ(Screen->GetState(), State::Scanning);
    EXPECT_EQ(Screen->Received - Screen->Placed, unplaced);
    Order("silence on");
    const long sent = shots() - unheard;
    EXPECT_TRUE(WaitUntil([&] { return Screen->Received >= sent; }, Patience))
        << Screen->Received << " of " << sent;
}

} // namespace
