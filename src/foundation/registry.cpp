#include "foundation/registry.h"

#include "foundation/current.h"

#include <stdexcept>

static SettingsStore& CurrentStore() {
    if (SettingsStore* store = Provide<SettingsStore>::Current())
        return *store;
    throw std::logic_error("CRegistry is used before a settings store was provided");
}

CRegistry::CRegistry(const QString& path) : CRegistry(CurrentStore(), path) {}

CRegistry::CRegistry(SettingsStore& store, const QString& path)
    : m_store(store), m_path(QLatin1String("SOFTWARE\\") + path) {}

bool CRegistry::Exists() const {
    return m_store.HasKey(m_path);
}

void CRegistry::Create() {
    m_store.CreateKey(m_path);
}

template <class T>
RegistryResult CRegistry::ReadTyped(const QString& name, T& value) const {
    const std::optional<SettingsStore::Value> stored = m_store.Get(m_path, name);
    if (!stored)
        return RegistryResult::Missing;
    const T* content = std::get_if<T>(&*stored);
    if (!content)
        return RegistryResult::WrongType;
    value = *content;
    return RegistryResult::Ok;
}

RegistryResult CRegistry::ReadString(const QString& name, QString& value) const {
    return ReadTyped(name, value);
}

RegistryResult CRegistry::ReadDword(const QString& name, uint32_t& value) const {
    return ReadTyped(name, value);
}

RegistryResult CRegistry::ReadQword(const QString& name, uint64_t& value) const {
    return ReadTyped(name, value);
}

RegistryResult CRegistry::ReadInt(const QString& name, int32_t& value) const {
    auto bits = uint32_t(value);
    const RegistryResult result = ReadTyped(name, bits);
    value = int32_t(bits);
    return result;
}

RegistryResult CRegistry::ReadShort(const QString& name, int16_t& value) const {
    int32_t whole = value;
    const RegistryResult result = ReadInt(name, whole);
    value = int16_t(whole);
    return result;
}

RegistryResult CRegistry::ReadFloat(const QString& name, float& value) const {
    auto bits = std::bit_cast<uint32_t>(value);
    const RegistryResult result = ReadTyped(name, bits);
    value = std::bit_cast<float>(bits);
    return result;
}

RegistryResult CRegistry::ReadBinary(const QString& name, QByteArray& value) const {
    return ReadTyped(name, value);
}

void CRegistry::WriteString(const QString& name, const QString& value) {
    m_store.Set(m_path, name, value);
}

void CRegistry::WriteDword(const QString& name, uint32_t value) {
    m_store.Set(m_path, name, value);
}

void CRegistry::WriteInt(const QString& name, int32_t value) {
    WriteDword(name, uint32_t(value));
}

void CRegistry::WriteQword(const QString& name, uint64_t value) {
    m_store.Set(m_path, name, value);
}

void CRegistry::WriteShort(const QString& name, int16_t value) {
    WriteInt(name, value);
}

void CRegistry::WriteFloat(const QString& name, float value) {
    WriteDword(name, std::bit_cast<uint32_t>(value));
}

void CRegistry::WriteBinary(const QString& name, const QByteArray& value) {
    m_store.Set(m_path, name, value);
}

void CRegistry::Write(const SettingsStore::ValueInfo& value) {
    m_store.Set(m_path, value.name, value.value);
}

void CRegistry::DeleteValue(const QString& name) {
    m_store.Remove(m_path, name);
}

std::vector<SettingsStore::ValueInfo> CRegistry::EnumValues() const {
    return m_store.Values(m_path);
}

std::vector<SettingsStore::KeyInfo> CRegistry::EnumSubKeys() const {
    return m_store.SubKeys(m_path);
}

bool CRegistry::DeleteKeyTree() {
    return m_store.DeleteTree(m_path);
}
