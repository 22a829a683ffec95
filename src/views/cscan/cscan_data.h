#pragma once

#include "foundation/inch.h"
#include "foundation/jobs.h"
#include "foundation/result_code.h"
#include "model/camera_frames.h"
#include "model/channel/pulrec.h"
#include "model/scan_memory.h"
#include "tools/color_representation.h"
#include "views/cscan/cscan_filter.h"
#include "views/cscan/cscan_records.h"
#include "views/cscan/cscan_view.h"

class CScanEvaluator;

/// A C-scan of any kind, without widgets: set-up, its own channel, the records, what they come to,
/// and how it is looked at. Owned by its screen.
///
/// What the levels depend on counts from the next RebuildFromRecords: gain, gate, the depths of the
/// Filter, Normalized, and the amplitude limits of Colors. Palette, cuts and View only need a
/// repaint.
class CScanData {
public:
    /// An empty scan with a copy of the channel. Throws ResultException: Damaged where the numbers
    /// make no grid, OutOfMemory.
    CScanData(const CXYEncoderSettings& setup, const CPulrec& channel,
              const CColorRepresentation& colors = {});
    /// For a reader: with room for the records that it will put. Unusable before they are in.
    CScanData(const CXYEncoderSettings& setup, std::unique_ptr<CPulrec> channel, int samples,
              size_t records);
    ~CScanData();

    CScanKind Kind() const { return KindOf(m_setup); }
    const CXYEncoderSettings& Setup() const { return m_setup; }
    bool IsFloorMap() const { return Kind() == CScanKind::FloorMap; }
    bool IsAttenuation() const { return MapsAttenuation(m_setup); }
    /// Side view, end view, distances, profiles and 3D make sense.
    bool HasSections() const { return !IsFloorMap() && !IsAttenuation(); }
    bool IsCurved() const;
    /// The set-up allows Normalized.
    bool HasDac() const { return NormalizesToDac(m_setup); }

    /// Dialogs may work on it; gain and gate count only through SetGain and SetGate.
    CPulrec& Channel() { return *m_channel; }
    const CPulrec& Channel() const { return *m_channel; }
    bool InInches() const { return m_channel->InInches(); }
    QString UnitText() const;
    /// Millimetres in the channel's unit.
    double UnitFactor() const { return MillimetresPerUnit(InInches()); }

    const CScanGrid& Grid() const { return m_volume.Grid(); }
    const CScanVolume& Volume() const { return m_volume; }
    const FloorMapLayers& Layers() const { return m_layers; }
    const CScanRecordMap& Records() const { return *m_records; }
    /// For a job that may outlive the scan. Nothing may be added while it reads.
    std::shared_ptr<const CScanRecordMap> SharedRecords() const { return m_records; }
    int SampleCount() const { return m_samples; }

    /// In millimetres, as the A-scan shows it.
    double DepthOfSample(int sample) const { return m_firstDepth + sample * m_sampleStep; }
    /// Of a cell's first echo: its first sample above the threshold. A readout of the A-scan counts
    /// to where the trace crosses the threshold, up to one sample before that.
    std::optional<double> Distance(CScanCell cell) const;
    /// Formed and evaluated with the channel as it is. Nothing without a record, and on a floor
    /// map.
    std::optional<CAScan> AScanAt(CScanCell cell) const;
    std::optional<CAScan> MarkedAScan() const;

    ColorMode ShownColorMode() const { return Normalized ? ColorMode::Dac : ColorMode::Linear; }
    /// Of the picture that is shown, on its present scale.
    int ChosenCut() const { return Filter.CutOn(Colors, ShownColorMode()); }
    void ChooseCut(int cut) { Filter.SetCut(cut, Colors, ShownColorMode()); }
    /// The one in force, which parts no colour of the palette. Readings follow it.
    int ShownCut() const;
    bool ShowsSecondVolume() const { return IsFloorMap() && HasDac() && !Normalized; }
    CScanDepthWindow WholeDepth() const { return {Grid().DepthStart, Grid().DepthEnd()}; }
    /// What the filter leaves, as far as the gate reaches.
    CScanDepthWindow DepthWindow() const { return Filter.DepthsIn(WholeDepth()); }
    void SetDepthWindow(const CScanDepthWindow& window) { Filter.SetDepths(window, WholeDepth()); }
    /// Echoes are left out for their depth.
    bool HasDepthWindow() const;
    /// The chosen one, or the nearest that the gate reaches.
    float SliceDepth() const;
    /// By a cut or by the depth window.
    bool IsFiltered() const { return ChosenCut() != NoFilterCut || HasDepthWindow(); }

    /// The gain that is set; 0 for the recorded one.
    float GainChange() const;

    // --- Changes that need a rebuild
    void SetGain(float gain);
    /// Anything but Ok (Damaged, OutOfMemory) has changed nothing.
    ResultCode SetGate(const CScanGate& gate);
    /// Evaluates all records anew, on all cores; meant for a job, and nothing may read the scan
    /// meanwhile (CCTLT_CScan::Suspend). It is short, and always runs to its end.
    void RebuildFromRecords(JobContext& context);

    // --- Recording
    /// Before the first record: the interface echo has come since the scan was made.
    void TakeSurface(const CPulrec& channel);
    enum class Added { Yes, Unseen, Unfit, NoMemory }; ///< Unseen changes nothing on the map
    /// A new record, or peak hold with the one that is there; either is evaluated at once.
    Added AddRecord(const CScanRecord& place, const TraceRecord& traces);

    /// Makes the volume empty, lets `fill` put records from any thread, each through the function
    /// that it is given, and then finds them by their places.
    using PutRecord = std::function<void(size_t number, const CScanRecord& place)>;
    void ReadRecords(const std::function<void(TraceStore& traces, const PutRecord& put)>& fill);

    CScanView View;
    CColorRepresentation Colors;
    CScanFilter Filter;
    /// Levels relative to the DAC curve are shown, with the DAC half of Colors. Only with HasDac.
    /// A floor map holds both pictures and needs no rebuild for it.
    bool Normalized = false;
    CScanGate RecordedGate;            ///< what the scan was recorded with
    std::optional<float> RecordedGain; ///< files of older programs forget it with a new gain
    QString Date;                      ///< of its beginning
    QString FilePath;                  ///< from which it was opened, or saved to last
    CameraFrameSet CameraFrames;
    /// Of the recording instrument; only passed on.
    int32_t ExtraTOFAccuracy = 0;
    int16_t AScanLogic = 0;

private:
    bool Reserve(const CScanGrid& grid, size_t records);
    const CScanGrid& ReserveOrThrow(size_t records);
    void ClearVolume();
    void Project(size_t number);
    void LeaveOutMissingSurfaces();
    bool IsLeftOut(size_t number) const { return number < m_leftOut.size() && m_leftOut[number]; }
    std::optional<size_t> RecordOf(CScanCell cell) const;

    CXYEncoderSettings m_setup;
    std::unique_ptr<CPulrec> m_channel;
    CScanGrid m_nextGrid; ///< that of the next rebuild
    ScanMemory m_memory;
    int m_samples;
    size_t m_reservedRecords = 0;
    CScanVolume m_volume;
    FloorMapLayers m_layers;
    std::shared_ptr<CScanRecordMap> m_records;
    /// Of an opened scan: records that no cell shows, as no surface was seen there.
    std::vector<bool> m_leftOut;
    std::unique_ptr<CScanEvaluator> m_evaluator; ///< with the settings of the last rebuild
    double m_sampleStep = 0, m_firstDepth = 0;
};
