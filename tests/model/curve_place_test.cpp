// A curve lies where its echoes were, or keeps its distance behind the interface echo, whatever was
// saved, left, viewed or looked at on the way.

#include "foundation/current.h"
#include "model/channel/pulrec.h"
#include "model/template_data.h"
#include "platform/settings_store.h"
#include "support/recording_instrument.h"
#include "support/set_params.h"
#include "support/synthetic_ascan.h"

#include <QTemporaryDir>

#include <functional>
#include <gtest/gtest.h>

using enum Param;

namespace {

constexpr float SearchStart = 5; ///< microseconds, as all times here
constexpr double NextPoint = 20; ///< so much later than the first one

struct Event {
    enum Kind { GateOn, GateOff, Echo } What;
    double FirstPoint; ///< where it lies then
    float Surface = 0; ///< of an echo
};
struct Story {
    const char* Name;
    std::optional<float> Gate; ///< the surface that it saw while the curve was recorded
    double FirstPoint;
    std::vector<Event> Events;
};

const std::vector<Story> Stories{
    {"recorded behind the interface echo",
     10.0F,
     14,
     {{Event::Echo, 12, 8},
      {Event::GateOff, 12},
      {Event::GateOn, SearchStart + 4}, // until an echo comes, the display begins there
      {Event::GateOff, 12},
      {Event::GateOn, SearchStart + 4},
      {Event::Echo, 15, 11},
      {Event::Echo, 9, SearchStart},
      {Event::GateOff, 9}}},
    {"recorded in contact, and first used with the gate while the probe was dry",
     {},
     4,
     {{Event::GateOn, 4},
      {Event::GateOff, 4},
      {Event::GateOn, 4},
      {Event::Echo, 4, 10},
      {Event::Echo, 2, 8},
      {Event::GateOff, 4},
      {Event::GateOn, SearchStart - 6},
      {Event::GateOff, 4},
      {Event::GateOn, SearchStart - 6},
      {Event::Echo, 6, 12}}},
    {"recorded behind water without the gate",
     {},
     14,
     {{Event::GateOn, 14},
      {Event::Echo, 14, 10},
      {Event::Echo, 11, 7},
      {Event::GateOff, 14},
      {Event::GateOn, SearchStart + 4},
      {Event::Echo, 13, 9}}},
};

/// A display of 40 microseconds, in which 1 mm of the test piece takes one.
class CurvePlace : public testing::Test {
protected:
    void Begin(const Story& story) {
        channel = std::make_unique<CPulrec>(ChannelKind::Live);
        for (const auto& [param, value] : {std::pair(USVelocity, 2000.0F),
                                           {Range, 40},
                                           {IEStart, SearchStart},
                                           {IEEnd, 20},
                                           {aSwitch, 1}})
            channel->ChangeParamValue(param, value);
        channel->ChangeParamValue(IEActive, story.Gate.has_value());
        if (story.Gate)
            channel->TrackInterfaceEcho(*story.Gate);
        while (channel->GetDacMode() != DacMode::Recording)
            channel->StepParamUp(DACMode);
        RecordPoint(story.FirstPoint, 0.8);
        RecordPoint(story.FirstPoint + NextPoint, 0.2);
        ASSERT_EQ(channel->GetParamInt(DACPoints), 2);
        while (channel->GetDacMode() != DacMode::Curve)
            channel->StepParamUp(DACMode);
        channel->SaveToRegistry();
    }
    void Do(const Event& step) {
        if (step.What == Event::Echo)
            channel->TrackInterfaceEcho(step.Surface);
        else
            channel->ChangeParamValue(IEActive, step.What == Event::GateOn);
    }
    /// On the screen: straight from 80 % at the first point to 20 % at the other one.
    void ExpectAt(double firstPoint) const {
        const DisplayWindow shown = channel->GetDisplayWindow();
        const auto isTrue = [&](size_t sample) {
            const double time = shown.TimeAt(double(sample) / 399);
            const double height = 0.8 - 0.6 * (time - firstPoint) / NextPoint;
            const double drawn = channel->Curves.DacTable[0][sample];
            return std::abs(drawn - std::clamp(height, 0.2, 0.8)) < 0.005;
        };
        constexpr std::array<size_t, 5> samples{0, 100, 200, 300, 399};
        EXPECT_TRUE(std::ranges::all_of(samples, isTrue))
            << "its points lie at " << channel->TimeOf(channel->Curves.DacPoints[0][0]) << " and "
            << channel->TimeOf(channel->Curves.DacPoints[0][1]) << ", not " << firstPoint;
    }
    void ViewGate(bool on) {
        channel->SetGateAView(on);
        if (on)
            channel->OnInstrumentIEFlags();
    }
    void UseFile() {
        const QString file = m_folder.filePath("curve.prms");
        ASSERT_EQ(channel->SaveSettingsFile(file, {}), ResultCode::Ok);
        channel->LoadFromRegistry("Other");
        ASSERT_EQ(channel->LoadSettingsFile(file), ResultCode::Ok);
        channel->Unfreeze();
    }
    void UseTemplate() {
        const QString file = m_folder.filePath("curve.prmt");
        CTemplateData curves(*channel);
        ASSERT_EQ(curves.SaveFile(file), ResultCode::Ok);
        channel->LoadFromRegistry("Other");
        ASSERT_EQ(channel->OpenTemplate(file), ResultCode::Ok);
        channel->SetTemplateMode(false);
    }
    void Reenter() {
        channel->SaveToRegistry("Set-up");
        channel->LoadFromRegistry("Other");
        channel->LoadFromRegistry("Set-up");
    }
    void DrawSlope(bool on) {
        if (on)
            channel->ChangeParamValue(DBMM, 0.2F);
        else
            channel->ClearDbmm();
    }

    SettingsStore store{QString()};
    Provide<SettingsStore> provide{store};
    RecordingInstrument instrument;
    std::unique_ptr<CPulrec> channel;

private:
    void RecordPoint(double time, double height) {
        const double place = channel->GetDisplayWindow().FractionAt(time);
        channel->SetGateFromScreen(CPulrec::BitGateA, float(place) - 0.05F, 0.1F, 5);
        ShowEchoes(*channel, {{place, height}}, double(channel->GetParamFloat(Gain)));
        channel->AddDacPointAtPeak();
    }
    QTemporaryDir m_folder;
};

TEST_F(CurvePlace, IsTheSameWhateverHappensOnTheWay) {
    const std::pair<const char*, std::function<void()>> detours[] = {
        {"none", [] {}},
        {"a file", [this] { UseFile(); }},
        {"a template", [this] { UseTemplate(); }},
        {"another set-up", [this] { Reenter(); }},
        {"a gate view", [this] { ViewGate(true), ViewGate(false); }},
        {"a gate view in a file", [this] { ViewGate(true), UseFile(), ViewGate(false); }},
        {"a gate view in a template", [this] { ViewGate(true), UseTemplate(), ViewGate(false); }},
        {"a gate view that is left", [this] { ViewGate(true), Reenter(), ViewGate(false); }},
        {"a curve in dB/mm", [this] { DrawSlope(true), DrawSlope(false); }},
        {"a curve in dB/mm in a file", [this] { DrawSlope(true), UseFile(), DrawSlope(false); }},
        {"a curve in dB/mm that is left", [this] { DrawSlope(true), Reenter(), DrawSlope(false); }},
        {"the DGS panel", [this] { channel->EnterDgsMode(), channel->CloseDgsPanel(); }},
    };
    for (const Story& story : Stories)
        for (const auto& [detour, take] : detours) {
            SCOPED_TRACE(testing::Message() << story.Name << ", by way of " << detour);
            Begin(story);
            take();
            ExpectAt(story.FirstPoint);
            for (size_t i = 0; i < story.Events.size(); ++i) {
                SCOPED_TRACE(testing::Message() << "step " << i + 1);
                Do(story.Events[i]);
                ExpectAt(story.Events[i].FirstPoint);
                take();
                ExpectAt(story.Events[i].FirstPoint);
            }
        }
}

} // namespace
