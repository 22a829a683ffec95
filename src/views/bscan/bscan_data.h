#pragma once

#include "model/ascan_pool.h"
#include "views/scan/incoming_ascans.h"
#include "views/scan/line_scan_data.h"

#include <QImage>

#include <array>

struct CScanPPInput;

/// How a scan of some length is divided.
struct BScanScale {
    int AxisSpan = 0;    ///< the length that one width of the picture shows
    int TickStep = 0;    ///< on the position axis
    int ColumnCount = 0; ///< of the whole scan
};
BScanScale GetBScanScale(float length, bool imperial);

/// A depth profile along one line: each column keeps one A-scan and the depth of its echo in gate
/// A.
class BScanData : public LineScanData {
public:
    /// The width of the picture, which decides how many columns a scan has. Longer scans scroll.
    static constexpr int ImageWidth = 600;
    /// The rows in which depth cursors are stored.
    static constexpr int ImageHeight = 174;
    /// Depths of columns without one.
    static constexpr float NoEcho = -1, NeverFilled = -2;

    BScanData();
    ~BScanData() override;

    // --- The set-up
    struct ScanSetup {
        bool Imperial = false;
        float Length = 0;
        int16_t ScanTime = 0; ///< seconds of a time-based scan; 0 for one by encoder
    };
    /// No scan is longer or has more columns, whoever recorded it: more in a file is damage.
    static constexpr int MaxLength(bool imperial) { return imperial ? 800 : 20000; }
    static constexpr int MaxColumns = 3000;
    static bool IsAllowed(const ScanSetup& setup);
    /// Begins an empty scan with the live channel's settings. False, and nothing changed, for a
    /// length that is not allowed.
    bool BeginScan(const ScanSetup& setup, CPulrec& liveChannel);

    /// A scan of another view's A-scans, evaluated and with the defects measured anew. Null for a
    /// length or spacing that is none.
    static std::unique_ptr<BScanData> FromScanInput(const CScanPPInput& input);

    BScanScale Scale;
    QString GetScanTypeName() const;
    bool CanUseStandardLevel() const override { return false; }
    float GetScale() const override { return Spacing.value_or(Imperial ? 0.04F : 1.0F); }

    // --- Columns
    int GetAScanCount() const override { return int(m_columns.size()); }
    const CAScan* GetAScan(int column) const override;
    /// In the scan's unit; NoEcho, or NeverFilled.
    float GetDepth(int column) const { return m_depths[size_t(column)]; }
    std::span<const float> Depths() const { return m_depths; }
    /// Mirrors the picture, and the cursors with it.
    void ToggleFlip();

    /// After a change of settings: forms and evaluates all A-scans with the settings of their
    /// columns, on all processors. Another gate A takes the depth cursors away.
    void ReevaluateColumns();

    // --- A scan that is being recorded
    /// Places a batch of A-scans. Of those that were taken in a column the smallest depth wins.
    void AddAScans(std::span<const PlacedAScan> scans);
    /// An A-scan has found a column.
    bool HasScanData() const;

    // --- Measuring
    enum Cursor { LengthFirst, LengthSecond, DepthFirst, DepthSecond, SelectedColumn };
    std::array<int32_t, 7> Cursors; ///< columns, for depths rows of the picture; -1 where unset
    void ResetCursors() { Cursors.fill(-1); }
    /// How many A-scans the scan was made of.
    int RecordedCount() const;
    /// The smallest remaining thickness; places without an echo count for none.
    void EvaluateDefect(CDefectRecord& defect) const override;

    // --- The picture
    enum Color : uint8_t { Background, Bar, FirstCursor, SecondCursor, SelectedCursor };
    /// An empty picture with the palette.
    static QImage MakePicture(int width, int height);
    /// What the picture shows from top to bottom: gate A of the base settings. Segments with other
    /// gates stand under the same axis, so they have this scale, too.
    float GateStart() const { return BaseSettings().GetParamFloat(Param::aStart); }
    float GateWidth() const { return BaseSettings().GetParamFloat(Param::aWidth); }
    /// `width` columns from `first` on, a pixel wide each, as bars from the top down to the echo.
    QImage DrawColumns(int first, int width, int height) const;

    /// The depths as text, one item a column. `path`: what the text names as its file.
    QString ExportText(const QString& path) const;
    ResultCode ExportCsv(const QString& path, const FileSaver& save = &FileWriter::SaveTo) const;

    // --- For readers, which evaluate the columns when all are there
    void SetColumnCount(int count);
    CAScan& WritableAScan(int column) { return *m_columns[size_t(column)]; }
    /// Takes the columns out in which no surface was seen. Their A-scans stay in sight.
    void LeaveOutMissingSurfaces();
    void SetFlipped(bool flipped) { m_flipped = flipped; }

private:
    float DefectDepthAt(int column, std::optional<float> limit) const override;
    /// Which of two depths a column keeps.
    static bool IsBetter(float depth, float than);
    /// Whether a column takes the A-scan with this depth.
    bool TakeDepth(int column, ColumnState as, float depth);
    void TakeAScans(std::span<const TraceRecord> scans, double lead, double spacing);

    std::vector<ObjectPool::Handle> m_columns;
    std::vector<float> m_depths;
    std::vector<ColumnState> m_states;                  ///< of a scan that is being recorded
    std::optional<std::pair<float, float>> m_shownGate; ///< start and width
};
