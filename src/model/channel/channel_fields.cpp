#include "model/channel/channel_fields.h"

#include "foundation/round.h"
#include "model/channel/channel_list.h"
#include "model/channel/param_table.h"
#include "signal/curves.h"

#include <algorithm>
#include <cmath>

float Bounded(float number) {
    return std::clamp(number, -1e6f, 1e6f);
}

float ReadNumber(FileReader& file) {
    const auto value = file.Read<float>();
    if (!std::isfinite(value))
        throw FormatSizeManagerException("A value that is no number");
    return Bounded(value);
}

float ReadAmplitude(FileReader& file) {
    const auto value = file.Read<float>();
    if (std::isnan(value))
        throw FormatSizeManagerException("An amplitude that is no number");
    return std::clamp(value, -HighestAmplitude, HighestAmplitude);
}

QByteArray PackDacPoints(std::span<const DacPoint> points) {
    FileWriter packed;
    for (const DacPoint& point : points) {
        packed.Write(point.Time);
        packed.Write(point.Gain);
        packed.Write(point.SampleLevel);
        packed.Write(int32_t(point.Level));
        packed.Write(point.Amplitude);
        packed.Write(point.Offset);
    }
    return packed.Bytes();
}

bool UnpackDacPoints(const QByteArray& bytes, std::span<DacPoint> points) {
    std::vector<DacPoint> unpacked(points.size());
    try {
        FileReader packed(std::as_bytes(std::span(bytes)));
        for (DacPoint& point : unpacked) {
            point.Time = ReadNumber(packed);
            point.Gain = ReadNumber(packed);
            packed.Read(point.SampleLevel);
            point.Level = int16_t(packed.Read<int32_t>());
            point.Amplitude = ReadAmplitude(packed);
            point.Offset = ReadNumber(packed);
        }
    } catch (const FormatSizeManagerException&) {
        return false;
    }
    std::ranges::copy(unpacked, points.begin());
    return true;
}

CRegistry ChannelKey(const QString& context) {
    const ChannelsSettingsManager* list = ChannelList();
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\%1\\CH%2")
                         .arg(context)
                         .arg(list ? list->FirstActiveChannel() : 0));
}

std::vector<int16_t> StretchSpectrum(std::span<const int16_t> values, int length) {
    std::vector<int16_t> stretched(size_t(std::max(length, 0)));
    if (!values.empty())
        for (size_t i = 0; i < stretched.size(); ++i)
            stretched[i] = values[i * values.size() / stretched.size()];
    return stretched;
}

bool ShowsAScanOfFile(const CPulrec& channel) {
    return channel.Freeze == FreezeMode::Frozen && TraceLogic::IsKnown(channel.RecordedAScanLogic);
}

int SamplesInRange(const CPulrec& channel) {
    const CAScan& scan = channel.CurrentAScan();
    const int shown = scan.HasSamples() ? scan.SampleCount() : channel.APC;
    const CPulrecParam& range = channel.At(Param::Range);
    return range.IsPeek() ? RoundToInt(double(shown * range.WithoutPeek() / range.GetValue()))
                          : shown;
}

void SettleRange(CPulrec& channel) {
    const auto [least, most] =
        RangeLimits(channel.GetParamFloat(Param::USVelocity), channel.InInches());
    channel.At(Param::Range).SetMin(least);
    channel.At(Param::Range).SetMax(most);
}

void SettleCuts(CPulrec& channel) {
    // With what was recorded they stand as they were, whatever instrument is connected now.
    const bool recorded = channel.Recorded || TraceLogic::IsKnown(channel.RecordedAScanLogic);
    const auto [lowest, highest, step] = recorded ? FineCuts : CutsOfInstrument();
    CPulrecParam &low = channel.At(Param::LowCut), &high = channel.At(Param::HighCut);
    if (high.Max() != highest)
        high.SetMax(highest);
    low.SetMin(lowest);
    low.SetMax(std::clamp(high.OwnValue() - step, lowest, highest - step));
    high.SetMin(std::max(lowest + step, low.GetValue() + step));
}

bool HasCurveOffsets(const CPulrec& channel) {
    return RatesAgainstCurve(channel.GetDacMode()) && !channel.DgsPanelOpen &&
           channel.GetDisplayMode() != DisplayMode::RF;
}

void SettleCurveOffsets(CPulrec& channel) {
    const bool shown = HasCurveOffsets(channel);
    for (const Param param : {Param::Curve1, Param::Curve2, Param::Curve3}) {
        CPulrecParam& offset = channel.At(param);
        if (shown)
            offset.Uncover();
        else
            offset.Cover(0);
    }
}

static bool NeedsGateA(ReadoutKind kind) {
    using enum ReadoutKind;
    return (kind >= TimeA && kind <= HeightA) || (kind >= TimeBetween && kind <= CurveLevelA);
}

static bool NeedsGateB(ReadoutKind kind) {
    using enum ReadoutKind;
    return (kind >= TimeB && kind <= LevelBetween) || kind == CurveLevelB;
}

void SettleReadout(CPulrec& channel) {
    const bool a = channel.GetParamInt(Param::aSwitch) != 0;
    const bool b = channel.GetParamInt(Param::bSwitch) != 0;
    CPulrecParam& readout = channel.At(Param::MeasValue);
    readout.Enable(a || b);
    if (channel.Curves.DacGateGainMode)
        return; // which has its own
    const auto set = ReadoutKind(int(readout.OwnValue()));
    const bool lacksCurve =
        set >= ReadoutKind::CurveLevelA && !RatesAgainstCurve(channel.GetDacMode());
    if (lacksCurve || (!a && NeedsGateA(set)) || (!b && NeedsGateB(set)))
        readout.Cover(0);
    else
        readout.Uncover();
}

bool IsInterfaceEcho(const CPulrec& channel, float probeDelay) {
    return channel.FollowsInterfaceEcho() &&
           probeDelay > channel.GetParamFloat(Param::IEStart) + ShortestIEGate;
}

void RestInterfaceGate(CPulrec& channel) {
    CPulrecParam& gate = channel.At(Param::IEActive);
    // What was recorded has its interface echo, whatever is connected now.
    if (!channel.Recorded && !CurrentInstrument().IEAvailable && gate.OwnValue() != 0)
        gate.Cover(0);
}

void SettleInterfaceEcho(CPulrec& channel, float probeDelay) {
    channel.SettleDelays(IsInterfaceEcho(channel, probeDelay) ? std::optional(probeDelay)
                                                              : std::nullopt);
    channel.ClampIEGateToDisplay();
}

void SettleThresholds(CPulrec& channel) {
    const bool isRF = channel.GetDisplayMode() == DisplayMode::RF;
    for (const Param id : GateThresholds) {
        CPulrecParam& threshold = channel.At(id);
        if (isRF) {
            threshold.SetMin(-95);
            threshold.Uncover();
        } else {
            if (const float set = threshold.OwnValue(); set < 0)
                threshold.Cover(-set);
            threshold.SetMin(5);
        }
    }
}

void CoverForDisplay(CPulrec& channel) {
    SettleThresholds(channel);
    SettleCurveOffsets(channel);
    const DisplayMode display = channel.GetDisplayMode();
    const bool logarithmic = display == DisplayMode::Logarithmic;
    const bool rf = display == DisplayMode::RF;
    const auto put = [&](Param id, bool covered, bool open) {
        CPulrecParam& param = channel.At(id);
        if (covered)
            param.Cover(0);
        else
            param.Uncover();
        param.Enable(open);
    };
    put(Param::aSwitch, logarithmic, !logarithmic);
    put(Param::bSwitch, logarithmic, !logarithmic);
    put(Param::Reject, rf, !rf && !logarithmic);
}

static void SettleDacPoints(CPulrec& channel) {
    CPulrecParam& points = channel.At(Param::DACPoints);
    if (channel.GetDacMode() == DacMode::Recording && !channel.HasDbmm())
        points.SetMax(channel.GetParamInt(Param::aSwitch) ? MaxDacPoints : points.GetValue());
    else
        points.Enable(false);
}

void SettleModes(CPulrec& channel) {
    const DisplayMode display = channel.GetDisplayMode();
    const DacMode dacMode = channel.GetDacMode();
    const bool isRF = display == DisplayMode::RF;

    SettleCuts(channel);
    SettleDacPoints(channel);
    if (!RatesAgainstCurve(dacMode) || isRF)
        channel.At(Param::DacCurve).Enable(false);
    CoverForDisplay(channel);
    SettleReadout(channel);
    if (dacMode == DacMode::Dgs) {
        for (const Param param :
             {Param::DACMode, Param::Damping, Param::PulseWidth, Param::DACPoints, Param::Display,
              Param::DisplayDelay, Param::ProbeDelay, Param::USVelocity, Param::Filter,
              Param::Frequency, Param::Tuning, Param::PulserMode, Param::Angle})
            channel.At(param).Enable(false);
        channel.At(Param::Gain).Enable(true);
    }
    channel.UpdateAlarmPage();
    if (display == DisplayMode::Spectrum)
        channel.SelectPage(CPulrec::SpectrumPage);

    if (channel.GetParamInt(Param::UseDiameter))
        channel.SetUseDiameter(true);
    else
        channel.SetUseThickness(channel.GetParamInt(Param::UseThickness) != 0);
}

void DisableForRecording(CPulrec& channel) {
    for (int i = 0; i < ParamCount; ++i)
        if (!channel.IsEnabledOnRecordedChannel(Param(i)))
            channel.At(Param(i)).Enable(false);
}

void ApplyAllChanges(CPulrec& channel) {
    for (const Param param :
         {Param::PulserMode, Param::AlarmSwitchA, Param::Display, Param::MeasValue,
          Param::AlarmSwitchB, Param::DACMode, Param::IEActive})
        channel.MarkParamChanged(param);
    channel.ApplyParamChanges();
}
