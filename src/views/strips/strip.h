#pragma once

#include "model/channel/channel_list.h"
#include "model/channel/strip_type.h"
#include "signal/ascan_window.h"
#include "views/scan/segment_tree.h"
#include "views/strips/column_gate.h"
#include "views/strips/strip_columns.h"

/// How a TOFD strip turns ordinates into colours.
struct TofdStripLook {
    enum Contrast : int32_t { Soft = 0, Natural = 1, Sharp = 2 };

    Contrast DisplayChoice = Natural;
    bool Inverted = false;
    int Upper = 766, Lower = 256; ///< the ordinates at the two ends of the palette
    bool Thermal = false;         ///< from red to yellow, not grey
    bool Rectified = false;       ///< both half waves look the same

    /// With its levels.
    void SetContrast(Contrast contrast);
    bool operator==(const TofdStripLook&) const = default;
};

/// Where the main frequency of an FFT strip is looked for, and which band around it.
struct FftStripLook {
    float FirstCursor = 0, SecondCursor = 0; ///< MHz
    int32_t BandMode = 0;                    ///< dB
};

/// Two positions along the scan, in the order in which they were picked.
struct StripMeasurement {
    float Start = 0, End = 0;
    bool operator==(const StripMeasurement&) const = default;
};

/// One channel along a scan, as data: its columns, the settings with which they are evaluated, and
/// what the operator has marked on it. Nothing that follows from the settings is kept, so a change
/// of them needs only a new picture. Positions are lengths along the scan, in its unit.
class Strip {
public:
    /// `entry` outlives the strip, and so does `wide`. `step`: the length of a column.
    Strip(CChannelSettingsEntry& entry, float step, const CPulrec* wide = nullptr);

    CChannelSettingsEntry& Entry() const { return *m_entry; }
    CPulrec& Settings() const { return *m_entry->Settings; }
    StripType Type() const { return StripType(m_entry->StripType); }
    /// In the mask of a defect.
    uint32_t ChannelBit() const { return 1U << (m_entry->Channel - 1); }

    // --- Columns
    std::shared_ptr<StripColumns> Columns; ///< never null
    int Count() const { return Columns->Count(); }
    /// Not null for a view of a multi-A-scan: the columns are this channel's, and the strip shows
    /// what its own DisplayDelay and Range cut out of them.
    const CPulrec* Wide() const { return m_wide; }
    /// Of each A-scan; 0 before the first.
    int SampleCount() const { return Window().Count; }
    /// Which samples of the columns these are.
    SampleWindow Window() const;
    /// They lie in the columns. Only those of a window that reaches beyond the wide A-scan are a
    /// copy, filled up with silence, which the calling thread's next call overwrites.
    TraceRecord Traces(int column) const;
    bool HasSampleData(int column) const { return Columns->Traces(column).HasSamples(); }
    /// A copy, not yet formed; without samples where there are none.
    CAScan GetAScan(int column) const;
    /// The columns of all strips of a chart lie in steps from its origin; the first one as near to
    /// the channel's offset as that allows.
    void SetOrigin(float origin);
    /// The slot of the chart in which the first column lies.
    int Lead() const { return m_lead; }
    /// Where a column begins.
    float PositionOf(int column) const;
    /// The column that begins nearest to it; it may be outside the strip.
    int ColumnAt(float position) const;

    // --- Evaluation
    /// Those of the innermost segment in which the column lies, else the strip's.
    CPulrec& GetSampleSettings(int column) const;
    /// Cuts the columns that exist of a range into runs with the same settings.
    void
    ForEachRun(ColumnRange range,
               const std::function<void(ColumnRange run, const CPulrec& settings)>& take) const;
    /// A result for each column of the range, on all cores.
    std::vector<ColumnResult> Evaluate(ColumnRange range) const;
    std::vector<ColumnResult> EvaluateAllSamples() const { return Evaluate({0, Count()}); }
    /// Defects are looked for on map and PE strips that are not hidden.
    bool IsSearched() const {
        return !Hidden && (Type() == StripType::Map || Type() == StripType::Pe);
    }
    /// A view's settings learn the limits of the wide window, and how many samples they cut out.
    void FitWindow();

    // --- Segments. The base segment is the whole strip.
    CSegmentTree Segments;
    int32_t SelectedSegment = -1;
    bool ShowSegments = true;
    /// A position that lies in no other column and on no segment's edge.
    float MiddleOf(int column) const { return PositionOf(column) + m_step / 2; }
    /// Fits the base segment to the columns, or makes it.
    void UpdateBaseSegment();
    /// Gives its number.
    int32_t AddSegment(float start, float end, std::unique_ptr<CPulrec> settings);
    /// With those inside it.
    void RemoveSegment(int32_t id);
    void ClearSegments();

    // --- How it is shown
    bool Hidden = false;
    bool SettingsEdited = false;
    TofdStripLook Tofd;
    FftStripLook Fft;
    std::optional<float> Cursor; ///< that the operator has placed
    std::optional<StripMeasurement> Measurement;

private:
    CChannelSettingsEntry* m_entry;
    const CPulrec* m_wide;
    float m_step, m_origin;
    int m_lead = 0;
};

/// "Channel 2".
QString StripName(const Strip& strip);
