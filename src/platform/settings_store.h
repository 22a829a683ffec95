#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include <cstdint>
#include <memory>
#include <optional>
#include <variant>
#include <vector>

/// The program's settings: a tree of keys with typed values, names without regard to case, paths
/// with `\` between the keys. Kept in one file that is written in one step soon after a change
/// and when the store is destroyed. Changed on the GUI thread; workers may read with HasKey, Get,
/// Values and SubKeys.
class SettingsStore {
public:
    using Value = std::variant<uint32_t, uint64_t, QString, QByteArray>;
    struct ValueInfo {
        QString name;
        Value value;
    };
    struct KeyInfo {
        QString name;
        QDateTime written;
    };

    /// Without a file the store lives in memory only.
    explicit SettingsStore(const QString& filePath = {});
    ~SettingsStore();

    bool HasKey(const QString& path) const;
    void CreateKey(const QString& path);
    /// Null when the key or the value is missing; valid until the next change.
    const Value* Find(const QString& path, const QString& name) const;
    /// A copy of the value; nothing when the key or the value is missing.
    std::optional<Value> Get(const QString& path, const QString& name) const;
    void Set(const QString& path, const QString& name, Value value);
    void Remove(const QString& path, const QString& name);
    std::vector<ValueInfo> Values(const QString& path) const;
    std::vector<KeyInfo> SubKeys(const QString& path) const;
    /// Removes a key with everything below it; false when there is none.
    bool DeleteTree(const QString& path);

    /// Writes what has changed now; false when the file cannot be written.
    bool Flush();
    /// The system's number for why the last Flush failed.
    int FlushError() const;
    /// Where a file that could not be read was put when the store was opened, so that nothing
    /// overwrites it; empty when all was well.
    QString FileSetAside() const;

private:
    struct Private;
    std::unique_ptr<Private> d;
};
