#include "model/channel/channel_list.h"

#include "foundation/current.h"
#include "foundation/persistence.h"
#include "model/channel/channel_fields.h"

#include <algorithm>

static const QString ListClassName = QStringLiteral("ChannelsSettingsManager");
static constexpr int16_t ListVersion = 1;

ChannelsSettingsManager::ChannelsSettingsManager() = default;
ChannelsSettingsManager::~ChannelsSettingsManager() = default;

int ChannelsSettingsManager::Allocate(int count, ChannelKind kind) {
    Clear();
    Resize(count, kind);
    return Count();
}

void ChannelsSettingsManager::Resize(int count, ChannelKind kind) {
    m_entries.resize(size_t(std::clamp(count, 0, Count())));
    while (Count() < count) {
        CChannelSettingsEntry& entry =
            *m_entries.emplace_back(std::make_unique<CChannelSettingsEntry>());
        entry.Settings = std::make_unique<CPulrec>(kind);
        entry.Channel = entry.Settings->ChannelNumber = Count();
    }
}

void ChannelsSettingsManager::Clear() {
    m_entries.clear();
}

void ChannelsSettingsManager::ResetEntries() {
    for (int n = 1; n <= Count(); ++n)
        ResetEntry(n);
}

void ChannelsSettingsManager::ResetEntry(int n) {
    if (CChannelSettingsEntry* entry = GetChannel(n))
        *entry = {.Settings = std::move(entry->Settings), .FilePath = {}, .Channel = n};
}

CChannelSettingsEntry* ChannelsSettingsManager::GetChannel(int n) {
    return n >= 1 && n <= Count() ? m_entries[size_t(n - 1)].get() : nullptr;
}

CPulrec* ChannelsSettingsManager::GetChannelSettings(int n) {
    const CChannelSettingsEntry* entry = GetChannel(n);
    return entry ? entry->Settings.get() : nullptr;
}

std::vector<CChannelSettingsEntry*> ChannelsSettingsManager::CollectActiveChannels() const {
    std::vector<CChannelSettingsEntry*> active;
    for (const auto& entry : m_entries)
        if (entry->Active)
            active.push_back(entry.get());
    return active;
}

std::vector<int> ChannelsSettingsManager::ActiveNumbers() const {
    std::vector<int> numbers;
    for (int n = 1; n <= Count(); ++n)
        if (m_entries[size_t(n - 1)]->Active)
            numbers.push_back(n);
    return numbers;
}

int ChannelsSettingsManager::FirstActiveChannel() const {
    const auto first = std::ranges::find_if(m_entries, [](const auto& e) { return e->Active; });
    return first == m_entries.end() ? 0 : int(first - m_entries.begin()) + 1;
}

bool ChannelsSettingsManager::FiresInParallel() const {
    return ParallelFiring || CollectActiveChannels().size() < 2;
}

void ChannelsSettingsManager::SetChannel(int n, const CChannelSettingsEntry& source) {
    CChannelSettingsEntry* entry = GetChannel(n);
    if (!entry || entry == &source)
        return;
    if (source.Settings)
        entry->Settings->CopyFrom(*source.Settings);
    *entry = {.Settings = std::move(entry->Settings),
              .FilePath = source.FilePath,
              .FileMark = source.FileMark,
              .StripType = source.StripType,
              .ChosenStrip = source.ChosenStrip,
              .Channel = entry->Channel,
              .Active = source.Active,
              .Offset = source.Offset,
              .TofdBase = source.TofdBase,
              .GainLevel = source.GainLevel};
}

void ChannelsSettingsManager::DeactivateAll() {
    for (const auto& entry : m_entries)
        entry->Active = false;
}

// ---- In files

void ChannelsSettingsManager::Save(FileWriter& file) const {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, ListClassName, ListVersion);
    file.Write(int32_t(Count()));
    for (const auto& entry : m_entries) {
        file.Write(int32_t(entry->Active));
        file.Write(entry->Offset);
        file.Write(entry->TofdBase);
        file.Write(entry->GainLevel);
        file.Write(int32_t(entry->Channel));
        file.Write(int32_t(entry->StripType));
        WriteCountedString(file, entry->FilePath);
        entry->Settings->WriteRecord(file, {});
    }
    file.Write(int32_t(ParallelFiring));
}

/// All but the settings.
static void ReadEntry(FileReader& file, CChannelSettingsEntry& entry) {
    entry.Active = file.Read<int32_t>();
    entry.Offset = ReadNumber(file);
    entry.TofdBase = ReadNumber(file);
    entry.GainLevel = ReadNumber(file);
    file.Read(entry.Channel);
    file.Read(entry.StripType);
    entry.FilePath = ReadCountedString(file);
    entry.Settings = std::make_unique<CPulrec>();
    entry.Settings->Recorded = true;
}

ResultCode ChannelsSettingsManager::Load(FileReader& file, std::set<int>* damaged) {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, ListClassName, version) != HeaderResult::Ok)
        return ResultCode::Damaged;
    ResultCode result = version > ListVersion ? ResultCode::NewerVersion : ResultCode::Ok;

    const auto count = file.Read<int32_t>();
    file.CheckCount(count, 6 * 4 + 10 + 16); // numbers, an empty path, the frame of a record
    std::vector<std::unique_ptr<CChannelSettingsEntry>> entries;
    for (int i = 0; i < count; ++i) {
        entries.push_back(std::make_unique<CChannelSettingsEntry>());
        ReadEntry(file, *entries.back());
        const ResultCode read =
            GuardFileOperation([&] { return entries.back()->Settings->ReadRecord(file, {}); });
        if (read == ResultCode::NewerVersion)
            result = read;
        else if (read == ResultCode::Damaged && damaged)
            damaged->insert(i + 1);
        else if (read != ResultCode::Ok)
            return read;
    }
    if (file.BytesLeft() > 0)
        ParallelFiring = file.Read<int32_t>();
    m_entries = std::move(entries);
    return result;
}

// ---- In the settings store

/// Calls `visit(value, name)` for each value that the store has of entry `n`.
template <class Entry, class Visit>
static void VisitStored(Entry& entry, int n, Visit&& visit) {
    const auto name = [n](const char* stem) { return QLatin1String(stem) + QString::number(n); };
    visit(entry.Offset, name("CSMOffset"));
    visit(entry.GainLevel, name("CSMGainLvl"));
    visit(entry.TofdBase, name("CSMTOFDBase"));
    visit(entry.Channel, name("CSMChannel"));
    visit(entry.StripType, name("CSMStripType"));
    visit(entry.FilePath, name("CSMFilePath"));
}

static QString ChosenStripName(int n) {
    return QStringLiteral("CSMChosenStrip%1").arg(n);
}

static const QString ParallelFiringName = QStringLiteral("CSMParallelFiring");

void ChannelsSettingsManager::SaveToRegistry(CRegistry& key) const {
    key.WriteInt(ParallelFiringName, ParallelFiring);
    for (int i = 0; i < Count(); ++i) {
        const CChannelSettingsEntry& entry = *m_entries[size_t(i)];
        key.WriteInt(ChosenStripName(i + 1), entry.Active ? entry.ChosenStrip : 0);
        VisitStored(entry, i + 1, [&]<class T>(const T& value, const QString& name) {
            if (!entry.Active)
                key.DeleteValue(name);
            else if constexpr (std::is_same_v<T, float>)
                key.WriteFloat(name, value);
            else if constexpr (std::is_same_v<T, int>)
                key.WriteInt(name, value);
            else
                key.WriteString(name, value);
        });
    }
}

void ChannelsSettingsManager::LoadFromRegistry(const CRegistry& key) {
    int32_t parallel = ParallelFiring;
    key.ReadInt(ParallelFiringName, parallel);
    ParallelFiring = parallel != 0;
    for (int i = 0; i < Count(); ++i) {
        CChannelSettingsEntry& entry = *m_entries[size_t(i)];
        entry.ChosenStrip = 0;
        key.ReadInt(ChosenStripName(i + 1), entry.ChosenStrip);
        entry.Active = true;
        VisitStored(entry, i + 1, [&]<class T>(T& value, const QString& name) {
            RegistryResult result;
            if constexpr (std::is_same_v<T, float>)
                result = key.ReadFloat(name, value);
            else if constexpr (std::is_same_v<T, int>)
                result = key.ReadInt(name, value);
            else
                result = key.ReadString(name, value);
            entry.Active = entry.Active && result == RegistryResult::Ok;
        });
    }
}

// ---- The application's list

ChannelsSettingsManager* ChannelList() {
    return Provide<ChannelsSettingsManager>::Current();
}

CPulrec& GetActivePulrec() {
    CPulrec* channel = ChannelList() ? ChannelList()->GetChannelSettings(1) : nullptr;
    if (!channel)
        qFatal("The application provides no channel");
    return *channel;
}

void LoadScanTypeSettings(QString kind) {
    if (!kind.isEmpty() && !kind.endsWith(u'\\'))
        kind += u'\\';
    CPulrec& channel = GetActivePulrec();
    // The key has the number of the first active entry, and the screen will save with this one.
    ChannelList()->GetChannel(1)->Active = true;
    channel.LoadFromRegistry(kind + QLatin1String("VEX7-4"));
}
