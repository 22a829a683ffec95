#pragma once

#include "model/trace_store.h"
#include "signal/saft.h"
#include "views/scan/incoming_ascans.h"
#include "views/scan/line_scan_data.h"
#include "views/tofd/tofd_display.h"

#include <QImage>

class CAScanEvaluator;
struct CScanPPInput;

/// A length or a height that the operator has measured. It keeps its place in the recorded traces,
/// whatever is done to the picture: samples are those of the traces, and an end that was picked on
/// the depth axis lies between two.
struct MeasurementItem {
    int Column1 = 0;
    double Sample1 = 0; ///< of a height the upper end
    int Column2 = 0;
    double Sample2 = 0;
    QRect Label = {}; ///< as a view of 800 x 600 placed it last; empty when out of sight
    bool IsHeight() const { return Column1 == Column2; }
    bool operator==(const MeasurementItem&) const = default;
};

/// The piece of a scan around the lateral wave that the operator has picked; all ends included.
struct TofdWindow {
    int Left = 0, Right = 0;
    int FirstSample = 0, LastSample = 0;
    int Reference = 0; ///< the column by which the others go
    bool operator==(const TofdWindow&) const = default;
};

/// How the operator looks at the scan, kept with the file.
struct TofdViewState {
    int CursorColumn = -1; ///< whose A-scan is shown
    bool FollowCursor = false;
    bool CalibrationPicked = false; ///< the zero line was marked
    int ZeroLineColumn = -1;        ///< there; unknown in older files
    bool operator==(const TofdViewState&) const = default;
};

/// What a live scan begins with, beside the settings of its channel.
struct TofdMapSetup {
    bool Imperial = false;
    float Separation = 0;
    int Length = 0;
    int SampleCount = 0;
    int16_t AScanLogic = TraceLogic::Minimum;
};

/// The number of a file as a TraceLogic; one that is none leaves the first trace.
constexpr int16_t ToTraceLogic(int16_t number) {
    return TraceLogic::IsKnown(number) ? number : TraceLogic::Off;
}

/// A TOFD scan: one line of raw traces and a gain for each column, what the operator has done with
/// them, and the picture that follows from both. The traces never change, so every step can be
/// undone; the picture is always made in one order: decode, shift, subtract, scale, linearise,
/// SAFT. Whatever changes the picture has made it anew when it returns, on all processors.
class TofdData : public LineScanData {
public:
    /// Files hold rows but not the height of the picture, so that is the same everywhere.
    static constexpr int ViewHeight = 484;
    /// The fewest columns of a new scan.
    static constexpr int MapWidth = 551;
    static constexpr int MaxMeasurements = 10;
    /// More in a file is damage.
    static constexpr int MaxColumns = 100'000, MaxSamples = 4096;

    /// The lines of a scan; all of them begin empty.
    struct Layout {
        int Columns = 0, Samples = 0;
        bool Times = false;
        bool Flipped = false;
    };
    explicit TofdData(const Layout& layout);
    ~TofdData() override;

    /// How many columns a new scan of this length has.
    static int ColumnsOfMap(int length, bool imperial);
    /// An empty scan with the live channel's settings. Null for a set-up that is not allowed.
    static std::unique_ptr<TofdData> CreateMap(const TofdMapSetup& setup, CPulrec& liveChannel,
                                               const TofdDisplay& display = {});
    /// A scan of another view's A-scans. Null for a length or spacing that is none, or without any
    /// A-scan.
    static std::unique_ptr<TofdData> FromScanInput(const CScanPPInput& input);

    // --- The set-up
    float ProbeSeparation = 0; ///< changed by SetProbeSettings
    int16_t Averaging = 0;
    int16_t AScanLogic = TraceLogic::Minimum;
    std::array<float, CurveWidth> TcgTable{}; ///< of the time of the scan
    QString GetScanTypeName() const;
    float GetScale() const override { return Spacing.value_or(GetStep()); }

    // --- Lines (tofd_data.cpp)
    int GetAScanCount() const override { return int(m_gains.size()); }
    int SampleCount() const { return m_traces.SampleCount(); }
    /// As recorded; it lasts until the next call.
    const CAScan* GetAScan(int column) const override;
    /// Empty where nothing was recorded, and outside the scan.
    TraceRecord Traces(int column) const;
    /// With something that has a place: a line whose surface was not seen has none.
    bool IsFilled(int column) const { return Traces(column).HasSamples() && !IsLeftOut(column); }
    float GainAt(int column) const { return m_gains[size_t(column)]; }
    /// Decoded, shifted and without what was removed; empty for a column that is not filled.
    std::vector<int32_t> Amplitudes(int column) const;
    /// The column as the A-scan pane shows it: ordinates from 0 to 1024, with the line's gain.
    std::vector<int32_t> Ordinates(int column) const;

    /// In the material, from one column to the next.
    double ColumnDistance() const { return double(ScanLength) / std::max(GetAScanCount() - 1, 1); }
    /// Mirrors the scan with all that was done to it. Takes the cursor away, and goes back to the
    /// first column.
    void ReverseDirection();

    // --- Gains
    /// After a change of settings or segments: the gains of the lines, and the picture.
    void Reevaluate();
    bool IsStandardLevelOn() const { return BaseSettings().HasStandardLevel(); }
    bool CanUseStandardLevel() const override;
    void SetStandardLevel(bool on);

    // --- Times and depths (tofd_depth.cpp). Rows are those of the whole picture.
    /// Of the base settings.
    TofdGeometry Geometry() const;
    /// Nothing when the lateral wave comes too late: then nothing can be linearised or measured.
    std::optional<DepthScale> GetDepthScale() const { return Geometry().FindDepthScale(); }
    /// These three are for the time axis.
    int RowToSample(int row) const;
    int SampleToRow(int sample) const;
    double RowToTime(int row) const;
    /// On either axis; nothing above the lateral wave.
    std::optional<double> RowToDepth(int row) const;

    struct ProbeSettings {
        float Velocity = 0, ProbeDelay = 0, Separation = 0;
        bool operator==(const ProbeSettings&) const = default;
    };
    /// With other probes. A new velocity keeps the recorded time, and the present probe delay a
    /// zero line that was marked, or found by the interface gate.
    TofdGeometry GeometryWith(const ProbeSettings& settings) const;
    /// False when there is no depth scale now; linearisation has then ended.
    bool SetProbeSettings(const ProbeSettings& settings);
    /// What the operator has found out about the probes stays.
    void RestoreRecordedSettings() override;
    enum class ZeroLine { Marked = 0, NoDepthScale = 1, ImpossibleDelay = 2 };
    /// Finds the probe delay with which the lateral wave lies at this sample of a column. Where
    /// straightening moves that column, the line goes too. With ImpossibleDelay nothing has
    /// changed; otherwise as SetProbeSettings.
    ZeroLine MarkZeroLine(int column, int sample);

    bool IsLinearized() const { return m_linearized; }
    /// Switching takes the cursor away; off ends SAFT. Nothing without a depth scale.
    void SetLinearized(bool on);
    bool IsSaftOn() const { return !m_saftPicture.isNull(); }
    /// On linearises.
    void SetSaft(bool on);

    // --- Measurements (tofd_measurements.cpp)
    std::vector<MeasurementItem> Measurements; ///< at most MaxMeasurements
    /// Where the recorded sample of a column is shown now, and back.
    int RowOfSample(int column, double sample) const;
    double SampleAtRow(int column, int row) const;
    /// An end that lies above the lateral wave has no depth with these probes. On the depth axis
    /// there is no place for it: linearisation, and new settings of the probes while it is on, take
    /// such measurements away.
    int CountWithoutDepth(const TofdGeometry& probes) const;

    // --- The lateral wave (tofd_lateral_wave.cpp)
    /// Narrowed to the columns that could be aligned; nothing while it is off.
    std::optional<TofdWindow> StraightenWindow() const {
        return m_straightened ? m_window : std::nullopt;
    }
    bool IsStraightened() const { return m_straightened; }
    bool IsLateralWaveRemoved() const { return !m_removedWave.empty(); }
    /// In place of an earlier straightening and removal. False when no column could be aligned;
    /// both are off then.
    bool StraightenColumns(const TofdWindow& window);
    /// False when some columns of that window were aligned by another echo, or not at all: it is
    /// more than the lateral wave.
    bool IsAlignedAlong(const TofdWindow& window) const;
    /// Straightens, and subtracts the reference column's window from all aligned columns.
    bool RemoveLateralWave(const TofdWindow& window);
    /// Straightening stays.
    void RestoreLateralWave();
    /// Ends the removal, too.
    void EndStraightening();
    /// Brings back what has ended since; no other window may have been aligned meanwhile.
    void ResumeStraightening();
    /// By how many samples straightening has moved a column up.
    int ShiftAt(int column) const { return m_straightened ? m_shifts[size_t(column)] : 0; }

    // --- The picture (tofd_picture.cpp)
    /// A pixel for each column and row, indexed by TofdLevel, with the display's colours. It may be
    /// very wide: draw a copy() of the part that is in sight.
    const QImage& Picture() const { return m_picture; }
    /// How the linearised picture lies in the material.
    SaftFocus::Grid DepthGrid() const;
    /// For the screen: the SAFT picture while that is on.
    const QImage& ShownPicture() const { return IsSaftOn() ? m_saftPicture : m_picture; }
    /// At least ViewHeight; just that while linearised.
    int ImageRows() const { return m_linearized ? ViewHeight : RowsAtZoom(m_zoomLevel); }
    const TofdDisplay& Display() const { return m_display; }
    void SetDisplay(const TofdDisplay& display);

    int ZoomLevel() const { return m_zoomLevel; }
    int MaxZoomLevel() const;
    int RowsAtZoom(int level) const;
    /// 0 for a level that there is not.
    int GetZoomPercent(int level) const;
    /// The time at the top of the view stays, as far as it can.
    void SetVerticalZoom(int level);

    TofdViewState View; ///< kept here by the view

    // --- A scan that is being recorded (tofd_placement.cpp). Only the new columns are drawn.
    /// Each fills the columns of its way. Of those that were taken in a column the last one wins.
    /// Nothing for an A-scan of another length.
    void AddAScans(std::span<const PlacedAScan> scans);
    bool HasScanData() const;
    /// Where the probes were last; outside the scan its nearer end.
    struct Head {
        int Column = 0;
        bool OnMap = true;
    };
    const std::optional<Head>& LiveHead() const { return m_head; }
    /// The scan has ended.
    void ForgetHead() { m_head.reset(); }
    /// The first column with which a view of this width keeps the probes in sight.
    int FollowHead(int firstColumn, int viewWidth) const;

    // --- For readers
    /// Begins as silence. Threads can fill a line's arrays side by side once it is there.
    WritableTraces WritableLine(int column);
    /// When all lines are in place.
    void LeaveOutMissingSurfaces();
    /// All that was done to a scan.
    struct Processing {
        TofdDisplay Display = {};
        int ZoomLevel = 0;
        bool Linearized = false, SaftOn = false, LateralWaveRemoved = false;
        std::optional<TofdWindow> Straightened = {};
        /// Of all measurements, between the whole samples or rows that they have in files.
        std::vector<std::pair<double, double>> ExactEnds = {};
    };
    /// When lines, settings, view and measurements are in place: does what can be done of it, drops
    /// what lies outside the scan, and makes the picture, once. The ends of measurements are still
    /// those of files, see EndForFile.
    void ApplyViewState(const Processing& processing);
    /// In files an end is a row while the scan is linearised, else a sample as it is shown.
    int EndForFile(int column, double sample) const;

private:
    /// Columns that one A-scan may fill, both ends included.
    struct Stretch {
        const CAScan* Scan = nullptr;
        int First = 0, Last = 0;
        int Own = 0; ///< where it was taken
    };

    bool IsLeftOut(int column) const;
    /// Behind an interface gate a line may begin with any half wave, so all have a say.
    void FindLateralWave();
    void SwitchStraightening(bool on);
    /// Microseconds by which straightening has moved the column in which it was marked up.
    double ShiftOfZeroLine() const;
    /// Nothing leaves the delay as it is. False when there is no depth scale now.
    bool SetProbes(float velocity, std::optional<float> delay);
    std::optional<float> DelayAtZeroLine(const ProbeSettings& settings) const;
    void WriteAmplitudes(int column, std::span<int32_t> amplitudes) const;
    CAScanProcParams ScalingOf(const CPulrec& settings, float gain) const;
    /// That of the settings, or the one that brings the line to their standard level.
    static float GainFor(const CAScanEvaluator& evaluator, const TraceRecord& traces);
    void UpdateGains();
    void SwitchAxis(bool linearized);
    bool HasDepths(const MeasurementItem& item, const TofdGeometry& probes) const;
    void DropWithoutDepth();
    void TakeMeasurementsOfFile(std::span<const std::pair<double, double>> exactEnds);

    /// Walks from the reference column to one side; gives the last column that it could align.
    int AlignSide(const TofdWindow& window, int step, std::span<int> shifts) const;
    void StayWithMost(const TofdWindow& window, std::span<int> shifts) const;
    bool FindShifts(TofdWindow window);
    /// The sample of the straightened picture at which the removed wave begins.
    int FirstOfWave() const;
    void TakeRemovedWave();

    ColumnRenderer MakeRenderer() const;
    void RenderImage();
    void RenderColumns(std::span<const int> columns);
    void RenderColumn(int column, const ColumnRenderer& renderer, std::span<uint8_t> levels) const;
    void ComputeSaftImage();

    bool Fits(const CAScan& scan) const;
    void TakeLines(std::span<const Stretch> stretches);

    TraceStore m_traces; ///< in the order of recording; all else is by column
    /// Of an opened scan, in that order, too: lines without a surface. Files keep them.
    std::vector<bool> m_leftOut;
    int m_lateralWave = 0; ///< its sample in lines that begin with it, behind an interface gate
    std::vector<float> m_gains;
    std::vector<ColumnState> m_states; ///< of a scan that is being recorded
    mutable CAScan m_shownLine;

    // These two stay until the next window is aligned, also while they are not in use.
    std::optional<TofdWindow> m_window;
    std::vector<int> m_shifts;
    bool m_straightened = false;
    std::vector<int32_t> m_removedWave; ///< the reference column's; empty if it was only shifted
    bool m_linearized = false;

    TofdDisplay m_display;
    int m_zoomLevel = 0;
    QImage m_picture;
    QImage m_saftPicture; ///< null while SAFT is off

    std::optional<Head> m_head;
};
