#include "model/channel/dgs_hive.h"

#include "foundation/file_writer.h"
#include "foundation/logger.h"
#include "foundation/round.h"
#include "model/channel/channel_fields.h"
#include "model/channel/format_extras.h"
#include "platform/memory_file.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <hivex.h>
#include <optional>

namespace {

/// A parameter in the hive; it has its own name there where that is not the parameter's key.
struct HiveParam {
    Param Id;
    const char* Name = nullptr;
};

constexpr HiveParam Pulser[] = {
    {Param::PulseWidth}, {Param::Damping}, {Param::PRF}, {Param::Tuning}, {Param::FiringLevel}};
constexpr HiveParam Receiver[] = {
    {Param::Gain}, {Param::Frequency}, {Param::Filter}, {Param::PulserMode}};
constexpr HiveParam Digital[] = {
    {Param::Angle},      {Param::aStart},       {Param::aSwitch},   {Param::aWidth},
    {Param::aThreshold}, {Param::bStart},       {Param::bSwitch},   {Param::bWidth},
    {Param::bThreshold}, {Param::DisplayDelay}, {Param::Display},   {Param::HighFFT},
    {Param::LowFFT},     {Param::MeasMode},     {Param::MeasValue}, {Param::ProbeDelay},
    {Param::Range},      {Param::Reject},       {Param::SetupGate}, {Param::USVelocity},
    {Param::IEActive},   {Param::IEStart},      {Param::IEEnd},     {Param::IEThreshold},
    {Param::AGain},      {Param::BGain},        {Param::APIK}};
/// Only together with the points themselves.
constexpr HiveParam Dac[] = {
    {Param::DACPoints, "DacPoints"}, {Param::DACMode, "DacMode"}, {Param::DacCurve}};

/// Between settings and hive they stand in a store of their own.
const QString HiveKey = QStringLiteral("BeforeDgs");

QString HiveName(const HiveParam& param, const CPulrec& channel) {
    return param.Name ? QString::fromLatin1(param.Name) : channel.At(param.Id).Key();
}

/// The number as text that reads back as exactly this number.
QString NumberText(float value) {
    char text[64];
    const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed).ptr;
    return QString::fromLatin1(text, end - text);
}

// The saved curve choice has another numbering in the hive.
int ToOldCurve(int curve) {
    if (curve == 0 || curve == 1)
        return curve;
    return curve % 2 ? (curve - 2) / 2 + 2 : (curve - 3) / 2 + 9;
}
int FromOldCurve(float stored) {
    const int old = std::clamp(RoundToInt(double(stored)), 0, 100);
    return old == 0 || old == 1 ? old : 2 * old - 1;
}

// ---- The hive as a file

/// A hive without any key: the header page and one page with the root key and its security.
QByteArray EmptyHive() {
    constexpr int PageSize = 4096;
    constexpr uint32_t None = 0xFFFFFFFF;
    constexpr int RootCell = 32, RootSize = 88, SecurityCell = RootCell + RootSize;

    // Owned by the administrators, open to everybody.
    constexpr uint8_t Administrators[] = {1, 2, 0, 0, 0, 0, 0, 5, 32, 0, 0, 0, 32, 2, 0, 0};
    FileWriter security;
    security.Write(uint16_t(1));
    security.Write(uint16_t(0x8000));
    for (const uint32_t offset : {20, 36, 0, 0}) // owner, group, no lists
        security.Write(offset);
    security.Write(std::span(Administrators));
    security.Write(std::span(Administrators));
    const int securitySize = (24 + int(security.GetPosition()) + 7) / 8 * 8;

    FileWriter hive;
    const auto fill = [&hive](int64_t end) {
        while (hive.GetPosition() < end)
            hive.Write(uint8_t(0));
    };
    const auto tag = [&hive](const char* text) {
        hive.WriteBytes(std::as_bytes(std::span(text, strlen(text))));
    };

    tag("regf");
    hive.Write(uint32_t(1)); // two counters that agree: nothing is under way
    hive.Write(uint32_t(1));
    hive.Write(int64_t(0));                                          // time
    for (const uint32_t value : {1, 3, 0, 1, RootCell, PageSize, 1}) // version 1.3, a plain file
        hive.Write(value);
    fill(508);
    uint32_t check = 0;
    for (qsizetype i = 0; i < 508; i += 4) {
        uint32_t word;
        memcpy(&word, hive.Bytes().constData() + i, sizeof word);
        check ^= word;
    }
    hive.Write(check);
    fill(PageSize);

    tag("hbin");
    hive.Write(uint32_t(0));
    hive.Write(uint32_t(PageSize));
    fill(PageSize + RootCell);

    hive.Write(int32_t(-RootSize)); // negative: in use
    tag("nk");
    hive.Write(uint16_t(0x2C)); // root, not to be deleted, name of 8-bit characters
    hive.Write(int64_t(0));
    // parent, keys, values: none
    for (const uint32_t value :
         {0u, 0u, 0u, 0u, None, None, 0u, None, uint32_t(SecurityCell), None})
        hive.Write(value);
    for (int i = 0; i < 5; ++i) // longest names and values
        hive.Write(uint32_t(0));
    hive.Write(uint16_t(4));
    hive.Write(uint16_t(0));
    tag("ROOT");
    fill(PageSize + SecurityCell);

    hive.Write(int32_t(-securitySize));
    tag("sk");
    hive.Write(uint16_t(0));
    for (const uint32_t value : {SecurityCell, SecurityCell, 1, int(security.GetPosition())})
        hive.Write(value);
    hive.WriteBytes(security.Bytes());
    fill(PageSize + SecurityCell + securitySize);

    hive.Write(int32_t(PageSize - SecurityCell - securitySize)); // the rest is free
    fill(2 * PageSize);
    return hive.Bytes();
}

/// A hive for as long as this object lives. The library works on files only; on a full disk the
/// settings would be lost.
class HiveFile {
public:
    HiveFile(const QByteArray& bytes, int flags)
        : m_file(bytes), m_hive(hivex_open(m_file.Name().constData(), flags), &hivex_close) {
        if (!m_hive)
            throw FormatSizeManagerException("Registry hive cannot be opened");
    }

    hive_h* Handle() const { return m_hive.get(); }
    hive_node_h Root() const { return hivex_root(m_hive.get()); }
    QByteArray Commit() {
        if (hivex_commit(m_hive.get(), nullptr, 0) != 0)
            throw FormatSizeManagerException("Registry hive cannot be written");
        return m_file.Content();
    }

private:
    MemoryFile m_file;
    std::unique_ptr<hive_h, int (*)(hive_h*)> m_hive;
};

/// The values of one key on their way into a hive.
class HiveWriter {
public:
    void AddText(const QString& name, const QString& text) {
        const auto* units = reinterpret_cast<const char*>(text.utf16());
        Add(name, hive_t_string, QByteArray(units, (text.size() + 1) * 2));
    }
    void AddBinary(const QString& name, const QByteArray& bytes) {
        Add(name, hive_t_binary, bytes);
    }

    void AddTo(HiveFile& file, const char* keyName) {
        std::vector<hive_set_value> values;
        for (Value& value : m_values)
            values.push_back(
                {value.name.data(), value.type, size_t(value.bytes.size()), value.bytes.data()});
        const hive_node_h node = hivex_node_add_child(file.Handle(), file.Root(), keyName);
        if (!node || hivex_node_set_values(file.Handle(), node, values.size(), values.data(), 0))
            throw FormatSizeManagerException("Registry hive cannot be filled");
    }

private:
    struct Value {
        QByteArray name;
        hive_type type;
        QByteArray bytes;
    };
    void Add(const QString& name, hive_type type, const QByteArray& bytes) {
        m_values.push_back({name.toUtf8(), type, bytes});
    }
    std::vector<Value> m_values;
};

/// One key of a hive.
class HiveReader {
public:
    HiveReader(const HiveFile& file, const char* keyName)
        : m_hive(file.Handle()), m_node(hivex_node_get_child(m_hive, file.Root(), keyName)) {}

    std::optional<QString> Text(const QString& name) const {
        const auto bytes = Value(name, hive_t_string);
        if (!bytes)
            return {};
        QString text(bytes->size() / 2, Qt::Uninitialized);
        memcpy(text.data(), bytes->constData(), size_t(text.size()) * 2);
        return text.left(text.indexOf(QChar::Null));
    }
    std::optional<float> Number(const QString& name) const {
        bool ok = false;
        const float number = Text(name).value_or(QString()).toFloat(&ok);
        return ok && std::isfinite(number) ? std::optional(number) : std::nullopt;
    }
    std::optional<QByteArray> Binary(const QString& name) const {
        return Value(name, hive_t_binary);
    }

private:
    std::optional<QByteArray> Value(const QString& name, hive_type expected) const {
        const hive_value_h value =
            m_node ? hivex_node_get_value(m_hive, m_node, name.toUtf8().constData()) : 0;
        hive_type type;
        size_t size;
        const std::unique_ptr<char, void (*)(void*)> bytes(
            value ? hivex_value_value(m_hive, value, &type, &size) : nullptr, &free);
        // Compared as bytes: a damaged hive gives numbers that are none of the enum's.
        if (!bytes || memcmp(&type, &expected, sizeof type) != 0)
            return {};
        return QByteArray(bytes.get(), qsizetype(size));
    }

    hive_h* m_hive;
    hive_node_h m_node;
};

// ---- Between the settings store and the hive

const QString StepOfHive = QStringLiteral("Step");
const QString StepOfStore = QStringLiteral("Stp");

bool HasSteps(const CPulrecParam& param) {
    return param.IsNumeric() && param.Steps().size() > 1;
}

void CopyToHive(std::span<const HiveParam> params, const CRegistry& store, const CPulrec& channel,
                HiveWriter& hive) {
    for (const HiveParam& item : params) {
        const CPulrecParam& param = channel.At(item.Id);
        const QString name = HiveName(item, channel);
        float value = 0;
        const bool found = store.ReadFloat(param.Key(), value) == RegistryResult::Ok;
        hive.AddText(name, found ? NumberText(value) : param.GetDefaultText());
        if (HasSteps(param)) {
            int32_t step = 0;
            store.ReadInt(param.Key() + StepOfStore, step);
            hive.AddText(name + StepOfHive, QString::number(step));
        }
    }
}

void CopyToStore(std::span<const HiveParam> params, const HiveReader& hive, const CPulrec& channel,
                 CRegistry& store) {
    for (const HiveParam& item : params) {
        const CPulrecParam& param = channel.At(item.Id);
        const QString name = HiveName(item, channel);
        const std::optional<float> value = hive.Number(name);
        if (!value)
            continue;
        store.WriteFloat(param.Key(), *value);
        if (HasSteps(param))
            store.WriteInt(param.Key() + StepOfStore,
                           RoundToInt(double(hive.Number(name + StepOfHive).value_or(0))));
    }
}

void CopyFieldsToHive(const CRegistry& store, HiveWriter& hive) {
    for (const QLatin1String name : SwitchesInHive)
        if (int32_t value = 0; store.ReadInt(name, value) == RegistryResult::Ok)
            hive.AddText(name, QString::number(value));
    for (const QLatin1String name : NumbersInHive)
        if (float value = 0; store.ReadFloat(name, value) == RegistryResult::Ok)
            hive.AddText(name, NumberText(value));
}

void CopyFieldsToStore(const HiveReader& hive, CRegistry& store) {
    for (const QLatin1String name : SwitchesInHive)
        if (const auto value = hive.Number(name))
            store.WriteInt(name, RoundToInt(double(Bounded(*value))));
    for (const QLatin1String name : NumbersInHive)
        if (const auto value = hive.Number(name))
            store.WriteFloat(name, *value);
    // Hives of earlier versions don't say whose delays they have: the echo's, where they are equal.
    const float delay = hive.Number(QStringLiteral("ProbeDelay")).value_or(0);
    const bool hadGate = hive.Number(QStringLiteral("IEActive")).value_or(0) != 0;
    if (hadGate && !hive.Number(SavedInModesName) &&
        hive.Number(SurfaceName).value_or(delay) == delay)
        store.WriteInt(SavedInModesName, SavedBehindEcho);
}

std::vector<DacPoint> StoredDacPoints(const CRegistry& store) {
    float count = 0;
    store.ReadFloat(QStringLiteral("DACPoints"), count);
    std::vector<DacPoint> points(size_t(std::clamp(RoundToInt(double(count)), 0, MaxDacPoints)));
    QByteArray bytes;
    if (store.ReadBinary(QStringLiteral("DACCurvePoints"), bytes) != RegistryResult::Ok ||
        !UnpackDacPoints(bytes, points))
        points.clear();
    return points;
}

void CopyDacToStore(const HiveReader& hive, const CPulrec& channel, CRegistry& store) {
    const float count = hive.Number(QStringLiteral("DacPoints")).value_or(0);
    if (count <= 0)
        return;
    std::vector<DacPoint> points(size_t(std::clamp(RoundToInt(double(count)), 0, MaxDacPoints)));
    const auto bytes = hive.Binary(QStringLiteral("DACArray"));
    if (!bytes || !UnpackDacPoints(*bytes, points)) {
        store.WriteInt(QStringLiteral("OrgDAC"), 1);
        return;
    }
    store.WriteBinary(QStringLiteral("DACCurvePoints"), PackDacPoints(points));
    CopyToStore(Dac, hive, channel, store);
    const float curve = hive.Number(QStringLiteral("OldDacCurve")).value_or(1);
    store.WriteInt(QStringLiteral("OrgDAC"), FromOldCurve(curve));
    // A curve in dB/mm has its slope in place of a gain.
    const float slope = points.empty() ? 0 : -points.front().Gain;
    store.WriteFloat(QStringLiteral("DBMM"),
                     slope > 0 ? float(RoundToDecimals(double(slope), 3)) : 0);
}

} // namespace

QByteArray MakeDgsHive(const CPulrec& before) {
    SettingsStore memory;
    CRegistry store(memory, HiveKey);
    before.SaveTo(store);
    HiveWriter pulser, receiver, digital;
    CopyToHive(Pulser, store, before, pulser);
    CopyToHive(Receiver, store, before, receiver);
    CopyToHive(Digital, store, before, digital);
    CopyToHive(Dac, store, before, digital);
    CopyFieldsToHive(store, digital);
    if (const std::vector<DacPoint> points = StoredDacPoints(store); !points.empty()) {
        int32_t curve = 1;
        store.ReadInt(QStringLiteral("OrgDAC"), curve);
        digital.AddBinary(QStringLiteral("DACArray"), PackDacPoints(points));
        digital.AddText(QStringLiteral("OldDacCurve"), QString::number(ToOldCurve(curve)));
    }
    try {
        HiveFile file(EmptyHive(), HIVEX_OPEN_WRITE);
        pulser.AddTo(file, "Pulser");
        receiver.AddTo(file, "Receiver");
        digital.AddTo(file, "Digital");
        return file.Commit();
    } catch (const CCException& e) {
        Logger().Warning("Settings before DGS mode: %s", e.what());
        return {};
    }
}

/// In the store's own types. The key stays away if the hive is damaged.
static void StoreHive(const QByteArray& hive, const CPulrec& channel, CRegistry& store) {
    const HiveFile file(hive, 0);
    store.Create();
    store.WriteInt(QStringLiteral("MetricUnit"), int32_t(channel.MetricUnit));
    CopyToStore(Pulser, HiveReader(file, "Pulser"), channel, store);
    CopyToStore(Receiver, HiveReader(file, "Receiver"), channel, store);
    const HiveReader digital(file, "Digital");
    CopyToStore(Digital, digital, channel, store);
    CopyFieldsToStore(digital, store);
    for (const auto& [offset, name] : {std::pair(Param::Curve1, "OrgDAC1"),
                                       {Param::Curve2, "OrgDAC2"},
                                       {Param::Curve3, "OrgDAC3"}})
        store.WriteFloat(channel.At(offset).Key(), digital.Number(QLatin1String(name)).value_or(0));
    CopyDacToStore(digital, channel, store);
}

std::shared_ptr<const CPulrec> ReadDgsHive(const QByteArray& hive, const CPulrec& channel) {
    SettingsStore memory;
    CRegistry store(memory, HiveKey);
    try {
        if (!hive.isEmpty())
            StoreHive(hive, channel, store);
    } catch (const CCException& e) {
        Logger().Warning("Settings before DGS mode: %s", e.what());
    }
    const auto before = std::make_shared<CPulrec>();
    before->LoadFrom(store);
    return before;
}
