#pragma once

#include "model/channel/pulrec.h"

#include <memory>
#include <set>
#include <vector>

/// One channel of the channel list.
struct CChannelSettingsEntry {
    std::unique_ptr<CPulrec> Settings;
    QString FilePath;         ///< the settings file it was set up from
    QByteArray FileMark = {}; ///< of what that held when it was read
    int StripType = 1;        ///< 1 volumetric, 2 PE, 4 TOFD, 8 FFT
    int ChosenStrip = 0; ///< while the channel can't feed it, and StripType is another one; else 0
    int Channel = 1;     ///< number on the instrument, from 1
    bool Active = false;
    float Offset = 0;
    float TofdBase = 0;
    float GainLevel = 0;

    /// What the operator has chosen.
    int WantedStrip() const { return ChosenStrip != 0 ? ChosenStrip : StripType; }
    void WantStrip(int chosen, bool possible) {
        StripType = possible ? chosen : 1;
        ChosenStrip = possible ? 0 : chosen;
    }
};

/// The channels of an instrument or of a multi-channel inspection. Indexes count from 1.
class ChannelsSettingsManager {
public:
    ChannelsSettingsManager();
    ~ChannelsSettingsManager();

    int Allocate(int count, ChannelKind kind);
    /// The entries that stay keep their channels.
    void Resize(int count, ChannelKind kind);
    void Clear();
    void ResetEntries();
    void ResetEntry(int n);
    int Count() const { return int(m_entries.size()); }
    /// Null when out of range.
    CChannelSettingsEntry* GetChannel(int n);
    CPulrec* GetChannelSettings(int n);
    std::vector<CChannelSettingsEntry*> CollectActiveChannels() const;
    std::vector<int> ActiveNumbers() const;
    int FirstActiveChannel() const;
    void SetChannel(int n, const CChannelSettingsEntry& source);
    void DeactivateAll();

    void Save(FileWriter& file) const;
    /// With `damaged`, a channel whose settings are damaged gets the defaults in their place, and
    /// its number goes there.
    ResultCode Load(FileReader& file, std::set<int>* damaged = nullptr);
    void SaveToRegistry(CRegistry& key) const;
    void LoadFromRegistry(const CRegistry& key);

    bool ParallelFiring = true; ///< as it is set; a channel by itself waits for nobody
    bool FiresInParallel() const;
    /// The file that both channels were last saved in, or loaded from, together.
    struct {
        QString Path;
        bool Loaded = false; ///< the channels still stand for it
    } SetupFile;

private:
    std::vector<std::unique_ptr<CChannelSettingsEntry>> m_entries;
};

/// The list of the instrument that the application provides, or null.
ChannelsSettingsManager* ChannelList();

/// The current channel becomes as it was left in this kind of inspection, such as "BScan".
void LoadScanTypeSettings(QString kind);
