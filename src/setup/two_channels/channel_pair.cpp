#include "setup/two_channels/channel_pair.h"

#include "foundation/persistence.h"
#include "model/channel/channel_fields.h"
#include "model/channel/settings_to_compare.h"

#include <QCryptographicHash>

bool CanFeed(const CPulrec& channel, StripType type) {
    return type == StripType::Map || (type == StripType::Pe && channel.IsGateInRange(0)) ||
           (type == StripType::Tofd && channel.GetDisplayMode() == DisplayMode::RF);
}

namespace {

const QString SetupClassName = QStringLiteral("CDLG_MultiChannel");
const QString BlockClassName = QStringLiteral("CCTL_ChannelSettings");
constexpr int16_t SetupVersion = 1;

/// Whether the set-up screen can have made entry `n` so, in either unit.
bool IsPossibleEntry(const CChannelSettingsEntry& entry, int n) {
    const auto isPossible = [](StripType type) {
        return type == StripType::Map || type == StripType::Pe || type == StripType::Tofd;
    };
    return entry.Channel == n && isPossible(StripType(entry.StripType)) &&
           isPossible(StripType(entry.WantedStrip())) && std::abs(entry.Offset) <= 400 &&
           entry.TofdBase >= 0 && entry.TofdBase <= 2000;
}

std::unique_ptr<CPulrec> MakeSilentChannel() {
    auto channel = std::make_unique<CPulrec>();
    channel->Recorded = true;
    return channel;
}

/// Channel 1 serves all other screens, too. What they left in it must not tell it from channel 2,
/// and a file's DGS data must not take the place of theirs in the settings store.
void LeaveOtherScreens(CPulrec& channel) {
    channel.ContextName = QStringLiteral("MultiChannel%1\\VEX7-4").arg(channel.ChannelNumber);
    channel.DgsAllowed = true;
    channel.SetParamValue(Param::TofdMode, 0);
}

void ReadSetupHeader(FileReader& file, const QString& className) {
    int16_t version = 0;
    if (const HeaderResult header = ReadVersionHeader(file, className, version);
        header != HeaderResult::Ok)
        throw ResultException(header == HeaderResult::NoHeader ? ResultCode::Damaged
                                                               : ResultCode::NotSupportedArchive);
}

constexpr auto HashOfMark = QCryptographicHash::Sha256;

/// A hash of its bytes, and one of its settings. Empty for a file that can't be read.
QByteArray MarkOfFile(const QString& path) {
    QFile file(path);
    QCryptographicHash bytes(HashOfMark);
    ResultCode result;
    const auto settings = PreviewSettingsFile(path, result);
    return settings && file.open(QFile::ReadOnly) && bytes.addData(&file)
               ? bytes.result() + QCryptographicHash::hash(SettingsToCompare(*settings), HashOfMark)
               : QByteArray();
}

void ReadChannelBlock(FileReader& file, CChannelSettingsEntry& entry, int n) {
    const ObjectSizeFrame frame(file);
    ReadSetupHeader(file, BlockClassName);
    entry.Active = file.Read<int32_t>();
    if (!entry.Active)
        return;
    LeaveOtherScreens(*entry.Settings);
    if (const ResultCode result = entry.Settings->ReadRecord(file, {}); result != ResultCode::Ok)
        throw ResultException(result);
    entry.GainLevel = ReadNumber(file);
    file.Read(entry.Channel);
    file.Read(entry.StripType);
    entry.ChosenStrip = 0;
    entry.Active = file.Read<int32_t>();
    entry.Offset = ReadNumber(file);
    entry.TofdBase = ReadNumber(file);
    entry.FilePath = ReadCountedString(file);
    entry.FileMark = MarkOfFile(entry.FilePath);
    if (!IsPossibleEntry(entry, n))
        throw ResultException(ResultCode::Damaged);
}

/// Gives the active panel.
int ReadSetup(const QByteArray& bytes, ChannelsSettingsManager& list) {
    FileReader file(bytes);
    const ObjectSizeFrame frame(file);
    ReadSetupHeader(file, SetupClassName);
    for (const int n : PairedChannels)
        ReadChannelBlock(file, *list.GetChannel(n), n);
    const auto activePanel = file.Read<int32_t>();
    if (!std::ranges::count(PairedChannels, activePanel))
        throw ResultException(ResultCode::Damaged);
    if (file.BytesLeft() > 0)
        list.ParallelFiring = file.Read<int32_t>();
    return activePanel;
}

void WriteChannelBlock(FileWriter& file, const CChannelSettingsEntry& entry) {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, BlockClassName, SetupVersion);
    file.Write(int32_t(entry.Active));
    if (!entry.Active)
        return;
    entry.Settings->WriteRecord(file, {.IncludeDgs = true});
    file.Write(entry.GainLevel);
    file.Write(int32_t(entry.Channel));
    file.Write(int32_t(entry.WantedStrip()));
    file.Write(int32_t(entry.Active));
    file.Write(entry.Offset);
    file.Write(entry.TofdBase);
    WriteCountedString(file, entry.FilePath);
}

CRegistry ChannelListKey() {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\MultiChFileSel\\"));
}

const QString SetupFileName = QStringLiteral("SetupFile");

QString SettingsName(int channel) {
    return QStringLiteral("Settings%1").arg(channel);
}
QString FileMarkName(int channel) {
    return QStringLiteral("FileMark%1").arg(channel);
}

/// What was set, also where the connected instrument can't do it. Another one may, next time.
QByteArray RecordAsSet(const CPulrec& channel) {
    std::vector<CPulrecParam> asSet;
    for (const Param id : {Param::PulseWidth, Param::LowCut, Param::HighCut}) {
        CPulrecParam& param = asSet.emplace_back();
        param.CopyFrom(channel.At(id));
        param.SetMax(std::max(param.Max(), param.OwnValue()));
        param.SetMin(std::min(param.Min(), param.OwnValue()));
    }
    FileWriter record;
    channel.WriteRecord(record, {.IncludeDgs = true, .Params = asSet});
    return record.Bytes();
}

/// For reading only: nothing of these reaches the instrument or the stored set-ups.
void AllocateSilent(ChannelsSettingsManager& list) {
    list.Allocate(std::ssize(PairedChannels), ChannelKind::Offline);
    for (const int n : PairedChannels)
        list.GetChannelSettings(n)->Recorded = true;
}

} // namespace

// A live channel tells the instrument what it reads. So it gets only what a silent one has read
// to the end.
ResultCode LoadSetupFile(const QString& path, ChannelsSettingsManager& list, int& activePanel,
                         const std::function<bool()>& mayReplace) {
    return GuardFileOperation([&] {
        const QByteArray bytes = FileReader::LoadBytes(path);
        ChannelsSettingsManager trial;
        AllocateSilent(trial);
        ReadSetup(bytes, trial);
        if (!mayReplace())
            return ResultCode::Cancelled;
        activePanel = ReadSetup(bytes, list);
        return ResultCode::Ok;
    });
}

FileWriter MakeSetupFile(ChannelsSettingsManager& list, int activePanel) {
    FileWriter file;
    {
        const ObjectSizeFrame frame(file);
        WriteVersionHeader(file, SetupClassName, SetupVersion);
        for (const int n : PairedChannels)
            WriteChannelBlock(file, *list.GetChannel(n));
        file.Write(int32_t(activePanel));
        file.Write(int32_t(list.ParallelFiring));
    }
    return file;
}

std::unique_ptr<CPulrec> PreviewSettingsFile(const QString& path, ResultCode& result) {
    std::unique_ptr<CPulrec> channel = MakeSilentChannel();
    result = channel->LoadSettingsFile(path);
    return result == ResultCode::Ok ? std::move(channel) : nullptr;
}

ResultCode AssignSettingsFile(const QString& path, CChannelSettingsEntry& entry) {
    ResultCode result;
    if (!PreviewSettingsFile(path, result))
        return result;
    LeaveOtherScreens(*entry.Settings);
    const QByteArray mark = MarkOfFile(path);
    result = entry.Settings->LoadSettingsFile(path);
    if (result == ResultCode::Ok) {
        entry.Settings->SetFreezeMode(FreezeMode::Live);
        entry.FilePath = path;
        entry.FileMark = mark;
        entry.Active = true;
        ChannelListKey().DeleteValue(SettingsName(entry.Channel)); // nothing was set since
    }
    return result;
}

bool HasOwnSettings(ChannelsSettingsManager& list, int n, bool withPlace) {
    const CChannelSettingsEntry& entry = *list.GetChannel(n);
    const auto isAsIn = [&](const CPulrec* file, float offset, float base) {
        if (!file || (withPlace && (offset != entry.Offset || base != entry.TofdBase)))
            return false;
        // What was set, whatever a mode or this instrument makes of it; a file may hold either.
        // Both channels share one pulse rate, and behind water the delays are the latest echo's.
        const bool follows = entry.Settings->FollowsInterfaceEcho();
        for (int i = 0; i < ParamCount; ++i) {
            const Param param = Param(i);
            if (param == Param::PRF ||
                (follows && (param == Param::ProbeDelay || param == Param::DisplayDelay)))
                continue;
            const CPulrecParam& set = entry.Settings->At(param);
            const float stored = file->At(param).OwnValue();
            if (stored != set.OwnValue() && stored != set.GetValue())
                return false;
        }
        return file->StandardLevelOn == entry.Settings->StandardLevelOn;
    };
    if (!entry.Active)
        return false;
    ChannelsSettingsManager both;
    AllocateSilent(both);
    const CChannelSettingsEntry& stored = *both.GetChannel(n);
    int panel = 0;
    if (!list.SetupFile.Path.isEmpty() &&
        LoadSetupFile(list.SetupFile.Path, both, panel) == ResultCode::Ok &&
        isAsIn(stored.Settings.get(), stored.Offset, stored.TofdBase))
        return false;
    ResultCode result;
    return !isAsIn(PreviewSettingsFile(entry.FilePath, result).get(), 0, 0);
}

void StoreChannelSettings(const ChannelsSettingsManager& list) {
    CRegistry key = ChannelListKey();
    for (const CChannelSettingsEntry* entry : list.CollectActiveChannels())
        key.WriteBinary(SettingsName(entry->Channel), RecordAsSet(*entry->Settings));
}

/// Neither another A-scan with the same settings is a change, nor the same bytes that another
/// version of this program reads otherwise.
bool HasFileChanged(const CChannelSettingsEntry& entry) {
    const QByteArray now = MarkOfFile(entry.FilePath);
    const qsizetype half = QCryptographicHash::hashLength(HashOfMark);
    return !entry.FileMark.isEmpty() && !now.isEmpty() &&
           now.left(half) != entry.FileMark.left(half) &&
           now.right(half) != entry.FileMark.right(half);
}

ResultCode ReopenChannel(CChannelSettingsEntry& entry) {
    QByteArray record;
    ChannelListKey().ReadBinary(SettingsName(entry.Channel), record);
    const ResultCode kept = GuardFileOperation([&] {
        if (record.isEmpty() || HasFileChanged(entry))
            return ResultCode::FileMissing;
        LeaveOtherScreens(*entry.Settings);
        FileReader reader(record);
        return entry.Settings->ReadRecord(reader, {});
    });
    if (kept != ResultCode::Ok)
        return AssignSettingsFile(entry.FilePath, entry);
    entry.Settings->SetFreezeMode(FreezeMode::Live);
    if (entry.FileMark.isEmpty()) // it could not be read then, or an earlier version kept none
        entry.FileMark = MarkOfFile(entry.FilePath);
    return kept;
}

void StoreChannelList(const ChannelsSettingsManager& list) {
    CRegistry key = ChannelListKey();
    list.SaveToRegistry(key);
    key.WriteString(SetupFileName, list.SetupFile.Path);
    for (const CChannelSettingsEntry* entry : list.CollectActiveChannels())
        key.WriteBinary(FileMarkName(entry->Channel), entry->FileMark);
}

void RecallChannelList(ChannelsSettingsManager& list) {
    const CRegistry key = ChannelListKey();
    list.LoadFromRegistry(key);
    key.ReadString(SetupFileName, list.SetupFile.Path);
    for (int n = 1; n <= list.Count(); ++n) {
        CChannelSettingsEntry& entry = *list.GetChannel(n);
        if (!entry.Active || !std::ranges::count(PairedChannels, n) || !IsPossibleEntry(entry, n))
            list.ResetEntry(n);
        else
            key.ReadBinary(FileMarkName(n), entry.FileMark);
    }
}
