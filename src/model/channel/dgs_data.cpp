#include "model/channel/dgs_data.h"

#include "foundation/language.h"
#include "foundation/logger.h"
#include "foundation/persistence.h"
#include "foundation/registry.h"
#include "foundation/round.h"
#include "model/channel/pulrec.h"
#include "platform/paths.h"
#include "signal/trace_scale.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float LongestTime = 1500; // microseconds, as far as a display delay goes
constexpr float FullLevel = 408;    // 80 % of screen height
constexpr float LowestLevel = 2;    // in a file's whole numbers
constexpr float FaintestLevel = 0.01F;

DgsProbe ReadProbe(FileReader& file) {
    const auto length = file.Read<int16_t>();
    const std::vector<char16_t> name = file.ReadVector<char16_t>(length);
    DgsProbe probe;
    probe.Name = QString(reinterpret_cast<const QChar*>(name.data()),
                         std::find(name.begin(), name.end(), u'\0') - name.begin());
    file.Read(probe.Frequency);
    file.Read(probe.CrystalDiameter);
    file.Read(probe.DelayPath);
    file.Read(probe.GainOffset);
    probe.Range = (4 - file.Read<float>()) * 100;
    file.Read(probe.DelayVelocity);
    file.Read(probe.SoundVelocity);
    file.Read(probe.Angle);
    const auto positive = [](float value) { return std::isfinite(value) && value > 0; };
    if (!positive(probe.Frequency) || !positive(probe.CrystalDiameter) ||
        !positive(probe.DelayVelocity) || !positive(probe.SoundVelocity) || !(probe.DelayPath >= 0))
        throw FormatSizeManagerException("DGS probe without dimensions");
    return probe;
}

std::shared_ptr<const DgsTable> DeliveredTable() {
    static const std::shared_ptr<const DgsTable> table = [] {
        auto loaded = DgsTable::Load(Paths::DeliveredFile(QStringLiteral("dgs.bin")));
        return loaded ? std::make_shared<const DgsTable>(std::move(*loaded)) : nullptr;
    }();
    return table;
}

CRegistry ContextKey(const QString& context) {
    return CRegistry(QStringLiteral("KAVORN\\PELVISTA\\") + context);
}

void SetAttenuation(CPulrecParam& param, float value) {
    if (std::isfinite(value))
        param.ForceValue(value);
}

} // namespace

std::optional<DgsTable> DgsTable::Load(const QString& path) {
    try {
        FileReader file(FileReader::LoadBytes(path));
        DgsTable table;
        file.Read(std::span(table.DiameterRatios));
        file.Read(std::span(table.DistanceRatios));
        file.Read(std::span(table.ReferenceGains));
        for (auto& row : table.ReflectorGains)
            file.Read(std::span(row));
        const auto count = file.Read<int16_t>();
        file.CheckCount(count, sizeof(int16_t) + 8 * sizeof(float));
        for (int i = 0; i < count; ++i)
            table.Probes.push_back(ReadProbe(file));
        return table;
    } catch (const CCException& e) {
        Logger().Warning("DGS table %s: %s", qPrintable(path), e.what());
        return {};
    }
}

CDGSData::CDGSData(CPulrec& channel) : CDGSData(channel, DeliveredTable()) {}

CDGSData::CDGSData(CPulrec& channel, std::shared_ptr<const DgsTable> table)
    : m_channel(channel), m_table(std::move(table)) {}

void CDGSData::SelectProbe(int index) {
    m_probe = m_table && index >= 0 && index < int(m_table->Probes.size()) ? index : -1;
}

void CDGSData::SelectDiameter(int index) {
    m_diameter = index >= 0 && index < DgsTable::Diameters ? index : -1;
}

void CDGSData::SelectProbeByName(const QString& name) {
    if (!m_table)
        return;
    qsizetype longest = 0; // a name of full length is the probe itself
    for (int i = 0; i < int(m_table->Probes.size()); ++i) {
        const QString& candidate = m_table->Probes[size_t(i)].Name;
        if (candidate.size() > longest && name.startsWith(candidate, Qt::CaseInsensitive)) {
            longest = candidate.size();
            m_probe = i;
        }
    }
}

const DgsProbe* CDGSData::SelectedProbe() const {
    return m_probe >= 0 ? &m_table->Probes[size_t(m_probe)] : nullptr;
}

QString CDGSData::ChoiceText() const {
    const DgsProbe* probe = SelectedProbe();
    return probe ? QString::number(m_diameter) + u' ' + probe->Name : QString();
}

void CDGSData::SelectByText(const QString& choice) {
    SelectProbe(-1);
    SelectProbeByName(choice.section(u' ', 1));
    SelectDiameter(choice.section(u' ', 0, 0).toInt());
}

QStringList CDGSData::ProbeNames() const {
    QStringList names;
    if (m_table)
        for (const DgsProbe& probe : m_table->Probes)
            names += probe.Name;
    return names;
}

std::vector<float> CDGSData::DiameterValues() const {
    std::vector<float> values;
    if (const DgsProbe* probe = SelectedProbe())
        for (float ratio : m_table->DiameterRatios)
            values.push_back(
                float(RoundToInt(std::trunc(100 * ratio * probe->CrystalDiameter) / 10)) / 10);
    return values;
}

QStringList CDGSData::DiameterTexts() const {
    QStringList texts;
    for (float value : DiameterValues())
        texts += QString::number(value, 'g', 6) + u' ' + LangText(Text::Millimetre);
    return texts;
}

void CDGSData::ComputeCurves() {
    m_pointCount = 0;
    m_referenceMaximum = m_reflectorMaximum = 0;
    const DgsProbe* probe = SelectedProbe();
    if (!probe || m_diameter < 0)
        return;

    // The delay line counts as much as the longer path in the material that spreads the beam alike.
    const float velocity = probe->SoundVelocity;
    const float nearField =
        probe->Frequency * probe->CrystalDiameter * probe->CrystalDiameter * 250 / velocity;
    const float delayPath = probe->DelayPath * probe->DelayVelocity / velocity;
    const float delayTime = 2000 * probe->DelayPath / probe->DelayVelocity;
    const float referenceLoss = m_channel.At(Param::RefAtten).GetValue() / 10000;
    const float materialLoss = m_channel.At(Param::MatAtten).GetValue() / 10000;

    DgsTable::PerDistance<float> reference{}, reflector{};
    for (size_t column = 0; column < DgsTable::Distances; ++column) {
        const float path = nearField * m_table->DistanceRatios[column] - delayPath;
        if (path < 0)
            continue;
        const float time = 2000 * path / velocity;
        if (time > LongestTime)
            break;
        const auto echo = [&](float gain, float loss) {
            return std::pow(10.0f, -gain / 20 - path * loss);
        };
        const size_t point = size_t(m_pointCount++);
        reference[point] = echo(m_table->ReferenceGains[column], referenceLoss);
        reflector[point] = echo(m_table->ReflectorGains[size_t(m_diameter)][column], materialLoss);
        for (auto& curve : m_curves)
            curve[point] = {.Time = time + delayTime};
    }

    m_referenceMaximum = *std::ranges::max_element(reference);
    m_reflectorMaximum = *std::ranges::max_element(reflector);
    if (!std::isnormal(m_referenceMaximum / m_reflectorMaximum)) // no gain lies between them
        m_pointCount = 0;
    // Whole levels are too coarse for a far echo, which is evaluated at a higher gain.
    const auto put = [](DacPoint& point, float value, float maximum) {
        const float level =
            std::fmin(std::fmax(value * FullLevel / maximum, FaintestLevel), INT16_MAX);
        point.Level = int16_t(std::max(level, LowestLevel));
        point.Amplitude = level / FullOrdinate;
    };
    for (size_t i = 0; i < size_t(m_pointCount); ++i) {
        put(m_curves[0][i], reflector[i], m_reflectorMaximum);
        put(m_curves[1][i], reference[i], m_referenceMaximum);
        put(m_curves[2][i], reflector[i], m_referenceMaximum);
    }
}

float CDGSData::GetDgsGain(bool withProbeOffset) const {
    const DgsProbe* probe = SelectedProbe();
    if (!probe || m_pointCount == 0)
        return 0;
    const float gain = 20 * std::log10(m_referenceMaximum / m_reflectorMaximum) +
                       m_channel.At(Param::TransLoss).GetValue();
    return withProbeOffset ? gain + probe->GainOffset : gain;
}

void CDGSData::SaveToRegistry(const QString& context) const {
    CRegistry key = ContextKey(context);
    key.Create();
    key.WriteInt(QStringLiteral("LastDGSProbe"), m_probe);
    key.WriteInt(QStringLiteral("LastDGSDia"), m_diameter);
    key.WriteFloat(QStringLiteral("LastTransLoss"), m_channel.At(Param::TransLoss).GetValue());
    key.WriteFloat(QStringLiteral("LastMA"), m_channel.At(Param::MatAtten).GetValue());
    key.WriteFloat(QStringLiteral("LastRA"), m_channel.At(Param::RefAtten).GetValue());
}

void CDGSData::LoadFromRegistry(const QString& context) {
    if (!m_table)
        return;
    const CRegistry key = ContextKey(context);

    int32_t probe = 0, diameter = 0;
    key.ReadInt(QStringLiteral("LastDGSProbe"), probe);
    key.ReadInt(QStringLiteral("LastDGSDia"), diameter);
    SelectProbe(probe);
    SelectDiameter(diameter);

    const auto load = [&](Param id, const char* name, float standard) {
        CPulrecParam& param = m_channel.At(id);
        param.Enable(true);
        float value = standard;
        key.ReadFloat(QLatin1String(name), value);
        param.SetValue(std::isfinite(value) ? value : standard);
    };
    load(Param::TransLoss, "LastTransLoss", 0);
    load(Param::MatAtten, "LastMA", 40);
    load(Param::RefAtten, "LastRA", 40);
}

void CDGSData::WriteRecord(FileWriter& file) const {
    const ObjectSizeFrame frame(file);
    WriteVersionHeader(file, QStringLiteral("CDGSData"), 1);
    const bool applied = m_channel.DgsApplied;
    file.Write(int16_t(applied ? m_channel.GetParamInt(Param::DACPoints) : 0));
    file.Write(m_channel.At(Param::MatAtten).GetValue());
    file.Write(m_channel.At(Param::TransLoss).GetValue());
    file.Write(int16_t(m_diameter));
    file.Write(int32_t(applied));
    if (applied) {
        const DgsProbe* probe = SelectedProbe();
        WriteCountedString(file, probe ? probe->Name : QString());
    }
    file.Write(m_channel.At(Param::RefAtten).GetValue());
}

void CDGSData::ReadRecord(FileReader& file) {
    const ObjectSizeFrame frame(file);
    int16_t version = 0;
    if (ReadVersionHeader(file, QStringLiteral("CDGSData"), version) != HeaderResult::Ok ||
        version > 1)
        return;
    file.Skip(sizeof(int16_t)); // the number of curve points, which the channel knows
    SetAttenuation(m_channel.At(Param::MatAtten), file.Read<float>());
    SetAttenuation(m_channel.At(Param::TransLoss), file.Read<float>());
    SelectDiameter(file.Read<int16_t>());
    if (file.Read<int32_t>())
        SelectProbeByName(ReadCountedString(file));
    SetAttenuation(m_channel.At(Param::RefAtten), file.Read<float>());
}

void CDGSData::CopyFrom(const CDGSData& other) {
    m_table = other.m_table;
    m_probe = other.m_probe;
    m_diameter = other.m_diameter;
    m_pointCount = other.m_pointCount;
    m_curves = other.m_curves;
    m_referenceMaximum = other.m_referenceMaximum;
    m_reflectorMaximum = other.m_reflectorMaximum;
}
