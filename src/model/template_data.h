#pragma once

#include "foundation/file_writer.h"
#include "model/ascan.h"

#include <QString>

#include <optional>
#include <vector>

class CPulrec;

/// One stored reference curve of a template: the two raw traces of an A-scan.
class CSingleTemplateData {
public:
    void SetFromAScan(const CAScan& scan);
    /// As the channel shows that of its own A-scan.
    std::vector<int16_t> Spectrum(const CPulrec& channel) const;
    void WriteRecord(FileWriter& file) const;
    /// False for no curve, or one of a newer program.
    bool ReadRecord(FileReader& file, bool ofSpectrum);

    int32_t ColorIndex = -1; ///< within the A-scan colour scheme; curves use 6 to 11
    bool Visible = true;
    int32_t Style = 0; ///< handed to the view that draws the curve
    std::vector<int16_t> Trace1, Trace2;
    std::vector<int16_t> OldSpectrum; ///< of an old template, in place of the traces
    int32_t Length = 0;               ///< values of each
};

/// A set-up template: the settings of a channel with up to three reference curves, which the
/// A-scan view draws over the live A-scan.
class CTemplateData {
public:
    static constexpr size_t MaxEntries = 3;

    explicit CTemplateData(CPulrec& channel);

    /// Does nothing when the template is full, or the A-scan has no samples or other ones than the
    /// curves before it: a file holds one length for all.
    void AddEntry(const CAScan& scan, int colorIndex);
    void Clear() { Entries.clear(); }
    /// Whether the other channel is set up like this template, gates and readouts aside.
    bool MatchesSetup(const CPulrec& other) const;

    /// Ok or SystemError; an earlier file survives a failure.
    ResultCode SaveFile(const QString& path, const FileSaver& save = &FileWriter::SaveTo);
    /// Reads the set-up into Channel, which goes into template mode, and the curves into this
    /// template. On a failure both stay as they were. Afterwards the screen compares ColorScheme
    /// with the preference and asks whether to take it over.
    ResultCode LoadFile(const QString& path);

    void WriteEntries(FileWriter& file) const;
    ResultCode ReadEntries(FileReader& file);
    double SampleScale() const; ///< of the curves' traces

    bool NewFile = false; ///< the last SaveFile made a new file
    int32_t SampleCount = 0;
    CPulrec* Channel;                ///< not owned
    std::optional<int> HardwareType; ///< that its A-scans come from; nothing for older files
    int32_t Reserved = 0;            ///< carried from reading to writing
    int32_t ColorScheme = 0;         ///< the A-scan colours that the file was made with
    std::vector<CSingleTemplateData> Entries;
};
