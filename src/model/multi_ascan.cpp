#include "model/multi_ascan.h"

#include "model/channel/channel_fields.h"
#include "model/channel/dgs_data.h"

#include <algorithm>
#include <utility>

namespace {

const QString MultiAScanKey = QStringLiteral("KAVORN\\PELVISTA\\MultiAScan");
const QString NumOfViewsName = QStringLiteral("NumOfViews");
const QString SettingsInFileName = QStringLiteral("ViewsInFile");
const QString ScanTypeName = QStringLiteral("ScanType");
const QString ChosenStripName = QStringLiteral("ChosenScanType");
const QString OwnParamsName = QStringLiteral("OwnParams"); ///< a bit for each

QString ViewContext(int n) {
    return QStringLiteral("MultiAScan\\View %1").arg(n);
}

/// The keys of channels carry the number of the instrument's first active one. That is the wide
/// channel's, also between two screens, when none is active.
class WideEntryActive {
public:
    WideEntryActive() : m_entry(ChannelList() ? ChannelList()->GetChannel(1) : nullptr) {
        if (m_entry)
            m_wasActive = std::exchange(m_entry->Active, true);
    }
    ~WideEntryActive() {
        if (m_entry)
            m_entry->Active = m_wasActive;
    }

private:
    CChannelSettingsEntry* m_entry;
    bool m_wasActive = false;
};

/// `target` has the window's length, and is silent so far.
template <class T>
std::span<const T> CopyOverlap(std::span<const T> wide, SampleWindow window, std::span<T> target) {
    const int from = std::clamp(window.Start, 0, int(wide.size()));
    const int to = std::clamp(window.Start + window.Count, from, int(wide.size()));
    if (from < to)
        std::copy(wide.begin() + from, wide.begin() + to, target.begin() + (from - window.Start));
    return target;
}

void LoadOwnParams(CPulrec& view, const CRegistry& key, uint64_t own) {
    for (int i = 0; i < ParamCount; ++i)
        if (own >> i & 1)
            view.At(Param(i)).LoadFromRegistry(key);
    view.Settle();
    view.UpdateGates(CPulrec::AllGates);
    view.RebuildDacTable();
}

void SettleView(CChannelSettingsEntry& view, const CPulrec& wideChannel) {
    CPulrec& channel = *view.Settings;
    channel.ContextName = ViewContext(view.Channel);
    channel.DgsData().CopyFrom(wideChannel.DgsData());
    channel.SetExtendedView(false);
    channel.EnableStandardLevel(false);
    channel.TemplateMode = false;
    channel.LeaveFreeze();
    channel.CurrentAScan().Resize(0);
    KeepWindowInside(channel, wideChannel);
    view.Active = true;
    view.GainLevel = channel.GetParamFloat(Param::Gain);
}

} // namespace

TraceRecord WindowCutter::Cut(const TraceRecord& wide, SampleWindow window) {
    if (!wide.HasSamples() || window.Count <= 0)
        return {};
    const auto count = size_t(window.Count);
    if (window.LiesInside(wide.SampleCount())) {
        const auto part = [&](auto all) {
            return all.empty() ? all : all.subspan(size_t(window.Start), count);
        };
        return {part(wide.First), part(wide.Second), part(wide.FirstTimes), part(wide.SecondTimes)};
    }
    m_samples.assign(2 * count, 0);
    TraceRecord cut{CopyOverlap(wide.First, window, std::span(m_samples).first(count)),
                    CopyOverlap(wide.Second, window, std::span(m_samples).last(count))};
    if (wide.HasTimes()) {
        m_times.assign(2 * count, 0);
        cut.FirstTimes = CopyOverlap(wide.FirstTimes, window, std::span(m_times).first(count));
        cut.SecondTimes = CopyOverlap(wide.SecondTimes, window, std::span(m_times).last(count));
    }
    return cut;
}

void ExtractChannelWindow(const CPulrec& wideChannel, const CPulrec& view, const TraceRecord& wide,
                          CAScan& target) {
    WindowCutter cutter;
    const TraceRecord cut =
        cutter.Cut(wide, CutWindow(wideChannel.GetDisplayWindow(), wide.SampleCount(),
                                   view.GetDisplayWindow()));
    if (target.SampleCount() != cut.SampleCount())
        target.Resize(cut.SampleCount());
    target.SetData(cut.First, cut.Second, cut.FirstTimes, cut.SecondTimes);
}

void ProcessWideAScan(const CPulrec& wideChannel, CPulrec& view, const TraceRecord& wide) {
    CAScan window;
    ExtractChannelWindow(wideChannel, view, wide, window);
    if (window.HasSamples())
        view.SetCurrentAScan(window);
}

void CutAnew(const CPulrec& wideChannel, CPulrec& view, const TraceRecord& wide) {
    view.CurrentAScan().Reset();
    ProcessWideAScan(wideChannel, view, wide);
}

void OpenWindowParams(CPulrec& view) {
    for (const Param param : {Param::DisplayDelay, Param::Range})
        if (view.Recorded && !view.At(param).IsEnabled())
            view.At(param).Enable(true);
}

void KeepWindowInside(CPulrec& view, const CPulrec& wideChannel) {
    view.InWideWindow = true;
    CPulrecParam& delay = view.At(Param::DisplayDelay);
    CPulrecParam& range = view.At(Param::Range);
    const DisplayWindow before = view.GetDisplayWindow();
    const WindowLimits limits = LimitWindow(wideChannel.GetDisplayWindow(),
                                            {delay.OwnValue(), range.OwnValue(), before.Velocity});
    if (delay.Min() == limits.MinDelay && delay.Max() == limits.MaxDelay &&
        range.Max() == limits.MaxRange)
        return;

    // Nobody hears of one limit before the other is in place.
    const bool notified[] = {std::exchange(delay.NotifyOn, false),
                             std::exchange(range.NotifyOn, false)};
    delay.SetLimits(limits.MinDelay, limits.MaxDelay);
    range.SetMax(limits.MaxRange);
    const bool moved = view.GetDisplayWindow() != before;
    if (moved) {
        view.UpdateGates(CPulrec::AllGates);
        view.RebuildDacTable();
    }
    delay.NotifyOn = notified[0];
    range.NotifyOn = notified[1];
    for (CPulrecParam* param : {&delay, &range})
        param->Notify(CPulrecParam::StateBit | (moved ? CPulrecParam::ValueBit : 0));
}

int LoadNumOfViews() {
    int32_t count = 0;
    CRegistry(MultiAScanKey).ReadInt(NumOfViewsName, count);
    return count >= FewestViews && count <= MostViews ? count : FewestViews;
}

void SaveNumOfViews(int count) {
    CRegistry key(MultiAScanKey);
    key.Create();
    key.WriteInt(NumOfViewsName, count);
}

CRegistry ViewKey(int n) {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\") + ViewContext(n));
}

void StartView(CChannelSettingsEntry& view, const CPulrec& wideChannel) {
    view.Settings->CopyFrom(wideChannel);
    view.WantStrip(1, true);
    SettleView(view, wideChannel);
}

void LoadView(CChannelSettingsEntry& view, const CPulrec& wideChannel) {
    const WideEntryActive active;
    StartView(view, wideChannel);
    const CRegistry key = ChannelKey(ViewContext(view.Channel));
    int32_t unit = -1;
    key.ReadInt(QStringLiteral("MetricUnit"), unit);
    if (LengthUnit(unit) != wideChannel.MetricUnit)
        return;
    uint64_t own = 0;
    if (key.ReadQword(OwnParamsName, own) == RegistryResult::Ok)
        LoadOwnParams(*view.Settings, key, own);
    else
        view.Settings->LoadFromRegistry(ViewContext(view.Channel));
    const auto stored = [&](const QString& name, int otherwise) { // 2 is PE, 4 is TOFD
        int32_t type = 0;
        ViewKey(view.Channel).ReadInt(name, type);
        return type == 2 || type == 4 ? type : otherwise;
    };
    view.StripType = stored(ScanTypeName, 1);
    view.ChosenStrip = stored(ChosenStripName, 0);
    SettleView(view, wideChannel);
}

// What was set in the view, and still is, stays its own while the wide channel has the same value.
void SaveView(const CChannelSettingsEntry& view, const CPulrec& wideChannel) {
    const WideEntryActive active;
    CRegistry key = ChannelKey(ViewContext(view.Channel));
    uint64_t ownBefore = 0, own = 0;
    key.ReadQword(OwnParamsName, ownBefore);
    for (int i = 0; i < ParamCount; ++i) {
        const CPulrecParam& param = view.Settings->At(Param(i));
        float before = 0;
        const bool isAsBefore = (ownBefore >> i & 1) &&
                                key.ReadFloat(param.Key(), before) == RegistryResult::Ok &&
                                before == param.OwnValue();
        if (isAsBefore || param.OwnValue() != wideChannel.At(Param(i)).OwnValue())
            own |= uint64_t(1) << i;
    }
    view.Settings->SaveToRegistry(ViewContext(view.Channel));
    key.WriteQword(OwnParamsName, own);
    CRegistry choices = ViewKey(view.Channel);
    choices.Create();
    choices.WriteInt(ScanTypeName, view.StripType);
    choices.WriteInt(ChosenStripName, view.ChosenStrip);
}

void ForgetView(int n) {
    CRegistry key = ChannelKey(ViewContext(n));
    if (key.Exists())
        key.WriteQword(OwnParamsName, 0);
    if (CRegistry choices = ViewKey(n); choices.Exists())
        choices.WriteInt(ScanTypeName, 0);
}

bool IsViewStored(int n) {
    int32_t type = 0;
    ViewKey(n).ReadInt(ScanTypeName, type);
    return type != 0;
}

QByteArray LoadSettingsInFile() {
    QByteArray settings;
    CRegistry(MultiAScanKey).ReadBinary(SettingsInFileName, settings);
    return settings;
}

void SaveSettingsInFile(const QByteArray& settings) {
    CRegistry key(MultiAScanKey);
    key.Create();
    key.WriteBinary(SettingsInFileName, settings);
}

void LoadViews(ChannelsSettingsManager& views, const CPulrec& wideChannel) {
    const int count = views.Allocate(LoadNumOfViews(), ChannelKind::Offline);
    for (int n = 1; n <= count; ++n)
        LoadView(*views.GetChannel(n), wideChannel);
}
