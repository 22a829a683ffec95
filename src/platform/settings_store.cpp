#include "platform/settings_store.h"

#include "platform/safe_file.h"

#include <QDataStream>
#include <QDir>
#include <QFileInfo>
#include <QTimer>
#include <QtEndian>

#include <algorithm>
#include <cerrno>
#include <future>
#include <map>
#include <mutex>
#include <new>
#include <optional>
#include <utility>

namespace {

/// So many milliseconds pass between a change and its way to the disk.
constexpr int WriteDelay = 1000;

/// The file: these eight bytes, then the keys as one compressed block, whose checksum tells a
/// damaged file from a good one.
constexpr char FileTag[] = "PVSET\r\n\1";
constexpr qsizetype FileTagSize = sizeof(FileTag) - 1;

struct IgnoreCase {
    using is_transparent = void;
    bool operator()(QStringView a, QStringView b) const {
        return a.compare(b, Qt::CaseInsensitive) < 0;
    }
};

struct Key {
    qint64 written = 0; ///< milliseconds since 1970
    std::map<QString, SettingsStore::Value, IgnoreCase> values;
};

/// All keys by their full path. A key's subkeys follow it, and every key's parents exist.
using Keys = std::map<QString, Key, IgnoreCase>;

/// The path without separators at its ends or doubled between two keys.
QString CleanPath(const QString& path) {
    constexpr QChar separator = u'\\';
    if (!path.startsWith(separator) && !path.endsWith(separator) &&
        !path.contains(QLatin1String("\\\\")))
        return path;
    return path.split(separator, Qt::SkipEmptyParts).join(separator);
}

/// The keys below a path, which are neighbours because they begin alike.
template <class AnyKeys>
auto KeysBelow(AnyKeys& keys, const QString& path) {
    const QString start = path.isEmpty() ? path : path + u'\\';
    const auto first = keys.lower_bound(start);
    const auto last = std::find_if(first, keys.end(), [&](const auto& key) {
        return !key.first.startsWith(start, Qt::CaseInsensitive);
    });
    return std::pair(first, last);
}

void WriteValue(QDataStream& out, const SettingsStore::Value& value) {
    out << quint8(value.index());
    switch (value.index()) {
    case 0:
        out << std::get<0>(value);
        break;
    case 1:
        out << quint64(std::get<1>(value));
        break;
    case 2:
        out << std::get<2>(value).toUtf8();
        break;
    case 3:
        out << std::get<3>(value);
        break;
    }
}

std::optional<SettingsStore::Value> ReadValue(QDataStream& in) {
    const auto read = [&in](auto content) {
        in >> content;
        return content;
    };
    switch (read(quint8())) {
    case 0:
        return read(uint32_t());
    case 1:
        return uint64_t(read(quint64()));
    case 2:
        return QString::fromUtf8(read(QByteArray()));
    case 3:
        return read(QByteArray());
    }
    return std::nullopt;
}

QByteArray ToBytes(const Keys& keys) {
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(QDataStream::Qt_6_4);
    for (const auto& [path, key] : keys) {
        out << path.toUtf8() << key.written << quint32(key.values.size());
        for (const auto& [name, value] : key.values) {
            out << name.toUtf8();
            WriteValue(out, value);
        }
    }
    return FileTag + qCompress(bytes, 1);
}

/// qUncompress makes room for whatever size stands in front; no data shrinks by more than this.
bool ClaimsTooMuch(const QByteArray& packed) {
    constexpr qint64 BestRatio = 1032;
    return packed.size() < 4 || qFromBigEndian<quint32>(packed.data()) > BestRatio * packed.size();
}

/// Nothing when the bytes are not a whole settings file.
std::optional<Keys> FromBytes(const QByteArray& file) {
    if (!file.startsWith(FileTag))
        return std::nullopt;
    const QByteArray packed = file.mid(FileTagSize);
    if (ClaimsTooMuch(packed))
        return std::nullopt;
    const QByteArray bytes = qUncompress(packed);
    if (bytes.isNull())
        return std::nullopt;
    QDataStream in(bytes);
    in.setVersion(QDataStream::Qt_6_4);
    Keys keys;
    while (!in.atEnd()) {
        QByteArray path, name;
        quint32 count = 0;
        in >> path;
        Key& key = keys[QString::fromUtf8(path)];
        in >> key.written >> count;
        for (; count > 0 && in.status() == QDataStream::Ok; --count) {
            in >> name;
            auto value = ReadValue(in);
            if (!value)
                return std::nullopt;
            key.values[QString::fromUtf8(name)] = std::move(*value);
        }
        if (in.status() != QDataStream::Ok)
            return std::nullopt;
    }
    return keys;
}

/// 0, or the system's number for why it failed.
int WriteFile(const QString& path, const QByteArray& bytes) {
    errno = 0;
    if (!QDir().mkpath(QFileInfo(path).path()))
        return errno != 0 ? errno : EIO;
    SafeFile file(path, SafeFile::Readers::OnlyOwner);
    file.Write(bytes);
    return file.Commit() ? 0 : file.Error();
}

} // namespace

struct SettingsStore::Private {
    QString filePath;
    /// A busy disk may take seconds, for which no window should stand still.
    std::future<int> writing;
    int flushError = 0;
    QString fileSetAside;
    Keys keys;
    bool changed = false;
    QTimer timer;
    std::mutex lock; ///< of keys, for workers that read while the GUI thread changes them

    void Load();
    Key& Create(const QString& path);
    void Changed(Key* key = nullptr);
    void BeginToWrite();
    void FinishWriting();
    void OnTimer();
    const Key* FindKey(const QString& path) const {
        const auto found = keys.find(CleanPath(path));
        return found == keys.end() ? nullptr : &found->second;
    }
};

void SettingsStore::Private::Load() {
    QFile file(filePath);
    if (!file.exists())
        return;
    try {
        if (file.open(QIODevice::ReadOnly)) {
            if (auto read = FromBytes(file.readAll())) {
                keys = std::move(*read);
                return;
            }
        }
    } catch (const std::bad_alloc&) { // a damaged size
    }
    file.close();
    fileSetAside = filePath + QLatin1String(".damaged");
    QFile::remove(fileSetAside);
    if (!file.rename(fileSetAside))
        fileSetAside = filePath;
    qWarning("The settings could not be read; the file is kept as %s",
             qUtf8Printable(fileSetAside));
}

Key& SettingsStore::Private::Create(const QString& path) {
    const auto found = keys.find(path);
    if (found != keys.end())
        return found->second;
    Key* parent = nullptr;
    if (const auto separator = path.lastIndexOf(u'\\'); separator >= 0)
        parent = &Create(path.left(separator));
    Key& key = keys[path];
    Changed(&key);
    Changed(parent);
    return key;
}

void SettingsStore::Private::Changed(Key* key) {
    if (key)
        key->written = QDateTime::currentMSecsSinceEpoch();
    const bool isFirstChange = !std::exchange(changed, true);
    // Queued, because there may be no event loop yet that a timer could run in.
    if (isFirstChange && !filePath.isEmpty())
        QMetaObject::invokeMethod(
            &timer, [this] { timer.start(); }, Qt::QueuedConnection);
}

void SettingsStore::Private::BeginToWrite() {
    changed = false;
    writing = std::async(std::launch::async, WriteFile, filePath, ToBytes(keys));
}

void SettingsStore::Private::FinishWriting() {
    if (!writing.valid())
        return;
    flushError = writing.get();
    changed |= flushError != 0;
}

/// Each second until all is on the disk.
void SettingsStore::Private::OnTimer() {
    if (writing.valid() && writing.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return;
    FinishWriting();
    changed ? BeginToWrite() : timer.stop();
}

SettingsStore::SettingsStore(const QString& filePath) : d(std::make_unique<Private>()) {
    d->filePath = filePath;
    d->timer.setInterval(WriteDelay);
    d->timer.callOnTimeout([this] { d->OnTimer(); });
    if (!filePath.isEmpty())
        d->Load();
}

SettingsStore::~SettingsStore() {
    Flush();
}

bool SettingsStore::HasKey(const QString& path) const {
    const std::lock_guard guard(d->lock);
    return d->FindKey(path);
}

void SettingsStore::CreateKey(const QString& path) {
    const std::lock_guard guard(d->lock);
    d->Create(CleanPath(path));
}

const SettingsStore::Value* SettingsStore::Find(const QString& path, const QString& name) const {
    const Key* key = d->FindKey(path);
    if (!key)
        return nullptr;
    const auto found = key->values.find(name);
    return found == key->values.end() ? nullptr : &found->second;
}

std::optional<SettingsStore::Value> SettingsStore::Get(const QString& path,
                                                       const QString& name) const {
    const std::lock_guard guard(d->lock);
    const Value* value = Find(path, name);
    return value ? std::optional(*value) : std::nullopt;
}

void SettingsStore::Set(const QString& path, const QString& name, Value value) {
    const std::lock_guard guard(d->lock);
    Key& key = d->Create(CleanPath(path));
    const auto [entry, isNew] = key.values.try_emplace(name);
    if (!isNew && entry->second == value)
        return;
    entry->second = std::move(value);
    d->Changed(&key);
}

void SettingsStore::Remove(const QString& path, const QString& name) {
    const std::lock_guard guard(d->lock);
    const auto key = d->keys.find(CleanPath(path));
    if (key == d->keys.end())
        return;
    if (const auto value = key->second.values.find(name); value != key->second.values.end()) {
        key->second.values.erase(value);
        d->Changed(&key->second);
    }
}

std::vector<SettingsStore::ValueInfo> SettingsStore::Values(const QString& path) const {
    const std::lock_guard guard(d->lock);
    std::vector<ValueInfo> values;
    if (const Key* key = d->FindKey(path)) {
        for (const auto& [name, value] : key->values)
            values.push_back({name, value});
    }
    return values;
}

std::vector<SettingsStore::KeyInfo> SettingsStore::SubKeys(const QString& path) const {
    const std::lock_guard guard(d->lock);
    const QString parent = CleanPath(path);
    const qsizetype start = parent.isEmpty() ? 0 : parent.size() + 1;
    std::vector<KeyInfo> keys;
    const auto [first, last] = KeysBelow(std::as_const(d->keys), parent);
    for (auto key = first; key != last; ++key) {
        if (key->first.indexOf(u'\\', start) < 0)
            keys.push_back(
                {key->first.mid(start), QDateTime::fromMSecsSinceEpoch(key->second.written)});
    }
    return keys;
}

bool SettingsStore::DeleteTree(const QString& path) {
    const std::lock_guard guard(d->lock);
    const size_t before = d->keys.size();
    const QString top = CleanPath(path);
    const auto [first, last] = KeysBelow(d->keys, top);
    d->keys.erase(first, last);
    d->keys.erase(top);
    const bool existed = d->keys.size() < before;
    if (existed)
        d->Changed();
    return existed;
}

bool SettingsStore::Flush() {
    if (d->filePath.isEmpty())
        return true;
    d->FinishWriting();
    if (d->changed) {
        d->BeginToWrite();
        d->FinishWriting();
    }
    return !d->changed;
}

int SettingsStore::FlushError() const {
    return d->flushError;
}

QString SettingsStore::FileSetAside() const {
    return d->fileSetAside;
}
