#pragma once

#include "foundation/file_writer.h"
#include "model/channel/channel_list.h"
#include "model/channel/strip_type.h"

// Entries 1 and 2 of the channel list as the operator sets them up together: their settings files,
// and the one file that holds both (.lmcs). No widgets. A list has both entries.

inline constexpr int PairedChannels[] = {1, 2};
inline const QString SetupFileExtension = QStringLiteral("lmcs");

/// Whether the channel's A-scans can make such a strip: a PE strip measures in gate A, and TOFD
/// needs the phase.
bool CanFeed(const CPulrec& channel, StripType type);

/// Replaces both entries, the firing mode and `activePanel`; or nothing, unless the result is Ok.
/// `mayReplace` is asked when the file was read; without its consent the result is Cancelled.
ResultCode LoadSetupFile(
    const QString& path, ChannelsSettingsManager& list, int& activePanel,
    const std::function<bool()>& mayReplace = [] { return true; });
/// With the A-scans of now; it ends with SaveTo.
FileWriter MakeSetupFile(ChannelsSettingsManager& list, int activePanel);

/// A channel with the settings of this file that never talks to the instrument and leaves the
/// settings store alone. Null for any result but Ok.
std::unique_ptr<CPulrec> PreviewSettingsFile(const QString& path, ResultCode& result);
/// Gives the entry this settings file and makes it active; or nothing, unless the result is Ok.
ResultCode AssignSettingsFile(const QString& path, CChannelSettingsEntry& entry);

/// Whether the operator has set anything in channel `n` that neither its settings file has nor the
/// file of both. `withPlace`: also where its probe is.
bool HasOwnSettings(ChannelsSettingsManager& list, int n, bool withPlace);

/// Which files the channels have, with strip type, offset and base, from one session to the next.
void StoreChannelList(const ChannelsSettingsManager& list);
/// The stored entries become the active ones. Their files are not read yet.
void RecallChannelList(ChannelsSettingsManager& list);

/// Keeps what the operator has set in the channels beyond their files.
void StoreChannelSettings(const ChannelsSettingsManager& list);
/// The entry's file has other settings than when it was read.
bool HasFileChanged(const CChannelSettingsEntry& entry);
/// Gives a recalled entry the settings that were kept; those of its file where that has changed, or
/// where none were.
ResultCode ReopenChannel(CChannelSettingsEntry& entry);
