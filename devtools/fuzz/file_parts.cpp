#include "devtools/fuzz/file_parts.h"

#include "foundation/zip.h"

#include <QtEndian>

#include <optional>

namespace {

/// The length that stands here, if its complement follows and so many units are left behind them.
template <class Size>
std::optional<qsizetype> CheckedLength(QByteArrayView rest, int unit) {
    const qsizetype room = rest.size() - qsizetype(2 * sizeof(Size));
    if (room < 0)
        return {};
    const auto length = qFromUnaligned<Size>(rest.data());
    if (length < 0 || length > room / unit ||
        qFromUnaligned<Size>(rest.data() + sizeof(Size)) != ~length)
        return {};
    return length * unit;
}

std::optional<QByteArray> Unpacked(QByteArrayView rest) {
    if (!rest.startsWith("PK\3\4"))
        return {};
    try {
        const ZipArchive archive(std::as_bytes(std::span(rest.data(), size_t(rest.size()))));
        return archive.OpenFirst().ReadAll();
    } catch (const CCException&) {
        return {};
    }
}

std::vector<FilePart> PartsOf(QByteArrayView rest) {
    std::vector<FilePart> parts;
    while (!rest.empty()) {
        if (const auto size = CheckedLength<int64_t>(rest, 1)) {
            parts.push_back({FilePart::Frame, {}, PartsOf(rest.sliced(16, *size))});
            rest = rest.sliced(16 + *size);
        } else if (const auto length = CheckedLength<int32_t>(rest, 2); length > 0) {
            parts.push_back({FilePart::Text, rest.sliced(8, *length).toByteArray()});
            rest = rest.sliced(8 + *length);
        } else if (const auto content = Unpacked(rest)) { // it reaches to the end of its frame
            parts.push_back({FilePart::Archive, {}, {{FilePart::Plain, *content}}});
            break;
        } else if (rest.size() > 4 && qFromUnaligned<uint32_t>(rest.data()) == rest.size() - 4 &&
                   Unpacked(rest.sliced(4))) {
            parts.push_back(PartsOf(rest.sliced(4)).front());
            parts.back().Is = FilePart::SizedArchive;
            break;
        } else {
            if (parts.empty() || parts.back().Is != FilePart::Plain)
                parts.push_back({FilePart::Plain});
            parts.back().Bytes += rest.front();
            rest = rest.sliced(1);
        }
    }
    return parts;
}

} // namespace

FilePart FilePart::Of(const QByteArray& file) {
    return {Row, {}, PartsOf(file)};
}

QByteArray FilePart::Joined() const {
    QByteArray content = Bytes;
    for (const FilePart& part : Parts)
        content += part.Joined();
    FileWriter head;
    if (Is == Archive || Is == SizedArchive)
        content = ZipFiles(std::array{ZipContent{QStringLiteral("ASCANS"), content}});
    if (Is == SizedArchive)
        head.Write(uint32_t(content.size()));
    if (Is == Frame)
        head.Write(std::span<const int64_t>({content.size(), ~content.size()}));
    if (Is == Text) {
        const auto count = int32_t(content.size() / 2);
        content.truncate(2 * count);
        head.Write(std::span<const int32_t>({count, ~count}));
    }
    return head.Bytes() + content;
}
