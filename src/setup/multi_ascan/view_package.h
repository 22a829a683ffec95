#pragma once

#include "foundation/file_writer.h"

#include <QByteArray>
#include <QString>

#include <optional>
#include <vector>

class CPulrec;

/// What a pane has besides its channel.
struct PaneChoices {
    bool Measurements = false; ///< its menu: gate and readout in place of gain and window
    int ScanType = 1;          ///< of its strip: 1 map, 2 PE, 4 TOFD
    bool operator==(const PaneChoices&) const = default;
};

/// All views of a multi-A-scan with their wide channel, as a ".lmlt" file has them. Channels stay
/// records here, so that a package has no effect until somebody takes them.
struct ViewPackage {
    static constexpr char Extension[] = "lmlt";

    struct Pane {
        QByteArray Channel;
        std::optional<PaneChoices> Choices; ///< none in a record of another class
    };
    QByteArray WideChannel;
    std::vector<Pane> Panes;
    int16_t AScanLogic = 0;
};

QByteArray RecordOf(const CPulrec& channel);
/// It alone holds the DGS probe and reflector, which all views share.
QByteArray RecordOfWide(const CPulrec& wideChannel);
/// For a record of a package that was read. The channel is frozen, on the record's A-scan.
void TakeRecord(CPulrec& channel, const QByteArray& record);

/// Checks the whole file, every channel too. Unless IsRead(result), `package` stays as it was.
ResultCode OpenViewPackage(const QString& path, ViewPackage& package);
/// A file that is there stays until the new one is complete.
ResultCode SaveViewPackage(const QString& path, const ViewPackage& package,
                           const FileSaver& save = &FileWriter::SaveTo);
