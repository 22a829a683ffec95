#pragma once

#include "support/cscan_desk.h"
#include "ui/theme.h"

/// The simulated specimens begin so far from the microphones.
inline constexpr double Edge = Workbench::EdgeOfArea;

inline const CScanSample HandPatch{.Setup = CXYScanSettings{.ScanIdx = 4, .ZeroLineOffset = -Edge}};

struct HandDesk : LiveCScanDesk {
    explicit HandDesk(const CScanSample& sample = HandPatch, int16_t generation = 2)
        : LiveCScanDesk(sample, generation) {
        Instrument.Calibrate(CalibrationKind::Airborne, CalibrationFile::Main);
        Order("specimen patch");
        Order("probe 50 300"); // beside every area
    }
    void WarmUp() {
        ASSERT_TRUE(Soon([&] { return IsWaiting(); }));
        Screen->Time += std::chrono::seconds(3);
        ASSERT_TRUE(Soon([&] { return !IsWaiting(); }));
    }
    void Begin() {
        Open();
        WarmUp();
    }
    void PutProbe(double along, double away) {
        Order(QString("probe %1 %2").arg(along).arg(away));
        Rest();
    }
    /// The probe stays for a moment.
    void Rest() {
        Listen();
        Screen->Time += std::chrono::milliseconds(500);
        Listen();
    }
    void Raster(const QString& area) {
        Order("hurry on");
        Order("raster " + area);
        ASSERT_TRUE(Soon([&] {
            Listen();
            Screen->Time += std::chrono::milliseconds(40); // as four records need
            return !Instrument.Simulator.Ask([](auto& it) { return it.RasterLeft(); });
        }));
        Order("hurry off");
        PutProbe(50, 300);
    }
    size_t Count() const { return Scan().Records().Count(); }
    int Tracking() { return Unpacker(Instrument.Simulator.Received(4124).back()).Take<int32_t>(); }
    bool IsRed(int id) const {
        return Screen->FindControl(id)->palette().window() == ThemeColor(ThemeFloorMapMark);
    }
};

inline CScanSample FloorSample(bool swivelling, bool behind) {
    CFloorMapSettings setup{.base = 100,
                            .microphonePos =
                                behind ? MicrophonePlace::Behind : MicrophonePlace::OnTheShell,
                            .ProbeSwiveling = swivelling,
                            .Range = 100};
    setup.SetZeroLineOffset(behind ? -100 : 100);
    return {.Setup = setup, .Range = 100, .GateStart = 10, .GateEnd = 95};
}
