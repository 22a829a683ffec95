#pragma once

#include "model/channel/channel_list.h"
#include "signal/ascan_window.h"

#include <vector>

// The views of a multi-A-scan. Only the wide channel talks to the instrument. Each view is an
// offline channel whose DisplayDelay and Range are a window on the wide A-scan; they are the
// entries of one ChannelsSettingsManager, with the kind of their strips.

inline constexpr int FewestViews = 2, MostViews = 4;

// --- Cutting

/// Gives windows of wide A-scans. One for each thread.
class WindowCutter {
public:
    /// A part of `wide` itself. Where the window reaches beyond it, a copy with silence for what
    /// is missing, which the next call overwrites.
    TraceRecord Cut(const TraceRecord& wide, SampleWindow window);

private:
    std::vector<int16_t> m_samples;
    std::vector<int32_t> m_times;
};

/// The view's window of a wide A-scan, not yet formed. Without samples if that has none.
void ExtractChannelWindow(const CPulrec& wideChannel, const CPulrec& view, const TraceRecord& wide,
                          CAScan& target);

/// The window becomes the view's current A-scan, evaluated; in peak hold it is merged into that.
/// Nothing for a wide A-scan without samples.
void ProcessWideAScan(const CPulrec& wideChannel, CPulrec& view, const TraceRecord& wide);

/// After the window has moved: nothing stays of the A-scan before, not even peaks that were held.
void CutAnew(const CPulrec& wideChannel, CPulrec& view, const TraceRecord& wide);

// --- Limiting

/// Of a recorded view, too, the operator may move the window.
void OpenWindowParams(CPulrec& view);

/// Gives DisplayDelay and Range the limits by which they stay inside the wide window. A window that
/// was set outside is back when that has room for it. After every change of the view. It does
/// nothing where all is in place, so whoever hears of the new limits may call it again.
void KeepWindowInside(CPulrec& view, const CPulrec& wideChannel);

// --- In the settings store

/// 2 where none of 2 to 4 is stored.
int LoadNumOfViews();
void SaveNumOfViews(int count);

/// The key of view `n`, from 1. Its name is the same in every language.
CRegistry ViewKey(int n);
/// The view begins as the wide channel is set up, with the whole window.
void StartView(CChannelSettingsEntry& view, const CPulrec& wideChannel);
/// Settings and strip type of the entry's number; as StartView where none are stored in this unit.
/// The view is active, not frozen, and inside the wide window. Only what was set in the view itself
/// comes back: all else follows the wide channel, which may have been set up anew.
void LoadView(CChannelSettingsEntry& view, const CPulrec& wideChannel);
void SaveView(const CChannelSettingsEntry& view, const CPulrec& wideChannel);
/// For a view that begins anew: nothing is its own.
void ForgetView(int n);
/// Once it was saved, until it is forgotten.
bool IsViewStored(int n);
/// The settings that a file has had last, in the words of whoever compares them.
QByteArray LoadSettingsInFile();
void SaveSettingsInFile(const QByteArray& settings);
/// The list becomes the views that were set up last, LoadNumOfViews() of them.
void LoadViews(ChannelsSettingsManager& views, const CPulrec& wideChannel);
