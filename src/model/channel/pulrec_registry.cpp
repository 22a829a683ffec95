#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/channel/dgs_data.h"
#include "model/channel/format_extras.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

// A channel's last set-up in the settings store, so that returning to a kind of inspection
// restores it.

namespace {

/// Visits what both directions keep, apart from parameters, points and A-scan.
template <class Channel, class Visit>
void VisitFields(Channel& c, Visit&& visit) {
    ChannelFields::CurveOffsets(c, visit);
    ChannelFields::OwnReject(c, visit);
    ChannelFields::LogSignal(c, visit);
    ChannelFields::GainZoneSwitches(c, visit);
    ChannelFields::SpectrumScale(c, visit);
    ChannelFields::ViewOf(ViewedGate::A, c, visit);
    ChannelFields::ViewOf(ViewedGate::B, c, visit);
    ChannelFields::DacLock(c, visit);
    ChannelFields::SetUpSwitches(c, visit);
    visit(c.Curves.HasOwnReadout, "HasOwnReadout", false);
    visit(c.GateView.RestingGate, "RestingGateView", ViewedGate::None);
    if (c.GateView.ShowsGate()) {
        ChannelFields::DisplayBeforeGateView(c, visit);
        ChannelFields::GateViewBehindEcho(c, visit);
        visit(c.LastSurface.Peak, "GateViewSurface", 0.0f);
    }
}

auto WriteTo(CRegistry& key) {
    return [&key]<class T>(const T& value, const char* name, const T&) {
        if constexpr (std::is_same_v<T, float>)
            key.WriteFloat(QLatin1String(name), value);
        else
            key.WriteInt(QLatin1String(name), int32_t(value));
    };
}

auto ReadFrom(const CRegistry& key) {
    return [&key]<class T>(T& value, const char* name, T standard) {
        if constexpr (std::is_same_v<T, float>) {
            float stored = standard;
            key.ReadFloat(QLatin1String(name), stored);
            value = std::isfinite(stored) ? Bounded(stored) : standard;
        } else {
            int32_t stored = int32_t(standard);
            key.ReadInt(QLatin1String(name), stored);
            value = T(stored);
        }
    };
}

// ---- The frozen A-scan

template <class T>
QByteArray Bytes(std::span<const T> values) {
    return QByteArray(reinterpret_cast<const char*>(values.data()), qsizetype(values.size_bytes()));
}

/// Nothing when the store has fewer.
template <class T>
std::optional<std::vector<T>> ReadArray(const CRegistry& key, const char* name, int count) {
    QByteArray bytes;
    const size_t size = size_t(count) * sizeof(T);
    if (key.ReadBinary(QLatin1String(name), bytes) != RegistryResult::Ok ||
        size_t(bytes.size()) < size)
        return {};
    std::vector<T> values(static_cast<size_t>(count));
    memcpy(values.data(), bytes.constData(), size);
    return values;
}

void SaveMarkers(CRegistry& key, const CPulrec& channel) {
    FileWriter packed;
    for (const FftMarker& marker : channel.FftMarkers) {
        packed.Write(int32_t(marker.Row));
        packed.Write(marker.Frequency);
        packed.Write(int32_t(marker.Column));
    }
    key.WriteBinary(QStringLiteral("FFTMarkers"), packed.Bytes());
    key.WriteInt(QStringLiteral("FFTMeasure"), channel.FftMeasure());
}

void LoadMarkers(const CRegistry& key, CPulrec& channel) {
    auto& markers = channel.FftMarkers;
    markers.fill({});
    QByteArray bytes;
    if (key.ReadBinary(QStringLiteral("FFTMarkers"), bytes) != RegistryResult::Ok ||
        bytes.size() < qsizetype(markers.size()) * 12)
        return;
    FileReader packed(bytes);
    for (FftMarker& marker : markers) {
        marker.Row = int16_t(packed.Read<int32_t>());
        const auto frequency = packed.Read<float>();
        marker.Frequency = std::isfinite(frequency) ? Bounded(frequency) : -1;
        marker.Column = int16_t(packed.Read<int32_t>());
    }
}

/// What a frozen A-scan knows of the surface, and its samples don't tell.
void SaveSurface(CRegistry& key, const CAScan& scan) {
    key.WriteFloat(QStringLiteral("SurfaceTime"), scan.IETime);
    key.WriteInt(QStringLiteral("SurfaceMissing"), scan.SurfaceMissing);
    key.WriteInt(QStringLiteral("SurfaceKnown"), scan.Surface.has_value());
    key.WriteFloat(QStringLiteral("SurfacePeak"), scan.Surface.value_or(SurfaceEcho()).Peak);
}

void LoadSurface(const CRegistry& key, CAScan& scan) {
    const auto readSwitch = [&](const QString& name) {
        int32_t value = 0;
        key.ReadInt(name, value);
        return value != 0;
    };
    const auto readTime = [&](const QString& name, float& time) {
        if (float value = 0;
            key.ReadFloat(name, value) == RegistryResult::Ok && std::isfinite(value))
            time = Bounded(value);
    };
    readTime(QStringLiteral("SurfaceTime"), scan.IETime);
    scan.SurfaceMissing = readSwitch(QStringLiteral("SurfaceMissing"));
    SurfaceEcho surface;
    readTime(QStringLiteral("SurfacePeak"), surface.Peak);
    const bool isOfEarlierVersion = surface.Peak > 0; // which told it of newer hardware only
    if (isOfEarlierVersion || readSwitch(QStringLiteral("SurfaceKnown")))
        scan.Surface = surface;
}

const QString BehindGateName = QStringLiteral("AScanBehindInterfaceGate");
const QString HardwareTypeName = QStringLiteral("AScanHardwareType");
const QString LogicName = QStringLiteral("AScanLogic");
const QString RecordedLogicName = QStringLiteral("RecordedAScanLogic");

void SaveAScan(CRegistry& key, const CPulrec& channel) {
    const CAScan& scan = channel.CurrentAScan();
    key.WriteInt(BehindGateName, channel.FollowsInterfaceEcho());
    key.WriteInt(HardwareTypeName, channel.HardwareTypeOfAScans().value_or(0));
    key.WriteInt(LogicName, channel.LogicOfAScans());
    key.WriteInt(RecordedLogicName, channel.RecordedAScanLogic);
    key.WriteInt(QStringLiteral("FFTAPC"), channel.Spectrum.FFTAPC);
    const int count = scan.HasSamples() ? SamplesInRange(channel) : 0;
    key.WriteInt(QStringLiteral("APC"), count);
    key.WriteBinary(QStringLiteral("AScanPos"), Bytes(Beginning(scan.GetSamples(), count)));
    key.WriteBinary(QStringLiteral("AScanNeg"), Bytes(Beginning(scan.GetSamples2(), count)));
    key.WriteBinary(QStringLiteral("TimeAScanPos"), Bytes(Beginning(scan.GetExtra(), count)));
    key.WriteBinary(QStringLiteral("TimeAScanNeg"), Bytes(Beginning(scan.GetExtra2(), count)));
    const std::vector<int16_t> spectrum = SpectrumToStore(channel);
    key.WriteBinary(QStringLiteral("FFT"), Bytes(std::span(spectrum)));
    SaveSurface(key, scan);
    const GpsPosition place = channel.Gps.value_or(GpsPosition());
    key.WriteBinary(QStringLiteral("AScanPlace"), Bytes(std::span(&place, channel.Gps ? 1 : 0)));
}

void LoadAScan(const CRegistry& key, CPulrec& channel) {
    const auto place = ReadArray<GpsPosition>(key, "AScanPlace", 1);
    channel.Gps = place ? std::optional(place->front()) : std::nullopt;
    int32_t hardwareType = 0;
    key.ReadInt(HardwareTypeName, hardwareType);
    channel.RecordedHardwareType = hardwareType ? std::optional(hardwareType) : std::nullopt;
    for (const auto& [name, logic] : {std::pair(LogicName, &channel.FrozenAScanLogic),
                                      {RecordedLogicName, &channel.RecordedAScanLogic}}) {
        int32_t stored = -1;
        key.ReadInt(name, stored);
        *logic = int16_t(TraceLogic::IsKnown(stored) ? stored : -1);
    }
    int32_t spectrumSource = 0, count = 0;
    key.ReadInt(QStringLiteral("FFTAPC"), spectrumSource);
    key.ReadInt(QStringLiteral("APC"), count);
    channel.Spectrum.FFTAPC = std::max(spectrumSource, 0);
    channel.CurrentAScan().Resize(count > MaxStoredSamples ? 0 : count);
    if (channel.CurrentAScan().SampleCount() == 0)
        return;

    const int16_t filler = !IsRectified(channel.GetDisplayMode()) ? MiddleOrdinate : 0;
    const std::vector<int16_t> noTrace(size_t(count), filler);
    const auto first = ReadArray<int16_t>(key, "AScanPos", count).value_or(noTrace);
    const auto second = ReadArray<int16_t>(key, "AScanNeg", count).value_or(noTrace);
    const auto firstTimes = ReadArray<int32_t>(key, "TimeAScanPos", count);
    const auto secondTimes = ReadArray<int32_t>(key, "TimeAScanNeg", count);
    if (firstTimes && secondTimes)
        channel.CurrentAScan().SetData(first, second, *firstTimes, *secondTimes);
    else
        channel.CurrentAScan().SetData(first, second);
    LoadSurface(key, channel.CurrentAScan());

    const int length = channel.FftLength();
    channel.Spectrum.FFT =
        ReadArray<int16_t>(key, "FFT", length).value_or(std::vector<int16_t>(size_t(length)));
}

// ---- DAC points

void SaveDacPoints(CRegistry& key, const CPulrec& channel) {
    const std::vector<DacPoint> points = channel.PointsToStore();
    const std::optional<float> surface = channel.Curves.Anchor.Surface;
    key.WriteBinary(QStringLiteral("DACCurvePoints"), PackDacPoints(points));
    key.WriteFloat(CurveSurfaceName, points.empty() ? -1 : surface.value_or(-1)); // of no curve
}

bool LoadDacPoints(const CRegistry& key, CPulrec& channel) {
    const int count = std::min(channel.GetParamInt(Param::DACPoints), MaxDacPoints);
    QByteArray bytes;
    std::vector<DacPoint> points(size_t(std::max(count, 0)));
    if (points.empty() ||
        key.ReadBinary(QStringLiteral("DACCurvePoints"), bytes) != RegistryResult::Ok ||
        !UnpackDacPoints(bytes, points))
        return false;
    channel.TakeStoredPoints(points);
    if (float echo = 0; key.ReadFloat(CurveSurfaceName, echo) == RegistryResult::Ok) {
        channel.Curves.DacOffset = points[0].Offset; // an instrument's own set-up may lack both
        CurveAnchor& anchor = channel.Curves.Anchor;
        anchor.MadeWithoutGate &= anchor.Surface || echo < 0; // an earlier version has it only here
        anchor.Surface = echo >= 0 ? std::optional(Bounded(echo)) : std::nullopt;
    }
    TakeFormerShift(channel, points);
    return true;
}

void SwitchDacOff(CPulrec& channel) {
    for (const Param param : {Param::DACMode, Param::DACPoints})
        channel.SetParamValue(param, 0);
    channel.ClearCurveOffsets();
    channel.TakeStoredPoints({}); // nor anything that would move the next curve
}

// ---- Parameters

/// When the interface echo came last; nothing where the gate has seen none.
std::optional<float> LoadSurfaceTime(const CRegistry& key, const CPulrec& channel) {
    float surface = channel.GetParamFloat(Param::ProbeDelay);
    const bool isStored = key.ReadFloat(SurfaceName, surface) == RegistryResult::Ok;
    const bool isSeen = isStored ? surface >= 0 : IsInterfaceEcho(channel, surface);
    return isSeen && std::isfinite(surface) ? std::optional(Bounded(surface)) : std::nullopt;
}

/// Earlier versions stored what a mode shows in place of what was set, which they kept beside the
/// channels: delays as texts, and the gates that the logarithmic display has off.
void LoadCoveredByEarlierVersion(const CRegistry& key, CPulrec& channel) {
    if (float surface = 0; key.ReadFloat(SurfaceName, surface) == RegistryResult::Ok)
        return;
    const CRegistry beside(QStringLiteral("KAVORN\\PELVISTA\\") + channel.ContextName);
    if (channel.GetDisplayMode() == DisplayMode::Logarithmic)
        for (const Param gate : {Param::aSwitch, Param::bSwitch})
            channel.At(gate).LoadFromRegistry(beside);
    if (!channel.FollowsInterfaceEcho())
        return;
    for (const auto& [delay, name] : {std::pair(Param::DisplayDelay, "LastDisplayDelay"),
                                      {Param::ProbeDelay, "LastProbeDelay"}}) {
        QString text;
        bool isNumber = false;
        beside.ReadString(QLatin1String(name), text);
        const float set = text.section(u' ', 0, 0).toFloat(&isNumber);
        if (isNumber && std::isfinite(set))
            channel.At(delay).TakeOwnValue(Bounded(set));
    }
}

} // namespace

/// Ends the context under which the settings stand that were in force before DGS mode.
static const QLatin1String PreDgs("\\PreDGS");

void CPulrec::SaveToRegistry(const std::optional<QString>& context) const {
    const QString name = context.value_or(ContextName);
    CRegistry key = ChannelKey(name);
    SaveTo(key);
    if (m_beforeDgs) {
        CRegistry before = ChannelKey(name + PreDgs);
        m_beforeDgs->SaveTo(before);
    }
}

void CPulrec::LoadFromRegistry(const QString& context) {
    ContextName = context;
    LoadFrom(ChannelKey(context));
    if (!DgsApplied)
        return;
    const auto before = std::make_shared<CPulrec>();
    before->LoadFrom(ChannelKey(context + PreDgs));
    m_beforeDgs = before;
}

void CPulrec::SaveTo(CRegistry& key) const {
    key.Create();
    key.WriteInt(QStringLiteral("MetricUnit"), int32_t(MetricUnit));
    for (const CPulrecParam& param : m_params)
        param.SaveToRegistry(key);
    VisitFields(*this, WriteTo(key));
    key.WriteInt(SavedInModesName, m_savedInModes);
    key.WriteFloat(SurfaceName, m_surface.value_or(-1));
    key.WriteInt(QStringLiteral("Freeze"), int32_t(Freeze));
    SaveDacPoints(key, *this);
    SaveMarkers(key, *this);
    if (Freeze != FreezeMode::Live)
        SaveAScan(key, *this);
}

void CPulrec::LoadFrom(const CRegistry& key) {
    m_beforeDgs.reset();
    DropGateView();
    LoadMarkers(key, *this);
    if (!key.Exists()) {
        LeaveFreeze(); // the instrument, too, goes on
        ResetToDefaults();
        m_dgsData->LoadFromRegistry(ContextName);
        return;
    }
    int32_t unit = -1;
    key.ReadInt(QStringLiteral("MetricUnit"), unit);
    if (LengthUnit(unit) != MetricUnit)
        return;

    // The store has what was set. What modes show in its place follows from them again.
    m_savedInModes = 0;
    for (CPulrecParam& param : m_params)
        param.LoadFromRegistry(key);
    VisitFields(*this, ReadFrom(key));
    DgsApplied = GetDacMode() == DacMode::Dgs;
    int32_t stored = 0, behindGate = 1;
    key.ReadInt(QStringLiteral("Freeze"), stored);
    const auto freeze = FreezeMode(stored);
    if (freeze == FreezeMode::Frozen)
        key.ReadInt(BehindGateName, behindGate);
    else
        RestInterfaceGate(*this);
    if (!behindGate && FollowsInterfaceEcho())
        At(Param::IEActive).Cover(0, CPulrecParam::Layer::Mode); // it waits for a new A-scan
    m_surface = LoadSurfaceTime(key, *this);
    LoadCoveredByEarlierVersion(key, *this);
    Settle();
    if (!LoadDacPoints(key, *this))
        SwitchDacOff(*this);
    if (freeze == FreezeMode::Frozen)
        LoadAScan(key, *this);
    SetFreezeMode(
        freeze == FreezeMode::Frozen || freeze == FreezeMode::PeakHold ? freeze : FreezeMode::Live);
    m_dgsData->LoadFromRegistry(ContextName);
    key.ReadInt(SavedInModesName, m_savedInModes);
    CarrySetUpThrough();
}
