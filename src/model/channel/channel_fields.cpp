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

static float Finite(float value) {
    if (!std::isfinite(value))
        throw FormatSizeManagerException("A value that is no number");
    return Bounded(value);
}

float ReadNumber(FileReader& file) {
    return Finite(file.Read<float>());
}

float ReadAmplitude(FileReader& file) {
    const auto value = file.Read<float>();
    if (std::isnan(value))
        throw FormatSizeManagerException("An amplitude that is no number");
    return std::clamp(value, -HighestAmplitude, HighestAmplitude);
}

float ReadCurveOffset(FileReader& file) {
    const auto decibels = file.Read<float>();
    return std::isinf(decibels) ? 0 : Finite(decibels);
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
            point.Offset = ReadCurveOffset(packed);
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

std::vector<int16_t> SpectrumToStore(const CPulrec& channel) {
    return StretchSpectrum(channel.Spectrum.FFT, channel.FftLength());
}

bool ShowsAScanOfFile(const CPulrec& channel) {
    return channel.Freeze == FreezeMode::Frozen && TraceLogic::IsKnown(channel.RecordedAScanLogic);
}

int SamplesInRange(const CPulrec& channel) {
    const int shown = channel.ShownSamples();
    const CPulrecParam& range = channel.At(Param::Range);
    return range.IsPeek() ? RoundToInt(double(shown * range.WithoutPeek() / range.GetValue()))
                          : shown;
}

bool HasCurveOffsets(const CPulrec& channel) {
    return RatesAgainstCurve(channel.GetDacMode()) && !channel.DgsPanelOpen &&
           channel.GetDisplayMode() != DisplayMode::RF;
}

bool IsInterfaceEcho(const CPulrec& channel, float probeDelay) {
    return channel.FollowsInterfaceEcho() &&
           probeDelay > channel.GetParamFloat(Param::IEStart) + ShortestIEGate;
}

void RestInterfaceGate(CPulrec& channel) {
    CPulrecParam& gate = channel.At(Param::IEActive);
    const bool isSet = gate.OwnValue() != 0;
    if (isSet && !channel.Live) // with its interface echo, whatever is connected now
        return;
    if (isSet && !CurrentInstrument().IEAvailable)
        gate.Cover(0, CPulrecParam::Layer::Mode);
    else
        gate.Uncover(CPulrecParam::Layer::Mode);
}

void ApplyAllChanges(CPulrec& channel) {
    for (const Param param :
         {Param::PulserMode, Param::AlarmSwitchA, Param::Display, Param::MeasValue,
          Param::AlarmSwitchB, Param::DACMode, Param::IEActive})
        channel.MarkParamChanged(param);
    channel.ApplyParamChanges();
}
