#include "setup/two_channels/offset_dialog.h"

#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"

CDLG_ChannelOffsetParam::CDLG_ChannelOffsetParam(int channel, QWidget* parent)
    : CDLGT_SingleParam(parent), m_channel(channel) {
    setWindowTitle(LangText(Text::OffsetLabel));
}

CPulrecParamDesc CDLG_ChannelOffsetParam::GetParamSpec() {
    const bool inches = GetAppPreferences().InInches();
    const double step = GetAppPreferences().IncrementLength();
    CPulrecParamDesc offset;
    offset.Id = Param::ChannelOffset;
    offset.LabelTextId = Text::OffsetLabel;
    offset.UnitTextId = LengthUnitTextId(inches);
    offset.Decimals = inches ? 2 : 1;
    offset.Max = inches ? 16 : 400; // whole multiples of every step
    offset.Min = -offset.Max;
    offset.IsMeasure = true;
    offset.Steps = {float(step), float(5 * step), float(10 * step)};
    if (const auto* entry = ChannelList() ? ChannelList()->GetChannel(m_channel) : nullptr)
        offset.Value = entry->Offset;
    return offset;
}
