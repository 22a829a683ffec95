#pragma once

#include "support/synthetic_ascan.h"
#include "views/strips/strip_inspection.h"

/// A channel of a made-up inspection. Its range is 100 mm, and gate A looks from 20 to 60 mm.
struct TestChannel {
    StripType Type = StripType::Map;
    float Offset = 0;
    /// Stretches of the scan with an echo of 60 % at 30 mm. The back wall is at 80 mm.
    std::vector<std::pair<float, float>> Flaws = {};
    /// What every column shows in place of those.
    std::vector<int16_t> Trace = {};
};

inline constexpr float TestGain = 40;

inline std::vector<int16_t> TestTrace(bool flaw) {
    return SyntheticTrace(400, {{0.3, flaw ? 0.6 : 0}, {0.8, 0.9}}, TestGain);
}

inline std::unique_ptr<StripInspection> TestInspection(const std::vector<TestChannel>& channels,
                                                       float length = 200, float step = 1) {
    auto inspection = std::make_unique<StripInspection>();
    inspection->Step = step;
    inspection->Channels.Allocate(int(channels.size()), ChannelKind::Offline);
    for (int n = 1; const TestChannel& channel : channels) {
        CChannelSettingsEntry& entry = *inspection->Channels.GetChannel(n++);
        entry.Active = entry.Settings->Recorded = true;
        entry.StripType = int(channel.Type);
        entry.Offset = channel.Offset;
        using enum Param;
        constexpr std::pair<Param, float> Values[] = {
            {Gain, TestGain}, {Range, 100}, {DisplayDelay, 0}, {ProbeDelay, 0},
            {aSwitch, 1},     {aStart, 20}, {aWidth, 40},      {aThreshold, 30}};
        for (const auto& [param, value] : Values)
            entry.Settings->SetParamValue(param, value);
        entry.Settings->SetChoice(channel.Type == StripType::Tofd ? DisplayMode::RF
                                                                  : DisplayMode::FullWave);
        entry.Settings->UpdateGates(CPulrec::AllGates);
    }
    inspection->DefineScanParams();
    inspection->ScanLength.SetValue(length);
    inspection->CreateStrips();
    const std::vector<int16_t> traces[] = {TestTrace(false), TestTrace(true)};
    for (size_t i = 0; Strip & strip : inspection->Strips) {
        const auto& [type, offset, flaws, own] = channels[i++];
        for (int column = 0; column < int(length / step); ++column) {
            const float place = strip.MiddleOf(column);
            const bool flawed = std::ranges::any_of(
                flaws, [=](const auto& flaw) { return flaw.first < place && place < flaw.second; });
            const auto& trace = own.empty() ? traces[flawed] : own;
            strip.Columns->AppendAScan({trace, trace});
        }
    }
    inspection->KeepAsLoadedSettings();
    return inspection;
}

/// The strip's settings at another gain.
inline std::unique_ptr<CPulrec> AtGain(const Strip& strip, float gain) {
    auto settings = std::make_unique<CPulrec>();
    settings->CopyFrom(strip.Settings());
    settings->SetParamValue(Param::Gain, gain);
    return settings;
}

/// "1: 50-60 in 3" for each: number, ends, channel mask.
inline std::vector<std::string> DefectTexts(const DefectMap& defects) {
    std::vector<std::string> texts;
    for (const auto& [id, d] : defects)
        texts.push_back(
            QString::asprintf("%d: %g-%g in %u", id, d.Start, d.End, d.ChannelMask).toStdString());
    return texts;
}
