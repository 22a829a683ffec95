// LONG_DAY_WIDTH=400 test_long_day takes a plate of so many millimetres: half a million A-scans.

#include "devtools/samples/cscan_samples.h"
#include "link/data_record.h"
#include "report/printer.h"
#include "support/line_scan_desk.h"
#include "support/operated_screen.h"
#include "views/cscan/screen/cscan_side_panel.h"
#include "views/cscan/screen/recorded_cscan.h"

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
            const CLinkDataRecord& record = **message.Data<const CLinkDataRecord*>();
            for (const CChannelAScans& item : record.channels)
                Received += std::ssize(item.scans);
            for (const int64_t stamp : record.timeStamps)
                LongestGap = std::max(LongestGap, stamp - std::exchange(LastStamp, stamp));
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
    /// Microseconds by the instrument's clock. It leaves pulses out when nobody takes its records.
    int64_t LastStamp = 0, LongestGap = 0;
    /// In the GUI thread's own time, which a busy machine doesn't stretch.
    double LastRecord = 0, LongestWait = 0;
};

struct LargeCScan : Operated<CDLGT_CScanPP> {
    explicit LargeCScan(const QString& path) {
        SetUp({.Path = path, .Kind = CScanKind::MotorXY});
        EXPECT_EQ(Open(path), ResultCode::Ok);
        show();
    }
    void Reprocess() {
        findChild<CScanSidePanel*>()->Normalized.click();
        EXPECT_TRUE(m_work.IsRunning());
        Wait();
    }
    ResultCode Report(const QString& path) const {
        CPrinter report;
        BuildReport(report, CScanReportExtent::Full);
        return report.ExportToPdf().SaveTo(path);
    }
};

class SideBySide : public testing::Test, public LineScanDesk<CountingBScan> {
protected:
    static constexpr int PulseRate = 200;

    SideBySide() : LineScanDesk({}, ScanStage::BScan, "BScan", "") {
        SetUpOnPlate(GetActivePulrec());
        GetActivePulrec().ChangeParamValue(Param::PRF, PulseRate);
        Choices().WriteFloat("ScanLength", 280);
    }
    QString WriteLargeFile() {
        CScanSample sample = CScanSampleOf(CScanSampleId::Motorised);
        auto& area = std::get<CMotorXYScanSettings>(sample.Setup);
        area.RegionWidth = float(std::max(qEnvironmentVariableIntValue("LONG_DAY_WIDTH"), 24));
        sample.Plate = {};
        return WriteCScanSample(sample, Folder.path());
    }
    /// While the scan runs.
    void Do(const char* what, const std::function<void()>& work) {
        const long placed = Screen->Placed;
        Screen->LongestWait = 0;
        const double before = CpuMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
        work();
        std::cout << what << " took " << CpuMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - before
                  << " ms of all cores; ";
        // Those that came while the GUI thread was busy are taken now.
        EXPECT_TRUE(WaitUntil([&] { return Screen->Placed > placed; }, Patience)) << what;
        std::cout << Screen->Placed - placed
                  << " A-scans were scanned meanwhile, the longest wait was " << Screen->LongestWait
                  << " ms" << std::endl;
    }
};

TEST_F(SideBySide, AScanMissesNoRecordWhileALargeFileIsWorkedOn) {
    const auto shots = [&] { return Instrument.Simulator.Order("shots").toLong(); };
    Order("silence on");
    const long unheard = shots(); // there was no screen yet
    const QString path = WriteLargeFile();
    PulserOperator::Settle();
    Order("silence off");
    Open();
    BeginScan();
    MoveTo(20);
    const long unplaced = Screen->Received - Screen->Placed;
    Screen->LongestGap = 0;
    Order("move 2 270");

    std::optional<LargeCScan> file;
    Do("Opening", [&] { file.emplace(path); });
    Do("Reprocessing", [&] { file->Reprocess(); });
    Do("Saving", [&] { file->Save(Folder.filePath("saved.mxyc")); });
    Do("Reporting",
       [&] { EXPECT_EQ(file->Report(Folder.filePath("report.pdf")), ResultCode::Ok); });
    Do("Opening the saved file", [&] { LargeCScan(Folder.filePath("saved.mxyc")); });
    Do("Closing", [&] { file.reset(); });
    Order("move 400 270"); // without steps, which would begin where it was before
    ASSERT_TRUE(
        WaitUntil([&] { return Readout(CBScanDialog::IdLength) == "L = 270 mm"; }, Patience));

    EXPECT_EQ(Screen->GetState(), State::Scanning);
    EXPECT_EQ(Screen->Received - Screen->Placed, unplaced);
    EXPECT_LT(Screen->LongestGap, 2 * 1'000'000 / PulseRate) << "pulses were left out";
    Order("silence on");
    const long sent = shots() - unheard;
    EXPECT_TRUE(WaitUntil([&] { return Screen->Received >= sent; }, Patience))
        << Screen->Received << " of " << sent;
}

} // namespace
