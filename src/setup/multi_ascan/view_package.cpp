#include "setup/multi_ascan/view_package.h"

#include "foundation/persistence.h"
#include "foundation/zip.h"
#include "model/multi_ascan.h"

namespace {

/// An archive that holds a record of its own class and a channel. The passwords protect nothing:
/// stored files need them.
struct PackageFormat {
    const char* Password;
    const char* ClassName;
    const char* RecordMember;
    const char* ChannelMember;
};
constexpr PackageFormat GridFormat{"GridHoldWerk5Tamzo", "CCTL_MGPRAScan", "SET.temp",
                                   "MAPLRC.temp"};
constexpr PackageFormat PaneFormat{"PaneBoxQ7vLr", "CCTL_MASinglePRAScan", "MA.temp", "PAR.temp"};
constexpr int16_t PackageVersion = 1;

QString PaneMember(size_t index) {
    return QStringLiteral("View%1.lpma").arg(index + 1);
}

// --- Writing

QByteArray ChannelBytes(const CPulrec& channel, const CPulrec::WriteOptions& options) {
    FileWriter record;
    channel.WriteRecord(record, options);
    return record.Bytes();
}

template <class... Fields>
std::vector<ZipContent> PackageMembers(const PackageFormat& format, const QByteArray& channel,
                                       Fields... fields) {
    FileWriter record;
    {
        const ObjectSizeFrame frame(record);
        WriteVersionHeader(record, QLatin1String(format.ClassName), PackageVersion);
        (record.Write(fields), ...);
    }
    return {{QLatin1String(format.RecordMember), record.Bytes()},
            {QLatin1String(format.ChannelMember), channel}};
}

QByteArray PackPane(const ViewPackage::Pane& pane) {
    const PaneChoices choices = pane.Choices.value_or(PaneChoices());
    return ZipFiles(PackageMembers(PaneFormat, pane.Channel, int16_t(choices.Measurements),
                                   int16_t(choices.ScanType)),
                    PaneFormat.Password);
}

// --- Reading

QByteArray ReadPackageMember(const ZipArchive& archive, const QString& name) {
    // A channel with the longest A-scan, a template and camera pictures stays far below.
    constexpr qsizetype Largest = 32 << 20;
    return archive.Open(name).ReadAll(Largest);
}

class PackageReader {
public:
    ViewPackage Read(const QString& path) {
        const ZipArchive archive(FileSection::Open(path), GridFormat.Password);
        FileReader record(ReadPackageMember(archive, QLatin1String(GridFormat.RecordMember)));
        const ObjectSizeFrame frame(record);
        if (!IsOfClass(record, GridFormat))
            throw FormatSizeManagerException("No package of views");
        ViewPackage package;
        const auto count = record.Read<int32_t>();
        record.Read(package.AScanLogic);
        if (count < FewestViews || count > MostViews || !TraceLogic::IsKnown(package.AScanLogic))
            throw FormatSizeManagerException("No possible set of views");
        package.WideChannel = ReadChannel(archive, GridFormat);
        for (size_t i = 0; i < size_t(count); ++i)
            package.Panes.push_back(ReadPane(ReadPackageMember(archive, PaneMember(i))));
        return package;
    }

    bool Newer = false; ///< some part is of a newer program

private:
    bool IsOfClass(FileReader& record, const PackageFormat& format) {
        int16_t version = 0;
        if (ReadVersionHeader(record, QLatin1String(format.ClassName), version) != HeaderResult::Ok)
            return false;
        Newer |= version > PackageVersion;
        return true;
    }

    QByteArray ReadChannel(const ZipArchive& archive, const PackageFormat& format) {
        const QByteArray bytes = ReadPackageMember(archive, QLatin1String(format.ChannelMember));
        CPulrec trial;
        trial.Recorded = true; // it stays out of the settings store
        FileReader record(bytes);
        const ResultCode result = trial.ReadRecord(record, {});
        if (!IsRead(result))
            throw ResultException(result);
        Newer |= result == ResultCode::NewerVersion;
        return bytes;
    }

    ViewPackage::Pane ReadPane(const QByteArray& bytes) {
        const ZipArchive archive(std::as_bytes(std::span(bytes)), PaneFormat.Password);
        ViewPackage::Pane pane{ReadChannel(archive, PaneFormat), {}};
        FileReader record(ReadPackageMember(archive, QLatin1String(PaneFormat.RecordMember)));
        const ObjectSizeFrame frame(record);
        if (IsOfClass(record, PaneFormat))
            pane.Choices = {.Measurements = record.Read<int16_t>() == 1,
                            .ScanType = record.Read<int16_t>()};
        return pane;
    }
};

} // namespace

QByteArray RecordOf(const CPulrec& channel) {
    return ChannelBytes(channel, {});
}

QByteArray RecordOfWide(const CPulrec& wideChannel) {
    return ChannelBytes(wideChannel, {.IncludeDgs = true});
}

void TakeRecord(CPulrec& channel, const QByteArray& record) {
    FileReader file(record);
    channel.CurrentAScan().Resize(0); // the record may have none
    channel.ReadRecord(file, {});
    channel.SetTemplateMode(false);
    channel.SetFreezeMode(FreezeMode::Frozen);
}

ResultCode OpenViewPackage(const QString& path, ViewPackage& package) {
    return GuardFileOperation([&] {
        PackageReader reader;
        package = reader.Read(path);
        return reader.Newer ? ResultCode::NewerVersion : ResultCode::Ok;
    });
}

ResultCode SaveViewPackage(const QString& path, const ViewPackage& package, const FileSaver& save) {
    return GuardFileOperation([&] {
        std::vector<ZipContent> members = PackageMembers(
            GridFormat, package.WideChannel, int32_t(package.Panes.size()), package.AScanLogic);
        for (size_t i = 0; i < package.Panes.size(); ++i)
            members.push_back({PaneMember(i), PackPane(package.Panes[i])});
        FileWriter file;
        file.WriteBytes(ZipFiles(members, GridFormat.Password));
        return save(file, path);
    });
}
