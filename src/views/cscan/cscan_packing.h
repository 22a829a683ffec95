#pragma once

#include "views/cscan/cscan_data.h"

// The "ASCANS" item of a C-scan file: all records, in the order of their keys, in one ZIP member.

/// The number by which a file orders its records. Different cells can have the same.
class CScanKeys {
public:
    explicit CScanKeys(const CScanData& data);
    int32_t operator()(const CScanRecord& record) const;
    bool WithAngles() const { return m_kind == CScanKind::FloorMap; }

private:
    CScanKind m_kind;
    CScanGrid m_grid;
    bool m_swivels = false;
};

void PackRecords(FileWriter& file, const CScanRecordMap& records, const CScanKeys& keys,
                 JobContext& context);

/// The item as it lies in a file. Its counts are believable; nothing is unpacked yet.
struct PackedRecords {
    /// Passes over it. Throws for damage.
    static PackedRecords Take(FileReader& file);

    size_t Count = 0;
    int Samples = 0;
    FileSection Archive;
};

/// Into a scan that was made for them, and evaluated while the next ones are unpacked.
void UnpackRecords(const PackedRecords& packed, int fileVersion, CScanData& data,
                   JobContext& context);
