#pragma once

#include "foundation/file_writer.h"
#include "foundation/messages.h"
#include "model/ascan_pool.h"
#include "model/channel/channel_ports.h"
#include "model/channel/modes.h"
#include "model/channel/pulrec_param.h"
#include "model/channel/pulrec_state.h"
#include "model/instrument.h"
#include "model/length_unit.h"
#include "signal/geometry.h"
#include "signal/spectrum.h"
#include "signal/trace_logic.h"

#include <QString>

#include <array>
#include <bitset>
#include <initializer_list>
#include <memory>
#include <optional>

class CDGSData;
class CTemplateData;
class CameraFrameSet;

/// How a channel is made.
enum class ChannelKind {
    Offline, ///< recorded or scratch: never talks to the instrument
    Live,    ///< a channel of the connected instrument
};

/// A measurement for the operator. Where there was nothing to measure, -1 and the text for that.
struct Readout {
    float Value = -1;
    QString Text;
};

/// The model of one ultrasonic channel: its 64 parameters, gates and curves, and the A-scan that
/// it shows. Owned by a screen; needs neither a window nor an instrument. Its operations are
/// grouped by concern, one source file each (pulrec_<concern>.cpp); the arithmetic is in signal/.
class CPulrec {
public:
    explicit CPulrec(ChannelKind kind = ChannelKind::Offline);
    ~CPulrec();
    CPulrec(const CPulrec&) = delete;
    CPulrec& operator=(const CPulrec&) = delete;

    /// Takes over the other's settings and A-scan. Never its way to the instrument.
    void CopyFrom(const CPulrec& other);

    // --- Parameters: access (pulrec_access.cpp)
    CPulrecParam& At(Param param) { return m_params[size_t(param)]; }
    const CPulrecParam& At(Param param) const { return m_params[size_t(param)]; }
    /// -1 for a number that is no parameter; GetParamInt knows the freeze state besides.
    float GetParamFloat(Param param) const;
    int GetParamInt(Param param) const;
    DisplayMode GetDisplayMode() const { return DisplayMode(GetParamInt(Param::Display)); }
    DacMode GetDacMode() const { return DacMode(GetParamInt(Param::DACMode)); }
    MeasuringMode GetMeasMode() const { return MeasuringMode(GetParamInt(Param::MeasMode)); }
    ReadoutKind GetReadoutKind() const { return ReadoutKind(GetParamInt(Param::MeasValue)); }
    bool InInches() const { return MetricUnit == LengthUnit::Inches; }
    /// A gate fills the display.
    bool InGateView() const { return GateView.InForce; }
    /// Sets the value also while the parameter is disabled.
    void SetParamValue(Param param, float value);
    /// Sets a list whose items have names: `SetChoice(DacMode::Tcg)`.
    void SetChoice(ListItem auto item) { SetParamValue(ParamOf<decltype(item)>, ValueOf(item)); }
    void MarkParamChanged(Param param);
    bool IsAnyParamChanged(std::initializer_list<Param> params) const;
    void SetOwnerWindow(const TargetRef& owner);
    const TargetRef& OwnerWindow() const { return m_ownerWindow; }
    enum Page {
        BasicsPage,
        PulserPage,
        ReceiverPage,
        GateAPage,
        GateBPage,
        AlarmPage,
        DacPage,
        MeasurePage,
        SpectrumPage
    };
    void SelectPage(int page);
    int CurrentPage() const { return m_currentPage; }
    static constexpr int PageCount = 10, PageSlots = 5;
    /// The parameter in a slot of a page; None for an empty one. The alarm page follows SetupGate.
    Param PageParam(int page, int slot) const;
    /// After a change of SetupGate: the alarm page shows the other gate.
    void UpdateAlarmPage();
    void SetTemplateMode(bool on);
    bool IsEnabledOnRecordedChannel(Param param) const;
    /// The operator may change it now.
    bool IsOpen(Param param) const;
    /// All that follows from what is set, from the modes that are on and from what the instrument
    /// can do: limits, locks, delays, and what stands in place of what was set. Whoever changes
    /// one of these ends in it. (pulrec_settle.cpp)
    void Settle();
    /// What was set on an instrument of another type, and this one can't do. It does the nearest.
    std::vector<Param> LimitedByInstrument() const;
    void ResetPulseSettings();
    void SendLowCut();
    void SendHighCut();
    void SetPRFEnabled(bool enabled);
    void SetInstrumentFlag4118(bool normalise);
    int GetTOFAccuracy() const;
    void ApplyAppSettings();

    // --- Parameters: definition (pulrec_define.cpp, param_table.cpp)
    /// All parameters anew, at their defaults, for the current unit and instrument.
    void DefineParams();
    /// Just this one.
    void DefineParam(Param param);

    // --- The instrument (pulrec_send.cpp)
    /// Stands in front of every message to the instrument: live, not recorded, connected.
    bool MaySend() const;
    /// One value by its number, if the channel may send.
    void SendValue(Param param, float value) const;
    void SendAllParams();
    /// Of a gate view: how much longer the interface gate is, or that it no longer is.
    void SendIEGate() const;

    // --- Changing parameters (pulrec_steps.cpp, pulrec_side_effects.cpp)
    void StepParamUp(Param param);
    void StepParamDown(Param param);
    void ChangeParamValue(Param param, float value);
    /// By the step that the operator has chosen for the keys up and down.
    void StepGain(bool up);
    void OnGainChanged();
    void SetFreezeMode(FreezeMode state);
    /// Where the freeze key leads.
    FreezeMode NextFreeze() const;
    /// Goes live unless the channel is recorded, or its owner decides that.
    void Unfreeze();
    /// Goes live in any case; nothing when it is.
    void LeaveFreeze();
    bool CanUseAws() const;
    bool IsSpectrumAvailable() const;
    /// Carries all marked changes through: processing, gates, readouts, the owner's messages.
    /// (pulrec_process.cpp)
    void ApplyParamChanges();

    // --- A-scans (pulrec_process.cpp)
    CAScan& CurrentAScan() { return *m_currentAScan; }
    const CAScan& CurrentAScan() const { return *m_currentAScan; }
    void SetCurrentAScan(CAScan& scan);
    void SetCurrentAScanFromArrays(std::span<const int16_t> first, std::span<const int16_t> second,
                                   std::span<const int32_t> firstTimes = {},
                                   std::span<const int32_t> secondTimes = {});
    bool SplitIEAScan(CAScan& scan) const;
    void SplitIEAScansParallel(std::span<CAScan* const> scans) const;
    void ProcessAScan(CAScan& scan, const CAScanProcParams& params) const;
    void ProcessAScan(CAScan& scan) const { ProcessAScan(scan, scan.GetProcParams()); }
    void FillProcessingBlock(const CAScan& scan, CAScanProcParams& params) const;
    /// For a recording that says besides its record how its A-scans were formed.
    void SetRecordedLogic(int16_t logic);
    /// How they are formed: a live one by today's logic, one that stands still as it was seen.
    int16_t LogicOfAScans() const;
    /// The type of the instrument that its A-scans come from; nothing for older files.
    std::optional<int> HardwareTypeOfAScans() const;
    double SampleScale() const;
    void ProcessAScanBatch(std::span<CAScan* const> batch, CAScan& target) const;
    double ScaleStripSample(const CAScan* scan, int index) const;

    // --- Gate evaluation and readouts (pulrec_evaluate.cpp, pulrec_readouts.cpp)
    bool EvaluateGates(CAScan& scan) const;
    /// Forms and evaluates many, on all processors; the settings are collected only once.
    void EvaluateAll(std::span<CAScan* const> scans) const;
    bool IsGateAlarmActive(int gate) const;
    /// Without a kind the selected readout, which alone may be the rating of an indication.
    /// Nothing for an A-scan that was not evaluated.
    std::optional<Readout> FormatReadout(const CAScan& scan,
                                         std::optional<ReadoutKind> kind = {}) const;
    /// Of the current A-scan for both gates, as large displays show them; empty where one is off.
    std::array<QString, 8> ReadoutTexts() const;
    QString FormatLength(float length) const;
    /// On RF, gate A's threshold lies below the zero line and looks for the lowest sample.
    bool IsGateABelowZeroLine() const;
    /// While points are recorded each echo has a gain of its own, in gate A. That needs a gate A in
    /// sight, and no curve that comes from the material instead.
    bool CanRecordDacPoint() const;

    // --- Spectrum (pulrec_spectrum.cpp)
    /// How many values it has: the narrower the band that is set, the more.
    int FftLength() const;
    /// The current A-scan's, into Spectrum.FFT.
    void RecomputeSpectrum();
    /// The display spectrum of any A-scan, from 0 to `height`.
    std::vector<int16_t> ComputeSpectrum(const CAScan& scan, float height) const;
    /// ComputeSpectrum in two steps, for views that change only the band.
    std::vector<float> ComputeStripSpectrum(const CAScan& scan) const;
    std::vector<int16_t> BuildStripSpectrum(std::span<const float> magnitudes, float height) const;
    /// The places of LowFFT and HighFFT among a spectrum's values; nothing when they are no band.
    std::optional<SpectrumBand> GetFFTBandIndices() const;
    SpectrumPeak FindPeakBetween(float f1, float f2, std::span<const int16_t> values) const;
    int FftMeasure() const; ///< as FftMeasureOf tells it
    /// The highest frequency that the samples of the A-scan hold, where its spectrum ends;
    /// megahertz.
    float GetTopFrequency() const;
    /// For the spectra of a long range the instrument sends all the points that it can: cuts off
    /// what lies behind the range, and leaves empty what they don't reach.
    void EndWithRange(CAScan& scan, int mostSamples) const;
    /// The band reaches no farther.
    void UpdateFftLimits();

    // --- Automatic gain, half-amplitude width, standard level (pulrec_gain.cpp)
    void AutoGainGateA(bool on);
    bool IsAutoGainRunning() const { return AutoGainRounds > 0; }
    bool IsGateAPeakAtTarget() const;
    void CaptureStandardLevel();
    void EnableStandardLevel(bool on);
    bool CanUseStandardLevel() const;
    /// It is on, and in force: it rests while gate A can't measure it, or points are recorded.
    bool HasStandardLevel() const;
    bool DefineFromHalfAmplitudeWidth();
    /// APIK holds for the pulse, the filter and the range with which it was defined: they decide
    /// how wide an echo is. It lapses when one of them changes, and rests in other views.
    bool HasSizeFactor() const;
    /// -1 without a width, and without a factor.
    float EvaluateHalfAmplitudeWidth();
    /// Both lay gate A over the echo, until the peaks or this tool are let go.
    void BringGateABack();

    // --- Gates, gate views, gain zones (pulrec_gates.cpp)
    enum GateBits { BitGateA = 1, BitGateB = 2, BitGateIE = 4, AllGates = 7 };
    GateRecord GateA() const;
    GateRecord GateB() const;
    GateRecord IEGate() const;
    /// These lie elsewhere now: what they measure, the instrument and whoever shows them follow.
    void UpdateGates(int which);
    void SetGateFromScreen(int gateBit, float start, float width, int16_t threshold);
    void SetGateA(float start, float width, int16_t threshold);
    void SetGateAView(bool on);
    void SetGateBView(bool on);
    void EndGateView(); ///< of either gate
    /// While something else decides what is shown. The same gate fills the display after it.
    void RestGateView();
    void ResumeGateView();
    /// Of settings that others replace now. Only the instrument has to hear of its end.
    void DropGateView();
    bool CanUseGateGain(int gateBit) const;
    /// The gate has a gain of its own now. While a curve is recorded, only its echo has one.
    bool HasGateGain(int gateBit) const;
    CGainZone GetGainZoneA() const;
    CGainZone GetGainZoneB() const;
    static constexpr size_t GainZoneSize = 13;
    std::array<std::byte, GainZoneSize> PackGainZoneA() const;
    std::array<std::byte, GainZoneSize> PackGainZoneB() const;
    void SendGainZoneAUpdate();
    void SendGainZoneBUpdate();
    void SetAGainFromGain();
    void SetBGainFromGain();
    /// The display follows a drag on the trace, for as long as the operator looks.
    void DragDisplayDelay(float delay);
    void RestoreDisplayDelay();
    /// Shows a tenth more than the range, unless that is locked. The owner hears of it. Most
    /// changes of a parameter end it.
    void SetExtendedView(bool on);
    bool IsExtendedView() const { return At(Param::Range).IsPeek(); }
    bool IsGateInRange(int gate) const;
    /// What DisplayDelay, Range and USVelocity make visible.
    DisplayWindow GetDisplayWindow() const;
    /// When the A-scan on the display begins. Without a surface that is where the search does.
    float GetTraceStart() const;
    /// The same stretch as a part of the test piece: its times count from the surface.
    DisplayWindow GetPieceWindow() const;
    /// Depth 0 is the interface echo of each A-scan.
    bool FollowsInterfaceEcho() const { return GetParamInt(Param::IEActive) == 1; }

    // --- DAC and TCG (pulrec_dac.cpp)
    void AddDacPointAtPeak();
    bool CanAddDacPoint() const;
    void RemoveLastDacPoint();
    void RebuildDacTable();
    /// Microseconds from the pulse to the point's place now. Whoever needs that place asks here.
    double TimeOf(const DacPoint& point) const { return point.Time + CurveShift(); }
    /// Microseconds by which the interface echo makes the points come later than without its gate.
    double CurveShift() const;
    /// With all that the curve knows of its surface. Those that were recorded before a curve in
    /// dB/mm stand behind its first one, all but a fortieth.
    std::vector<DacPoint> PointsToStore() const;
    /// When the parameters are loaded, with the delays in force.
    void TakeStoredPoints(std::span<const DacPoint> points);
    void SendTcgTable();
    void SetDacCurveOffset(int curve, int db);
    void ClearCurveOffsets();
    /// An attenuation in dB/mm makes the curve, not recorded echoes.
    bool HasDbmm() const { return MakesCurve(GetParamFloat(Param::DBMM)); }
    bool IsDacDbmmActive() const; ///< ... which is being set now
    void StepDacOffsetUp();
    void StepDacOffsetDown();
    void AllowDacTcgSwitch();
    /// After a change of DACMode.
    void ApplyDacMode();
    void SendOwnerDacMessage(DacRequest request);
    void UpdateDacPointSamples(std::span<DacPoint> points) const;
    /// Makes room for the first curve in dB/mm, or ends the last one. The recorded points wait.
    void SetDacPointsAside();
    void BringDacPointsBack();
    void ClearDbmm();

    // --- DGS (pulrec_dgs.cpp)
    CDGSData& DgsData() { return *m_dgsData; }
    const CDGSData& DgsData() const { return *m_dgsData; }
    /// After each choice in the DGS panel: the channel is set up for the probe.
    void RecomputeDgsCurves();
    void EnterDgsMode();
    bool SetGainFromDgs(bool withProbeOffset);
    void BeginDgsModify();
    /// All that DGS mode has decided is as before, unless it was applied.
    void CloseDgsPanel();
    /// Its curve becomes an ordinary one, and what that needs stays. Whatever the mode had switched
    /// off is on again.
    void LeaveDgsMode();
    /// The set-up as it is when DGS mode ends: what that has decided is as before, all else as it
    /// is set now. Null outside the mode.
    std::unique_ptr<CPulrec> SettingsWithoutDgs() const;

    // --- Curved surfaces (pulrec_curvature.cpp)
    void SetUseDiameter(bool on);
    void SetUseThickness(bool on);
    /// After a change of the angle or of the test piece.
    void UpdateCurvature();
    float GetDepth(float soundPath) const;
    float GetSurfaceDistance(float soundPath) const;

    // --- Interface echo and sample counts (pulrec_ie.cpp)
    void SetIEGateTimes(float start, float end);
    /// The instrument looks for the interface echo no longer than the display lasts.
    bool IEGateFits() const;
    /// Whether the instrument has such a gate at all.
    void OnIEGateCapability();
    /// The instrument took over the gate views that were requested.
    void OnInstrumentIEFlags();
    int GetIESampleCount() const;
    /// An A-scan as the instrument should send it with these settings.
    AScanLayout ExpectedAScan() const;
    /// Those of its A-scan, which tells it itself, behind the interface part. The expected ones as
    /// long as there was none.
    int ShownSamples() const;
    /// At this time, or 0 when none was found. While the gate is on, the delays are the echo's.
    void TrackInterfaceEcho(float time);

    // --- Comparison (pulrec_compare.cpp)
    /// Whether a report needs only one table of settings for both channels.
    bool HasSameSettings(const CPulrec& other) const;
    /// The instrument took this A-scan before it heard of the last change of the interface gate.
    bool HasIeSampleMismatch(const CAScan& scan) const;

    // --- Resets and calibration (pulrec_reset.cpp)
    void ResetToDefaults();
    struct Calibration {
        float Velocity = 0;
        float ProbeDelay = 0;
    };
    void ApplyCalibration(const Calibration& calibration);
    std::array<float, 63> ExportParamArray() const;

    // --- Files and the settings store (pulrec_record.cpp, pulrec_registry.cpp)
    struct WriteOptions {
        bool IncludeDgs = false;
        const CameraFrameSet* CameraFrames = nullptr;
        bool MotorPositions = false;
        bool Texts = true; ///< those of the parameters; they follow the language
        /// In place of the channel's own.
        std::span<const CPulrecParam> Params = {};
    };
    struct ReadOptions {
        bool ApplyFreeze = true;
        CameraFrameSet* CameraFrames = nullptr;
    };
    void WriteRecord(FileWriter& file, const WriteOptions& options) const;
    /// Reads into a fresh channel first: on any failure this one stays as it was.
    ResultCode ReadRecord(FileReader& file, const ReadOptions& options);
    ResultCode LoadSettingsFile(const QString& path, CameraFrameSet* cameraFrames = nullptr);
    ResultCode SaveSettingsFile(const QString& path, const WriteOptions& options,
                                const FileSaver& save = &FileWriter::SaveTo) const;
    ResultCode OpenTemplate(const QString& path);
    /// Without a context under the one that the channel was loaded from.
    void SaveToRegistry(const std::optional<QString>& context = {}) const;
    void LoadFromRegistry(const QString& context);
    /// The set-up alone, in any key.
    void SaveTo(CRegistry& key) const;
    void LoadFrom(const CRegistry& key);

    // --- State that screens read and set
    bool Live = false;     ///< of a connected instrument
    bool Recorded = false; ///< of a file
    int ChannelNumber = 1; ///< on the instrument: it names itself so in all that it sends
    LengthUnit MetricUnit = LengthUnit::Millimetres;
    FreezeMode Freeze = FreezeMode::Live;
    int16_t AScanLogic = TraceLogic::Minimum; ///< a recording has its own, a live channel today's
    int16_t RecordedAScanLogic = -1;          ///< of the file; saving keeps it
    int16_t FrozenAScanLogic = -1;            ///< in place of today's, until a live channel thaws
    /// Of the instrument that made the A-scans of a file, where that tells it, or a frozen one.
    std::optional<int> RecordedHardwareType;
    int ExtraTOFAccuracy = 0;
    bool PrfEnabled = true;
    /// It shows a part of a wider A-scan, whose owner keeps DisplayDelay and Range inside. Frozen
    /// together with the others, it is released with them.
    bool InWideWindow = false;
    bool AGainOn = false, BGainOn = false;
    bool DgsAllowed = true, DgsApplied = false, DgsPanelOpen = false;
    bool SpectrumAllowed = true, LogDisplayAllowed = true, LogSignalEnabled = false;
    int AutoGainRounds = 0; ///< that were begun; 0 when it doesn't run
    float StandardLevel = 0;
    bool StandardLevelOn = false; ///< was switched on; HasStandardLevel tells what is in force
    bool TemplateMode = false;
    bool IEGateDisplayed = false; ///< the screen shows the interface-echo gate though it is off
    QString ContextName = QStringLiteral("VEX7-4"); ///< where the settings store keeps it
    QString InstrumentName;
    bool MotorPositionsInRecord = false; ///< of a file that does not tell itself
    QByteArray PreDgsHive;               ///< of a file that was read: its settings before DGS mode
    double MotorX = 0, MotorY = 0;
    double MotorZ = 0;              ///< of a recording; else the instrument's own
    std::optional<GpsPosition> Gps; ///< where its A-scan was taken

    GateViewState GateView;
    SurfaceEcho LastSurface; ///< of older hardware, whose gate views don't show it
    CurveState Curves;
    SpectrumState Spectrum;
    std::array<FftMarker, 3> FftMarkers;
    CurvatureState Curvature;
    std::unique_ptr<CTemplateData> TemplateData;

    IAlarmOutput* Alerter = nullptr; ///< not owned
    ITraceImage* TraceImage = nullptr;
    IPageView* PageView = nullptr;

private:
    /// The special rules of a step; true when the parameter must not take its plain step.
    bool IncreaseSpecial(Param param);
    bool DecreaseSpecial(Param param);
    void TellPageView(int firstSlot, int endSlot) const;
    void TypeDacPoints(int count);
    void SendChangedTcg();
    friend class CTemplateData;
    /// Reads a record into `fresh`, which then is this channel with the record's values.
    ResultCode ReadFresh(FileReader& file, CPulrec& fresh, CameraFrameSet* cameraFrames) const;
    void TakeOver(CPulrec& fresh, bool applyFreeze);
    void ApplyLoadedRecord(bool applyFreeze);
    /// A file that was saved in a mode doesn't hold what the mode had covered. When the mode ends,
    /// those values stay as they are, and the owner hears of them.
    void TellWhatModesLeft();
    void SettleDelays();
    void SettleIEGate();
    /// All that is worked out from a set-up, when another one has taken its place.
    void CarrySetUpThrough();
    void OnParamIncreased(float old, Param param);
    void OnParamDecreased(float old, Param param);
    /// At least a part of gate A lies in the range.
    bool IsGateAVisible() const;
    void RecomputeDacAmplitudes();
    void BuildDacTable(int count, std::span<DacPoint> points, std::span<float> table);
    void BuildDbmmCurve();
    /// By a new A-scan: a curve in dB/mm may have been built with one of other settings.
    void ConfirmCurveStart();
    float GetMaxDacAmplitude() const;
    void NoteSurface();
    void ShowRawTrace();
    void UpdateDacRecording();
    float GateAPeakAtGain() const;
    bool SetGateAToHalfWidth();
    std::vector<Param> EndDgs();
    void EnterSettings(const CPulrec& settings);

    std::array<CPulrecParam, ParamCount> m_params;
    std::bitset<ParamCount> m_changed;
    int m_currentPage = -1;
    TargetRef m_ownerWindow;
    ObjectPool::Handle m_currentAScan;
    std::unique_ptr<CDGSData> m_dgsData;
    /// The interface echo that came last, since its gate was switched on.
    struct Surface {
        Surface(float time, float share = 0.5F) : Time(time), GateBefore(share) {}
        operator float() const { return Time; }

        float Time;       ///< microseconds
        float GateBefore; ///< the share of a gate that is cut
    };
    std::optional<Surface> m_surface;
    /// The modes in which the file was saved that the channel comes from, until they end.
    int32_t m_savedInModes = 0;
    /// What DGS mode decides comes back from it. Copies of the channel share it.
    std::shared_ptr<const CPulrec> m_beforeDgs;
    /// The table by which the instrument corrects its gain.
    std::array<float, CurveWidth> m_sentTcg{};
};

/// The channel of entry 1 of the channel list; the application keeps it alive from start-up to
/// shut-down.
CPulrec& GetActivePulrec();
