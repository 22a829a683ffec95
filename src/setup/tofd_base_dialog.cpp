#include "setup/tofd_base_dialog.h"

#include "foundation/language.h"
#include "foundation/value_texts.h"
#include "model/channel/channel_list.h"
#include "model/preferences.h"

#include <cmath>

CDLG_TOFDBaseParam::CDLG_TOFDBaseParam(int channel, QWidget* parent)
    : CDLGT_SingleParam(parent), m_channel(channel) {
    setWindowTitle(LangText(Text::Base));
}

CPulrecParamDesc CDLG_TOFDBaseParam::GetParamSpec() {
    const CAppPreferences& preferences = GetAppPreferences();
    const bool inches = preferences.InInches();
    const double step = preferences.IncrementLength();
    constexpr double Tolerance = 1e-6; // 0.02 is no binary fraction

    CPulrecParamDesc base;
    base.Id = Param::ProbeSeparation;
    base.LabelTextId = Text::Base;
    base.UnitTextId = LengthUnitTextId(inches);
    base.Decimals = inches ? 2 : 1;
    base.IsMeasure = true;
    base.Max = float(std::floor((inches ? 80 : 2000) / step + Tolerance) * step);
    base.Steps = {float(step), float(10 * step), float(50 * step)};
    if (const auto* entry = ChannelList() ? ChannelList()->GetChannel(m_channel) : nullptr)
        base.Value = entry->TofdBase;
    return base;
}
