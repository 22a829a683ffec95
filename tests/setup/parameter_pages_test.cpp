#include "setup/dialog_fixture.h"
#include "setup/pulser/parameter_pages.h"

#include <QSignalSpy>

TEST_F(ChannelDialogs, ThePageHearsOnlyOfTheParametersThatItShows) {
    CBaseDialog pulser({.Size = {800, 600}});
    ScreenState state;
    ParameterPages pages(pulser, channel, state);
    auto& slot = pulser.Control<CParamControl>(1018);
    channel.SelectPage(CPulrec::DacPage);
    EXPECT_EQ(slot.GetParam(), &channel.At(Param::aStart));
    EXPECT_EQ(pulser.Control<CParamControl>(1020).GetParam(), nullptr);
    channel.SelectPage(CPulrec::AlarmPage);
    channel.StepParamUp(Param::SetupGate);
    EXPECT_EQ(slot.GetParam(), &channel.At(Param::AlarmSwitchB));

    const QSignalSpy heard(&slot, &CParamControl::ValueChanged);
    channel.StepParamUp(Param::AlarmSwitchA);
    channel.ChangeParamValue(Param::aStart, 12);
    EXPECT_TRUE(heard.isEmpty());
    channel.StepParamUp(Param::AlarmSwitchB);
    EXPECT_FALSE(heard.isEmpty());

    // A dialog shows the gain for a while.
    CParamControl borrower;
    borrower.Bind(channel.At(Param::Gain));
    pages.TakeParametersBack();
    EXPECT_EQ(channel.At(Param::Gain).NotifyWindow(), &pulser.Control<CParamControl>(1016));
}
