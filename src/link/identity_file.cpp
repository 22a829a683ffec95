#include "link/identity_file.h"

#include "foundation/persistence.h"
#include "link/payload.h"
#include "platform/paths.h"

namespace {

// Whoever writes identity files uses the same two.
constexpr QLatin1String Tag("PVIDNT");
constexpr int32_t CheckKey = 0x5A3C;

int ModelOf(int16_t version, int16_t stored) {
    constexpr std::array early = {5, 8, 10};
    if (version < 2)
        return stored >= 0 && stored < int(early.size()) ? early[size_t(stored)] : -1;
    constexpr std::array known = {5, 7, 8, 10};
    return std::ranges::find(known, stored) != known.end() ? stored : -1;
}

int32_t CheckValueOf(std::span<const std::byte> bytes) {
    int32_t sum = 0;
    for (const std::byte byte : bytes)
        sum += int8_t(byte);
    return sum ^ CheckKey;
}

} // namespace

std::optional<InstrumentIdentity> CheckIdentityFile(const QString& path) {
    try {
        const QByteArray bytes = FileReader::LoadBytes(
            path.isEmpty() ? Paths::MachineFile(QStringLiteral("QIDNZ8.dat")) : path);
        FileReader file(AsBytes(bytes));
        if (ReadCountedString(file) != QLatin1String("XVER") || ReadCountedString(file) != Tag)
            return {};
        const auto version = file.Read<int16_t>();
        file.Skip(8);
        InstrumentIdentity identity;
        file.Read(identity.Generation);
        identity.Model = ModelOf(version, file.Read<int16_t>());
        for (QString& text : identity.Texts)
            text = ReadCountedString(file);
        const int32_t expected = CheckValueOf(AsBytes(bytes).first(size_t(file.GetPosition())));
        if (file.Read<int32_t>() == expected)
            return identity;
    } catch (const CCException&) {
        // not an instrument
    }
    return {};
}
