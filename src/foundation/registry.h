#pragma once

#include "platform/settings_store.h"

#include <bit>

/// What reading a value gave. A value of another type counts as missing, but can be told apart.
enum class RegistryResult { Ok = 0, Missing = 2, WrongType = 11 };

/// One key of the settings store, below "SOFTWARE\": reads and writes its typed values.
/// A cheap handle on the store that the application provides.
class CRegistry {
public:
    explicit CRegistry(const QString& path);
    /// In another store, which outlives it.
    CRegistry(SettingsStore& store, const QString& path);

    bool Exists() const;
    void Create();

    RegistryResult ReadString(const QString& name, QString& value) const;
    RegistryResult ReadDword(const QString& name, uint32_t& value) const;
    RegistryResult ReadQword(const QString& name, uint64_t& value) const;
    RegistryResult ReadInt(const QString& name, int32_t& value) const;
    RegistryResult ReadShort(const QString& name, int16_t& value) const;
    /// A float is kept as the bit pattern of a DWORD.
    RegistryResult ReadFloat(const QString& name, float& value) const;
    RegistryResult ReadBinary(const QString& name, QByteArray& value) const;

    void WriteString(const QString& name, const QString& value);
    void WriteDword(const QString& name, uint32_t value);
    void WriteInt(const QString& name, int32_t value);
    void WriteQword(const QString& name, uint64_t value);
    /// A DWORD that holds the sign-extended value.
    void WriteShort(const QString& name, int16_t value);
    void WriteFloat(const QString& name, float value);
    void WriteBinary(const QString& name, const QByteArray& value);
    /// As EnumValues gives it.
    void Write(const SettingsStore::ValueInfo& value);
    void DeleteValue(const QString& name);

    std::vector<SettingsStore::ValueInfo> EnumValues() const;
    std::vector<SettingsStore::KeyInfo> EnumSubKeys() const;
    /// Deletes the key itself with everything below it.
    bool DeleteKeyTree();

private:
    template <class T>
    RegistryResult ReadTyped(const QString& name, T& value) const;

    SettingsStore& m_store;
    QString m_path;
};
