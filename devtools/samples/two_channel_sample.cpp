#include "devtools/samples/two_channel_sample.h"

#include "devtools/samples/sample_inspections.h"
#include "devtools/samples/sample_unit.h"
#include "foundation/inch.h"
#include "setup/two_channels/channel_pair.h"

#include <QDir>

QString WriteTwoChannelSample(const QString& folder, bool imperial) {
    const auto unit = UseSampleUnit(imperial);
    ChannelsSettingsManager list;
    list.Allocate(2, ChannelKind::Offline);
    for (const int n : PairedChannels) {
        CChannelSettingsEntry& entry = *list.GetChannel(n);
        CPulrec& channel = *entry.Settings;
        const bool flaws = n == 1; // their gate ends before the back wall
        SetUpOnPlate(channel, {.FileName = {},
                               .Setup = {.Imperial = imperial},
                               .Plate = {},
                               .GateEnd = flaws ? 11.3F : 13});
        channel.SetParamValue(Param::PRF, TwoChannelSample::PulseRate);
        entry.FilePath = QDir(folder).absoluteFilePath(TwoChannelSample::SettingsFiles[n - 1]);
        entry.StripType = int(flaws ? StripType::Map : StripType::Pe);
        entry.Offset = flaws ? 0 : float(20 / MillimetresPerUnit(imperial));
        entry.Active = true;
        if (channel.SaveSettingsFile(entry.FilePath, {.IncludeDgs = true}) != ResultCode::Ok)
            return {};
    }
    const QString path = QDir(folder).absoluteFilePath(TwoChannelSample::SetupFile);
    return MakeSetupFile(list, 1).SaveTo(path) == ResultCode::Ok ? path : QString();
}
